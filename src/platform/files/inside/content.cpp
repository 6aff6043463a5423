/*
 * Copies file content between open handles, along with what belongs to it: owner, rights,
 * attributes, times and the program's record. copyToVolume leads the way: it fills a new file by
 * turns of skipHole, readFrom and writeTo, then sets rights, times and record in that order, and
 * takes the file under its name at the end. moveToVolume removes the original after that, so a
 * copy that fails leaves it where it was. The loops for reading and writing share one rule for a
 * program that is being stopped, and pass on their reasons through errno.
 */
#include "platform/files/inside/content.h"

#include "platform/files/files.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/newContent.h"
#include "platform/files/inside/place.h"
#include "platform/signals.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <fstream>
#include <limits>

namespace platform
{
namespace
{
std::string attributeOf (const std::string& path, const char* name)
{
    // The first call asks for the size alone. When the attribute has grown before the second one,
    // it counts as missing; when it has shrunk, the rest is cut off. A missing attribute and an
    // empty one look the same to the caller.
    std::string value (static_cast<std::size_t> (std::max<ssize_t> (getxattr (path.c_str (), name, nullptr, 0), 0)),
                       '\0');
    const ssize_t size = getxattr (path.c_str (), name, value.data (), value.size ());
    return size < 0 ? std::string () : value.substr (0, static_cast<std::size_t> (size));
}

// Who ends the program does not want to wait for the other end of a pipe. What is written to a disk gets there.
bool isGivenUp (int handle)
{
    struct stat info;
    const bool isIt =
        stopCode () != 0 && stopRequest ().isSet () && fstat (handle, &info) == 0 && !S_ISREG (info.st_mode);
    // With errno set, the callers can treat this like a failed read or write. ECANCELED is not
    // EINTR, so their loops end.
    if (isIt)
        errno = ECANCELED;
    return isIt;
}

// Whether nobody has written to a file meanwhile.
bool hasStayed (int handle, const struct stat& before)
{
    struct stat now;
    return fstat (handle, &now) == 0 && now.st_size == before.st_size &&
           now.st_mtim.tv_sec == before.st_mtim.tv_sec && now.st_mtim.tv_nsec == before.st_mtim.tv_nsec;
}
}

std::uint32_t newFileMode ()
{
    // The host tells only who sets it anew, and then all threads work with that for a moment.
    static const std::uint32_t mask = []
    {
        // This value holds where the status cannot be opened or has no such line: new files then
        // get 0666 & ~022 = 0644.
        std::uint32_t value = 022;
        std::ifstream status ("/proc/self/status");
        for (std::string word; status >> word;)
            if (word == "Umask:")
            {
                status >> std::oct >> value;
                break;
            }
        return value;
    }();
    return 0666 & ~mask;
}

std::optional<std::size_t> readFrom (int handle, void* data, std::size_t size)
{
    // An end before `size` bytes is no error, the count is just smaller. An error gives nothing
    // even after some bytes have come, other than in writeTo.
    std::size_t done = 0;
    while (done < size)
    {
        // Asked before each attempt: a signal that interrupts a waiting read brings the loop back
        // here, and a pipe is given up instead of waited for again.
        const ssize_t count = isGivenUp (handle) ? -1 : read (handle, static_cast<char*> (data) + done, size - done);
        if (count == 0)
            break;
        if (count > 0)
            done += static_cast<std::size_t> (count);
        else if (errno != EINTR)
        {
            failHost ();
            return std::nullopt;
        }
    }
    return done;
}

std::optional<std::size_t> writeTo (int handle, std::string_view data)
{
    std::size_t done = 0;
    while (done < data.size ())
    {
        const ssize_t count = isGivenUp (handle) ? -1 : write (handle, data.data () + done, data.size () - done);
        if (count >= 0)
            done += static_cast<std::size_t> (count);
        else if (errno != EINTR)
        {
            // The error is noted even when a part was written, so a caller has to compare the
            // count with what it gave.
            failHost ();
            return done > 0 ? std::optional (done) : std::nullopt;
        }
    }
    return done;
}

Stretch skipHole (int from, int to, std::uint64_t most)
{
    constexpr std::int64_t blockSize = 512;
    struct stat source, target;
    const off_t start = lseek (from, 0, SEEK_CUR), end = lseek (to, 0, SEEK_CUR);
    // Fewer blocks than the size needs point to a hole: 8 blocks are 4096 bytes, so a file of 1
    // MiB with these may have one, and a file of 4096 bytes has none.
    const bool mayHaveHoles = start >= 0 && fstat (from, &source) == 0 && S_ISREG (source.st_mode) &&
                              source.st_blocks * blockSize < source.st_size;
    // The target must stand at its own end, because ftruncate makes the hole there and would cut
    // off bytes that lie further on. Otherwise no hole is skipped, and everything may be copied as
    // data.
    if (!mayHaveHoles || end < 0 || fstat (to, &target) != 0 || !S_ISREG (target.st_mode) || target.st_size != end)
        return {0, most};

    // Where the next hole begins would take long to find out.
    constexpr std::uint64_t smallPiece = 1 << 14;
    off_t data = lseek (from, start, SEEK_DATA);
    if (data < 0)
        data = errno == ENXIO ? std::max (start, source.st_size) : start; // nothing up to the end
    std::uint64_t hole = std::min<std::uint64_t> (data - start, most);
    const auto holeEnd = static_cast<off_t> (end + hole);
    // A target that cannot grow like this gets the zeros as plain bytes, since the source then
    // goes on from `start`.
    if (hole > 0 && (ftruncate (to, holeEnd) != 0 || lseek (to, holeEnd, SEEK_SET) < 0))
        hole = 0;
    // SEEK_DATA has moved the source, so it is put in place even without a hole. With start 0,
    // data at 65536 and plenty to copy, the result is {65536, 16384}, and the source stands at
    // 65536.
    lseek (from, static_cast<off_t> (start + hole), SEEK_SET);
    return {hole, std::min (smallPiece, most - hole)};
}

std::size_t copyPiece (int from, int to, std::uint64_t most)
{
    std::array<char, 1 << 16> piece;
    const auto size = readFrom (from, piece.data (), std::min<std::uint64_t> (piece.size (), most)).value_or (0);
    const std::size_t written = writeTo (to, {piece.data (), size}).value_or (0);
    // What was read but not written is given back: with 65536 read and 40000 written, the source
    // goes back by 25536. A failed read counts as 0 bytes here, like the end.
    if (written < size)
        lseek (from, static_cast<off_t> (written) - static_cast<off_t> (size), SEEK_CUR);
    return written;
}

bool isHeededOnlyThere (const std::string& from, int to, unsigned long refusal)
{
    struct statvfs source, target;
    // True when a flag in `refusal` is set for the source and not for the target. When either
    // volume cannot be asked, the answer is no.
    return statvfs (from.c_str (), &source) == 0 && fstatvfs (to, &target) == 0 &&
           (source.f_flag & ~target.f_flag & refusal) != 0;
}

bool copyRights (const std::string& from, int to)
{
    constexpr std::string_view powersOfProgram = "security.capability";
    struct stat info;
    if (stat (from.c_str (), &info) != 0)
        return false;
    constexpr uid_t unchanged = -1;
    // Shares that the desktop has mounted know neither owners nor rights that could change.
    const bool keepsOwner = fchown (to, info.st_uid, info.st_gid) == 0 || errno == ENOSYS;
    const bool keepsGroup = keepsOwner || fchown (to, unchanged, info.st_gid) == 0;

    std::string names (static_cast<std::size_t> (std::max<ssize_t> (listxattr (from.c_str (), nullptr, 0), 0)), '\0');
    // A list whose length has changed between the two calls is dropped as a whole, and the copy
    // goes on without attributes.
    if (listxattr (from.c_str (), names.data (), names.size ()) != static_cast<ssize_t> (names.size ()))
        names.clear ();
    // Each name ends with a zero byte, so the search finds the end of this one and the next begins
    // behind it.
    for (std::size_t at = 0; at < names.size (); at = names.find ('\0', at) + 1)
    {
        const char* const name = names.c_str () + at;
        const std::string value = attributeOf (from, name);
        if (!value.empty () && !(name == powersOfProgram && isHeededOnlyThere (from, to, ST_NOSUID)))
            fsetxattr (to, name, value.data (), value.size (), 0); // some belong to the system
    }

    // The mode comes after the owner, because the host clears S_ISUID and S_ISGID of a program
    // that changes hands.
    mode_t mode = info.st_mode & 07777;
    const bool isPowerful = S_ISREG (info.st_mode) && mode & (S_ISUID | S_ISGID);
    if (!keepsOwner || (isPowerful && isHeededOnlyThere (from, to, ST_NOSUID)))
        mode &= ~(S_ISUID | S_ISGID); // a program would run as somebody else
    // The rights of others, moved up by three bits, limit the group: 0664 becomes 0644, and 0750
    // becomes 0700.
    if (!keepsGroup)
        mode &= ~S_IRWXG | (mode & S_IRWXO) << 3; // another group may do no more than everybody
    const bool keepsMode = fchmod (to, mode) == 0 || errno == EOPNOTSUPP;
    return keepsMode && keepsOwner;
}

bool copyRecord (const std::string& from, int to, bool isMoved)
{
    const auto source = hostInfo (from, true), target = hostInfo (to);
    if (!source || !target)
        return failHost ();
    FileRecords records;
    FileRecord record = records.read (*source, from);
    // A copy starts with saved 0, which FileRecords::describe shows as the archive attribute. A
    // moved file keeps its time of creation: where none is noted, that of the source is written
    // down, because the new file has just been made.
    if (!isMoved)
        record.saved = 0; // other content, however old it is
    else if (record.created == 0)
        record.created = source->times.created;
    return record == records.read (*target, to) || records.write (*target, to, record);
}

bool copyTimes (int to, const std::array<timespec, 2>& times)
{
    return futimens (to, times.data ()) == 0 || errno == EPERM || errno == EOPNOTSUPP || errno == ENOSYS;
}

bool renameToNew (int fromDirectory, const char* from, int toDirectory, const char* to)
{
    if (renameat2 (fromDirectory, from, toDirectory, to, RENAME_NOREPLACE) == 0)
        return true;
    // hostInfo looks at the name without following it, so a link that leads nowhere counts as
    // taken too.
    if (errno != EINVAL)
        return false;
    // A network volume, which cannot rename in this way.
    if (hostInfo (toDirectory, to))
    {
        errno = EEXIST;
        return false;
    }
    return renameat (fromDirectory, from, toDirectory, to) == 0;
}

void copyAllRights (int from, int to)
{
    copyRights (openPath (from), to); // somebody may have put another file under that name
    copyRecord (openPath (from), to, true);
}

bool copyToVolume (int source, int directory, const char* name, bool flushes)
{
    struct stat info;
    NewContent copy (directory, name, 0600); // whatever it holds, its rights come at the end
    bool ok = (copy && fstat (source, &info) == 0) || failHost ();
    std::string block (1 << 18, '\0');
    // `count` is empty at first, which differs from 0, so the loop begins. A read of 0 bytes ends
    // it; a hole at the very end has been made in the copy by then.
    for (std::optional<std::size_t> count; ok && count != 0;)
    {
        if (stopRequest ().isSet ())
            return fail (error::cancelled);
        const Stretch next = skipHole (source, copy.handle (), std::numeric_limits<off_t>::max ());
        count = readFrom (source, block.data (), std::min<std::uint64_t> (block.size (), next.data));
        ok = count && writeTo (copy.handle (), std::string_view (block).substr (0, *count)) == *count;
    }
    if (!ok)
        return false;
    copyRights (openPath (source), copy.handle ());
    // These times were taken before the reading, which may have moved the access time on. They are
    // set before fsync, so that it covers them.
    const std::array times = {info.st_atim, info.st_mtim};
    ok = (copyTimes (copy.handle (), times) && (!flushes || fsync (copy.handle ()) == 0)) || failHost ();
    // Somebody who wrote to the original meanwhile may have left a mix of old and new content in
    // the copy. hasStayed compares with the state from before the first read.
    if (!ok || !(hasStayed (source, info) || fail (error::sharingViolation)))
        return false;
    copyRecord (openPath (source), copy.handle (), true);
    return copy.take (false);
}

bool moveToVolume (const std::string& hostFrom, const std::string& hostTo)
{
    // Copying takes its time, and then the way there may lead to another directory with such a file.
    const Place from = Place::inOpenDirectory (hostFrom), to = Place::inOpenDirectory (hostTo);
    // O_NONBLOCK keeps the opening of a pipe from waiting for a writer.
    const Descriptor source = from && to ? from.open (O_RDONLY | O_NONBLOCK) : Descriptor ();
    if (!source)
        return failHost ();
    if (!copyToVolume (source.get (), to.directory (), to.name (), true))
        return false;
    if (unlinkat (from.directory (), from.name (), 0) == 0)
        return true;
    // The reason is noted before the second unlinkat, which could replace errno.
    failHost ();
    unlinkat (to.directory (), to.name (), 0); // a move that fails changes nothing
    return false;
}

std::optional<std::string> readFile (const Path& path)
{
    File file (path);
    if (!file)
        return std::nullopt;
    // Some files of the host do not know their size.
    std::string content;
    constexpr std::size_t step = 1 << 16;
    // A file of 10 bytes is asked for 10 and then for 65536 more; the second read gives less, and
    // that is the end. Where the size is told as 0, a single byte is asked for first, and pieces
    // of 64 KiB follow.
    for (std::size_t want = std::max<std::size_t> (file.openedSize (), 1);; want = step)
    {
        const std::size_t before = content.size ();
        content.resize (before + want);
        const auto count = file.read (content.data () + before, want);
        if (!count)
            return std::nullopt;
        content.resize (before + *count);
        if (*count < want)
            return content;
    }
}
}
