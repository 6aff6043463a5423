// Choosing from what the script offers: lists, tables and trees; keys of the registry, systems and languages.
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "script/builtins/dialogs/dialogs.h"
#include "script/value/CwSTable.h"

namespace
{
CwSList& makeList (CwSValue& result, CwSTypeDesc element)
{
    return result.Create<CwSList> (CwSTypeDesc::InitList (element));
}

// The settings that all these dialogs have, from their second parameter on; nothing after a message.
std::optional<CwSWindows::ListChoice> readChoice (const CwSCall& call)
{
    const auto minSelect = call.Int32 (5, 1);
    if (!minSelect)
        return std::nullopt;
    return CwSWindows::ListChoice {.title = call.Text (1),
                                   .header = call.Text (2),
                                   .bitmap = call.Text (4),
                                   .options = CnvListFlags (static_cast<std::uint64_t> (call.Integer (3, 3))),
                                   .minSelect = static_cast<int> (*minSelect),
                                   .registryKey = call.GivenText (6),
                                   .selected = call.Given<CwSList> (7)};
}

// Trees have other defaults, and lines that describe what is chosen.
std::optional<CwSWindows::ListChoice> readTreeChoice (const CwSCall& call, std::uint64_t clear, std::uint64_t set)
{
    const auto lines = call.Int32 (6, 3);
    if (!lines)
        return std::nullopt;
    return CwSWindows::ListChoice {
        .title = call.Text (1),
        .header = call.Text (2),
        .bitmap = call.Text (4),
        .options = CnvTreeFlags ((static_cast<std::uint64_t> (call.Integer (3, 2)) & ~clear) | set),
        .registryKey = call.GivenText (5),
        .descriptionLines = static_cast<int> (*lines)};
}

// Two bits; both and neither of them mean the same.
CwSDialogMode modeOf (std::int64_t type)
{
    return (type & 3) == 1 ? CwSDialogMode::First : (type & 3) == 2 ? CwSDialogMode::Second : CwSDialogMode::Both;
}

constexpr std::uint64_t multiple = 1;
}

bool Func_ListDlg (CwSCall& call)
{
    CwSList& result = makeList (call.result, CwSType::Integer);
    const auto choice = readChoice (call);
    if (!choice || call.checkOnly)
        return choice.has_value ();
    CwSWindows* const windows = CwSAsk (*call.engine);
    return windows && windows->ListDlg (call[0].Get<CwSList> (), *choice, result);
}

bool Func_TableDlg (CwSCall& call)
{
    CwSList& result = makeList (call.result, CwSType::Integer);
    const auto choice = readChoice (call);
    if (!choice || call.checkOnly)
        return choice.has_value ();
    CwSWindows* const windows = CwSAsk (*call.engine);
    return windows && windows->TableDlg (call[0].Get<CwSTable> (), *choice, result);
}

// The number of the row that was chosen: 0 after a cancel, -1 where nothing is selected.
bool Func_TreeDlg (CwSCall& call)
{
    call.result.SetInteger (0);
    const auto choice = readTreeChoice (call, multiple, 0);
    if (!choice || call.checkOnly)
        return choice.has_value ();
    CwSWindows* const windows = CwSAsk (*call.engine);
    if (!windows)
        return false;
    CwSValue chosen;
    CwSList& list = makeList (chosen, CwSType::Integer);
    const auto isConfirmed = windows->TreeDlg (call[0].Get<CwSTable> (), *choice, list);
    if (isConfirmed == true)
        call.result.SetInteger (list.GetCount () == 1 ? list.Values ()[0].GetInteger () : -1);
    return isConfirmed.has_value ();
}

bool Func_TreeMultiDlg (CwSCall& call)
{
    CwSList& result = makeList (call.result, CwSType::Integer);
    auto choice = readTreeChoice (call, 0, multiple);
    const auto minSelect = choice ? call.Int32 (7, 1) : std::nullopt;
    if (!minSelect || call.checkOnly)
        return minSelect.has_value ();
    CwSWindows* const windows = CwSAsk (*call.engine);
    if (!windows)
        return false;
    choice->minSelect = static_cast<int> (*minSelect);
    const auto isConfirmed = windows->TreeDlg (call[0].Get<CwSTable> (), *choice, result);
    if (isConfirmed == true && result.GetCount () == 0)
        result.Add (CwSValue::Integer (-1));
    return isConfirmed.has_value ();
}

bool Func_TreeListDlg (CwSCall& call)
{
    const CwSValue empty = CwSMakeStruct ("ccTreeResult");
    CwSList& result = makeList (call.result, CwSTypeDesc::InitFromValue (empty));
    auto choice = readTreeChoice (call, 0, 0);
    const auto minSelect = choice ? call.Int32 (7, 1) : std::nullopt;
    const auto treeWidth = minSelect ? call.Int32 (18) : std::nullopt;
    if (!treeWidth || call.checkOnly)
        return treeWidth.has_value ();
    choice->minSelect = static_cast<int> (*minSelect);

    CwSMultiSz values, chosen;
    if (const auto* const records = call.Given<CwSList> (19))
        for (const CwSValue& record : records->Values ())
        {
            const auto members = CwSReadStruct (record, "ccTreeResult"); // count, text, index
            if (!members)
                return false;
            values.AddString (
                CuJoinEscaped ({std::to_string ((*members)[0].GetInteger ()),
                                std::to_string ((*members)[2].GetInteger ()), (*members)[1].GetString ()},
                               '|', '\\'));
        }
    CwSWindows* const windows = CwSAsk (*call.engine);
    if (!windows)
        return false;

    CwSTreeListDlgArgs arguments {.tree = call[0].Get<CwSTable> (),
                                  .choice = *choice,
                                  .textPresets = call.Given<CwSList> (17),
                                  .treeWidth = static_cast<int> (*treeWidth),
                                  .values = call.Has (19) ? &values : nullptr,
                                  .result = chosen};
    for (std::size_t i = 0; i < arguments.texts.size (); ++i)
        arguments.texts[i] = call.GivenText (8 + i);
    const auto isConfirmed = windows->TreeListDlg (arguments);
    if (isConfirmed != true)
        return isConfirmed.has_value ();

    for (const CwSValue& text : chosen.Values ())
        if (const auto parts = CuSplitEscaped (text.GetString (), '|', '\\', true); parts.size () == 3)
            result.Add (CwSMakeStruct ("ccTreeResult",
                                       {CwSValue::Integer (CuStrToSInt64 (parts[0])), CwSValue::String (parts[2]),
                                        CwSValue::Integer (CuStrToSInt64 (parts[1]))}));
    if (chosen.GetCount () == 0)
        result.Add (
            CwSMakeStruct ("ccTreeResult", {CwSValue::Integer (0), CwSValue::String (""), CwSValue::Integer (-1)}));
    return true;
}

bool Func_RegDlg (CwSCall& call)
{
    CwSArray& result = call.result.Create<CwSArray> (CwSTypeDesc::InitArray ({2}, CwSType::String));
    const auto type = call.UInt32 (0);
    if (!type || call.checkOnly)
        return type.has_value ();
    CwSRegDlgArgs arguments {.result = result,
                             .mode = modeOf (*type),
                             .title = call.Text (1),
                             .header = call.Text (2),
                             .key = call.Text (3),
                             .entry = call.GivenText (4),
                             .excluded = call.Given<CwSList> (5),
                             .registryKey = call.GivenText (6)};
    CwSWindows* const windows = CwSAsk (*call.engine);
    return windows && windows->RegDlg (arguments);
}

bool Func_OsLangDlg (CwSCall& call)
{
    CwSList& result = makeList (call.result, CwSType::Integer);
    const auto type = call.UInt32 (0);
    if (!type || call.checkOnly)
        return type.has_value ();
    CwSOsLangDlgArgs arguments {.result = result,
                                .mode = modeOf (*type),
                                .title = call.Text (1),
                                .header = call.Text (2),
                                .languages = call.Given<CwSList> (4),
                                .withOldSystems = call.Bool (5),
                                .registryKey = call.GivenText (6)};
    // What the dialog itself has answered once may begin with the architecture.
    if (const auto* const systems = call.Given<CwSList> (3))
        for (const CwSValue& system : systems->Values ())
            arguments.systems.push_back (system.GetInteger ());
    if (arguments.systems.size () >= 3 && arguments.systems[0] == CwSOsLangDlgArgs::architectureMark)
    {
        arguments.architecture = arguments.systems[1];
        arguments.systems.erase (arguments.systems.begin (), arguments.systems.begin () + 2);
    }
    CwSWindows* const windows = CwSAsk (*call.engine);
    return windows && windows->OsLangDlg (arguments);
}

// Waits until programs have ended.
bool Func_ProcessDlg (CwSCall& call)
{
    call.result.SetBool (false);
    const auto timeout = call.UInt32 (4), delay = timeout ? call.UInt32 (5, 1) : std::nullopt;
    const auto flags = delay ? call.UInt32 (7) : std::nullopt;
    if (!flags || call.checkOnly)
        return flags.has_value ();
    const auto user = CwSUser (call, 10);
    if (!user)
        return false;
    CwSProcessDlgArgs arguments {.programs = call[0].Get<CwSTable> (),
                                 .title = call.Text (1),
                                 .header = call.Text (2),
                                 .bitmap = call.Text (3),
                                 .timeout = static_cast<std::uint32_t> (*timeout),
                                 .delay = static_cast<std::uint32_t> (*delay),
                                 .registryKey = call.GivenText (6),
                                 .flags = static_cast<std::uint32_t> (*flags),
                                 .lastSecondText = call.Text (8),
                                 .secondsText = call.Text (9),
                                 .domain = user->domain,
                                 .user = user->name,
                                 .sid = user->sid};
    if (arguments.programs.GetRowCount () == 0)
        return call.ReturnBool (true);
    CwSWindows* const windows = call.engine->Host ().Windows ();
    return windows && call.ReturnBool (windows->ProcessDlg (arguments));
}
