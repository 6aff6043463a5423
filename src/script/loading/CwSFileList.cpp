#include "script/loading/CwSFileList.h"

#include "base/CuListText.h"
#include "base/CuMsgSink.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFile.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "system/CuSplitPath.h"

std::vector<std::string> ExpandFileList (std::string_view name, bool isPattern, std::string_view directory)
{
    const CuMsgSuppress quiet;
    const std::string path = CuPath::MakeAbsolute (name, directory, true);
    std::vector<std::string> found;
    if (isPattern)
    {
        CuDrive::FindFilename (path,
                               [&] (const FINDDATA& entry)
                               {
                                   found.push_back (CuStuff::SplitDirFile (path).directory + entry.name);
                                   return CuFindFile::Continue;
                               });
        return found;
    }

    const std::string text = CuFile::ReadAllLines (path).value_or ("");
    for (const std::string& line : CuSplit (text, '\n'))
        if (const std::string_view file = CuTrim (line); !file.empty ())
            if (std::string full = CuPath::MakeAbsolute (file, path, false); CuDrive::FileExists (full))
                found.push_back (std::move (full));
    return found;
}
