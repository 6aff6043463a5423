// Making directories, renaming, and the current directory with the ones that a function comes back to.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "files/CuDesktopEntry.h"
#include "files/CuDrive.h"
#include "system/CuSystemDirs.h"

bool Func_MakeDir (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    if (path.empty () && !call.checkOnly)
        return CuFail (10162,
                       {"Für das Verzeichnis wurde kein Name angegeben.", "No name was given for the directory."});
    return call.checkOnly || CuDrive::CreateDirectory (path);
}

bool Func_Rename (CwSCall& call)
{
    const std::string from = CwSPath (call, 0), to = CwSPath (call, 1);
    return call.checkOnly || CuDrive::MoveFile (from, CuStuff::PlaceOfLink (to, from));
}

bool Func_Cd (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    if (call.checkOnly)
        return true;
    call.result.SetString (CuStuff::GetCurrentDirectory ());
    return path.empty () || CuStuff::SetCurrentDirectory (path, 14654);
}

bool Func_CdPush (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    if (call.checkOnly)
        return true;
    call.engine->Directories ().push_back (CuStuff::GetCurrentDirectory ());
    return path.empty () || CuStuff::SetCurrentDirectory (path, 14655);
}

bool Func_CdPop (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    std::vector<std::string>& directories = call.engine->Directories ();
    if (directories.empty ())
        return CuFail (14656, {"Es wurde noch kein aktuelles Verzeichnis auf dem Stapel abgelegt.",
                               "No directory was pushed to the local stack yet."});
    const std::string path = std::move (directories.back ());
    directories.pop_back ();
    return CuStuff::SetCurrentDirectory (path, 14656);
}
