// The menu of a data page: templates of what was entered, and the commands of the script.
#include "forms/dialogs/CmEmbeddedData.h"
#include "settings/CwCfgFile.h"
#include "ui/fields/CuTextBlock.h"
#include "ui/messages/CwMsgBox.h"
#include "wizard/frame/CWizardWindow.h"
#include "wizard/pages/data/CPageData.h"
#include "wizard/pages/data/CTplDlg.h"

#include <ranges>

namespace
{
// What other programs know the commands by.
enum Command
{
    SaveTemplate = 33011,
    ClearInput = 33495,
    DeleteTemplate = 33498,
    FirstCustomAction = 33521,
    SecondCustomAction = 33544,
    FirstTemplate = 33563
};
constexpr std::size_t templatesShown = 10;

int commandOf (std::size_t customAction)
{
    return customAction == 0 ? FirstCustomAction : SecondCustomAction + static_cast<int> (customAction) - 1;
}

std::vector<std::string> passwordsOf (const std::vector<std::string>& definition)
{
    const CuMsgSuppress quiet;
    std::vector<std::string> names;
    CwCfgFile file;
    if (file.OpenLines (definition))
        for (const std::string& section : file.SectionNames ())
            if (CuStrIEqual (file.GetValue (section, "Type"), "Password"))
                names.push_back (file.GetValue (section, "Config"));
    return names;
}
}

void CPageData::OnMenuButton (CmMenuButton&, UiMenu& menu)
{
    menu.clear ();
    if (record_.data.showTemplate)
    {
        menu.add (SaveTemplate, CuPickText ({"Vorlage &speichern...", "&Save template..."}));
        UiMenu* const load = menu.addSubmenu (CuPickText ({"Vorlage &laden", "&Load template"}));
        templates_.Sort ();
        int command = FirstTemplate;
        for (const CuInputTemplates::Template& one : templates_.All () | std::views::take (templatesShown))
            load->add (command++, CuAsLabel (one.name));
        menu.add (DeleteTemplate, CuPickText ({"Vorlage lösc&hen", "&Delete template"}));
        menu.enable (DeleteTemplate, !templateName_.empty ());
        menu.addLine ();
    }
    if (!record_.data.hideClear)
        menu.add (ClearInput, CuPickText ({"&Eingaben löschen", "&Clear input"}));
    menu.addLine ();
    for (std::size_t i = 0; i < record_.customActions.size (); ++i)
        if (record_.customActions[i].id == WizardCustomAction::separator)
            menu.addLine ();
        else
            menu.add (commandOf (i), record_.customActions[i].label);
    menu.tidy ();
}

void CPageData::OnCommand (int command)
{
    switch (command)
    {
    case SaveTemplate: return KeepInput ();
    case DeleteTemplate:
        templates_.Remove (templateName_);
        ForgetTemplate ();
        return SaveTemplates ();
    case ClearInput:
        if (CmCompoData* const form = form_->Form ())
            form->ClearFields (form->CurrentPage ());
        return ForgetTemplate ();
    default: break;
    }
    for (std::size_t i = 0; i < record_.customActions.size (); ++i)
        if (command == commandOf (i))
        {
            dialog_.Script ().CustomAction (record_, record_.customActions[i].id);
            return;
        }
    const auto place = static_cast<std::size_t> (command - FirstTemplate);
    if (command < FirstTemplate || place >= templates_.All ().size ())
        return;
    const CuInputTemplates::Template& chosen = templates_.All ()[place];
    form_->RebuildWithValues (chosen.values);
    ShowTemplate (chosen.name);
}

void CPageData::KeepInput ()
{
    std::vector<std::string> known;
    for (const CuInputTemplates::Template& one : templates_.All ())
        known.push_back (one.name);
    CTplDlg question (&dialog_, templateName_, std::move (known), dialog_.DontShowEntry ("OverwriteTemplate"));
    if (question.run () != UiDialog::Ok)
        return;
    templates_.Keep (question.Name (), form_->CollectValues ());
    ShowTemplate (question.Name ());
    SaveTemplates ();
}

// At once, since nobody knows how the wizard will end.
void CPageData::SaveTemplates ()
{
    if (!SaveSettings ())
        dialog_.ReportUnsaved ();
}

void CPageData::ShowTemplate (const std::string& name)
{
    templateName_ = name;
    template_->SetText (name.empty () ? ""
                                      : CuFormat ({"Aktuelle Vorlage:\n\n[*]", "Current template:\n\n[*]"}, name));
}

bool CPageData::SaveSettings ()
{
    return templates_.Save (passwordsOf (record_.data.definition));
}
