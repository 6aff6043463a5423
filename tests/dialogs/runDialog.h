// Runs a script that asks its user something, inside of the test that plays the user.
#pragma once

#include "dialogs/CmScriptAdd.h"
#include "messages.h"
#include "platform/files/files.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"

// What the script returns as a text, or its messages.
inline std::string runDialog (std::string_view statements)
{
    platform::replaceFile ({"C:\\ask.qtz"},
                           "FUNCTION Main () AS STRING\n" + std::string (statements) + "\nENDFUNCTION\n");
    takeMessages ();
    CmScriptAdd host ({});
    CwScript engine (CwScript::Globals::Lasting, &host);
    CwSProgram program;
    CwSValue result;
    if (!engine.LoadScriptFile ("C:\\ask.qtz", program) ||
        !engine.RunFunction (program, *engine.ParseFuncCall ("Main ()"), &result))
        return takeMessages ();
    return std::string (result.GetString ());
}
