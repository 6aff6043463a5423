// The options menu of the wizard: the commands of the script, the questions that can be switched off, help, and who
// made all this.
#include "base/CuListText.h"
#include "base/CuModuleInfo.h"
#include "platform/ui/windows.h"
#include "start/CApp.h"
#include "ui/dialogs/CwAboutDlg.h"
#include "ui/messages/CwDontShowDlg.h"
#include "ui/messages/CwMsgBox.h"
#include "wizard/CDlg.h"

namespace
{
// Stands in where the current page names no help topic, and is also the fixed topic behind the
// program's own help entry.
constexpr std::string_view programTopic = "MISC_PROGRAM";

// What other programs know the commands by.
enum Command
{
    Questions = 33007,
    HelpOnPage = 33008,
    HelpOnProgram = 33009,
    About = 33010,
    // The script's entries are numbered upwards from here by their place in the model's menu.
    // OnMenuButton adds this base and OnCommand subtracts it again, so both must use the same one.
    FirstOfScript = 33573,
    LoginNextTime = 33593
};
}

// Builds the menu anew from the model each time, so entries or a login that the script has changed
// since the last opening are taken into account.
void CDlg::OnMenuButton (CmMenuButton&, UiMenu& menu)
{
    menu.clear ();
    int command = FirstOfScript;
    for (const WizardMenuEntry& entry : Model ().menu)
    {
        if (entry.id == WizardMenuEntry::separator)
            menu.addLine ();
        else
            menu.add (command, entry.label);
        // A separator uses up a number too, which keeps the number minus FirstOfScript equal to
        // the index in the model's menu. With entry, separator, entry, the second entry gets
        // 33575, and OnCommand finds it at 33575 - 33573 = 2.
        ++command;
    }
    menu.addLine ();
    menu.add (Questions, CuPickText ({"&Meldungsfenster...", "&Message windows..."}));
    // Without a reused login there is nothing to ask for again, so the entry is left out. Its
    // check mark shows the flag that OnCommand toggles.
    if (Model ().login && Model ().login->isReused)
    {
        menu.add (LoginNextTime,
                  CuPickText ({"&Neuanmeldung beim nächsten Programmstart", "&Login on next program startup"}));
        menu.check (LoginNextTime, asksLoginNextTime_);
    }

    // ShowPageHelp is called here just to learn the topic of the page. It has to run between the
    // two SetHelpCapture calls: the first starts the capture, the second ends it and hands over
    // the topic, if there was one.
    CApp& program = CApp::Get ();
    program.SetHelpCapture (true);
    ShowPageHelp ();
    // A page that names no topic has no help of its own.
    const std::string topic = program.SetHelpCapture (false).value_or (std::string (programTopic));
    const CmUrlHelp::MenuTexts help =
        program.Help ().GetMenuTexts (topic, programTopic, CmUrlHelp::IsPage | CmUrlHelp::ShowsKey);
    menu.addLine ();
    // An empty text means that there is no such help to offer, so no entry is added.
    if (!help.page.empty ())
        menu.add (HelpOnPage, help.page);
    if (!help.program.empty ())
        menu.add (HelpOnProgram, help.program);
    menu.addLine ();
    menu.add (About, CuFormat ({"&Info über [*]...", "&Info about [*]..."}, CuAsLabel (config_.programName)));
    menu.tidy ();
}

void CDlg::OnCommand (int command)
{
    // For the fixed commands below FirstOfScript this wraps to a huge number, but it is read in
    // the default case alone. There the comparison with the menu's size drops numbers that stand
    // for no entry.
    const auto place = static_cast<std::size_t> (command - FirstOfScript);
    switch (command)
    {
    case Questions: return ShowSwitchedOffQuestions ();
    case HelpOnPage: return ShowPageHelp ();
    case HelpOnProgram: return CApp::Get ().ShowHelpTopic (platform::idOf (this), programTopic);
    case About: return ShowAbout ();
    case LoginNextTime: asksLoginNextTime_ = !asksLoginNextTime_; return;
    default:
        if (place < Model ().menu.size ())
            OnCustomMenu (WizardMenuEntry (Model ().menu[place])); // the script may change the menu
    }
}

// A command that starts over asks first, unless there is nothing yet that could get lost.
void CDlg::OnCustomMenu (const WizardMenuEntry& entry)
{
    // Being on the first page is not enough: the script may already have shown a page of its own,
    // and then the question is still due.
    const bool isAtStart = CurrentPage () == Pages ().front () && !script_->hasShownPage;
    if (!entry.resetMessage.empty () && !isAtStart)
    {
        CwMsgBox::Options options;
        options.dontShowEntry = DontShowEntry ("ResetByMenu");
        // Once the user has switched the question off, it counts as answered with yes, so the
        // reset goes ahead without asking.
        options.dontShowAnswer = CwMsgBox::AnswerYes;
        if (CwMsgBox::Show (this, "Velantis", entry.resetMessage, CwMsgBox::YesNoEscapeNo | CwMsgBox::Question,
                            options) != CwMsgBox::AnswerYes)
            return;
        // The reset comes before the script's action, which thus begins from the start state.
        // Clearing the flag lets the next such command see an untouched wizard again.
        Reset ();
        script_->hasShownPage = false;
    }
    script_->CustomMenuAction (entry.id);
}

// The names here must match those given to DontShowEntry where the questions are asked, such as
// ResetByMenu in OnCustomMenu and the two Ext names in the remote commands. Otherwise the list
// would offer a switch for a question nobody asks.
void CDlg::ShowSwitchedOffQuestions ()
{
    static constexpr std::pair<const char*, CuText> questions[] {
        {"ReallyClose", {"Abfrage vor dem Beenden des Programms.", "Confirmation before closing the application."}},
        {"OverwriteTemplate",
         {"Abfrage vor dem Überschreiben einer vorhandenen Vorlage.",
          "Confirmation before a template is overwritten."}},
        {"ResetByMenu",
         {"Nachfragen vor dem Zurücksetzen der Eingaben wegen eines Menü-Befehls.",
          "Confirmation before a menu command resets the input data."}},
        {"ExtResetResults",
         {"Nachfrage vor dem Zurücksetzen des Wizards aus der Ergebnisseite der letzten Aktion heraus.",
          "Confirmation before the wizard is reset from the last action's report page."}},
        {"ExtResetInput",
         {"Nachfrage vor dem Zurücksetzen des Wizards aus den Eingabeseiten heraus.",
          "Confirmation before the wizard is reset from one of the input pages."}}};
    // Names and descriptions alternate in one flat list, ten strings for the five questions.
    // Joining them with an escape character keeps a separator inside a text from splitting it.
    std::vector<std::string> entries;
    for (const auto& [name, description] : questions)
    {
        entries.push_back (DontShowEntry (name));
        entries.emplace_back (CuPickText (description));
    }
    CwDontShowDlg::Show (this, {}, CuJoinEscaped (entries, '|', '\\'));
}

void CDlg::ShowAbout ()
{
    CwAboutDlg::Content content;
    content.name = config_.programName;
    content.version =
        CuFormat ("[*].[*].[*]", CuProgramVersion.major, CuProgramVersion.minor, CuProgramVersion.build);
    content.description = config_.programDescription;
    if (const std::string modules = script_->ListModules (); !modules.empty ())
    {
        content.extraButton = CuPickText ({"&Modulversionen anzeigen", "Show &module versions"});
        content.extraTitle = CuPickText ({"Anzeige der Modulversionen", "Module versions"});
        content.extraText = CuFormat ({"Das Programm enthält die folgenden Module:\n\n[*]",
                                       "The program contains the following modules:\n\n[*]"},
                                      modules);
    }
    CwAboutDlg::Show (this, content);
}
