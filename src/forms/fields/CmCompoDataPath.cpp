// The path of a file or a directory, or of several files. Buttons beside it choose one, and put variables into it.
#include "base/CuChars.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "base/CuStrBuf.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "forms/form/CmCompoDataMenuButton.h"
#include "platform/error.h"
#include "platform/programs/environment.h"
#include "platform/ui/icons.h"
#include "script/catalogue/CwSCatalogue.h"
#include "settings/CuVariables.h"
#include "text/CuReplaceFromList.h"
#include "text/CuSplitPath.h"
#include "ui/dialogs/CuBrowseForFolder.h"
#include "ui/dialogs/CuFileDialog.h"
#include "ui/fields/CuFileAddress.h"
#include "ui/messages/CwMsgBox.h"

#include <QLineEdit>

#include <algorithm>
#include <array>

using namespace CwSetVarCheck;

namespace
{
constexpr int variablesIcon = 2571, folderIcon = 2336, fileIcon = 2338;

struct Path
{
    enum class Type
    {
        Any,
        Directory,
        File
    };
    enum class Full
    {
        No,
        Local,
        Network,
        Both
    };
    enum class Insert
    {
        No,
        Qtz,
        Environment
    };
    enum class Dialog
    {
        Open,
        OpenMulti,
        Save
    };

    Type type = Type::Any;
    bool mustExist = false, acceptsVariables = false;
    Full full = Full::No;
    Insert insert = Insert::No;
    Dialog dialog = Dialog::Open;
    std::vector<std::string> filter; // pairs: what people read, the pattern
    std::string preset, defaultExtension;
};

// ---- Its definition

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    Path data {.mustExist = keys.IsOn ("MustExist"),
               .acceptsVariables = keys.IsOn ("AcceptVar"),
               .full = keys.OneOf<Path::Full> ("FullPath", "None|Local|UNC|Both"),
               .dialog = keys.OneOf<Path::Dialog> ("DialogMode", "Open|OpenMulti|Save")};
    variable.autoBrowse = keys.OneOf<CwSetVarVar::AutoBrowse> ("AutoBrowse", "None|OnEmpty|Always");
    data.preset = keys.Text ("PathPreset");
    data.defaultExtension = keys.Text ("DefaultExt");
    constexpr int notGiven = -1;
    data.type = static_cast<Path::Type> (keys.OneOf<int> ("PathType", "Directory|File", notGiven) + 1);
    constexpr int yes = 3; // as definitions once said it, before there were two kinds of variables
    const int insert = keys.OneOf<int> ("InsertVar", "n|Qtz|Environment|y");
    data.insert = insert == yes ? Path::Insert::Qtz : static_cast<Path::Insert> (insert);
    data.defaultExtension.erase (0, data.defaultExtension.find_first_not_of ('.'));

    const std::vector<std::string> filter = CuSplitEscaped (keys.Shown ("Filter"), '|', '\\');
    for (std::size_t i = 0; i + 1 < filter.size (); i += 2)
        if (const auto& description = filter[i], &pattern = filter[i + 1]; !description.empty () && !pattern.empty ())
            data.filter.insert (data.filter.end (), {CuFormat ("[*] ([*])", description, pattern), pattern});
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    const auto& data = *variable.As<Path> ();
    switch (data.full)
    {
    case Path::Full::No:
        hint.Add ({"Bitte geben Sie hier einen relativen oder vollständigen Pfad ein.",
                   "Please enter a relative or full path."});
        break;
    case Path::Full::Local:
        hint.Add ({"Bitte geben Sie hier einen vollständigen Pfad der Form \"c:\\Pfad\" ein.",
                   "Please enter a full path like \"c:\\Path\"."});
        break;
    case Path::Full::Network:
        hint.Add ({"Bitte geben Sie hier einen vollständigen Pfad der Form \"\\\\Server\\Share\\Pfad\" ein.",
                   "Please enter a full path like \"\\\\Server\\Share\\Path\"."});
        break;
    case Path::Full::Both:
        hint.Add ({"Bitte geben Sie hier einen vollständigen Pfad der Form \"c:\\Pfad\" oder "
                   "\"\\\\Server\\Share\\Pfad\" ein.",
                   "Please enter a full path like \"c:\\Path\" or \"\\\\Server\\Share\\Path\"."});
    }
    hint.Add ({"Die folgenden Zeichen dürfen nicht verwendet werden: [*]",
               "The following characters may not be used here: [*]"},
              "* ? \" < > |");
    if (data.insert != Path::Insert::No)
        hint.Add (
            {"Weiterhin können Sie hier auch Variablen verwenden (z.B. %windir%). Benutzen Sie den Button, um einen "
             "Pfad durch die passende Variable ersetzen zu lassen, oder eine Variable durch ihren Wert.",
             "You may also enter variables here (e.g. %windir%). Use the according button to replace a path by the "
             "matching variable, or to replace a variable by her value."});
    else if (data.acceptsVariables)
        hint.Add ({"Weiterhin können Sie hier auch Variablen verwenden (z.B. %windir%).",
                   "You may also enter variables here (e.g. %windir%)."});
    if (data.dialog == Path::Dialog::OpenMulti)
        hint.Add (
            {"Um mehrere Dateien auszuwählen, markieren Sie diese im Dateidialog mit Umschalt oder Steuerung, oder "
             "geben Sie sie in der Form \"d:\\Demo\\Datei1.txt\" \"d:\\Demo\\Datei2.txt\" ein.",
             "To select multiple files, use the shift or control button in the file dialog, or enter them like "
             "\"d:\\Demo\\File1.txt\" \"d:\\Demo\\File2.txt\"."});
}

// ---- Its value

// Several paths stand in quotes.
std::vector<std::string> splitPathList (std::string_view text)
{
    std::vector<std::string> paths;
    while (!text.empty ())
    {
        if (text.starts_with ('"'))
            text.remove_prefix (1);
        const std::size_t end = std::min (text.find ('"'), text.size ());
        if (end > 0)
            paths.emplace_back (text.substr (0, end));
        text = CuSkipWhite (text.substr (std::min (end + 1, text.size ())));
    }
    return paths;
}

std::string checkPath (const Path& data, const std::string& text)
{
    constexpr std::array kinds {CuPathKind::Any, CuPathKind::Local, CuPathKind::Network, CuPathKind::Full};
    // Only shells know the home directory as "~": the script would make a directory of that name.
    const CuPathKind kind = text.starts_with ("~/") ? CuPathKind::Full : kinds[static_cast<std::size_t> (data.full)];
    const std::string path = CuPath::FromHostForm (text);
    std::string reason;
    if (!CuCheckPathName (path, reason, kind))
        return say ({"Die Pfadangabe \"[*]\" ist ungültig:\n[*]", "Invalid path \"[*]\":\n[*]"}, path, reason);

    const bool isFile = CuDrive::FileExists (path), isDirectory = CuDrive::DirExists (path);
    if (data.mustExist && !isFile && !isDirectory && platform::lastError () == platform::error::badNetworkPath)
        return say (
            {"Der Computer mit \"[*]\" ist nicht zu erreichen.", "The computer with \"[*]\" cannot be reached."},
            path);
    switch (data.type)
    {
    case Path::Type::Directory:
        if (data.mustExist && !isDirectory)
            return say ({"Unter dem Namen \"[*]\" existiert kein Verzeichnis.",
                         "There is no directory with the name \"[*]\"."},
                        path);
        return isFile ? say ({"Unter dem Namen \"[*]\" existiert bereits eine Datei; bitte geben Sie den Namen eines "
                              "Verzeichnisses ein.",
                              "A file already exists under the name \"[*]\"; please enter the name of a directory."},
                             path)
                      : std::string ();
    case Path::Type::File:
        if (data.mustExist && !isFile)
            return say ({"Unter dem Namen \"[*]\" existiert keine Datei.", "There is no file with the name \"[*]\"."},
                        path);
        return isDirectory
                   ? say ({"Unter dem Namen \"[*]\" existiert bereits ein Verzeichnis; bitte geben Sie den Namen "
                           "einer Datei ein.",
                           "A directory already exists under the name \"[*]\"; please enter the name of a file."},
                          path)
                   : std::string ();
    default:
        return data.mustExist && !isFile && !isDirectory
                   ? say ({"Unter dem Namen \"[*]\" existiert weder eine Datei noch ein Verzeichnis.",
                           "There is neither a file, nor a directory with the name \"[*]\"."},
                          path)
                   : std::string ();
    }
}

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<Path> ();
    const std::string& text = input.Text ();
    if (text.empty ())
        return missing (variable, data.dialog == Path::Dialog::OpenMulti
                                      ? CuText {"Bitte geben Sie einen oder mehrere Pfadnamen ein.",
                                                "Please enter one or multiple path names."}
                                      : CuText {"Bitte geben Sie einen Pfadnamen ein.", "Please enter a path name."});
    if (data.acceptsVariables && text.find ('%') != std::string::npos)
        return {};
    if (data.dialog != Path::Dialog::OpenMulti)
        return checkPath (data, text);
    std::string complaint;
    for (const std::string& path : splitPathList (text))
        if (complaint.empty ())
            complaint = checkPath (data, path);
    return complaint;
}

std::string pathValue (const Path& data, const std::string& text)
{
    if (data.dialog == Path::Dialog::OpenMulti && text.starts_with ('"'))
    {
        std::string paths;
        for (const std::string& path : splitPathList (text))
            CuAppendFormat (paths, paths.empty () ? "\"[*]\"" : " \"[*]\"", pathValue (data, path));
        return paths;
    }
    std::string path = CuPath::FromHostForm (text);
    const bool needsExtension = !data.defaultExtension.empty () && data.type == Path::Type::File &&
                                !CuStuff::GetExtension (path) && !CuDrive::FileExists (path);
    return needsExtension ? CuStuff::SetExtension (path, data.defaultExtension, false) : path;
}

std::optional<std::string> valueOf (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    return pathValue (*variable.As<Path> (), input.Text ());
}

// ---- Choosing one

// Where the dialog starts: at the path that is there, else at the one that the definition proposes. Of several paths it
// is the directory of the first.
std::string startPath (const CmCompoDataConn& target, const Path& path)
{
    const std::string text = target.GetWndText ();
    if (path.dialog == Path::Dialog::OpenMulti && text.starts_with ('"'))
        return CuStuff::SplitDirFile (CuPath::FromHostForm (text.substr (1, text.find ('"', 1) - 1))).directory;
    return text.empty () ? CuStuff::ExpandVariables (path.preset, CuStuff::AllSources) : text;
}

void browseFolder (QWidget* owner, CmCompoDataConn& target, const Path& path)
{
    CuStrVar start (startPath (target, path));
    start.RemoveTrailingBackslash ();
    if (const auto folder = CuStuff::BrowseForFolder (owner, {.title = {}, .initial = start.Detach (), .root = {}}))
        target.SetWndText (*folder);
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

// ---- Variables

bool isPath (std::string_view text)
{
    return text.starts_with ("\\\\") || (text.size () > 1 && text[1] == ':' && CuIsLetter (text[0]));
}

// The variables that stand for a place: the program's own directories, or what the environment names. The longest
// values go first, so that a path gets the variable that says most.
CuNameValueList pathVariables (Path::Insert kind, CwScript* engine)
{
    std::vector<std::pair<std::string, std::string>> found;
    if (kind == Path::Insert::Qtz)
        for (auto& [name, value] : ExportConstantGroup (BuiltinConstants (), engine, CwSConstDef::Directories, false))
            found.emplace_back (name, std::move (value));
    if (kind == Path::Insert::Environment)
        for (const std::string& name : platform::environmentNames ())
            if (!CuStrIEqual (name, "Path") && !CuStrIEqual (name, "HOMEDRIVE")) // would begin all of the host's paths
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

class CmCompoDataVariablesButton : public CmCompoDataMenuButton
{
public:
    using CmCompoDataMenuButton::CmCompoDataMenuButton;

protected:
    enum Command
    {
        InsertVariables = 1,
        InsertPaths,
        ShowVariables
    };

    void OnMenuButton (CmMenuButton&, UiMenu& menu) override
    {
        menu.clear ();
        menu.add (InsertVariables, CuPickText ({"Pfad durch &Variable ersetzen", "Replace path by &variable"}));
        menu.add (InsertPaths, CuPickText ({"Variable durch &Pfad ersetzen", "Replace variable by &path"}));
        menu.addLine ();
        menu.add (ShowVariables, CuPickText ({"&Alle Variablen anzeigen", "&Show all variables"}));
    }

    void OnChosen (int command) override
    {
        const Path& path = *field_.variable->As<Path> ();
        const CuNameValueList variables = pathVariables (path.insert, owner_.CallingEngine ());
        if (command == ShowVariables)
            return showVariables (owner_.ParentWindow (), variables);

        const auto changed = [&] (const std::string& text)
        {
            if (command == InsertPaths)
                return CuStuff::ExpandVariables (text, 0, &variables);
            std::string path = CuPath::FromHostForm (text);
            return CuStuff::ReplaceFromList (path, variables, true) > 0 ? path : text;
        };
        CmCompoDataConn& edit = *field_.Main ();
        const std::string text = edit.GetWndText ();
        if (path.dialog != Path::Dialog::OpenMulti || !text.starts_with ('"'))
            return edit.SetWndText (changed (text));
        std::string all;
        for (const std::string& each : splitPathList (text))
            CuAppendFormat (all, all.empty () ? "\"[*]\"" : " \"[*]\"", changed (each));
        edit.SetWndText (all);
    }
};

// ---- Its controls

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    const bool browses = variable.As<Path> ()->type != Path::Type::Any;
    return std::max (heights.Edit (), browses ? CwSetVarHeights::sideButton : 0);
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const Path& path = *variable.As<Path> ();
    const bool browses = path.type != Path::Type::Any, insertsVariables = path.insert != Path::Insert::No;

    CmCompoData& form = make.Form ();
    CmCompoDataEdit& box = CmCompoDataEdit::New (form, &variable);
    CmCompoDataBuild::Line line = make.StartLine (item, box, 0, browses + insertsVariables);
    if (auto* const edit = dynamic_cast<QLineEdit*> (box.Window ()))
        CuStuff::TakeFileAddresses (*edit);
    if (insertsVariables)
    {
        CmCompoDataMenuButton& menu =
            form.Own (std::make_unique<CmCompoDataVariablesButton> (form, line.field, "", &variable));
        make.AddCompanion (variable, menu);
        menu.Create ({}, CmStyle::TabStop, make.NextPlace (line), make.Parent (), make.NextId ());
        menu.SetToolTip (CuPickText ({"Variablen-Ersatz", "Variables"}));
        menu.SetMenuButtonIcon (platform::iconOf (variablesIcon));
    }
    if (browses)
    {
        const bool isFile = path.type == Path::Type::File;
        line.field.browse = [&form, &box, &path, browse = isFile ? browseFile : browseFolder]
        { browse (form.ParentWindow (), box, path); };
        make.AddButton (line, isFile ? fileIcon : folderIcon, {"Durchsuchen", "Browse"}, line.field.browse);
    }
    return make.Finish (line);
}
}

const CwSetVarKind CmCompoDataKinds::Path {.define = define,
                                           .hint = hint,
                                           .check = check,
                                           .valueOf = valueOf,
                                           .height = height,
                                           .build = build,
                                           .isText = true,
                                           .isName = true};
