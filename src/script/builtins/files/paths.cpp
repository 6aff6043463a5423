// Paths: their parts, their forms, and names for new files.
#include "script/builtins/common.h"

#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "files/CuTempName.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <limits>

// ---- Texts alone; their drives are not touched

bool Func_SplitPath (CwSCall& call)
{
    // A dot at the end stays: the name would be that of another file without it, and "..." that of the directory above.
    const CuStuff::PathParts parts =
        call.checkOnly ? CuStuff::PathParts () : CuStuff::SplitPathFile (CwSPathOf (call.Text (0)));
    call.result = CwSMakeStruct ("ccSplitPath", {CwSValue::String (parts.drive), CwSValue::String (parts.directory),
                                                 CwSValue::String (parts.name)});
    return true;
}

bool Func_GetDir (CwSCall& call)
{
    std::string directory = CuStuff::SplitDirFile (CwSPathOf (call.Text (0))).directory;
    if (directory.size () > 1 && directory.ends_with ('\\'))
        directory.pop_back ();
    return call.Return (call.checkOnly ? "" : directory);
}

bool Func_GetFileExtension (CwSCall& call)
{
    const std::string file = CwSPathOf (call.Text (0));
    return call.Return (std::string (call.checkOnly ? "" : CuStuff::GetExtension (file).value_or ("")));
}

bool Func_SetFileExtension (CwSCall& call)
{
    std::string file = CwSPathOf (call.Text (0));
    const std::string_view extension = call.Text (1);
    const auto old = CuStuff::GetExtension (file);
    if (!old)
        file.append (".").append (extension);
    else if (!CuStrIEqual (*old, extension))
        file.replace (file.size () - old->size (), old->size (), extension);
    return call.Return (call.checkOnly ? "" : file);
}

bool Func_ValidatePath (CwSCall& call)
{
    const auto wanted = call.Int32 (1);
    std::string reason;
    if (wanted && !call.checkOnly)
        CuCheckPathName (CwSPathOf (call.Text (0)), reason,
                         *wanted == 1   ? CuPathKind::Local
                         : *wanted == 2 ? CuPathKind::Network
                         : *wanted == 3 ? CuPathKind::Full
                                        : CuPathKind::Any,
                         call.Bool (2));
    return wanted && call.Return (reason);
}

bool Func_CompleteRelPath (CwSCall& call)
{
    return call.Return (
        call.checkOnly ? "" : CuPath::MakeAbsolute (CwSPathOf (call.Text (0)), CwSPathOf (call.Text (1)), true));
}

bool Func_GetRelativePath (CwSCall& call)
{
    return call.Return (call.checkOnly ? std::optional<std::string> ("")
                                       : CuPath::RelativePath (CwSPathOf (call.Text (0)), CwSPathOf (call.Text (1)),
                                                               call.Bool (2, true)));
}

// ---- The same file in other words

bool Func_GetFullPath (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    return call.Return (call.checkOnly ? std::optional<std::string> ("") : CuPath::FullPathWide (path));
}

bool Func_GetLongPath (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    return call.Return (call.checkOnly ? std::optional<std::string> ("") : CuPath::LongPath (path));
}

bool Func_GetShortPath (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    return call.Return (call.checkOnly ? std::optional<std::string> ("") : CuPath::ShortPath (path));
}

bool Func_GetFinalPath (CwSCall& call)
{
    return call.Return (call.checkOnly ? std::optional<std::string> ("")
                                       : CuDrive::GetFinalPath (CwSPathOf (call.Text (0))));
}

// ---- New names

bool Func_GetNumberedFileName (CwSCall& call)
{
    constexpr std::int64_t largest = std::numeric_limits<int>::max ();
    const auto width = call.UInt32 (3, 8), start = width ? call.UInt32 (5, 1) : std::nullopt;
    const std::string base = CwSPath (call, 0);
    if (!start)
        return false;
    return call.Return (call.checkOnly
                            ? std::optional<std::string> ("")
                            : CuPath::MakeNumberedName ({.base = base,
                                                         .suffix = call.Text (1),
                                                         .width = static_cast<int> (std::min (*width, largest)),
                                                         .start = static_cast<int> (std::min (*start, largest)),
                                                         .fill = CwSChar (call, 4, '0'),
                                                         .create = call.Bool (2)}));
}

bool Func_GetTempFileName (CwSCall& call)
{
    const std::string directory = CwSPath (call, 0);
    const unsigned flags = (directory.empty () ? CuTempName::InTempDir : 0u) |
                           (call.Bool (1) ? CuTempName::Create : 0u) | (call.Bool (2) ? CuTempName::Directory : 0u);
    return call.Return (call.checkOnly ? "" : CuPath::MakeTempName (flags, directory));
}
