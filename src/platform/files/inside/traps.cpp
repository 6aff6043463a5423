// The host follows no link at all here. Each is looked at, and what it leads to is put into the path; so whoever exchanges
// something in the meantime only makes the call fail.

#include "platform/files/inside/traps.h"

#include "platform/files/inside/hostInfo.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>

namespace platform
{
namespace
{
constexpr std::string_view opened = "/proc/self/fd/";

// Stops (ELOOP) at a link. What is open already is none, nor is the directory that a path begins with.
int openWithoutLinks (const std::string& path, int flags, std::uint32_t mode)
{
    const std::size_t below = path.starts_with (opened) ? path.find ('/', opened.size ()) : 0;
    if (below == path.npos)
        return open (path.c_str (), flags, mode);
    const bool makes = flags & O_CREAT || (flags & O_TMPFILE) == O_TMPFILE;
    const open_how how = {
        .flags = static_cast<std::uint64_t> (flags), .mode = makes ? mode : 0u, .resolve = RESOLVE_NO_SYMLINKS};
    const int start = below == 0 ? AT_FDCWD : std::atoi (path.c_str () + opened.size ());
    const char* const rest = path.c_str () + (below == 0 ? 0 : below + 1);
    const int handle = static_cast<int> (syscall (SYS_openat2, start, rest, &how, sizeof how));
    const bool isRefused =
        handle < 0 && (errno == ENOSYS || errno == EPERM); // an old host, or one that does not let it through
    return isRefused ? open (path.c_str (), flags, mode) : handle;
}

// Up to the end of the first link in a path; all of it where there is none any more.
std::size_t endOfLink (const std::string& host)
{
    std::size_t end = 0;
    do
        end = std::min (host.find ('/', end + 1), host.size ());
    while (end < host.size () && !hostInfo (host.substr (0, end)).value_or (HostInfo {}).isLink ());
    return end;
}
}

bool isTrap (const std::string& host)
{
    const auto link = hostInfo (host), target = link && link->isLink () ? hostInfo (host, true) : link;
    return link && link->isLink () && !isTrusted (*link, target.value_or (HostInfo {}));
}

int openUnlessTrap (const std::string& host, int flags, std::uint32_t mode)
{
    constexpr int deepest = 40;
    if (!actsAsRoot ())
        return open (host.c_str (), flags, mode);
    std::string path;
    for (int links = 0; links < deepest; ++links)
    {
        const int handle = openWithoutLinks (links == 0 ? host : path, flags, mode);
        if (handle >= 0 || errno != ELOOP)
            return handle;

        if (links == 0)
            path = host;
        std::error_code isGone;
        if (const std::size_t below = path.find ('/', opened.size ());
            path.starts_with (opened) && below != path.npos)
            path.replace (0, below, std::filesystem::read_symlink (path.substr (0, below), isGone).string ());
        const std::size_t end = endOfLink (path);
        const std::string link = path.substr (0, end);
        if (end == path.size () && flags & O_NOFOLLOW)
            break;
        if (isTrap (link))
        {
            errno = EACCES;
            return -1;
        }
        const std::filesystem::path target = std::filesystem::read_symlink (link, isGone);
        if (!isGone)
            path = (std::filesystem::path (link).parent_path () / target).string () + path.substr (end);
    }
    errno = ELOOP;
    return -1;
}
}
