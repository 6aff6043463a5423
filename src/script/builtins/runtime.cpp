// What a script asks of the engine that runs it.
#include "base/CuMsgSink.h"
#include "script/catalogue/CwSBuiltins.h"
#include "script/engine/CwScript.h"

bool Func_SetExitCode (CwSCall& call)
{
    const auto code = call.UInt32 (0);
    if (code && !call.checkOnly)
        CuMsgSink::SetExitCode (static_cast<std::uint32_t> (*code), true);
    return code.has_value ();
}

bool Func_Throw (CwSCall& call)
{
    const auto number = call.Int32 (1);
    if (!number || call.checkOnly)
        return number.has_value ();
    if (!call.Bool (2, true))
        call.engine->ReportShort ();
    return CuFail (static_cast<int> (*number), "[*]", call.Text (0));
}

bool Func_ParamIsDefault (CwSCall& call)
{
    call.result.SetBool (false);
    if (call.checkOnly)
        return true;
    const auto isDefault = call.engine->ParamIsDefault (call.Text (0));
    call.result.SetBool (isDefault.value_or (false));
    return isDefault.has_value ();
}

bool Func_IsSubScript (CwSCall& call)
{
    call.result.SetBool (call.engine->ExternalDepth () > 0);
    return true;
}
