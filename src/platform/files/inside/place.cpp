#include "platform/files/inside/place.h"

#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/nameSearch.h"
#include "platform/files/inside/traps.h"
#include "platform/files/pinned.h"
#include "platform/users/rights.h"

#include <fcntl.h>

#include <cerrno>

namespace platform
{
std::optional<Entry> findEntry (const Path& path)
{
    const auto plain = plainHostPath (path);
    auto host = plain ? exactHostPath (*plain) : std::nullopt;
    if (!host)
        return std::nullopt;
    std::optional<HostInfo> info;
    int reason = ENOENT;
    if (!isKnownToMiss (*host) && !(info = hostInfo (*host)))
    {
        reason = errno;
        const bool isMissing = reason == ENOENT || reason == ENOTDIR;
        auto spelled = isMissing ? otherHostPath (*plain) : std::nullopt;
        if (!spelled)
        {
            if (!isMissing)
                failHost ();
            return std::nullopt;
        }
        if (spelled != host)
            info = hostInfo (*(host = std::move (spelled)));
    }
    if (!info)
        fail (errorOf (reason));
    return Entry {std::move (*host), info};
}

Place::Place (const std::string& host, const Place* known) : Place (host, known, actsAsRoot ()) {}

Place::Place (const std::string& host, const Place* known, bool opens) : directory_ (AT_FDCWD), name_ (host)
{
    if (!opens)
        return;
    const std::size_t start = host.rfind ('/') + 1;
    name_.erase (0, start);
    path_.assign (host, 0, start).append (".");
    if (known && known->path_ == path_)
        directory_ = known->directory_;
    else
    {
        opened_ = Descriptor (openUnlessTrap (path_, O_PATH | O_DIRECTORY | O_CLOEXEC));
        directory_ = opened_.get ();
    }
}

Place Place::behindLinks (const std::string& host, const Place* known)
{
    constexpr int most = 40;
    return behindLinks (host, known, most);
}

Place Place::behindLinks (const std::string& host, const Place* known, int most)
{
    Place place (host, known, true);
    if (!place || most == 0 || PinnedDirectory::isReached (host))
        return place;
    const Descriptor link = place.open (O_PATH);
    const auto info = link ? hostInfo (link.get ()) : std::nullopt;
    if (!info || !info->isLink ())
        return place;
    Place next = behindLinks (linkTarget (link.get (), openPath (place.directory ())), nullptr, most - 1);
    const auto found = next ? next.info () : std::nullopt;
    return isTrusted (*info, found.value_or (HostInfo {})) ? std::move (next) : std::move (place);
}

std::string Place::host () const
{
    return directory_ == AT_FDCWD ? name_ : openPath (directory_) + '/' + name_;
}

Descriptor Place::open (int flags) const
{
    return Descriptor (openat (directory_, name (), flags | O_NOFOLLOW | O_CLOEXEC));
}
}
