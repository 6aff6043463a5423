// The methods that scripts call on connections to the management data.
#include "script/builtins/values/CwSAccountData.h"
#include "script/builtins/values/CwSWmi.h"
#include "script/catalogue/CwSFuncDef.h"

namespace
{
CwSWmi& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSWmi> ();
}

// A structure for the results may stand before the parameters.
bool callMethod (CwSCall& call, std::string_view path, std::size_t first)
{
    std::span<const CwSValue> items = call.From (first);
    CwSDynStruct* results = nullptr;
    if (!items.empty () && items[0].GetEffectiveType () == CwSType::DynStruct)
    {
        results = &items[0].Get<CwSDynStruct> ();
        items = items.subspan (1);
    }
    return receiver (call).CallMethod (call.Text (0), call.Text (1), path, items, results);
}
}

bool Func_Wmi_Connect (CwSCall& call)
{
    const std::optional<std::int64_t> decrypt = call.UInt32 (3), level = call.UInt32 (4);
    std::string user (call.Text (1)), password (call.Text (2));
    return decrypt && level && DecryptAccountData (*decrypt & (DecryptUser | DecryptPassword), user, password) &&
           receiver (call).Connect (call.Text (0), user);
}

bool Func_Wmi_GetConnection (CwSCall& call)
{
    return call.Return (receiver (call).GetConnection ());
}

bool Func_Wmi_FindFirst (CwSCall& call)
{
    bool found = false;
    const bool ok = receiver (call).FindFirst (call.Text (0), found);
    call.result.SetBool (found);
    return ok;
}

bool Func_Wmi_FindNext (CwSCall& call)
{
    call.result.SetBool (receiver (call).FindNext ());
    return true;
}

bool Func_Wmi_Get (CwSCall& call)
{
    const bool ok = receiver (call).Get (call.Text (0), call.result);
    call.result.Wrap ();
    return ok;
}

bool Func_Wmi_GetNames (CwSCall& call)
{
    return receiver (call).GetNames (call.result.Create<CwSMultiSz> ());
}

bool Func_Wmi_GetObject (CwSCall& call)
{
    return receiver (call).GetObject (call.Text (0));
}

bool Func_Wmi_CallMethod (CwSCall& call)
{
    return callMethod (call, {}, 2);
}

bool Func_Wmi_CallObjectMethod (CwSCall& call)
{
    return callMethod (call, call.Text (2), 3);
}
