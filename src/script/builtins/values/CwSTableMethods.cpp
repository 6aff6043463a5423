// The methods that scripts call on tables. Scripts count from 1.
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSTable.h"

namespace
{
CwSTable& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSTable> ();
}

std::optional<std::int64_t> asIndex (std::optional<std::int64_t> position) noexcept
{
    return position ? std::optional (*position + 1) : std::nullopt;
}

bool insert (CwSCall& call, std::int64_t behind)
{
    const std::optional<std::int64_t> line = call.UInt32 (0);
    return line && call.Return (asIndex (receiver (call).InsertRow (*line + behind, call.From (1))));
}
}

bool Func_Table_Add (CwSCall& call)
{
    return call.Return (asIndex (receiver (call).AddRow (call.From (0))));
}

bool Func_Table_AdjustColumnCount (CwSCall& call)
{
    constexpr std::int64_t most = 1'000'000; // a number that a script got wrong must not fill the memory
    const std::optional<std::int64_t> columns = call.UInt32 (0);
    if (columns > most)
        return CwSFailParameter ("iCol", *columns);
    CwSValue table;
    if (!columns || !receiver (call).AdjustColumnCount (static_cast<std::uint32_t> (*columns), table))
        return false;
    call.result.SetAny (table);
    return true;
}

bool Func_Table_Clear (CwSCall& call)
{
    receiver (call).Clear ();
    return true;
}

bool Func_Table_Clone (CwSCall& call)
{
    return receiver (call).CopyFrom (call[0].Get<CwSTable> (), CwSCopyFor::ThisThread);
}

bool Func_Table_GetColumnTitle (CwSCall& call)
{
    const std::optional<std::int64_t> column = call.UInt32 (0);
    return column && call.Return (receiver (call).GetColumnTitle (*column - 1));
}

bool Func_Table_GetColumnType (CwSCall& call)
{
    const std::optional<std::int64_t> column = call.UInt32 (0);
    return column && call.Return (receiver (call).GetColumnType (*column - 1));
}

bool Func_Table_GetNum (CwSCall& call)
{
    return call.Return (receiver (call).GetRowCount ());
}

bool Func_Table_InsertAfter (CwSCall& call)
{
    return insert (call, 0);
}

bool Func_Table_InsertBefore (CwSCall& call)
{
    return insert (call, -1);
}

bool Func_Table_PlainString (CwSCall& call)
{
    return call.Return (receiver (call).PlainString (call.Text (0, "\n"), call.Text (1, "|")));
}

bool Func_Table_Remove (CwSCall& call)
{
    const std::optional<std::int64_t> line = call.UInt32 (0);
    return line && receiver (call).RemoveRow (*line - 1);
}

bool Func_Table_SetColumnTitle (CwSCall& call)
{
    const std::optional<std::int64_t> column = call.UInt32 (0);
    return column && receiver (call).SetColumnTitle (*column - 1, call.Text (1));
}

bool Func_Table_SetColumnType (CwSCall& call)
{
    const std::optional<std::int64_t> column = call.UInt32 (0), type = column ? call.UInt32 (1) : std::nullopt;
    return type && receiver (call).SetColumnType (*column - 1, *type);
}

bool Func_Table_Sort (CwSCall& call)
{
    const std::optional<std::int64_t> column = call.UInt32 (0);
    return column && receiver (call).Sort (*column - 1, call.Bool (1, true));
}
