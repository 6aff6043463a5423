// One open file: its share mode, content, size and times.
#include "platform/files/files.h"

#include "platform/files/inside/content.h"
#include "platform/files/inside/entries.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/nameSearch.h"
#include "platform/files/inside/place.h"
#include "platform/files/inside/sharing.h"
#include "platform/files/inside/traps.h"
#include "platform/files/output.h"
#include "platform/files/pinned.h"
#include "platform/files/presence.h"
#include "platform/inside/turnWait.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <climits>
#include <filesystem>
#include <utility>

namespace platform
{
namespace
{
constexpr int always = O_CLOEXEC | O_NOCTTY;

struct Opened
{
    int handle = -1;
    std::uint64_t size = 0;
};

Opened failOpen (ErrorCode code)
{
    fail (code);
    return {};
}

Opened failOpened (int handle, ErrorCode code)
{
    close (handle);
    return failOpen (code);
}

std::uint64_t pageSize () noexcept
{
    static const auto size = static_cast<std::uint64_t> (sysconf (_SC_PAGESIZE));
    return size;
}

// The files about devices do not know their size. Others like them tell 0.
bool claimsOnePage (int handle, const HostInfo& info)
{
    struct statfs volume;
    return info.size == pageSize () && fstatfs (handle, &volume) == 0 && volume.f_type == SYSFS_MAGIC;
}

// Keeps the handle only if the file may be shared in this way.
Opened claim (int handle, const HostInfo& info, const OpenMode& mode)
{
    noteOpened (info);
    if (!info.isFile () || claimFile (handle, mode.access, mode.share))
        return {handle, claimsOnePage (handle, info) ? 0 : info.size};
    close (handle);
    return {};
}

// Whether everybody comes to an open file and may read it, so that a link of somebody else's shows him nothing new.
// What the host tells of processes and of itself depends on who asks, whatever the rights say; a deleted file has no
// place.
bool isOpenToAll (int handle)
{
    const auto info = hostInfo (handle);
    struct statfs volume;
    std::error_code error;
    std::filesystem::path place = std::filesystem::read_symlink (openPath (handle), error);
    bool isOpen = info && !error && (info->isFile () || info->isDirectory ()) && info->mode & S_IROTH &&
                  info->links > 0 && fstatfs (handle, &volume) == 0 && volume.f_type != PROC_SUPER_MAGIC;
    while (isOpen && place.has_relative_path ())
    {
        place = place.parent_path ();
        isOpen = hostInfo (place.string ()).value_or (HostInfo {}).mode & S_IXOTH;
    }
    return isOpen;
}

int openToCopy (const std::string& host, int flags)
{
    const int handle = openUnlessTrap (host, flags);
    if (handle >= 0 || errno != EACCES)
        return handle;
    Descriptor behind (open (host.c_str (), O_PATH | O_CLOEXEC));
    if (behind && isOpenToAll (behind.get ()))
        return open (openPath (behind.get ()).c_str (), flags);
    errno = EACCES;
    return -1;
}

int findForReading (const Path& path, const OpenMode& mode)
{
    int handle = -1;
    const auto look = [&] (const std::string& host)
    {
        // A pipe is asked for its place, not for its data, and nobody at its other end is to notice.
        const bool isPipe = mode.directories && S_ISFIFO (hostInfo (host, true).value_or (HostInfo {}).mode);
        const int flags = isPipe ? O_PATH | O_CLOEXEC : always | (mode.directories || !mode.waits ? O_NONBLOCK : 0);
        const bool mayFollow = mode.access == Access::Read && !PinnedDirectory::isThere ();
        const TurnWait lease; // a file server lets go of a file as soon as it is asked to
        do
            handle = !mayFollow      ? openUnlessTrap (host, flags)
                     : mode.isCopied ? openToCopy (host, flags)
                                     : openToRead (host, flags);
        while (handle < 0 && errno == EWOULDBLOCK && lease.again ());
        if (handle < 0 && (errno == ENXIO || errno == EACCES))
            handle = copyStream (host);
        return handle >= 0;
    };
    return onHost (path, look) ? handle : -1;
}

Opened keepForReading (int handle, const OpenMode& mode)
{
    const auto info = hostInfo (handle);
    if (!info || (info->isDirectory () && !mode.directories) || (!mode.waits && S_ISFIFO (info->mode)))
        return failOpened (handle, error::accessDenied);
    return claim (handle, *info, mode);
}

Opened openForReading (const Path& path, const OpenMode& mode)
{
    const int handle = findForReading (path, mode);
    return handle < 0 ? Opened {} : keepForReading (handle, mode);
}

// The host refuses the administrator nothing, so what stands against it is looked at first.
ErrorCode refusalToWrite (const HostInfo& info, const std::string& host, const OpenMode& mode)
{
    if (mode.disposition == Disposition::CreateNew)
        return error::fileExists;
    if (info.isReadOnly () || (info.isDirectory () && !mode.directories) || (S_ISFIFO (info.mode) && !mode.waits))
        return error::accessDenied;
    const std::uint32_t protectedMarks = attribute::hidden | attribute::system;
    const bool empties = mode.disposition == Disposition::CreateAlways;
    return empties && FileRecords ().read (info, host).marks & protectedMarks ? error::accessDenied : error::none;
}

int flagsFor (const std::string& host, const OpenMode& mode)
{
    return always | (mode.appendOnly ? O_APPEND : 0) | (PinnedDirectory::isReached (host) ? O_NOFOLLOW : 0);
}

std::uint32_t rightsFor (const OpenMode& mode)
{
    return mode.isPrivate ? 0600 : 0666;
}

// The two files that this thread has written last, the latest first. Whoever adds line after line to a log, also
// between other files, opens it again without a look at what it is: that was no pipe, whose writers would take this
// program for their reader.
thread_local std::array<std::string, 2> writtenLast;

void noteWritten (const std::string& host)
{
    if (host == writtenLast[0])
        return;
    writtenLast[0].swap (writtenLast[1]);
    writtenLast[0] = host;
}

std::optional<Opened> reopen (const std::string& host, const OpenMode& mode)
{
    const bool keepsContent =
        mode.disposition == Disposition::OpenExisting || mode.disposition == Disposition::OpenAlways;
    const auto known = std::ranges::find (writtenLast, host);
    if (!keepsContent || known == writtenLast.end ())
        return std::nullopt;
    const int handle = openUnlessTrap (host, flagsFor (host, mode) | O_RDWR);
    const auto info = handle >= 0 ? hostInfo (handle) : std::nullopt;
    if (info && info->isFile ())
    {
        noteWritten (host);
        return info->isReadOnly () ? failOpened (handle, error::accessDenied) : claim (handle, *info, mode);
    }
    if (handle >= 0)
        close (handle);
    known->clear ();
    return std::nullopt;
}

// Nothing when it is there by now, or the host lets nobody make it: opening it tells more.
std::optional<Opened> make (const std::string& host, const OpenMode& mode)
{
    const int handle = openUnlessTrap (host, flagsFor (host, mode) | O_CREAT | O_EXCL | O_RDWR, rightsFor (mode));
    if (handle < 0)
        return std::nullopt;
    noteWritten (host);
    if (claimFile (handle, mode.access, mode.share))
        return Opened {handle, 0};
    close (handle);
    return Opened {};
}

// Shares that the desktop has mounted let a file be emptied, added to and replaced, but not changed where it is. To set
// its times, or to ask whether it may be replaced, reading is enough.
int openUnchangeable (const std::string& host, int flags, const OpenMode& mode)
{
    if (mode.disposition == Disposition::OpenExisting)
        return openUnlessTrap (host, flags);
    Descriptor old (openUnlessTrap (host, flags));
    const auto info = old ? hostInfo (old.get ()) : std::nullopt;
    const bool mayEmpty = info && (info->size == 0 || mode.disposition == Disposition::CreateAlways);
    if (mayEmpty && !isOpenElsewhere (old.get ()))
    {
        old.close (); // later, that would end the writing too
        return openUnlessTrap (host, flags | O_RDWR | O_TRUNC);
    }
    errno = mayEmpty ? EBUSY : EOPNOTSUPP;
    return -1;
}

Opened openForWriting (const Path& path, const OpenMode& mode)
{
    const auto plain = plainHostPath (path);
    if (const auto again = plain && !PinnedDirectory::isThere () ? reopen (*plain, mode) : std::nullopt)
        return *again;
    auto host = plain ? exactHostPath (*plain) : std::nullopt;
    if (!host)
        return {};
    const bool makes = mode.disposition != Disposition::OpenExisting;
    if (const auto made = makes && isKnownToMiss (*host) ? make (*host, mode) : std::nullopt)
        return *made;
    std::optional<HostInfo> before = hostInfo (*host, true);
    if (!before && errno == ENOENT)
    {
        const std::string exact = std::move (*host);
        host = otherHostPath (*plain);
        if (!host)
            return {};
        if (*host != exact)
            before = hostInfo (*host, true);
        else if (const auto made = makes ? make (*host, mode) : std::nullopt)
            return *made;
    }
    const ErrorCode refusal = before ? refusalToWrite (*before, *host, mode) : error::none;
    if (refusal != error::none)
        return failOpen (refusal);
    if (before && before->isDirectory ())
        return openForReading (path, mode);

    int flags = flagsFor (*host, mode);
    // In a directory that is open to all, the host keeps everybody from writing to what somebody else has put there for
    // him, but only where the file would be made as well.
    if (makes || (before && before->owner != geteuid ()))
        flags |= O_CREAT;
    if (mode.disposition == Disposition::CreateNew)
        flags |= O_EXCL;
    // The marks of share modes need the right to read as well. But what somebody writes to a pipe whose reader has not
    // come yet would be lost if he counted as one.
    const bool isPlain = !before || before->isFile ();
    const bool reads = isPlain || (mode.access == Access::ReadWrite && !(makes && S_ISFIFO (before->mode)));
    int handle = openUnlessTrap (*host, flags | (reads ? O_RDWR : O_WRONLY), rightsFor (mode));
    if (handle < 0 && errno == EACCES && (mode.access == Access::Write || mode.appendOnly))
        handle = openUnlessTrap (*host, flags | O_WRONLY, 0666);
    if (handle < 0 && errno == EOPNOTSUPP)
        handle = openUnchangeable (*host, flags, mode);
    if (handle < 0 && (errno == ENXIO || errno == EACCES))
        if (const int stream = copyStream (*host); stream >= 0)
            return {stream, 0};
    if (handle < 0)
        return failOpen (errno == EEXIST ? error::fileExists : errorOf (errno));

    const auto info = hostInfo (handle);
    if (!info || (S_ISFIFO (info->mode) && !mode.waits))
        return failOpened (handle, info ? error::accessDenied : errorOf (errno));
    if (info->isFile ())
        noteWritten (*host);
    Opened opened = claim (handle, *info, mode);
    if (opened.handle >= 0 && mode.disposition == Disposition::CreateAlways && info->isFile () && info->size > 0)
    {
        if (namesHandle (*host))
            return fcntl (handle, F_SETFL, O_APPEND) == 0 ? opened : failOpened (handle, errorOf (errno));
        if (ftruncate (handle, 0) != 0)
            return failOpened (handle, errorOf (errno));
        opened.size = 0;
    }
    return opened;
}
}

// The host does not tell what is too long for its own calls: the names of such directories are looked up above them.
static std::optional<std::string> placeOf (int handle)
{
    std::array<char, PATH_MAX> host {};
    std::string below;
    for (Descriptor directory;;)
    {
        const ssize_t length = readlink (openPath (handle).c_str (), host.data (), host.size ());
        if (length >= 0)
            return std::string (host.data (), static_cast<std::size_t> (length)) + below;
        Descriptor above (errno == ENAMETOOLONG ? openat (handle, "..", O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1);
        const auto info = above ? hostInfo (handle) : std::nullopt;
        std::string name;
        const auto compare = [&] (const dirent64& entry)
        {
            if (entry.d_ino == info->inode)
                name = entry.d_name;
        };
        if (!info || !forEachEntry (above.get (), compare) || name.empty ())
            return std::nullopt;
        below.insert (0, '/' + name);
        directory = std::move (above);
        handle = directory.get ();
    }
}

File::File (const Path& path, const OpenMode& mode)
{
    const bool onlyReads = mode.access == Access::Read && mode.disposition == Disposition::OpenExisting;
    const Opened opened = onlyReads ? openForReading (path, mode) : openForWriting (path, mode);
    handle_ = opened.handle;
    openedSize_ = opened.size;
}

File::File (const Path& path, std::span<char> start, std::optional<std::size_t>& count)
    : handle_ (findForReading (path, {}))
{
    if (handle_ < 0)
        return;
    if (isOutputWaiting ()) // perhaps for this file
        noteOpened (hostInfo (handle_).value_or (HostInfo {}));
    count = readFrom (handle_, start.data (), start.size ());
    const bool isWhole = count && *count < start.size ();
    if (isWhole && mayRead (handle_))
        return;
    const Opened opened = isWhole ? failOpened (handle_, error::sharingViolation) : keepForReading (handle_, {});
    handle_ = opened.handle;
    openedSize_ = opened.size;
}

File::File (File&& other) noexcept : handle_ (std::exchange (other.handle_, -1)), openedSize_ (other.openedSize_) {}

File& File::operator= (File&& other) noexcept
{
    std::swap (handle_, other.handle_);
    openedSize_ = other.openedSize_;
    other.close ();
    return *this;
}

File::~File ()
{
    close ();
}

bool File::close ()
{
    const int handle = std::exchange (handle_, -1);
    return handle < 0 || ::close (handle) == 0 || failHost ();
}

std::optional<std::size_t> File::read (void* data, std::size_t size)
{
    return readFrom (handle_, data, size);
}

std::optional<std::size_t> File::write (std::string_view data)
{
    return writeTo (handle_, data);
}

std::size_t File::copyFrom (File& source, std::size_t size)
{
    std::size_t done = 0;
    while (done < size)
    {
        const Stretch next = skipHole (source.handle_, handle_, size - done);
        done += next.hole;
        if (next.data == 0)
            break;
        const ssize_t count = copy_file_range (source.handle_, nullptr, handle_, nullptr, next.data, 0);
        const std::size_t copied = count >= 0 ? count : copyPiece (source.handle_, handle_, next.data);
        if (copied == 0)
            break;
        done += copied;
    }
    return done;
}

std::optional<std::uint64_t> File::seek (std::int64_t distance, Origin origin)
{
    constexpr std::array<int, 3> origins = {SEEK_SET, SEEK_CUR, SEEK_END};
    const off_t position = lseek (handle_, distance, origins[static_cast<std::size_t> (origin)]);
    if (position >= 0)
        return static_cast<std::uint64_t> (position);
    failHost ();
    return std::nullopt;
}

std::optional<std::uint64_t> File::size () const
{
    if (const auto info = hostInfo (handle_))
        return claimsOnePage (handle_, *info) ? 0 : info->size;
    failHost ();
    return std::nullopt;
}

bool File::truncate ()
{
    const auto position = tell ();
    return position && (ftruncate (handle_, static_cast<off_t> (*position)) == 0 || failHost ());
}

bool File::flush ()
{
    return fsync (handle_) == 0 || errno == EINVAL || failHost (); // a pipe or a terminal has no disk
}

std::optional<std::uint64_t> sizeOf (const Path& path)
{
    std::optional<HostInfo> info;
    onHost (path, [&] (const std::string& host) { return (info = latestHostInfo (host)).has_value (); });
    const bool isPlain = info && info->isFile () && info->size != pageSize () && !PinnedDirectory::isThere ();
    const bool mayRead = isPlain && (actsAsRoot () || (info->owner == geteuid () && info->mode & S_IRUSR));
    return mayRead && !noteOpened (*info) ? std::optional (info->size) : std::nullopt;
}

std::optional<FileTimes> File::times () const
{
    if (const auto info = hostInfo (handle_))
        return FileRecords::describe (*info, {}, FileRecords ().read (*info, handle_)).times;
    failHost ();
    return std::nullopt;
}

bool File::setTimes (const FileTimes& times)
{
    auto info = hostInfo (handle_);
    if (!info)
        return failHost ();
    FileRecords records;
    const FileRecord before = records.read (*info, handle_);
    FileRecord record = before;
    if (times.written != 0 && record.saved != 0) // what was changed since stays so, and another date is no change
        record.saved = info->times.written > record.saved ? 0 : times.written;
    // The host's own time of creation may be one of those that change.
    const FileTime born = info->times.created; // some volumes know no such time, and tell that of the last change
    const bool changesHost = times.accessed != 0 || times.written != 0;
    if (changesHost && (futimens (handle_, hostTimesToSet (times).data ()) != 0 || !(info = hostInfo (handle_))))
        return failHost ();
    if (times.created != 0)
        record.created = times.created == info->times.created ? 0 : times.created;
    const bool isNoted = record == before && (record == FileRecord {} || info->times.created == born);
    return isNoted || records.write (*info, handle_, record);
}

bool File::takeRights (const File& original)
{
    const auto from = hostInfo (original.handle_), to = hostInfo (handle_);
    if (!from || !to)
        return failHost ();
    const std::uint32_t mode =
        to->isDirectory () ? modeOfCopy (from->mode, to->mode) | 0700 : modeOfCopy (from->mode, newFileMode ());
    return fchmod (handle_, mode | (to->mode & 07000)) == 0 || failHost ();
}

bool File::takeAllRights (const Path& replaced)
{
    const auto entry = findEntry (replaced);
    const Descriptor file = entry ? Place (entry->host).open (O_PATH) : Descriptor ();
    const auto info = file ? hostInfo (file.get ()) : std::nullopt;
    const bool isDone = info && info->isFile () && copyRights (openPath (file.get ()), handle_);
    // Who may write the old one only as one of its group owns the new one, and will write it.
    const auto fresh = hostInfo (handle_);
    const bool isOwn = fresh && fresh->owner == geteuid ();
    return (!isOwn || fchmod (handle_, (fresh->mode & 07777) | 0200) == 0) && isDone;
}

bool File::letRun ()
{
    const auto info = hostInfo (handle_);
    return info && (fchmod (handle_, (info->mode & 07777) | (info->mode & 0444) >> 2) == 0 || failHost ());
}

std::optional<Path> File::finalPath () const
{
    const auto host = placeOf (handle_);
    if (!host)
    {
        failHost ();
        return std::nullopt;
    }
    const std::string path = finalPathOf (*host);
    return Path {hasDrive (path) ? "\\\\?\\" + path : "\\\\?\\UNC" + path.substr (1), true};
}
}
