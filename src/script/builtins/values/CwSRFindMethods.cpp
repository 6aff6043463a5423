// The methods that scripts call on registry searches.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "script/builtins/files/Progress.h"
#include "script/builtins/values/CwSRFind.h"
#include "script/value/CwSBinary.h"
#include "script/value/CwSRegValue.h"
#include "script/value/CwSStructMan.h"

namespace
{
CwSRFind& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSRFind> ();
}

bool getAny (const CwSRFind& search, CwSValue& result)
{
    const std::optional<CwRegValue> value = search.GetValue ();
    if (value)
        result.SetAny (CwSFromRegValue (*value));
    return value.has_value ();
}
}

bool Func_RFind_FindFirstKey (CwSCall& call)
{
    return call.ReturnBool (receiver (call).FindFirst (call.Text (0), true));
}

bool Func_RFind_FindFirstEntry (CwSCall& call)
{
    return call.ReturnBool (receiver (call).FindFirst (call.Text (0), false));
}

bool Func_RFind_FindEntry (CwSCall& call)
{
    return call.ReturnBool (receiver (call).FindEntry (call.Text (0), call.Text (1)));
}

bool Func_RFind_FindFirstEntryInKey (CwSCall& call)
{
    return call.ReturnBool (receiver (call).FindFirstEntryInKey (call[0].Get<CwSRFind> ()));
}

bool Func_RFind_FindNext (CwSCall& call)
{
    return call.ReturnBool (receiver (call).FindNext ());
}

bool Func_RFind_Name (CwSCall& call)
{
    return call.Return (receiver (call).GetName ());
}

bool Func_RFind_Type (CwSCall& call)
{
    return call.Return (receiver (call).GetType ());
}

bool Func_RFind_Get (CwSCall& call)
{
    return getAny (receiver (call), call.result);
}

bool Func_RFind_GetS (CwSCall& call)
{
    return call.Return (receiver (call).GetS ());
}

bool Func_RFind_GetDW (CwSCall& call)
{
    return call.Return (receiver (call).GetDW ());
}

bool Func_RFind_GetMS (CwSCall& call)
{
    return CwSReturnTexts (call, receiver (call).GetMS ());
}

bool Func_RFind_GetBin (CwSCall& call)
{
    const std::optional<CwRegValue> value = receiver (call).GetValue ();
    if (value)
        call.result.Create<CwSBinary> (value->GetRawData ());
    return value.has_value ();
}

bool Func_RFind_GetPlaceHolder (CwSCall& call)
{
    return call.Return (receiver (call).GetPlaceHolder ());
}

bool Func_RFind_DeleteCmd (CwSCall& call)
{
    return call.ReturnBool (receiver (call).DeleteCmd ());
}

bool Func_RFind_LoadFile (CwSCall& call)
{
    constexpr std::int64_t placeholders = 0x40000000, keepDelete = 0x20000000, sources = 0x1FFFFFFF;
    const std::optional<std::int64_t> mode = call.UInt32 (1);
    if (!mode)
        return false;
    CwSRFind::LoadOptions options {.withPlaceholders = (*mode & placeholders) != 0,
                                   .keepDeleteCommands = (*mode & keepDelete) != 0,
                                   .sources = static_cast<unsigned> (*mode & sources)};
    if (call.engine)
        options.progress = CwSProgress (call, *mode);
    if (call.Has (2))
        options.variables = call[2].Get<CwSMap> ().ToNameValueList ();
    return receiver (call).LoadFile (CwSPathOf (call.Text (0)), options);
}

bool Func_RFind_UnloadFile (CwSCall& call)
{
    receiver (call).Unload ();
    return true;
}

bool Func_RFind_ActElem (CwSCall& call)
{
    const CwSRFind& search = receiver (call);
    const std::optional<std::string> name = search.GetName ();
    if (!name)
        return false;
    CwSStruct& element = call.result.Create<CwSStruct> (CwSStructMan::Builtin ("ccRFind"));
    element.SetMember ("sName", CwSValue::String (*name));

    // A key has no more than its name, and a placeholder no value.
    std::optional<std::int64_t> type;
    {
        const CuMsgSuppress quiet;
        type = search.GetType ();
        element.SetMember ("sPlaceHolder", CwSValue::String (search.GetPlaceHolder ().value_or (std::string ())));
    }
    element.SetMember ("iType", CwSValue::Integer (type.value_or (0)));
    CwSValue value;
    if (type && !search.IsAtPlaceHolder ())
    {
        if (!getAny (search, value))
            return false;
        element.SetMember ("aValue", value);
    }
    return true;
}
