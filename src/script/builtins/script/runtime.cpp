// What a script asks of the engine that runs it.
#include "report/CuMsgSink.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwScript.h"

#include <utility>

namespace
{
// While one lives, only built-ins that a text from outside may call can be called.
class SystemAccessDenied
{
public:
    explicit SystemAccessDenied (CwScriptAdd& host) : host_ (host), before_ (host.SetSystemAccessDenied (true)) {}
    ~SystemAccessDenied () { host_.SetSystemAccessDenied (before_); }
    SystemAccessDenied (const SystemAccessDenied&) = delete;
    SystemAccessDenied& operator= (const SystemAccessDenied&) = delete;

private:
    CwScriptAdd& host_;
    const bool before_;
};
}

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

// The expression knows nothing of the script that asks: it runs in an engine of its own.
bool Func_ExecuteExpr (CwSCall& call)
{
    call.result.Wrap ();
    if (call.checkOnly)
        return true;
    const SystemAccessDenied denied (call.engine->Host ());
    CwScript engine (CwScript::Globals::Lasting, *call.engine);
    CwSValue value, copy;
    const CwSExpr* const expression = engine.ParseExpr (call.Text (0));
    if (!expression || !engine.EvalCall (*expression, &value))
        return false;
    value.UnwrapAll ();
    if (!copy.CopyFrom (value))
        return false;
    call.result.SetAny (copy);
    return true;
}
