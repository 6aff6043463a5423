#include "script/loading/CwSFileList.h"

#include "base/CuListText.h"
#include "base/CuMsgSink.h"
#include "base/CuStr.h"
#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "platform/files.h"
#include "script/loading/CwSReadFile.h"
#include "system/CuSplitPath.h"

namespace
{
bool isFile (std::string_view path)
{
    const auto attributes = platform::fileAttributes (path);
    return attributes && !(*attributes & platform::attribute::directory);
}

std::vector<std::string> matchesOf (std::string_view path)
{
    const auto [directory, mask] = CuStuff::SplitDirFile (path);
    std::vector<std::string> found;
    for (const platform::FileInfo& entry :
         platform::listDirectory (directory).value_or (std::vector<platform::FileInfo> ()))
        if (CuMatchFileMask (mask, entry.name))
            found.push_back (directory + entry.name);
    return found;
}
}

std::vector<std::string> ExpandFileList (std::string_view name, bool isPattern, std::string_view directory)
{
    const CuMsgSuppress quiet;
    const std::string path = CuPath::MakeAbsolute (name, directory, true);
    if (isPattern)
        return matchesOf (path);

    std::vector<std::string> found;
    bool enciphered = false;
    const std::string text = ReadScriptFile (path, enciphered).value_or ("");
    for (const std::string& line : CuSplit (text, '\n'))
        if (const std::string_view file = CuTrim (line); !file.empty ())
            if (std::string full = CuPath::MakeAbsolute (file, path, false); isFile (full))
                found.push_back (std::move (full));
    return found;
}
