// What the buttons beside fields do: choose a path, a date, a colour, an entry, or look for something.
#include "base/CuChars.h"
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "base/CuStrBuf.h"
#include "dialogs/CmRegDlg.h"
#include "forms/fields/CmCompoDataCombo.h"
#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataValues.h"
#include "platform/programs/environment.h"
#include "platform/ui/UiDialog.h"
#include "script/catalogue/CwSCatalogue.h"
#include "settings/CuVariables.h"
#include "settings/CwCfgFile.h"
#include "text/CuReplaceFromList.h"
#include "ui/dialogs/CuBrowseForFolder.h"
#include "ui/dialogs/CuFileDialog.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuDataDialog.h"

#include <QColorDialog>
#include <QDate>
#include <QLineEdit>

#include <algorithm>

namespace
{
using Path = CwSetVarData::Path;

// Where the dialog starts: at the path that is there, else at the one that the definition proposes.
std::string startPath (const CmCompoDataConn& target, const Path& path)
{
    const std::string text = target.GetWndText ();
    return text.empty () ? CuStuff::ExpandVariables (path.preset, CuStuff::AllSources) : text;
}

void browseFolder (QWidget* owner, CmCompoDataConn& target, const Path& path)
{
    CuStrVar start (startPath (target, path));
    start.RemoveTrailingBackslash ();
    if (const auto folder = CuStuff::BrowseForFolder (owner, {.title = {}, .initial = start.Detach (), .root = {}}))
        target.SetWndText (*folder);
}

void browseRegistry (QWidget* owner, CmCompoDataConn& target, bool forEntry)
{
    CmRegDlg::Choice choice {.mode = forEntry ? CmRegDlg::Mode::Entry : CmRegDlg::Mode::Key,
                             .key = target.GetWndText ()};
    if (const std::size_t end = choice.key.rfind ('\\'); forEntry && end != std::string::npos)
    {
        choice.entry = choice.key.substr (end + 1);
        choice.key.resize (end);
    }
    CmRegDlg dialog (owner, choice);
    if (dialog.run () == UiDialog::Ok)
        target.SetWndText (forEntry ? *dialog.Key () + "\\" + *dialog.Entry () : *dialog.Key ());
}

void browseFile (QWidget* owner, CmCompoDataConn& target, const Path& path)
{
    using Choice = CuStuff::FileChoice;
    Choice choice {.toSave = path.dialog == Path::Dialog::Save,
                   .flags = 0,
                   .title = {},
                   .initial = startPath (target, path),
                   .extension = path.defaultExtension,
                   .filters = {}};
    for (std::size_t i = 0; i + 1 < path.filter.size (); i += 2)
        choice.filters.push_back ({path.filter[i], path.filter[i + 1]});
    switch (path.dialog)
    {
    case Path::Dialog::Save:
        choice.flags = Choice::OverwritePrompt;
        choice.title = CuPickText ({"Datei sichern", "Save file"});
        break;
    case Path::Dialog::OpenMulti:
        choice.flags = Choice::MultiSelect;
        choice.title = CuPickText ({"Auswahl von einer oder mehreren Dateien", "Select one of more files"});
        break;
    case Path::Dialog::Open: choice.title = CuPickText ({"Auswahl einer Datei", "Select a file"}); break;
    }
    const std::vector<std::string> files = CuStuff::FileDialog (owner, choice);
    std::string text;
    for (const std::string& file : files)
        CuAppendFormat (text, text.empty () ? "\"[*]\"" : " \"[*]\"", file);
    if (!files.empty ())
        target.SetWndText (files.size () == 1 ? files.front () : text);
}

void setToday (const CmCompoDataAction& action)
{
    const QDate today = QDate::currentDate ();
    const auto select = [] (CmCompoDataConn* box, int number) { box->CbSetCurSel (box->CbFindData (number)); };
    select (action.third, today.year ());
    select (action.second, today.month ());
    static_cast<CmCompoDataCombo*> (action.second)->RefillDays ();
    select (action.target, today.day ());
}

void showPassword (const CmCompoDataAction& action)
{
    for (CmCompoDataConn* const control : {action.target, action.second})
        if (auto* const edit = control ? dynamic_cast<QLineEdit*> (control->Window ()) : nullptr)
            edit->setEchoMode (edit->echoMode () == QLineEdit::Normal ? QLineEdit::Password : QLineEdit::Normal);
}

// A combo box with very many entries has them in a dialog of its own.
void chooseEntry (QWidget* owner, CmCompoDataField& field)
{
    const auto& choice = *field.variable->As<CwSetVarData::Choice> ();
    std::vector<std::string> numbers;
    for (std::size_t i = 0; i < choice.display.size (); ++i)
        numbers.push_back (std::to_string (i));
    using Search = CwSetVarData::Choice::Search;
    const std::pair<const char*, std::string> entries[] = {
        {"Config", "Cbo"},
        {"Type", "Combo"},
        {"Title", field.variable->title},
        {"Display", CuJoinEscaped (choice.display, '|', '\\')},
        {"Values", CuJoinEscaped (numbers, '|', '\\')},
        {"Required", "y"},
        {"Sort", choice.isSorted ? "Y" : "N"},
        {"SearchMode", choice.search == Search::ListStart ? "ListStart"
                       : choice.search == Search::ListAny ? "ListAny"
                                                          : "Standard"}};
    CwCfgFile definition;
    definition.AddListItem ("Data", -1, "Cbo");
    for (const auto& [name, value] : entries)
        definition.SetValue ("Data|Cbo", name, value);

    CuDataVarList values;
    values.Set ("Cbo", {.value = std::to_string (field.choice), .extended = {}});
    using Request = CuDataRequest;
    Request request {.options = Request::NoDefaults | Request::NoClear | Request::NoRequiredMarks |
                                Request::FixedSize | Request::ReportFailure,
                     .owner = owner,
                     .values = values,
                     .definition = &definition,
                     .section = "Data"};
    if (CuDataDialog::Run (request).code != UiDialog::Ok)
        return;
    const CwDataVar* const chosen = values.Find ("Cbo");
    CmCompoDataValues::writeCombo (field,
                                   chosen && !chosen->value.empty () ? std::atoi (chosen->value.c_str ()) : -1);
}

// Six digits: red, green and blue.
void pickColor (QWidget* owner, CmCompoDataConn& target)
{
    const std::string text = target.GetWndText ();
    const bool isColor = text.size () == 6 && text.find_first_not_of ("0123456789abcdefABCDEF") == std::string::npos;
    const QColor start =
        isColor ? QColor (QLatin1Char ('#') + QString::fromStdString (text)) : QColor (128, 128, 128);
    const QColor color = QColorDialog::getColor (start, owner, {}, QColorDialog::DontUseNativeDialog);
    if (color.isValid ())
        target.SetWndText (color.name ().mid (1).toStdString ());
}
}

bool CmCompoData::DoBrowse (int command)
{
    const auto found = std::ranges::find (actions_, command, &CmCompoDataAction::command);
    if (found == actions_.end ())
        return false;
    const CmCompoDataAction action = *found;
    using enum CmCompoDataAction::Type;
    switch (action.type)
    {
    case Browse:
    {
        const Path& path = *action.field->variable->As<Path> ();
        if (path.type == Path::Type::File)
            browseFile (window_, *action.target, path);
        else if (path.type == Path::Type::Directory)
            browseFolder (window_, *action.target, path);
        else
            browseRegistry (window_, *action.target, path.type == Path::Type::RegistryEntry);
        break;
    }
    case Today: setToday (action); break;
    case Custom: CallDataOnCustomAction (*action.field, ""); break;
    case Choose: chooseEntry (window_, *action.field); break;
    case FindUp: CallDataOnFindText (*action.field, CmCompoDataFind::Up); break;
    case FindDown: CallDataOnFindText (*action.field, CmCompoDataFind::Down); break;
    case ShowPassword: showPassword (action); break;
    case Color: pickColor (window_, *action.target); break;
    }
    return true;
}

// ---- Variables in paths

namespace
{
bool isPath (std::string_view text)
{
    return text.starts_with ("\\\\") || (text.size () > 1 && text[1] == ':' && CuIsLetter (text[0]));
}

// Those that stand for a place: the program's own directories, or what the environment names. The longest go first, so that
// a path gets the one that says most.
CuNameValueList pathVariables (Path::Insert kind, CwScript* engine)
{
    std::vector<std::pair<std::string, std::string>> found;
    if (kind == Path::Insert::Qtz)
        for (auto& [name, value] : ExportConstantGroup (BuiltinConstants (), engine, CwSConstDef::Directories, false))
            found.emplace_back (name, std::move (value));
    if (kind == Path::Insert::Environment)
        for (const std::string& name : platform::environmentNames ())
            if (!CuStrIEqual (name, "Path"))
                if (auto value = platform::environment (name); value && isPath (*value))
                    found.emplace_back (name, *std::move (value));
    std::ranges::stable_sort (found, std::greater (), [] (const auto& variable) { return variable.second.size (); });
    CuNameValueList variables;
    for (auto& [name, value] : found)
        variables.Set (name, std::move (value));
    return variables;
}

void showVariables (QWidget* owner, const CuNameValueList& variables)
{
    std::vector<std::string> lines;
    for (const auto& [name, value] : variables)
        lines.push_back (CuFormat ("[*] = [*]", name, value));
    std::ranges::sort (lines, CuNameLess ());
    std::string text (
        CuPickText ({"Die folgenden Variablen können aktuell auf Ihrem System verwendet werden.\n"
                     "Bitte beachten Sie bei der Verwendung von Variablen, daß diese (abhängig z.B. vom "
                     "Betriebssystem) nicht auf "
                     "jedem Rechner im selben Umfang zur Verfügung stehen.\n\n",
                     "The following variables are currently available on your system.\n"
                     "When using variables please note that they are not guaranteed to be present on any system - "
                     "the availability "
                     "of variables depends on a lot of factors, e.g. the current operating system.\n\n"}));
    for (const std::string& line : lines)
        text += line + "\n";
    CwMsgBox::Show (owner, "Velantis", text);
}
}

void CmCompoData::ChangePath (CmCompoDataField& field, PathCommand command)
{
    const Path& path = *field.variable->As<Path> ();
    const CuNameValueList variables = pathVariables (path.insert, callingEngine_);
    if (command == PathCommand::ShowVariables)
        return showVariables (window_, variables);

    const auto changed = [&] (std::string text)
    {
        if (command == PathCommand::InsertVariables)
            CuStuff::ReplaceFromList (text, variables, true);
        else
            text = CuStuff::ExpandVariables (text, 0, &variables);
        return text;
    };
    CmCompoDataConn& edit = *field.Main ();
    const std::string text = edit.GetWndText ();
    if (path.dialog != Path::Dialog::OpenMulti || !text.starts_with ('"'))
        return edit.SetWndText (changed (text));
    std::string all;
    for (const std::string& each : SplitPathList (text))
        CuAppendFormat (all, all.empty () ? "\"[*]\"" : " \"[*]\"", changed (each));
    edit.SetWndText (all);
}
