// What the script libraries of a program bring besides their sources, and calls into those that it does not name
// itself.
#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "script/builtins/common.h"
#include "script/loading/CwSProgram.h"

bool Func_GetQtbFile (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    if (const CwSLibBinFile* const file = call.engine->Program ()->FindLibraryBinFile (call.Text (0)))
        return call.Return (file->GetPath ());
    if (const std::string otherwise = CwSPathOf (call.Text (1)); CuDrive::FileExists (otherwise))
        return call.Return (otherwise);
    return CuFail (14760,
                   {"Keine der vom aktuellen Skript geladenen QTZ-Bibliotheken definiert eine Binärdatei mit der "
                    "Kennung \"[*]\".",
                    "None of the QTZ libraries loaded by the current script defines a binary file with id \"[*]\"."},
                   call.Text (0));
}

bool Func_GetDynamicQtbFiles (CwSCall& call)
{
    CwSList& files = call.result.Create<CwSMultiSz> ();
    if (!call.checkOnly)
        for (const CwSProgram::Library& library : call.engine->Program ()->libraries)
            if (library.isFromList)
                files.AddString (library.path);
    return true;
}

// Libraries that a list or a pattern has found are called by a rule: each may have a function that is named after it.
bool Func_CallDynamicQtb (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    for (const CwSProgram::Library& library : call.engine->Program ()->libraries)
    {
        const CwSScriptFunction* const function =
            library.isFromList ? call.engine->FindFunction (library.name + std::string (call.Text (0))) : nullptr;
        if (!function)
            continue;
        std::optional<CuMsgSuppress> quiet;
        if (call.Bool (1))
            quiet.emplace ();
        CwSValue result;
        if (!call.engine->CallScriptFunction (*function, call.From (2), result) &&
            (!quiet || call.engine->HasEnded ()))
            return false;
    }
    return true;
}
