// The methods that scripts call on lists.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "script/builtins/text/variableSources.h"
#include "script/engine/CwSCallTexts.h"
#include "script/value/CwSStringMode.h"
#include "settings/CuVariables.h"

namespace
{
CwSList& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSList> ();
}

// Scripts count from 1.
std::optional<std::int64_t> asIndex (std::optional<std::int64_t> position) noexcept
{
    return position ? std::optional (*position + 1) : std::nullopt;
}

// The first character, NUL for an empty text.
char firstOf (std::string_view text) noexcept
{
    return text.empty () ? '\0' : text[0];
}

bool insert (CwSCall& call, std::int64_t behind)
{
    const std::optional<std::int64_t> index = call.UInt32 (0);
    return index && receiver (call).InsertAt (*index + behind, CwSElementOf (call[1])) &&
           call.Return (*index + behind + 1);
}
}

bool Func_List_Add (CwSCall& call)
{
    return call.Return (asIndex (receiver (call).Add (CwSElementOf (call[0])))); // a LIST element by element
}

bool Func_List_Clear (CwSCall& call)
{
    receiver (call).Clear ();
    return true;
}

bool Func_List_Clone (CwSCall& call)
{
    return receiver (call).CopyFrom (call[0].Get<CwSList> (), CwSCopyFor::ThisThread);
}

bool Func_List_Filter (CwSCall& call)
{
    const std::optional<std::int64_t> group = call.UInt32 (0);
    return group && receiver (call).Filter (*group - 1, CwSElementOf (call[1]));
}

bool Func_List_Find (CwSCall& call)
{
    const std::optional<std::int64_t> start = call.UInt32 (1);
    return start && call.Return (asIndex (receiver (call).Find (CwSElementOf (call[0]), *start - 1)));
}

bool Func_List_GetNum (CwSCall& call)
{
    return call.Return (receiver (call).GetCount ());
}

bool Func_List_InsertAfter (CwSCall& call)
{
    return insert (call, 0);
}

bool Func_List_InsertBefore (CwSCall& call)
{
    return insert (call, -1);
}

bool Func_List_PlainString (CwSCall& call)
{
    return call.Return (receiver (call).PlainString (call.Text (0, "\n")));
}

bool Func_List_QuotedString (CwSCall& call)
{
    return call.Return (
        receiver (call).QuotedString (firstOf (call.Text (0, "|")), firstOf (call.Text (1, "\"")), call.Bool (2)));
}

bool Func_List_Remove (CwSCall& call)
{
    const std::optional<std::int64_t> index = call.UInt32 (0);
    return index && receiver (call).Remove (*index - 1);
}

bool Func_List_Sort (CwSCall& call)
{
    const bool ascending = call.Bool (0, true);
    const std::string_view callback = call.Text (1);
    if (callback.empty ())
        return receiver (call).Sort (ascending);
    return call.engine ? call.engine->SortList (receiver (call), ascending, callback)
                       : CuFail (14688, CwSUndefinedFunction, callback);
}

bool Func_StringList_Replace (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.UInt32 (2, 2);
    return mode && receiver (call).Replace (call.Text (0), call.Text (1), *mode == 1);
}

bool Func_StringList_CnvString (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.UInt32 (0);
    if (!mode)
        return false;
    for (CwSValue& value : receiver (call).Values ())
    {
        const std::optional<std::string> text = ConvertStringByMode (value.GetString (), *mode);
        if (!text)
            return false;
        value.SetString (*text);
    }
    return true;
}

bool Func_StringList_InsertVar (CwSCall& call)
{
    constexpr std::int64_t anywhere = 0x80000000; // not only whole pieces of a path
    const std::optional<std::int64_t> flags = call.UInt32 (1);
    return flags && receiver (call).InsertVar (call[0].Get<CwSMap> ().ToNameValueList (), !(*flags & anywhere),
                                               CwSChar (call, 2, '%'));
}

bool Func_StringList_ReplaceVar (CwSCall& call)
{
    const std::optional<std::int64_t> sources = call.UInt32 (0, CuStuff::AllSources);
    if (!sources)
        return false;
    const CuNameValueList own = call.Has (1) ? call[1].Get<CwSMap> ().ToNameValueList () : CuNameValueList ();
    return receiver (call).ReplaceVar (CwSVariableSources (call, *sources), own, CwSChar (call, 2, '%'));
}
