// Whether files there can be replaced or deleted when this machine starts next.
#pragma once

#include "files/CuPath.h"
#include "platform/files/ownVolume.h"
#include "system/CuSystemDirs.h"
#include "text/CuSplitPath.h"

// False on other computers' drives, also where they are mounted below a local one, and on disks that are only read.
inline bool CwSIsLocalPath (std::string_view path)
{
    std::string drive = CuStuff::SplitPathFile (path).drive;
    if (drive.empty ())
        drive = CuStuff::SplitPathFile (CuStuff::GetCurrentDirectory ()).drive;
    return !drive.starts_with ('\\') &&
           platform::isOwnVolume (CuPathExists (path) ? std::string (path) : drive + '\\');
}
