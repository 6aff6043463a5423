// Runs a script inside of the test, for what a script cannot see of its own effects.
#pragma once

#include "messages.h"
#include "platform/files/files.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"

// The statements become the function Main; more may follow behind it. Gives the messages.
inline std::string runScript (std::string_view statements, std::string_view rest = {})
{
    platform::replaceFile ({"C:\\main.qtz"},
                           "FUNCTION Main\n" + std::string (statements) + "\nENDFUNCTION\n" + std::string (rest));
    takeMessages ();
    CwScript engine;
    engine.logFilter = 0;
    CwSProgram program;
    if (engine.LoadScriptFile ("C:\\main.qtz", program))
        engine.RunFunction (program, *engine.ParseFuncCall ("Main ()"));
    return takeMessages ();
}
