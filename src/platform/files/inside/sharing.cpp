#include "platform/files/inside/sharing.h"

#include "platform/inside/descriptor.h"
#include "platform/inside/hostText.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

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

// Without a question to its volume: that of somebody else's file may be a server that has gone, and never answer.
bool isOpenedAs (const std::string& path, const struct stat& file)
{
    struct statx opened;
    return statx (AT_FDCWD, path.c_str (), AT_STATX_DONT_SYNC, STATX_INO, &opened) == 0 &&
           opened.stx_ino == file.st_ino && makedev (opened.stx_dev_major, opened.stx_dev_minor) == file.st_dev;
}

// Whose process it is, whatever rights its program has: one that runs as root may have come to a file by its starter.
bool isStartedBy (const std::filesystem::path& process, uid_t user)
{
    constexpr std::string_view start = "Uid:\t";
    for (const std::string& line : readLines ((process / "status").string ()))
        if (line.starts_with (start))
            return std::strtoul (line.c_str () + start.size (), nullptr, 10) == user;
    return false;
}

// "1: OFDLCK ADVISORY READ -1 fe:00:131 4611686018427387905 EOF"; a turn is in front of all marks.
std::string startOfMark ()
{
    return ' ' + std::to_string (DeniesReading / 10);
}

// The host does not tell who has set a mark, but a process shows its files and their marks.
bool isMarkedByWriter (int handle, const struct stat& file)
{
    std::error_code error;
    struct stat info;
    for (const auto& process : std::filesystem::directory_iterator ("/proc", error))
    {
        const std::string name = process.path ().filename ().string ();
        if (name.find_first_not_of ("0123456789") != name.npos || stat (process.path ().c_str (), &info) != 0 ||
            (info.st_uid != 0 && info.st_uid != file.st_uid))
            continue;
        const bool isSelf = name == std::to_string (getpid ());
        for (const auto& opened : std::filesystem::directory_iterator (process.path () / "fd", error))
        {
            const std::string number = opened.path ().filename ().string ();
            if ((isSelf && number == std::to_string (handle)) || !isOpenedAs (opened.path (), file))
                continue;
            if (hostText (process.path () / "fdinfo" / number).find (startOfMark ()) != std::string::npos &&
                (isStartedBy (process, 0) || isStartedBy (process, file.st_uid)))
                return true;
        }
    }
    return false;
}

// The host's list of all locks, which also holds those of other users. Each page takes it milliseconds: nobody waits
// for the end of one that somebody has made long.
constexpr std::size_t longestList = 1 << 16;

std::optional<std::string> listOfLocks ()
{
    return readHostText ("/proc/locks", longestList);
}

// Whoever may read a file can mark it. In one that only its owner may write, the administrator heeds no others. What
// another machine has marked is in no list here.
bool isSetElsewhere (int handle, off_t first, off_t last)
{
    struct flock lock = stretch (first, last, F_WRLCK);
    if (fcntl (handle, F_OFD_GETLK, &lock) != 0 || lock.l_type == F_UNLCK)
        return false;
    struct stat file;
    if (geteuid () != 0 || fstat (handle, &file) != 0 || file.st_mode & (S_IWGRP | S_IWOTH))
        return true;
    const auto isListed = [&]
    {
        const std::string locks = listOfLocks ().value_or ("");
        return locks.size () >= longestList || locks.find (':' + std::to_string (file.st_ino) + ' ') != locks.npos;
    };
    return (file.st_uid != 0 && !isListed ()) || isMarkedByWriter (handle, file);
}
}

bool isOnlyForRoot (int handle)
{
    struct stat file;
    return geteuid () == 0 && fstat (handle, &file) == 0 && file.st_uid == 0 &&
           (file.st_mode & (S_IWGRP | S_IWOTH)) == 0;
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

    // Nearly always nobody else has the file open; one question tells that.
    struct flock any = stretch (DeniesReading, DeniesWriting, F_WRLCK);
    if (fcntl (handle, F_OFD_GETLK, &any) != 0 || any.l_type == F_UNLCK)
        return true;

    const bool isRefused = (reads && isSetElsewhere (handle, DeniesReading, DeniesReading)) ||
                           (writes && isSetElsewhere (handle, DeniesWriting, DeniesWriting)) ||
                           (deniesReading && isSetElsewhere (handle, Reads, Reads)) ||
                           (deniesWriting && isSetElsewhere (handle, Writes, Writes));
    return !isRefused || fail (error::sharingViolation);
}

void denyWriting (int handle)
{
    set (handle, DeniesWriting, DeniesWriting);
}

bool mayReplace (int handle)
{
    return !isSetElsewhere (handle, Open, DeniesWriting);
}

bool mayRead (int handle)
{
    return !isSetElsewhere (handle, DeniesReading, DeniesReading);
}

bool isOpenElsewhere (int directory, const char* name)
{
    const Descriptor file (openat (directory, name, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC | O_NOCTTY));
    return file && isOpenElsewhere (file.get ());
}

bool isOpenElsewhere (int handle)
{
    return isSetElsewhere (handle, Open, Open);
}

MarkedFiles::MarkedFiles ()
{
    const auto locks = listOfLocks ();
    isKnown_ = locks && locks->size () < longestList;
    if (isKnown_ && locks->find (startOfMark ()) != locks->npos) // else none, as nearly always
        locks_ = *locks;
}

std::optional<bool> MarkedFiles::has (std::uint64_t inode) const
{
    if (!isKnown_)
        return std::nullopt;
    return !locks_.empty () && locks_.find (':' + std::to_string (inode) + startOfMark ()) != locks_.npos;
}
}
