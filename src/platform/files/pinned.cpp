/*
 * Turns paths of the host into paths that start at an open directory handle, so that they still
 * lead there when somebody renames or replaces the directory. The living objects of a thread form
 * a chain: the constructor opens a directory and joins, the destructor leaves, and reach takes the
 * innermost object whose directory holds the path. A path outside all of them stays as it is, or
 * is shortened in steps if it is too long for one call.
 */
#include "platform/files/pinned.h"

#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/traps.h"

#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>

namespace platform
{
namespace
{
thread_local PinnedDirectory* innermost = nullptr;

int openDirectory (int start, const std::string& path, std::uint64_t resolve)
{
    const open_how how = {.flags = O_PATH | O_DIRECTORY | O_CLOEXEC, .mode = 0, .resolve = resolve};
    return static_cast<int> (syscall (SYS_openat2, start, path.c_str (), &how, sizeof how));
}

Descriptor openBelow (int start, std::string_view path)
{
    for (Descriptor way;;)
    {
        const std::size_t end = path.size () < longestHostPath ? path.size () : path.rfind ('/', longestHostPath);
        // Each piece is opened beneath the handle of the piece before, so a link that leads out of
        // it makes the open fail, also in a path that takes several steps.
        Descriptor next (
            openDirectory (way ? way.get () : start, std::string (path.substr (0, end)), RESOLVE_BENEATH));
        if (!next || end == path.size ())
            return next;
        path.remove_prefix (end + 1);
        way = std::move (next);
    }
}

std::optional<std::string> reachInSteps (std::string path)
{
    thread_local std::array<Descriptor, 4> kept; // a call names two files at most, and may look at each twice
    thread_local std::size_t latest = 0;
    for (Descriptor way; path.size () >= longestHostPath;)
    {
        const std::size_t end = path.rfind ('/', longestHostPath);
        // The slash is counted too, hence the 1. A longer name could never be cut, and the loop
        // would go round without the path getting shorter.
        if (std::min (path.find ('/', end + 1), path.size ()) - end > NAME_MAX + 1)
        {
            errno = ENAMETOOLONG; // no step leads behind such a name
            return std::nullopt;
        }
        Descriptor next (openUnlessTrap (path.substr (0, end), O_PATH | O_DIRECTORY | O_CLOEXEC));
        if (!next)
            return std::nullopt;
        path = openPath (next.get ()) + path.substr (end);
        way = std::move (next);
        // The path leads through this handle, which must outlive the return. It is closed when
        // this thread shortens its fourth long path after this one, so the result must be used
        // before that.
        if (path.size () < longestHostPath)
            kept[++latest % kept.size ()] = std::move (way);
    }
    return path;
}
}

PinnedDirectory::PinnedDirectory (const Path& path, Links links) : outer_ (innermost)
{
    // For other users the object counts as reached but never joins the chain, and reach treats
    // their paths as if it were not there.
    if (geteuid () != 0)
        return;
    isReached_ = onHost (path,
                         [&] (const std::string& host)
                         {
                             // RESOLVE_NO_SYMLINKS would also refuse the link by which the host
                             // shows an open handle, so a path that comes through an outer object
                             // is opened the other way, without following a link in its last name.
                             const bool isInside = isReached (host);
                             const int last = isInside || links == Links::OnTheWay ? O_NOFOLLOW : 0;
                             directory_ =
                                 Descriptor (links == Links::Refused && !isInside
                                                 ? openDirectory (AT_FDCWD, host, RESOLVE_NO_SYMLINKS)
                                                 : openUnlessTrap (host, O_PATH | O_DIRECTORY | O_CLOEXEC | last));
                             return static_cast<bool> (directory_);
                         });
    // The slash at the end keeps /a/bc from counting as inside /a/b.
    if (const auto host = isReached_ ? plainHostPath (path) : std::nullopt)
        host_ = *host + (host->ends_with ('/') ? "" : "/");
    innermost = this;
}

PinnedDirectory::~PinnedDirectory ()
{
    // This is right only if the objects of a thread end in the reverse order of their making, as
    // local variables do.
    innermost = outer_;
}

std::optional<std::string> PinnedDirectory::reach (const std::string& hostPath)
{
    for (PinnedDirectory* pinned = innermost; pinned; pinned = pinned->outer_)
    {
        // An object whose directory could not be opened is in the chain too, but has no handle to
        // lead through.
        if (!pinned->directory_)
            continue;
        if (hostPath.size () > pinned->host_.size () && hostPath.starts_with (pinned->host_))
            return pinned->below (std::string_view (hostPath).substr (pinned->host_.size ()));
        // This is the directory itself: /a/b where host_ is /a/b/. With the dot, the handle is a
        // step on the way and not the last name, which O_NOFOLLOW would not follow if it is a
        // link.
        if (hostPath.size () + 1 == pinned->host_.size () && pinned->host_.starts_with (hostPath))
            return openPath (pinned->directory_.get ()) + "/.";
    }
    return hostPath.size () < longestHostPath ? hostPath : reachInSteps (hostPath);
}

bool PinnedDirectory::isReached (std::string_view hostPath) noexcept
{
    return innermost && hostPath.starts_with (openPathStart);
}

bool PinnedDirectory::isThere () noexcept
{
    return innermost;
}

std::optional<std::string> PinnedDirectory::below (std::string_view names)
{
    constexpr std::size_t most = 4; // a call names two files at most
    const std::size_t end = names.rfind ('/');
    if (end == std::string_view::npos)
        return openPath (directory_.get ()).append ("/").append (names);
    // Only the parent is opened here; the last name is left to the call, as it may be missing or
    // be a link. For c/d, c is opened and /d follows its handle.
    const std::string parent (names.substr (0, end));
    auto known =
        std::ranges::find (parents_, parent, [] (const auto& each) -> const std::string& { return each.first; });
    if (known == parents_.end ())
    {
        Descriptor opened = openBelow (directory_.get (), parent);
        if (!opened && (errno == ENOSYS || errno == EPERM)) // an old host, or one that does not let the call through
            return host_ + std::string (names);
        if (!opened)
            return std::nullopt;
        if (parents_.size () == most)
            parents_.pop_front ();
        known = parents_.insert (parents_.end (), {parent, std::move (opened)});
    }
    return openPath (known->second.get ()).append (names.substr (end));
}
}
