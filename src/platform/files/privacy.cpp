/*
 * Judges files by the owner and mode bits that the host reports behind links; what cannot be
 * looked up counts as neither closed nor own.
 */
#include "platform/files/privacy.h"

#include "platform/files/inside/content.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"

#include <unistd.h>

#include <filesystem>

namespace platform
{
namespace
{
constexpr std::uint32_t othersRead = 0044, othersWrite = 0022;

bool isClosed (const std::string& host)
{
    const auto info = hostInfo (host, true);
    const std::uint32_t usual = newFileMode () & othersRead;
    // With new files at 0644, one of 0640 lacks 0004 and is closed. The shift turns 0044 into
    // 0011: directories are asked for search, not reading.
    return info && (info->isDirectory () ? usual >> 2 : usual) & ~info->mode;
}

bool isOwn (const std::string& host)
{
    const auto info = hostInfo (host, true);
    const std::uint32_t user = geteuid ();
    return info && (isAdministrator (info->owner) || info->owner == user) &&
           (user != 0 || !(info->mode & othersWrite));
}
}

bool isClosedToOthers (const Path& path)
{
    const auto host = hostPath (path);
    return host && isClosed (*host);
}

bool isInClosedDirectory (const Path& path)
{
    const auto host = geteuid () == 0 ? hostPath (path) : std::nullopt;
    // No host path becomes the root, which ends the loop at once; otherwise the root is checked
    // last.
    for (std::filesystem::path above = host.value_or ("/"); above.has_relative_path ();)
        if (isClosed (above = above.parent_path ()))
            return true;
    return false;
}

bool isOwnProgram (const Path& path)
{
    const auto host = hostPath (path);
    return host && isOwn (*host) && isOwn (host->substr (0, host->rfind ('/') + 1));
}
}
