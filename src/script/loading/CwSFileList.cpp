/*
 * Turns one declaration into the paths of several files, either by matching a pattern or by
 * reading a list file line by line. Names of extension libraries are changed to the host's file
 * only for looking at the disk; callers get the .dll form.
 */
#include "script/loading/CwSFileList.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFile.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "platform/programs/library.h"
#include "text/CuSplitPath.h"

std::vector<std::string> ExpandFileList (std::string_view name, bool isPattern, std::string_view directory,
                                         bool ofExtensions)
{
    const auto isDll = [&] (std::string_view path) { return ofExtensions && CuEndsWith (path, ".dll"); };
    const auto fileOf = [&] (const std::string& path) { return isDll (path) ? platform::libraryFile (path) : path; };
    // Holds until the function returns. A list that cannot be read becomes an empty text below,
    // and so an empty result.
    const CuMsgSuppress quiet;
    const std::string path = CuPath::MakeAbsolute (name, directory, true);
    std::vector<std::string> found;
    if (isPattern)
    {
        CuDrive::FindFilename (fileOf (path),
                               [&] (const FINDDATA& entry)
                               {
                                   found.push_back (CuStuff::SplitDirFile (path).directory + entry.name);
                                   // The search ran with the host's file name, so what it found
                                   // gets its .dll ending back.
                                   if (isDll (path))
                                       found.back () = CuStuff::SetExtension (found.back (), "dll", true);
                                   return CuFindFile::Continue;
                               });
        return found;
    }

    const std::string text = CuFile::ReadAllLines (path).value_or ("");
    // Blank lines drop out, and so do names without a file. The host's name serves for that test,
    // the written one for the result.
    for (const std::string& line : CuSplit (text, '\n'))
        if (const std::string_view file = CuTrim (line); !file.empty ())
            if (std::string full = CuPath::MakeAbsolute (CuPath::FromHostForm (file), path, false);
                CuDrive::FileExists (fileOf (full)))
                found.push_back (std::move (full));
    return found;
}
