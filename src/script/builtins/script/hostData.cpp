// What a script shares with the program that runs it, with its forms and with other scripts of the same host.
#include "base/CuFail.h"
#include "script/builtins/common.h"
#include "script/engine/CwSWindows.h"
#include "script/parser/CwSMsg.h"

// ---- Data variables: what forms begin with, and what has been entered there

bool Func_DataClear (CwSCall& call)
{
    if (!call.checkOnly)
        call.engine->Host ().dataVariables.Clear ();
    return true;
}

bool Func_SetDataVar (CwSCall& call)
{
    if (!call.checkOnly)
        call.engine->Host ().dataVariables.Set (
            call.Text (0), {std::string (call.Text (1)), call.Bool (2),
                            call.Has (3) ? std::optional (std::string (call.Text (3))) : std::nullopt});
    return true;
}

namespace
{
const CwDataVar* findVariable (const CwSCall& call)
{
    static const CwDataVar none;
    if (call.checkOnly)
        return &none;
    const CwDataVar* const value = std::as_const (call.engine->Host ().dataVariables).Find (call.Text (0));
    if (!value)
        CuFail (14666, {"Undefinierte Datenvariable \"[*]\"", "Undefined data variable \"[*]\""}, call.Text (0));
    return value;
}
}

bool Func_GetDataVar (CwSCall& call)
{
    const CwDataVar* const value = findVariable (call);
    return value && call.Return (value->value);
}

bool Func_GetDataVarEx (CwSCall& call)
{
    const CwDataVar* const value = findVariable (call);
    if (value)
        call.result = CwSMakeStruct ("ccDataVar", {CwSValue::String (value->value), CwSValue::Bool (value->isNull),
                                                   CwSValue::String (value->extended.value_or (""))});
    return value;
}

// ---- Data globals

bool Func_SetDataGlobal (CwSCall& call)
{
    return call.checkOnly || call.engine->Host ().SetDataGlobal (call.Text (0), call[1]);
}

bool Func_GetDataGlobal (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const CwSValue* const value = call.engine->Host ().GetDataGlobal (call.Text (0));
    if (!value)
        return CuFail (14761, {"Undefinierte Variable \"[*]\"", "Undefined variable \"[*]\""}, call.Text (0));
    if (!call.result.CopyFrom (*value))
        return false;
    call.result.Wrap ();
    return true;
}

// ---- How the run ends when the machine or the user's session has to

bool Func_SetFinishParam (CwSCall& call)
{
    CwSFinishParam param;
    const auto type = call.UInt32 (0, param.type), delay = call.UInt32 (2), mode = call.UInt32 (3);
    if (!type || !delay || !mode)
        return false;
    param.type = static_cast<int> (*type);
    param.canCancel = call.Bool (1);
    param.delay = static_cast<int> (*delay);
    param.mode = static_cast<int> (*mode);
    param.title = call.Text (4);
    param.text = call.Text (5);
    if (!call.checkOnly)
        call.engine->SetFinishParam (param);
    return true;
}

bool Func_GetFinishParam (CwSCall& call)
{
    const CwSFinishParam param = call.checkOnly ? CwSFinishParam () : call.engine->OwnFinishParam ();
    call.result =
        CwSMakeStruct ("ccFinishParam", {CwSValue::Integer (param.type), CwSValue::String (param.GetTitle ()),
                                         CwSValue::String (param.GetText ()), CwSValue::Bool (param.canCancel),
                                         CwSValue::Integer (param.delay), CwSValue::Integer (param.mode)});
    return true;
}

// ---- Questions to the host

bool Func_IsSubQtk (CwSCall& call)
{
    call.result.SetBool (false);
    return call.checkOnly || CwScriptAdd::FailUnsupported ();
}

bool Func_SetDefaultData (CwSCall& call)
{
    return call.checkOnly || CwScriptAdd::FailUnsupported ();
}

bool Func_CheckDataFile (CwSCall& call)
{
    const std::string file = CwSCodePath (call, 0);
    std::vector<CwSMsg> messages;
    CwSWindows* const windows = call.checkOnly ? nullptr : call.engine->Host ().Windows ();
    const bool isWhole = windows ? windows->CheckDataFile (file, false, call.Text (1), messages) : call.checkOnly;
    call.result.SetString (FormatMessageList (messages, CwSMsg::Severity::Warning));
    return ReportCheckMessages (messages) && isWhole;
}
