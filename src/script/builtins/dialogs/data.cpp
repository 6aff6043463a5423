// Dialogs that a definition describes: the user fills in a form.
#include "base/CuListText.h"
#include "files/CuDrive.h"
#include "files/CuTempName.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "script/builtins/dialogs/dialogs.h"
#include "script/builtins/values/CwSIni.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSTree.h"

#include <algorithm>

namespace
{
// Members that are no arrays of five texts come from a structure that the script has read from a text.
std::optional<CuDataButtons> readButtons (const CwSValue& structure)
{
    const auto members = CwSReadStruct (structure, "ccDialogButtons"); // OK, clear, defaults, help, cancel
    if (!members)
        return std::nullopt;
    CuDataButtons buttons;
    const auto take = [&] (std::size_t member, std::array<std::string, 5>& texts)
    {
        const std::span<CwSValue> values = (*members)[member].Get<CwSArray> ().Values ();
        for (std::size_t i = 0; i < std::min (texts.size (), values.size ()); ++i)
            texts[i] = values[i].GetString ();
    };
    take (0, buttons.ok);
    take (4, buttons.cancel);
    buttons.clear = (*members)[1].GetString ();
    buttons.defaults = (*members)[2].GetString ();
    buttons.help = (*members)[3].GetString ();
    return buttons;
}

// Bits that follow each other for the host: the first eight, then no Escape, one label width, and only minimizing.
std::uint32_t optionsOf (std::int64_t flags)
{
    constexpr std::uint32_t plain = 0xFF, noEscape = 0x100, oneLabelWidth = 0x200, minimizeOnly = 0x800;
    const auto bits = static_cast<std::uint32_t> (flags);
    return (bits & plain) | (bits & noEscape) << 1 | (bits & oneLabelWidth) << 1 | (bits & minimizeOnly);
}

// A file for the time of a dialog.
struct TemporaryFile
{
    std::string name = CuPath::MakeTempName (CuTempName::InTempDir | CuTempName::Create);

    TemporaryFile () = default;
    TemporaryFile (const TemporaryFile&) = delete;
    TemporaryFile& operator= (const TemporaryFile&) = delete;
    ~TemporaryFile ()
    {
        const CuMsgSuppress quiet;
        CuDrive::DeleteFileForced (name);
    }
};

// The host's answer; nothing after a message. `call` may only be a check.
std::optional<bool> runDataDlg (CwSCall& call, std::size_t buttonsAt, int& pressed)
{
    constexpr std::int64_t useTemplateFile = 0x400;
    const auto flags = call.UInt32 (5), width = flags ? call.UInt32 (6) : std::nullopt;
    if (!width)
        return std::nullopt;
    auto* const ini = call.Given<CwSIni> (4);
    std::string file = ini ? std::string () : CwSCodePath (call, 0);
    if (call.checkOnly)
        return false;
    if (!CwSCanAsk (*call.engine))
        return std::nullopt;

    CuNameValueList templates;
    const bool hasTemplates = call.Has (7) && !(*flags & useTemplateFile);
    if (hasTemplates)
        templates = call[7].Get<CwSMap> ().ToNameValueList ();
    std::optional<CuDataButtons> buttons;
    if (call.Has (buttonsAt) && !(buttons = readButtons (call[buttonsAt])))
        return std::nullopt;
    std::optional<TemporaryFile> temporary;
    if (ini)
    {
        file = temporary.emplace ().name;
        if (!ini->File ().SaveFile (file, false))
            return std::nullopt;
    }
    CwSDataDlgArgs arguments {.file = file,
                              .useTemplateFile = (*flags & useTemplateFile) != 0,
                              .templates = hasTemplates ? &templates : nullptr,
                              .section = call.Text (1),
                              .bitmap = call.Text (2),
                              .options = optionsOf (*flags),
                              .registryKey = call.GivenText (3),
                              .desiredWidth = static_cast<int> (*width),
                              .valueKey = call.Text (8),
                              .buttons = buttons ? &*buttons : nullptr};
    CwSWindows* const windows = call.engine->Host ().Windows ();
    const auto answer = windows ? windows->DataDlg (arguments) : std::nullopt;
    pressed = arguments.pressed;
    return answer;
}

// What both dialogs for tables have from the title on; the host sets the result.
std::optional<CwSTableInputDlgArgs> readTableInput (const CwSCall& call, CwCfgFile& definition, std::size_t first)
{
    constexpr std::int64_t noLimit = 0x7FFFFFFF;
    const auto minimum = call.Int32 (first + 4), maximum = minimum ? call.Int32 (first + 5, noLimit) : std::nullopt;
    if (!maximum)
        return std::nullopt;
    return CwSTableInputDlgArgs {.result = call.result,
                                 .table = call[0].Get<CwSTable> (),
                                 .definition = definition,
                                 .section = call.Text (2),
                                 .title = call.Text (first),
                                 .header = call.Text (first + 1),
                                 .options =
                                     CnvTableInputFlags (static_cast<std::uint64_t> (call.Integer (first + 2, 2))),
                                 .bitmap = call.Text (first + 3),
                                 .minimum = static_cast<int> (*minimum),
                                 .maximum = static_cast<int> (*maximum),
                                 .registryKey = call.GivenText (first + 6),
                                 .label = call.Text (first + 7),
                                 .display = call.Given<CwSMap> (first + 8),
                                 .hiddenColumns = call.Given<CwSList> (first + 9)};
}
}

bool Func_DataDlg (CwSCall& call)
{
    constexpr std::size_t none = 9;
    int pressed = 0;
    const auto answer = runDataDlg (call, none, pressed);
    return call.ReturnBool (answer);
}

bool Func_DataDlgEx (CwSCall& call)
{
    int pressed = 0;
    const auto answer = runDataDlg (call, 9, pressed);
    call.result.SetInteger (pressed);
    return answer.has_value ();
}

bool Func_ConfigDlg (CwSCall& call)
{
    call.result.SetBool (false);
    const auto source = call.UInt32 (1, 1), target = source ? call.UInt32 (2, 2) : std::nullopt;
    if (!target || call.checkOnly)
        return target.has_value ();
    return CwSCanAsk (*call.engine) && CwScriptAdd::FailUnsupported ();
}

bool Func_ExplorerDlg (CwSCall& call)
{
    constexpr std::int64_t filesInTree = 2048;
    CwSTable& result = call.result.Create<CwSTable> (CwSTypeDesc::InitTable (CwSType::String, 3));
    const auto flags = call.UInt32 (6), lines = flags ? call.Int32 (8) : std::nullopt;
    const auto minSelect = lines ? call.Int32 (9) : std::nullopt;
    const auto treeWidth = minSelect ? call.Int32 (10) : std::nullopt;
    if (!treeWidth || call.checkOnly)
        return treeWidth.has_value ();
    const bool hasColumns = call.Has (2);
    CwSExplorerDlgArgs arguments {.result = result,
                                  .tree = call[0],
                                  .columns = hasColumns ? &call[2] : nullptr,
                                  .preset = call.Has (3) ? &call[3] : nullptr,
                                  .title = call.Text (4),
                                  .header = call.Text (5),
                                  .bitmap = call.Text (7),
                                  .flags =
                                      static_cast<std::uint32_t> (!hasColumns && *flags == 0 ? filesInTree : *flags),
                                  .registryKey = call.GivenText (1),
                                  .descriptionLines = static_cast<int> (*lines),
                                  .minSelect = static_cast<int> (*minSelect),
                                  .treeWidth = static_cast<int> (*treeWidth),
                                  .icon = call.Text (11),
                                  .openIcon = call.Text (12),
                                  .closedIcon = call.Text (13)};
    CwSWindows* const windows = CwSAsk (*call.engine);
    return windows && windows->ExplorerDlg (arguments);
}

bool Func_TableInputDlg (CwSCall& call)
{
    CwCfgFile definition;
    auto arguments = readTableInput (call, definition, 3);
    if (!arguments || call.checkOnly)
        return arguments.has_value ();
    arguments->defaults = call.Given<CwSList> (13);
    if (!CwSCanAsk (*call.engine) || !definition.OpenFile (CwSCodePath (call, 1)))
        return false;
    CwSWindows* const windows = call.engine->Host ().Windows ();
    return windows && windows->TableInputDlg (*arguments);
}

bool Func_TableStateDlg (CwSCall& call)
{
    CwCfgFile definition;
    const auto column = call.UInt32 (4);
    const auto common = column ? readTableInput (call, definition, 5) : std::nullopt;
    if (!common || call.checkOnly)
        return common.has_value ();
    CwSList menu;
    for (const CwSValue& line : std::as_const (call[3].Get<CwSList> ()).Values ())
    {
        const auto members = CwSReadStruct (line, "ccMenuLine");
        if (!members)
            return false;
        menu.Add (CwSMakeStruct ("ccMenuLine", {(*members)[0], (*members)[1], (*members)[2]}));
    }
    CwSTableStateDlgArgs arguments {*common, menu, static_cast<int> (*column) - 1};
    if (!CwSCanAsk (*call.engine) || !definition.OpenFile (CwSCodePath (call, 1)))
        return false;
    CwSWindows* const windows = call.engine->Host ().Windows ();
    return windows && windows->TableStateDlg (arguments);
}
