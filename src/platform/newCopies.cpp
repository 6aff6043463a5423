#include "platform/newCopies.h"

#include "platform/content.h"
#include "platform/hostPath.h"
#include "platform/names.h"
#include "platform/sharing.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>

namespace platform
{
namespace
{
constexpr std::uint64_t largest = 4 << 20; // others show their progress, or have holes that are worth keeping

// Some files of the host tell a size that is not theirs.
bool copyAll (int from, int to, std::uint64_t size)
{
    char more = 0;
    while (size > 0)
    {
        const ssize_t count = copy_file_range (from, nullptr, to, nullptr, size, 0);
        if (count <= 0)
            return false;
        size -= static_cast<std::uint64_t> (count);
    }
    return read (from, &more, 1) == 0;
}
}

NewCopies::NewCopies (std::string_view source, std::string_view target)
    : source_ (openPlace (source)), target_ (openPlace (target)), usualMode_ (newFileMode ())
{
}

bool NewCopies::add (std::string_view name)
{
    const auto host = source_ && target_ ? toHostName (name) : std::nullopt;
    if (!host)
        return false;
    const Descriptor from (
        openat (source_.get (), host->c_str (), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    const auto original = from ? hostInfo (from.get ()) : std::nullopt;
    if (!original || !original->isFile () || original->size > largest ||
        !claimFile (from.get (), Access::Read, Share::ReadWrite))
        return false;
    const Descriptor to (openat (target_.get (), host->c_str (), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!to)
        return false;
    if (fill (from.get (), *original, to.get ()))
        return true;
    unlinkat (target_.get (), host->c_str (), 0);
    return false;
}

bool NewCopies::fill (int from, const HostInfo& original, int to)
{
    const std::array<timespec, 2> times = {hostTime (original.times.accessed), hostTime (original.times.written)};
    if (!copyAll (from, to, original.size) || fchmod (to, modeOfCopy (original.mode, usualMode_)) != 0 ||
        futimens (to, times.data ()) != 0)
        return false;
    const FileTime created = records_.read (original, openPath (from)).created;
    const auto copy = hostInfo (to);
    return copy &&
           records_.write (*copy, openPath (to), {.created = created != 0 ? created : original.times.created});
}
}
