/*
 * Takes the ctime that lstat tells and joins seconds and nanoseconds in units of 100 ns, so 250 ns
 * count as 2.
 */
#include "platform/files/changeTime.h"

#include "platform/files/inside/hostPath.h"

#include <sys/stat.h>

std::optional<platform::FileTime> platform::changeTime (const Path& path)
{
    struct stat info;
    if (!onHost (path, [&] (const std::string& host) { return lstat (host.c_str (), &info) == 0; }))
        return std::nullopt;
    const auto seconds = fileTimeOfUnix (info.st_ctim.tv_sec);
    return seconds ? std::optional (*seconds + static_cast<FileTime> (info.st_ctim.tv_nsec / 100)) : std::nullopt;
}
