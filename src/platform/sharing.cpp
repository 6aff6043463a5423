#include "platform/sharing.h"

#include <fcntl.h>
#include <unistd.h>

namespace platform
{
namespace
{
// In an order in which the usual claims are one stretch.
enum Mark : off_t
{
    DeniesReading = off_t {1} << 62,
    Reads,
    Open,
    Writes,
    DeniesWriting
};

struct flock stretch (off_t first, off_t last, short type)
{
    struct flock lock
    {
    };
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = first;
    lock.l_len = last - first + 1;
    return lock;
}

void set (int handle, off_t first, off_t last)
{
    struct flock lock = stretch (first, last, F_RDLCK);
    fcntl (handle, F_OFD_SETLK, &lock); // a volume without locks has no share modes
}

bool isSetElsewhere (int handle, off_t first, off_t last)
{
    struct flock lock = stretch (first, last, F_WRLCK);
    return fcntl (handle, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}
}

bool claimFile (int handle, Access access, Share share)
{
    const bool reads = access != Access::Write, writes = access != Access::Read;
    const bool deniesReading = share == Share::None || share == Share::Write;
    const bool deniesWriting = share == Share::None || share == Share::Read;

    set (handle, reads ? Reads : Open, writes ? Writes : Open);
    if (deniesReading)
        set (handle, DeniesReading, DeniesReading);
    if (deniesWriting)
        set (handle, DeniesWriting, DeniesWriting);

    const bool isRefused = (reads && isSetElsewhere (handle, DeniesReading, DeniesReading)) ||
                           (writes && isSetElsewhere (handle, DeniesWriting, DeniesWriting)) ||
                           (deniesReading && isSetElsewhere (handle, Reads, Reads)) ||
                           (deniesWriting && isSetElsewhere (handle, Writes, Writes));
    return !isRefused || fail (error::sharingViolation);
}

bool isOpenElsewhere (const std::string& hostPath)
{
    const int handle = open (hostPath.c_str (), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC | O_NOCTTY);
    if (handle < 0)
        return false;
    const bool isOpen = isSetElsewhere (handle, Open, Open);
    close (handle);
    return isOpen;
}
}
