// The host follows no link at all here. Each is opened itself; what is known of it, and where it leads, comes from
// there, and the way goes on from what was found behind it. So nothing is looked up twice, and whoever exchanges
// something in the meantime only makes the call fail.

#include "platform/files/inside/traps.h"

#include "platform/files/inside/hostInfo.h"
#include "platform/inside/descriptor.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <linux/openat2.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>
#include <cstdlib>

namespace platform
{
namespace
{
// Stops (ELOOP) at a link. What is open already is none, nor is the directory that a path begins with.
int openWithoutLinks (const std::string& path, int flags, std::uint32_t mode)
{
    const std::size_t below = path.starts_with (openPathStart) ? path.find ('/', openPathStart.size ()) : 0;
    if (below == path.npos)
        return open (path.c_str (), flags, mode);
    const bool makes = flags & O_CREAT || (flags & O_TMPFILE) == O_TMPFILE;
    const open_how how = {
        .flags = static_cast<std::uint64_t> (flags), .mode = makes ? mode : 0u, .resolve = RESOLVE_NO_SYMLINKS};
    const int start = below == 0 ? AT_FDCWD : std::atoi (path.c_str () + openPathStart.size ());
    const char* const rest = path.c_str () + (below == 0 ? 0 : below + 1);
    const int handle = static_cast<int> (syscall (SYS_openat2, start, rest, &how, sizeof how));
    const bool isRefused =
        handle < 0 && (errno == ENOSYS || errno == EPERM); // an old host, or one that does not let it through
    return isRefused ? open (path.c_str (), flags, mode) : handle;
}

// The first link on the way, with the end of its name in the path.
struct Link
{
    Descriptor handle;
    std::optional<HostInfo> info;
    std::size_t end = 0;

    explicit operator bool () const { return info && info->isLink (); }
};

Link firstLink (const std::string& path)
{
    Link link;
    link.end = path.starts_with (openPathStart) ? path.find ('/', openPathStart.size ()) : 0;
    do
    {
        link.end = std::min (path.find ('/', link.end + 1), path.size ());
        link.handle = Descriptor (openWithoutLinks (path.substr (0, link.end), O_PATH | O_NOFOLLOW | O_CLOEXEC, 0));
        link.info = link.handle ? hostInfo (link.handle.get ()) : std::nullopt;
    } while (link.end < path.size () && link.info && !link.info->isLink ());
    return link;
}

// What the host leads to in its files about processes can be without a path: an open pipe.
bool isOfProcess (const Link& link)
{
    struct statfs volume;
    return fstatfs (link.handle.get (), &volume) == 0 && volume.f_type == PROC_SUPER_MAGIC;
}

bool isOnDisk (int handle)
{
    const auto info = hostInfo (handle);
    if (!info || !(info->isFile () || info->isDirectory ()))
    {
        const auto nothing = hostInfo (std::string ("/dev/null")); // many people have links to it
        return info && nothing && info->isSameFile (*nothing);
    }
    struct statfs volume; // whose own files tell no size
    return info->size > 0 ||
           (fstatfs (handle, &volume) == 0 && volume.f_type != PROC_SUPER_MAGIC && volume.f_type != TRACEFS_MAGIC);
}

int refuse (int reason)
{
    errno = reason;
    return -1;
}

int openBehindLinks (std::string path, int flags, std::uint32_t mode, int& links)
{
    constexpr int most = 40;
    Descriptor place; // where the last link led to
    while (++links <= most)
    {
        const int handle = openWithoutLinks (path, flags, mode);
        if (handle >= 0 || errno != ELOOP)
            return handle;
        const Link link = firstLink (path);
        if (!link) // by now
            continue;
        const bool isLast = link.end == path.size ();
        if (isLast && flags & O_NOFOLLOW)
            break;
        const std::string name = path.substr (0, link.end);
        const std::string target = linkTarget (link.handle.get (), name.substr (0, name.rfind ('/')));
        Descriptor behind (isOfProcess (link) ? open (name.c_str (), O_PATH | O_CLOEXEC)
                                              : openBehindLinks (target, O_PATH | O_CLOEXEC, 0, links));
        const auto found = behind ? hostInfo (behind.get ()) : std::nullopt;
        if (!isTrusted (*link.info, found.value_or (HostInfo {})))
            return refuse (EACCES);
        if (!found) // the administrator's link to what is not there yet
            path = target + path.substr (link.end);
        else if (isLast)
            return flags & O_EXCL ? refuse (EEXIST) : open (openPath (behind.get ()).c_str (), flags & ~O_CREAT);
        else
        {
            path = openPath (behind.get ()) + path.substr (link.end);
            place = std::move (behind);
        }
    }
    return refuse (ELOOP);
}
}

std::string linkTarget (int link, const std::string& place)
{
    std::array<char, PATH_MAX> text;
    const ssize_t length = readlinkat (link, "", text.data (), text.size ());
    const std::string target (text.data (), static_cast<std::size_t> (std::max<ssize_t> (length, 0)));
    return target.empty () || target.starts_with ('/') ? target : place + '/' + target;
}

int openUnlessTrap (const std::string& host, int flags, std::uint32_t mode)
{
    if (!actsAsRoot ())
        return open (host.c_str (), flags, mode);
    int links = 0;
    return openBehindLinks (host, flags, mode, links);
}

int openToRead (const std::string& host, int flags)
{
    const int handle = actsAsRoot () ? openWithoutLinks (host, flags, 0) : open (host.c_str (), flags);
    if (handle >= 0 || errno != ELOOP)
        return handle;
    const Descriptor behind (open (host.c_str (), O_PATH | O_CLOEXEC));
    return behind && isOnDisk (behind.get ()) ? open (openPath (behind.get ()).c_str (), flags)
                                              : openUnlessTrap (host, flags);
}
}
