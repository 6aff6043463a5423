// Values on their way between controls and the world outside, and the programs that may refuse them.
#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "base/CwThread.h"
#include "files/CuDrive.h"
#include "files/CuFile.h"
#include "files/CuPath.h"
#include "files/CuTempName.h"
#include "forms/definition/CwSetVarDefinition.h"
#include "platform/files/drives.h"
#include "platform/names.h"
#include "platform/ui/windows.h"
#include "programs/CuProcess.h"
#include "settings/CuCrypt.h"
#include "settings/CwReg.h"
#include "text/CuLineEnds.h"
#include "text/CuSimpleHtml2Rtf.h"
#include "text/CuSimpleRtf2Html.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <unordered_set>

using namespace CwSetVarData;

namespace
{
constexpr std::string_view inTheClear = "-";

const std::string& textOf (const CwSetVarInput& input)
{
    return std::get<std::string> (input.value);
}

// ---- From a control

std::optional<std::string> chosenValues (const Choice& data, const CwSetVarInput& input)
{
    if (const int* const place = std::get_if<int> (&input.value))
    {
        if (*place == -1)
            return "";
        return *place >= 0 && static_cast<std::size_t> (*place) < data.values.size ()
                   ? std::optional (data.values[static_cast<std::size_t> (*place)])
                   : std::nullopt;
    }
    const std::string& marks = textOf (input);
    std::vector<std::string> chosen;
    for (std::size_t i = 0; i < std::min (marks.size (), data.values.size ()); ++i)
        if (marks[i] == '1')
            chosen.push_back (data.values[i]);
    return CuJoinEscaped (chosen, data.delimiter, '\\');
}

std::string onOneLine (std::string_view text, char lineBreak)
{
    std::string line;
    for (std::size_t i = 0; i < text.size (); ++i)
        if (!text.substr (i).starts_with ("\r\n"))
            line += text[i];
        else
        {
            line += lineBreak;
            ++i;
        }
    return line;
}

void keepHistory (const TextStore& data, const std::vector<std::string>& entries)
{
    const CuMsgSuppress quiet; // the value is good without it
    const std::string text = CuJoinEscaped (entries, '|', '\\');
    if (!data.IsFile ())
        entries.empty () ? CwReg::DeleteValue (data.store) : CuRegSetStr (data.store, text);
    else if (entries.empty ())
        CuDrive::DeleteFile (data.store);
    else
        CuFile::WriteAllText (data.store, text);
}

std::string pathValue (const Path& data, const std::string& text)
{
    if (data.dialog == Path::Dialog::OpenMulti && text.starts_with ('"'))
    {
        std::string paths;
        for (const std::string& path : CwSetVarDefinition::SplitPathList (text))
            CuAppendFormat (paths, paths.empty () ? "\"[*]\"" : " \"[*]\"", pathValue (data, path));
        return paths;
    }
    std::string path = CuPath::FromHostForm (text);
    const bool needsExtension = !data.defaultExtension.empty () && data.type == Path::Type::File &&
                                !CuStuff::GetExtension (path) && !CuDrive::FileExists (path);
    return needsExtension ? CuStuff::SetExtension (path, data.defaultExtension, false) : path;
}

std::optional<std::string> richValue (const RichEdit& data, const std::string& text)
{
    if (data.content != RichEdit::Content::SimpleHtml)
        return text;
    CuSimpleRtf2Html html;
    return html.Tokenize (text) ? std::optional (std::string (html.Text ())) : std::nullopt;
}

std::optional<std::string> valueOf (const CwSetVarVar& variable, const CwSetVarInput& input, CuEnvelope keyMode)
{
    if (const auto* const data = variable.As<Bool> ())
        return std::get<int> (input.value) ? data->on : data->off;
    if (const auto* const data = variable.As<Choice> (); data && variable.kind != CwSetVarKind::EditCombo)
        return chosenValues (*data, input);

    const std::string& text = textOf (input);
    if (variable.As<ComputerName> ())
        return CuStrUpperCopy (text);
    if (const auto* const data = variable.As<Path> (); data && variable.kind == CwSetVarKind::Path)
        return pathValue (*data, text);
    if (const auto* const data = variable.As<MultiText> ())
        return onOneLine (text, data->isQtz ? '\n' : CwSetVarLineBreak);
    if (const auto* const data = variable.As<TextStore> ())
    {
        std::vector<std::string> items = CuSplitEscaped (text, '|', '\\');
        std::string value (CuSkipBlanks (items.front ()));
        items.erase (items.begin ());
        keepHistory (*data, items);
        return value;
    }
    if (const auto* const data = variable.As<Password> ())
    {
        const std::string password = CuSplitEscaped (text, '|', '\\').front ();
        return data->key == inTheClear ? password : CuCrypt::EncryptText (data->key, password, keyMode);
    }
    if (const auto* const data = variable.As<RichEdit> ())
        return richValue (*data, text);
    return text;
}

// ---- By a program

// It gets the value, the name of the variable and the name of a file for what it has to say.
bool passesProgram (const CwSetVarVar& variable, const std::string& value)
{
    const std::string file = CuPath::MakeTempName (CuTempName::InTempDir);
    const auto hostFile = platform::hostPath ({file});
    if ((CuDrive::FileExists (file) && !CuDrive::DeleteFileForced (file)) || !hostFile)
        return CuFail (10826, {"Fehler beim Löschen der temporären Ausgabedatei zur Überprüfung der Variablen.",
                               "Couldn't delete the temporary file used for validation of a variable."});
    CuStuff::StartResult result;
    CwThread program (
        [&] (const CwStopSignal&)
        {
            result = CuStuff::StartProcess (
                CuPath::FromHostForm (variable.checkCommand),
                std::vector<std::string> {value, variable.config, platform::fromHostText (*hostFile)},
                CuStuff::StartHidden | CuStuff::StartWait);
            return true;
        });
    program.Start ();
    program.Stop (0); // the windows live meanwhile
    if (!result)
        return CuFail (10825, {"Das externe Programm zur Überprüfung der Variable konnte nicht aufgerufen werden.",
                               "Couldn't start the external program for validation of a variable."});
    std::string complaint;
    {
        const CuMsgSuppress quiet;
        if (CuDrive::FileExists (file))
        {
            if (result.exitCode != 0)
                complaint = CuFile::ReadAllLines (file).value_or ("");
            CuDrive::DeleteFileForced (file);
        }
    }
    if (result.exitCode == 0)
        return true;
    if (complaint.empty ())
        complaint = CuPickText ({"Der eingegebene Wert ist unzulässig.", "Invalid input data."});
    return CuFail (10827, complaint);
}

// ---- To a control

int placeOf (const Choice& data, std::string_view value)
{
    const auto found =
        std::ranges::find_if (data.values, [value] (const std::string& entry) { return CuStrIEqual (entry, value); });
    return found == data.values.end () ? -1 : static_cast<int> (found - data.values.begin ());
}

CwSetVarRaw choiceState (const CwSetVarVar& variable, const Choice& data, const std::string* value)
{
    if (variable.kind == CwSetVarKind::EditCombo)
        return value ? *value : std::string ();
    const bool isList = variable.kind == CwSetVarKind::List;
    if (!isList || data.isSingle)
        return value ? placeOf (data, *value) : isList ? 0 : -1; // a list has something chosen
    const std::vector<std::string> items =
        value && !value->empty () ? CuSplitEscaped (*value, data.delimiter, '\\') : std::vector<std::string> ();
    std::unordered_set<std::string_view, CuNameHash, CuNameEqual> chosen (items.begin (), items.end ());
    std::string marks;
    for (const std::string& each : data.values)
        marks += chosen.erase (each) ? '1' : '0';
    return marks;
}

std::string onLines (std::string_view text)
{
    std::string lines (text);
    std::ranges::replace (lines, CwSetVarLineBreak, '\n');
    return CuWithCrLf (lines);
}

CwSetVarRaw stateOf (const CwSetVarVar& variable, const std::string* value)
{
    if (const auto* const data = variable.As<Bool> ())
        return value && CuStrIEqual (*value, data->on) ? 1 : 0;
    if (const auto* const data = variable.As<Choice> ())
        return choiceState (variable, *data, value);
    if (variable.As<Groupbox> () || variable.As<Line> ())
        return "1";
    if (variable.As<Label> ())
        return "";
    if (const auto* const data = variable.As<TextStore> ())
    {
        std::vector<std::string> items {value ? *value : std::string ()};
        items.insert (items.end (), data->history.begin (), data->history.end ());
        return CuJoinEscaped (items, '|', '\\');
    }
    if (!value)
        return "";
    if (variable.As<MultiText> ())
        return onLines (*value);
    if (const auto* const data = variable.As<Password> (); data && data->key != inTheClear && !value->empty ())
    {
        const CuMsgSuppress quiet;
        return CuCrypt::DecryptText (data->key, *value).value_or ("");
    }
    if (const auto* const data = variable.As<RichEdit> (); data && data->content == RichEdit::Content::SimpleHtml)
    {
        CuSimpleHtml2Rtf rtf;
        rtf.Tokenize (*value);
        return std::string (rtf.Text ());
    }
    return *value;
}

bool replaceEntries (CwSetVarVar& variable, bool isSuitable, std::string_view function, std::string_view display,
                     std::string_view values)
{
    if (isSuitable && variable.item)
        return CwSetVarDefinition::CheckDisplayValues (*variable.As<Choice> (), display, values);
    return CuFail (10837,
                   {"Die Funktion \"[*]\" kann für dieses Objekt nicht aufgerufen werden.",
                    "The function \"[*]\" cannot be called for this object."},
                   function);
}
}

std::optional<std::string> CwSetVarDefinition::GetValueFromControl (const CwSetVarVar& variable,
                                                                    const CwSetVarInput& input, bool validate) const
{
    if (validate && !ValidateInput (variable, input))
        return {};
    auto value = valueOf (variable, input, keyMode_);
    if (!value || !validate || variable.checkCommand.empty ())
        return value;
    const platform::InputBlock block (window_);
    return passesProgram (variable, *value) ? std::move (value) : std::nullopt;
}

CwSetVarDefinition::ControlState CwSetVarDefinition::ValueToControlState (const CwSetVarVar& variable,
                                                                          const std::optional<CwDataVar>& value) const
{
    ControlState state {.raw = stateOf (variable, value ? &value->value : nullptr)};
    if (!value)
        return state;
    state.isNull = value->isNull;
    state.extended = value->extended;
    if (variable.As<DateTime> () && CuSplit (value->value, '|').size () == 3)
        state.isNull = true;
    return state;
}

CwSetVarDefinition::ControlState CwSetVarDefinition::TakeInitialValue (CwSetVarVar& variable,
                                                                       std::optional<CwDataVar> value) const
{
    variable.initialValue = std::move (value);
    return ValueToControlState (variable, variable.ignoresInitialValue ? std::nullopt : variable.initialValue);
}

bool CwSetVarDefinition::CheckDisplayValues (Choice& choice, std::string_view display, std::string_view values)
{
    choice.display.clear ();
    choice.values.clear ();
    if (display.empty () && values.empty ())
        return true;
    std::vector<std::string> displayed = CuSplitEscaped (display, '|', '\\'),
                             internal = CuSplitEscaped (values, '|', '\\');
    if (displayed.size () != internal.size ())
        return CuFail (10810,
                       {"Die Anzahl der Anzeigestrings und der intern zugeordneten Werte stimmt nicht überein.",
                        "The number of display strings and internally used values does not match."});
    choice.display = std::move (displayed);
    choice.values = std::move (internal);
    return true;
}

bool CwSetVarDefinition::Combo_SetText (CwSetVarVar& variable, std::string_view display, std::string_view values)
{
    return replaceEntries (variable, variable.kind == CwSetVarKind::Combo || variable.kind == CwSetVarKind::EditCombo,
                           "Combo_SetText", display, values);
}

bool CwSetVarDefinition::List_SetText (CwSetVarVar& variable, std::string_view display, std::string_view values)
{
    return replaceEntries (variable, variable.kind == CwSetVarKind::List, "List_SetText", display, values);
}
