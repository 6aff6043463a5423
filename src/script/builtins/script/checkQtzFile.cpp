// Checks a script for another one.
#include "script/catalogue/CwSBuiltins.h"
#include "script/engine/CwSCheckFile.h"
#include "script/engine/CwScript.h"

bool Func_CheckQtzFile (CwSCall& call)
{
    std::vector<CwSMsg> messages;
    const bool isWhole = call.checkOnly || CheckScriptFile (call.engine->Host (), call.Text (0), messages);
    call.result.SetString (FormatMessageList (messages, CwSMsg::Severity::Warning));
    return ReportCheckMessages (messages) && isWhole;
}
