// Checks a script for another one.
#include "script/builtins/common.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwSCheckFile.h"
#include "script/engine/CwScript.h"

bool Func_CheckQtzFile (CwSCall& call)
{
    const std::string file = CwSCodePath (call, 0);
    std::vector<CwSMsg> messages;
    const bool isWhole = call.checkOnly || CheckScriptFile (call.engine->Host (), file, messages);
    call.result.SetString (FormatMessageList (messages, CwSMsg::Severity::Warning));
    return ReportCheckMessages (messages) && isWhole;
}
