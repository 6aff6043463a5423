// What a script says to the world outside: lines on the standard output, and its log.
#include "platform/programs/process.h"
#include "report/CuConsole.h"
#include "script/builtins/script/CwSResultStore.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwScript.h"

bool Func_PrintLine (CwSCall& call)
{
    if (!call.checkOnly && !call.engine->IsSilent ())
        CuStuff::PrintConsoleLine (call.Text (0));
    return true;
}

bool Func_LogMsg (CwSCall& call)
{
    const auto kind = call.UInt32 (1, 0x200);
    return kind &&
           (call.checkOnly || call.engine->WriteScriptLog (call.Text (0), static_cast<std::uint32_t> (*kind)));
}

// For who watches the program in a debugger; anybody else sees nothing.
bool Func_OutputDebugString (CwSCall& call)
{
    if (!call.checkOnly)
        platform::writeDebugText (call.Text (0));
    return true;
}

bool Func_StoreResultMsg (CwSCall& call)
{
    return call.checkOnly || StoreResultMessage (static_cast<std::int32_t> (call.Integer (0)), call.Integer (1),
                                                 call.Text (2), call.Bool (3, true));
}
