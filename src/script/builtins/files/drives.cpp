// Drives: which there are, what stands behind them and how much room is left; letters for directories; and the view of
// the system directory that a 32-bit program has.
#include "script/builtins/common.h"

#include "base/CuChars.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "network/CwNet.h"
#include "system/CuSystemDirs.h"

namespace
{
char letterOf (const CwSCall& call) noexcept
{
    return CwSChar (call, 0, '\0');
}
}

bool Func_GetDriveNames (CwSCall& call)
{
    std::vector<std::string> names;
    for (char letter = 'A'; letter <= 'Z' && !call.checkOnly; ++letter)
        if (CuDrive::LogicalDriveExists (letter))
            names.push_back ({letter, ':'});
    return CwSReturnTexts (call, names);
}

bool Func_GetFirstFreeDrive (CwSCall& call)
{
    const bool isDownwards = call.Bool (1);
    const auto isLetter = [] (char c) { return c >= 'a' && c <= 'z'; };
    char letter = CuToLower (call.Has (0) ? CwSChar (call, 0, '\0') : isDownwards ? 'z' : 'c');
    if (!isLetter (letter))
        letter = isDownwards ? 'z' : 'a';
    while (isLetter (letter) && CuDrive::LogicalDriveExists (letter))
        letter = static_cast<char> (isDownwards ? letter - 1 : letter + 1);
    return call.Return (isLetter (letter) && !call.checkOnly ? std::string {letter, ':'} : "");
}

bool Func_GetDriveType (CwSCall& call)
{
    std::string drive = CwSPathOf (call.Text (0));
    if (!drive.ends_with ('\\'))
        drive += '\\';
    return call.Return (call.checkOnly ? 0 : static_cast<std::int64_t> (platform::driveType (drive)));
}

bool Func_GetDiskSpace (CwSCall& call)
{
    enum Kind : std::int64_t
    {
        ForCaller,
        Size,
        Free
    };
    const auto kind = call.UInt32 (1);
    if (!kind || call.checkOnly)
        return kind && call.Return (0);
    const auto space = CuStuff::GetDiskFreeSpace (CwSPathOf (call.Text (0)), true);
    return space && call.Return (static_cast<std::int64_t> (*kind == ForCaller ? space->freeForCaller
                                                            : *kind == Size    ? space->total
                                                            : *kind == Free    ? space->free
                                                                               : 0));
}

bool Func_ExistsMedium (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    return call.ReturnBool (!call.checkOnly && !path.empty () && CuDrive::LogicalDriveExists (path[0]) &&
                            CuDrive::DirExists (std::string {path[0]} + ":\\."));
}

bool Func_GetDriveRemoteName (CwSCall& call)
{
    return call.Return (call.checkOnly ? std::optional<std::string> ("") : CwNet::GetDriveConnection (call.Text (0)));
}

// ---- Letters for directories

bool Func_CreateSubst (CwSCall& call)
{
    const std::string path = CwSPath (call, 1);
    return call.checkOnly || CuDrive::SubstDrive (letterOf (call), path);
}

bool Func_DeleteSubst (CwSCall& call)
{
    return call.checkOnly || CuDrive::RemoveSubstDrive (letterOf (call));
}

bool Func_GetSubst (CwSCall& call)
{
    return call.Return (call.checkOnly ? std::optional<std::string> ("") : CuStuff::GetSubstTarget (call.Text (0)));
}

// ---- The view of the system directory

bool Func_DisableFsRedir (CwSCall& call)
{
    if (!call.checkOnly)
        ++CuPath::RedirectionOffDepth;
    return true;
}

bool Func_EnableFsRedir (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    int depth = CuPath::RedirectionOffDepth;
    while (depth > 0 && !CuPath::RedirectionOffDepth.compare_exchange_weak (depth, call.Bool (0) ? 0 : depth - 1))
        ;
    return true;
}
