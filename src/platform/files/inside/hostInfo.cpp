/*
 * Asks the host about files and adds what the program itself has noted: marks, a time of creation
 * and a time of saving. Such a record lies in an attribute of the file or, for links and on
 * volumes without attributes, in a small file in the home. FileRecords chooses between the two,
 * RecordPlace reaches the attribute by path or handle, and describe joins the record with the
 * host's information. Reading and writing must agree on the order of the numbers, for both kinds
 * of places.
 */
#include "platform/files/inside/hostInfo.h"

#include "platform/files/home.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace platform
{
namespace
{
constexpr const char* attributeName = "user.velantis";

FileTime timeOf (const statx_timestamp& time)
{
    // FileTime counts steps of 100 ns since 1601, so second 0 of the host becomes
    // 116444736000000000, which hostTime takes off again.
    constexpr std::int64_t unixStart = 11'644'473'600; // seconds since 1601
    return static_cast<FileTime> (time.tv_sec + unixStart) * 10'000'000 + time.tv_nsec / 100;
}

std::optional<HostInfo> askHost (int directory, const char* name, int flags)
{
    struct statx info;
    flags |= AT_NO_AUTOMOUNT; // a list of names waits for no server that is mounted on demand
    if (statx (directory, name, flags, STATX_BASIC_STATS | STATX_BTIME, &info) != 0)
        return std::nullopt;
    // Some volumes do not tell when a file was made. Its last change stands in then, so `created`
    // moves with each write there.
    const bool knowsBirth = info.stx_mask & STATX_BTIME;
    return HostInfo {
        static_cast<std::uint64_t> (info.stx_dev_major) << 32 | info.stx_dev_minor,
        info.stx_ino,
        info.stx_size,
        info.stx_mode,
        info.stx_nlink,
        info.stx_uid,
        info.stx_gid,
        (info.stx_attributes & STATX_ATTR_MOUNT_ROOT) != 0,
        knowsBirth,
        {timeOf (knowsBirth ? info.stx_btime : info.stx_mtime), timeOf (info.stx_atime), timeOf (info.stx_mtime)}};
}

std::string sideFile (const HostInfo& info)
{
    return homeDirectory () + "/attributes/" + std::to_string (info.device) + '-' + std::to_string (info.inode);
}

// A number of the host may pass on to another file; the time of birth tells them apart.
FileRecord readSideRecord (const HostInfo& info)
{
    FileRecord record;
    FileTime born = 0;
    const ProgramRights own;
    std::ifstream file (sideFile (info));
    // A missing file, one with too few numbers and one with another birth all give an empty
    // record.
    return file >> record.marks >> record.created >> record.saved >> born && born == info.times.created
               ? record
               : FileRecord {};
}

bool writeSideRecord (const HostInfo& info, const FileRecord& record, bool isEmpty)
{
    const ProgramRights own;
    const std::string name = sideFile (info);
    // An empty record needs no file, and one that was not there is as good as removed.
    if (isEmpty)
        return unlink (name.c_str ()) == 0 || errno == ENOENT;
    std::error_code ignored;
    std::filesystem::create_directory (std::filesystem::path (name).parent_path (), ignored);
    std::ofstream file (name);
    file << record.marks << ' ' << record.created << ' ' << record.saved << ' ' << info.times.created << '\n';
    // The flush brings a failed write to light here; the stream would swallow it when it closes.
    return static_cast<bool> (file.flush ());
}

// Nothing where the volume keeps no attributes.
std::optional<FileRecord> readAttribute (RecordPlace place)
{
    std::array<char, 64> text {};
    FileRecord record;
    // One byte less than the room is asked for, so a zero stays behind the text. Nothing is
    // returned for a volume without attributes, and the caller looks beside; another failure, such
    // as a missing attribute, means an empty record.
    if (place.get (text.data (), text.size () - 1) <= 0)
        return errno == ENOTSUP ? std::nullopt : std::optional (record);
    std::istringstream (text.data ()) >> record.marks >> record.created >> record.saved;
    return record;
}

std::optional<bool> writeAttribute (RecordPlace place, const FileRecord& record, bool isEmpty)
{
    const std::string text =
        std::to_string (record.marks) + ' ' + std::to_string (record.created) + ' ' + std::to_string (record.saved);
    // RecordPlace::set takes an empty text as a wish to remove the attribute. When there was none,
    // ENODATA counts as done.
    const int result = place.set (isEmpty ? "" : text);
    if (result != 0 && errno == ENOTSUP)
        return std::nullopt;
    return result == 0 || (isEmpty && errno == ENODATA);
}
}

// The C library does not know this call yet.
static long getAttributeAt (int directory, const char* name, char* value, std::size_t size) noexcept
{
    constexpr long number = 464;
    // The host prescribes this layout and is told its size with the call.
    struct
    {
        std::uint64_t value;
        std::uint32_t size, flags;
    } const room = {reinterpret_cast<std::uintptr_t> (value), static_cast<std::uint32_t> (size), 0};
    return syscall (number, directory, name, 0, attributeName, &room, sizeof room);
}

long RecordPlace::get (char* value, std::size_t size) const noexcept
{
    // Shared by the whole process: once the host has refused the call, later questions go straight
    // to the older ones. EPERM counts as a refusal too, because filters for system calls may
    // answer so.
    static std::atomic<bool> isKnown = true; // to the host
    if (name_ && isKnown)
    {
        const long result = getAttributeAt (directory_, name_, value, size);
        if (result >= 0 || (errno != ENOSYS && errno != EPERM))
            return result;
        isKnown = false;
    }
    return path_ ? getxattr (path_, attributeName, value, size) : fgetxattr (handle_, attributeName, value, size);
}

int RecordPlace::set (const std::string& value) const noexcept
{
    // The directory and name that `get` prefers play no part here; writing goes by path or handle.
    if (value.empty ())
        return path_ ? removexattr (path_, attributeName) : fremovexattr (handle_, attributeName);
    return path_ ? setxattr (path_, attributeName, value.data (), value.size (), 0)
                 : fsetxattr (handle_, attributeName, value.data (), value.size (), 0);
}

std::optional<HostInfo> RecordPlace::info (bool isLink) const
{
    // For a link its own information is wanted, not that of its target.
    return path_ ? hostInfo (std::string (path_), !isLink) : hostInfo (handle_);
}

int RecordPlace::setMode (std::uint32_t mode) const noexcept
{
    return path_ ? chmod (path_, mode) : fchmod (handle_, mode);
}

bool isAdministrator (std::uint32_t owner)
{
    // In a container the host's root can appear under another number, and the owner of the root
    // directory shows which. It is asked once.
    static const auto root = hostInfo (std::string ("/"));
    return owner == 0 || (root && owner == root->owner);
}

bool isTrusted (const HostInfo& link, const HostInfo& target)
{
    // A process that does not run as root takes each link as it is. For root, a link of user 1000
    // to a file of root gives false, and describe then shows a stream; a link of that user to his
    // own file gives true.
    return geteuid () != 0 || isAdministrator (link.owner) || link.owner == target.owner;
}

timespec hostTime (FileTime time)
{
    constexpr std::int64_t unixStart = 116'444'736'000'000'000;
    const std::int64_t units = static_cast<std::int64_t> (time) - unixStart;
    // Division rounds towards zero, but the nanoseconds must not be negative, so times before 1970
    // go one second further back: -1 unit becomes -1 second and 999999900 ns.
    const std::int64_t seconds = units / 10'000'000 - (units % 10'000'000 < 0);
    return {seconds, (units - seconds * 10'000'000) * 100};
}

std::array<timespec, 2> hostTimesToSet (const FileTimes& times)
{
    // A time of 0 means that the file keeps the one it has. Access before change is the order that
    // futimens expects.
    const auto orKept = [] (FileTime time) { return time == 0 ? timespec {0, UTIME_OMIT} : hostTime (time); };
    return {orKept (times.accessed), orKept (times.written)};
}

bool HostInfo::isDirectory () const noexcept
{
    return S_ISDIR (mode);
}

bool HostInfo::isLink () const noexcept
{
    return S_ISLNK (mode);
}

bool HostInfo::isFile () const noexcept
{
    return S_ISREG (mode);
}

bool HostInfo::isReadOnly () const noexcept
{
    return isFile () && (mode & 0222) == 0;
}

std::optional<HostInfo> hostInfo (int directory, const char* name)
{
    return askHost (directory, name, AT_SYMLINK_NOFOLLOW);
}

std::optional<HostInfo> hostInfo (const std::string& path, bool followLinks)
{
    return askHost (AT_FDCWD, path.c_str (), followLinks ? 0 : AT_SYMLINK_NOFOLLOW);
}

std::optional<HostInfo> hostInfo (int handle)
{
    return askHost (handle, "", AT_EMPTY_PATH);
}

std::optional<HostInfo> latestHostInfo (const std::string& path)
{
    // Follows links, and has a network volume ask its server instead of answering from what the
    // host remembers.
    return askHost (AT_FDCWD, path.c_str (), AT_STATX_FORCE_SYNC);
}

bool FileRecords::areBeside () const
{
    // Asked once for each object. Without that directory nothing is noted beside, and `read` need
    // not try to open a file for each name.
    if (!areBeside_)
    {
        const ProgramRights own;
        // AT_EACCESS asks for the effective user; by default the real one would count.
        areBeside_ = faccessat (AT_FDCWD, (homeDirectory () + "/attributes").c_str (), F_OK, AT_EACCESS) == 0;
    }
    return *areBeside_;
}

FileRecord FileRecords::read (const HostInfo& info, RecordPlace place) const
{
    // Links, devices and pipes cannot carry such an attribute, so they go straight to the record
    // beside, as do files on a volume that keeps none.
    if (info.isDirectory () || info.isFile ())
        if (const auto record = readAttribute (place))
            return *record;
    return areBeside () ? readSideRecord (info) : FileRecord {};
}

bool FileRecords::write (const HostInfo& info, RecordPlace place, const FileRecord& record)
{
    const bool isEmpty = record == FileRecord {};
    // The host takes no attributes for a file that its owner may not write.
    const bool isLocked = info.isFile () && (info.mode & 0200) == 0;
    // Unlocked for the time of writing: 0444 becomes 0644 here and 0444 again below, even when the
    // attribute could not be written.
    if (isLocked && place.setMode ((info.mode | 0200) & 07777) != 0)
        return failHost ();

    const auto written = info.isLink () ? std::nullopt : writeAttribute (place, record, isEmpty);
    // Noted at once, because setMode may replace errno.
    if (written && !*written)
        failHost ();
    const std::uint32_t mode = info.mode & ~S_ISVTX; // older programs marked files so that have a record
    if (info.isFile () && (isLocked || mode != info.mode) && place.setMode (mode & 07777) != 0)
        return failHost ();
    if (written)
        return *written;

    // writeSideRecord makes the directory when needed, so an earlier answer that there is none
    // must not stay.
    if (!isEmpty)
        areBeside_ = true;
    // Asked anew, because readSideRecord compares `created`. Where the host knows no birth, that
    // is the time of the last change, and the caller's information may be older than that.
    const HostInfo latest = place.info (info.isLink ()).value_or (info);
    // Without the directory an empty record has nothing to remove, and that is a success.
    return !areBeside () || writeSideRecord (latest, record, isEmpty) || failHost ();
}

FileInfo FileRecords::describe (const HostInfo& info, const std::string& path) const
{
    return describe (info, path, read (info, path));
}

FileInfo FileRecords::describe (const HostInfo& info, const std::string& path, const FileRecord& record)
{
    FileInfo result {{}, record.marks, LinkKind::None, info.times, info.size};
    if (record.created != 0)
        result.times.created = record.created;

    const auto target = info.isLink () ? hostInfo (path, true) : std::optional (info);
    const bool isDirectory = target && target->isDirectory ();
    // A link that leads nowhere counts as a stream, like anything that is neither a file nor a
    // directory, and like a link that isTrusted turns down.
    result.isStream =
        !target || !(isDirectory || target->isFile ()) || (info.isLink () && !isTrusted (info, *target));
    // The id is that of the target, so a link and its file have the same one.
    if (target)
        result.id = {target->device, target->inode};
    if (info.isLink ())
        result.link = LinkKind::SymbolicLink;
    else if (info.isMountPoint)
        result.link = LinkKind::MountPoint;

    // A file gets the archive attribute when no saving is noted or it was written later: with
    // saved 500, a change at 501 sets it and one at 500 does not.
    if (isDirectory)
    {
        result.attributes |= attribute::directory;
        result.size = 0;
    }
    else if (record.saved == 0 || info.times.written > record.saved)
        result.attributes |= attribute::archive;
    if (info.isReadOnly ())
        result.attributes |= attribute::readOnly;
    if (result.link != LinkKind::None)
        result.attributes |= attribute::link;
    // `normal` stands alone, for what has no other attribute.
    if (result.attributes == 0)
        result.attributes = attribute::normal;
    return result;
}

bool hasOnlyRecord (int handle)
{
    std::array<char, 64> names;
    const ssize_t size = flistxattr (handle, names.data (), names.size ());
    // No attribute at all counts too. The last zero byte is left out; a second name would leave
    // one in the middle, and the comparison fails. A list longer than 64 bytes gives an error and
    // so false.
    return size == 0 ||
           (size > 0 && std::string_view (names.data (), static_cast<std::size_t> (size - 1)) == attributeName);
}
}
