#include "platform/files/inside/content.h"

#include "platform/files/files.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/nameSearch.h"
#include "platform/files/inside/sharing.h"
#include "platform/files/inside/traps.h"
#include "platform/files/output.h"
#include "platform/files/pinned.h"
#include "platform/files/plainContent.h"
#include "platform/files/replaceTogether.h"
#include "platform/inside/descriptor.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <limits>

namespace platform
{
namespace
{
// A new file beside the one that it is meant to become. It goes away again unless it does.
class NewContent
{
public:
    explicit NewContent (const std::string& target, mode_t mode = 0666)
        : target_ (target.substr (target.rfind ('/') + 1)),
          directory_ (openUnlessTrap (target.substr (0, target.size () - target_.size ()) + '.',
                                      O_PATH | O_DIRECTORY | O_CLOEXEC))
    {
        if (!directory_)
            return;
        // Without a name until it is complete, so that nothing of it is left when the program is killed. Not every volume
        // knows such files.
        handle_ = openat (directory_.get (), ".", O_TMPFILE | O_RDWR | O_CLOEXEC, mode);
        if (handle_ < 0)
            chooseName (
                [&] {
                    return handle_ = openat (directory_.get (), name_.c_str (), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC,
                                             mode);
                });
    }
    ~NewContent ()
    {
        if (handle_ < 0)
            return;
        close (handle_);
        if (!isTaken_ && !name_.empty ())
            unlinkat (directory_.get (), name_.c_str (), 0);
    }
    NewContent (const NewContent&) = delete;
    NewContent& operator= (const NewContent&) = delete;

    int handle () const { return handle_; }

    // In place of a file of that name, or only if there is none.
    bool take (bool mayReplace)
    {
        if (name_.empty () && !chooseName ([&] { return link (); }))
        {
            name_.clear ();
            return failHost ();
        }
        const int place = directory_.get ();
        isTaken_ = mayReplace ? renameat (place, name_.c_str (), place, target_.c_str ()) == 0
                              : renameToNew (place, name_.c_str (), place, target_.c_str ());
        return isTaken_ || failHost ();
    }

private:
    // Tries one name after the other until the call is given a free one.
    template <class Call>
    bool chooseName (Call call)
    {
        static std::atomic<unsigned> counter = 0;
        const std::string start = ".velantis-" + std::to_string (getpid ()) + '-';
        int result = 0;
        do
        {
            name_ = start + std::to_string (counter++);
            result = call ();
        } while (result < 0 && errno == EEXIST);
        return result >= 0;
    }

    int link () const
    {
        const int result = linkat (handle_, "", directory_.get (), name_.c_str (), AT_EMPTY_PATH);
        if (result == 0 || errno == EEXIST)
            return result;
        // Some hosts let only the administrator do it so.
        return linkat (AT_FDCWD, openPath (handle_).c_str (), directory_.get (), name_.c_str (), AT_SYMLINK_FOLLOW);
    }

    const std::string target_;
    const Descriptor directory_;
    std::string name_; // until it has that of the target
    int handle_ = -1;
    bool isTaken_ = false;
};

std::string attributeOf (const std::string& path, const char* name)
{
    std::string value (static_cast<std::size_t> (std::max<ssize_t> (getxattr (path.c_str (), name, nullptr, 0), 0)),
                       '\0');
    const ssize_t size = getxattr (path.c_str (), name, value.data (), value.size ());
    return size < 0 ? std::string () : value.substr (0, static_cast<std::size_t> (size));
}

// Where a file is, or would be, to which links lead. A trap is replaced itself, as are all links in a pinned directory.
std::string linkedPath (std::string host)
{
    constexpr int deepest = 40;
    if (PinnedDirectory::isReached (host))
        return host;
    for (int i = 0; i < deepest && !isTrap (host); ++i)
    {
        std::error_code isNoLink;
        const std::filesystem::path target = std::filesystem::read_symlink (host, isNoLink);
        if (isNoLink)
            break;
        host = (std::filesystem::path (host).parent_path () / target).string ();
    }
    return host;
}

// The file that has a name now, whatever somebody puts there later, but not what a link leads to: in the place of his file,
// he could have the administrator's rights copied, or given away.
Descriptor openPlain (const std::string& host, int access)
{
    return Descriptor (open (host.c_str (), access | O_NOFOLLOW | O_CLOEXEC));
}

// What the program has noted about a file. Not every volume keeps that as an attribute, or knows when a file was made:
// there a note holds until the next change, so it comes last.
bool copyRecord (const std::string& from, int to, bool isMoved)
{
    const auto source = hostInfo (from, true), target = hostInfo (to);
    if (!source || !target)
        return failHost ();
    FileRecords records;
    FileRecord record = records.read (*source, from);
    if (!isMoved)
        record.saved = 0; // other content, however old it is
    else if (record.created == 0)
        record.created = source->times.created;
    return record == records.read (*target, to) || records.write (*target, to, record);
}

bool writeAll (int handle, std::string_view content)
{
    return writeTo (handle, content) == content.size () && (fsync (handle) == 0 || failHost ());
}

// Whether nobody has written to a file meanwhile.
bool hasStayed (int handle, const struct stat& before)
{
    struct stat now;
    return fstat (handle, &now) == 0 && now.st_size == before.st_size &&
           now.st_mtim.tv_sec == before.st_mtim.tv_sec && now.st_mtim.tv_nsec == before.st_mtim.tv_nsec;
}

// A place for new content, and what is there.
struct Target
{
    std::string host;
    std::optional<HostInfo> old;
};

std::optional<Target> findTarget (const Path& path)
{
    const auto plain = plainHostPath (path);
    auto host = plain ? exactHostPath (*plain) : std::nullopt;
    if (!host)
        return std::nullopt;
    if (isKnownToMiss (*host))
        return Target {std::move (*host), {}};
    const auto old = hostInfo (*host);
    return old || (errno == ENOENT && otherHostPath (*plain) == host)
               ? std::optional (Target {std::move (*host), old})
               : std::nullopt;
}

bool isFilled (const NewContent& fresh, std::string_view content, bool flushes)
{
    return fresh.handle () >= 0 && writeTo (fresh.handle (), content) == content.size () &&
           (!flushes || fsync (fresh.handle ()) == 0);
}

// `contentOver` gets the open file and its size.
bool replaceOld (const Target& target, const auto& contentOver, bool flushes)
{
    if (!target.old->isFile () || target.old->isReadOnly ())
        return false;
    const Descriptor old (openUnlessTrap (target.host, O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    const auto info = old ? hostInfo (old.get ()) : std::nullopt;
    if (!info || !info->isSameFile (*target.old) || info->links != 1 || noteOpened (*info) ||
        !claimFile (old.get (), Access::ReadWrite, Share::ReadWrite) || !hasOnlyRecord (old.get ()))
        return false;
    NewContent fresh (target.host, info->mode & 0777);
    const auto made = fresh.handle () >= 0 ? hostInfo (fresh.handle ()) : std::nullopt;
    if (!made || made->mode != info->mode || made->owner != info->owner || made->group != info->group)
        return false;
    FileRecords records;
    const FileRecord record = records.read (*info, old.get ());
    if (record.marks != 0)
        return false;
    const auto content = contentOver (old.get (), info->size);
    return content && isFilled (fresh, *content, flushes) &&
           (record == FileRecord {} || records.write (*made, fresh.handle (), record)) && fresh.take (true);
}

bool makeFile (const std::string& host, std::string_view content)
{
    const int fresh = openUnlessTrap (host, O_RDWR | O_CREAT | O_EXCL | O_NOCTTY | O_CLOEXEC, 0666);
    const bool ok = fresh >= 0 && claimFile (fresh, Access::Write, Share::ReadWrite) &&
                    writeTo (fresh, content) == content.size ();
    return fresh >= 0 && close (fresh) == 0 && ok;
}

// `contentOver` gets the open file that is there, and its size; 0 for a new one.
bool replaceTarget (const Path& path, const auto& contentOver, Flush flush)
{
    const auto target = findTarget (path);
    if (!target || target->old)
        return target && replaceOld (*target, contentOver, flush != Flush::Never);
    const auto content = contentOver (-1, 0);
    if (!content)
        return false;
    if (flush == Flush::Never)
        return makeFile (target->host, *content);
    NewContent fresh (target->host);
    return isFilled (fresh, *content, flush == Flush::Always) && fresh.take (true);
}

// The second best way, where the file must stay the same one: it has other names, or the host lets nobody put another in
// its place. What makes it longer is written first: the disk can be full only for that, and then the old content stays.
bool rewrite (File& file, std::string_view content)
{
    const auto size = file.size ();
    if (!size)
        return false;
    const std::string_view start = content.substr (0, *size), rest = content.substr (start.size ());
    if (!rest.empty () && !(file.seek (*size) && file.write (rest) == rest.size () && file.flush ()))
    {
        const ErrorCode reason = lastError ();
        file.seek (*size) && file.truncate ();
        return fail (reason);
    }
    return file.seek (0) && file.write (start) == start.size () && file.seek (content.size ()) && file.truncate () &&
           file.flush ();
}

bool rewriteFrom (File& file, int source)
{
    struct stat info;
    if (fstat (source, &info) != 0)
        return failHost ();
    const auto size = static_cast<std::size_t> (info.st_size);
    if (size == 0)
        return rewrite (file, {});
    void* const content = mmap (nullptr, size, PROT_READ, MAP_PRIVATE, source, 0);
    if (content == MAP_FAILED)
        return failHost ();
    const bool ok = rewrite (file, {static_cast<const char*> (content), size});
    munmap (content, size);
    return ok;
}

// A new file that is about to take a place, with the rights that it shall have there.
struct Place
{
    std::string from, to;
    bool isNew = false, mayRename = false; // a file with further names must stay the same one
};

std::optional<Place> prepareReplacement (const Path& path, const Path& fresh, bool flushes, bool isPrivate)
{
    const auto host = hostPath (path), from = hostPath (fresh);
    if (!host || !from)
        return std::nullopt;
    const auto refuse = [] (bool) -> std::optional<Place> { return std::nullopt; };
    const std::string real = linkedPath (*host);
    const auto info = hostInfo (*host, true);
    const Descriptor content = openPlain (*from, O_RDWR);
    if (!content || (flushes && fsync (content.get ()) != 0))
        return refuse (failHost ());
    if (const auto written = hostInfo (content.get ());
        !written || written->links > 1) // rights would go to another file
        return refuse (fail (error::accessDenied));
    if (!info)
    {
        if (!isPrivate)
            fchmod (content.get (), newFileMode ());
        return Place {*from, real, true, true};
    }

    const File old (path, {.access = Access::ReadWrite}); // refused where writing to it would be
    if (!old)
        return std::nullopt;
    if (!info->isFile ())
        return refuse (fail (error::accessDenied));
    if (const Descriptor replaced = openPlain (real, O_PATH))
    {
        copyRights (openPath (replaced.get ()), content.get ());
        copyRecord (openPath (replaced.get ()), content.get (), false);
    }
    return Place {*from, real, false, info->links == 1};
}

// The first file comes last, since it tells of the others. Gives the host's reason of a failure, after which all is as it
// was. Calls nothing but the host.
int exchange (const std::vector<Place>& places) noexcept
{
    const auto swap = [] (const Place& place, bool back)
    {
        const char* const from = (back && place.isNew ? place.to : place.from).c_str ();
        const char* const to = (back && place.isNew ? place.from : place.to).c_str ();
        if (renameat2 (AT_FDCWD, from, AT_FDCWD, to, place.isNew ? RENAME_NOREPLACE : RENAME_EXCHANGE) == 0)
            return true;
        return errno == EINVAL && std::rename (from, to) == 0; // a network volume, which can do no more
    };
    std::size_t left = places.size ();
    while (left > 0 && swap (places[left - 1], false))
        --left;
    const int reason = left > 0 ? errno : 0;
    for (std::size_t i = left; reason != 0 && i < places.size (); ++i)
        swap (places[i], true);
    for (const Place& place : places)
        if (reason == 0 && !place.isNew)
            unlink (place.from.c_str ()); // the old one
    return reason;
}

// The same by a process of its own, which goes on when this one is killed.
int exchangeApart (const std::vector<Place>& places)
{
    const pid_t child = fork ();
    if (child == 0)
    {
        setsid ();
        _exit (exchange (places));
    }
    int status = 0;
    while (child > 0 && waitpid (child, &status, 0) < 0)
        if (errno != EINTR)
            return errno;
    return child < 0 ? exchange (places) : WIFEXITED (status) ? WEXITSTATUS (status) : EIO;
}
}

std::uint32_t newFileMode ()
{
    // The host tells only who sets it anew, and then all threads work with that for a moment.
    static const std::uint32_t mask = []
    {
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

Descriptor openPlace (const Path& path)
{
    int handle = -1;
    onHost (path, [&] (const std::string& host)
            { return (handle = openUnlessTrap (host, O_PATH | O_DIRECTORY | O_CLOEXEC)) >= 0; });
    return Descriptor (handle);
}

std::optional<std::size_t> readFrom (int handle, void* data, std::size_t size)
{
    std::size_t done = 0;
    while (done < size)
    {
        const ssize_t count = read (handle, static_cast<char*> (data) + done, size - done);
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
        const ssize_t count = write (handle, data.data () + done, data.size () - done);
        if (count >= 0)
            done += static_cast<std::size_t> (count);
        else if (errno != EINTR)
        {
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
    const bool mayHaveHoles = start >= 0 && fstat (from, &source) == 0 && S_ISREG (source.st_mode) &&
                              source.st_blocks * blockSize < source.st_size;
    if (!mayHaveHoles || end < 0 || fstat (to, &target) != 0 || !S_ISREG (target.st_mode) || target.st_size != end)
        return {0, most};

    // Where the next hole begins would take long to find out.
    constexpr std::uint64_t smallPiece = 1 << 14;
    off_t data = lseek (from, start, SEEK_DATA);
    if (data < 0)
        data = errno == ENXIO ? std::max (start, source.st_size) : start; // nothing up to the end
    std::uint64_t hole = std::min<std::uint64_t> (data - start, most);
    const auto holeEnd = static_cast<off_t> (end + hole);
    if (hole > 0 && (ftruncate (to, holeEnd) != 0 || lseek (to, holeEnd, SEEK_SET) < 0))
        hole = 0;
    lseek (from, static_cast<off_t> (start + hole), SEEK_SET);
    return {hole, std::min (smallPiece, most - hole)};
}

std::size_t copyPiece (int from, int to, std::uint64_t most)
{
    std::array<char, 1 << 16> piece;
    const auto size = readFrom (from, piece.data (), std::min<std::uint64_t> (piece.size (), most)).value_or (0);
    const std::size_t written = writeTo (to, {piece.data (), size}).value_or (0);
    if (written < size)
        lseek (from, static_cast<off_t> (written) - static_cast<off_t> (size), SEEK_CUR);
    return written;
}

bool copyRights (const std::string& from, int to)
{
    struct stat info;
    if (stat (from.c_str (), &info) != 0)
        return false;
    constexpr uid_t unchanged = -1;
    const bool keepsOwner = fchown (to, info.st_uid, info.st_gid) == 0;
    const bool keepsGroup = keepsOwner || fchown (to, unchanged, info.st_gid) == 0;

    std::string names (static_cast<std::size_t> (std::max<ssize_t> (listxattr (from.c_str (), nullptr, 0), 0)), '\0');
    if (listxattr (from.c_str (), names.data (), names.size ()) != static_cast<ssize_t> (names.size ()))
        names.clear ();
    for (std::size_t at = 0; at < names.size (); at = names.find ('\0', at) + 1)
        if (const std::string value = attributeOf (from, names.c_str () + at); !value.empty ())
            fsetxattr (to, names.c_str () + at, value.data (), value.size (), 0); // some belong to the system

    mode_t mode = info.st_mode & 07777;
    if (!keepsOwner)
        mode &= ~(S_ISUID | S_ISGID); // a program would run as somebody else
    if (!keepsGroup)
        mode &= ~S_IRWXG | (mode & S_IRWXO) << 3; // another group may do no more than everybody
    return fchmod (to, mode) == 0 && keepsOwner;
}

bool renameToNew (int fromDirectory, const char* from, int toDirectory, const char* to)
{
    if (renameat2 (fromDirectory, from, toDirectory, to, RENAME_NOREPLACE) == 0)
        return true;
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

bool copyToVolume (int source, const std::string& hostTo, bool flushes)
{
    struct stat info;
    NewContent copy (hostTo, 0600); // whatever it holds, its rights come at the end
    bool ok = (copy.handle () >= 0 && fstat (source, &info) == 0) || failHost ();
    std::string block (1 << 18, '\0');
    for (std::optional<std::size_t> count; ok && count != 0;)
    {
        const Stretch next = skipHole (source, copy.handle (), std::numeric_limits<off_t>::max ());
        count = readFrom (source, block.data (), std::min<std::uint64_t> (block.size (), next.data));
        ok = count && writeTo (copy.handle (), std::string_view (block).substr (0, *count)) == *count;
    }
    if (!ok)
        return false;
    copyRights (openPath (source), copy.handle ());
    const std::array times = {info.st_atim, info.st_mtim};
    ok = (futimens (copy.handle (), times.data ()) == 0 && (!flushes || fsync (copy.handle ()) == 0)) || failHost ();
    if (!ok || !(hasStayed (source, info) || fail (error::sharingViolation)))
        return false;
    copyRecord (openPath (source), copy.handle (), true);
    return copy.take (false);
}

bool moveToVolume (const std::string& hostFrom, const std::string& hostTo)
{
    // Copying takes its time, and then the way there may lead to another directory with such a file.
    const std::size_t nameStart = hostFrom.rfind ('/') + 1;
    const char* const name = hostFrom.c_str () + nameStart;
    const Descriptor directory (open (hostFrom.substr (0, nameStart).c_str (), O_PATH | O_DIRECTORY | O_CLOEXEC));
    const Descriptor source (openat (directory.get (), name, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    if (!source)
        return failHost ();
    if (!copyToVolume (source.get (), hostTo, true))
        return false;
    if (unlinkat (directory.get (), name, 0) == 0)
        return true;
    failHost ();
    unlink (hostTo.c_str ()); // a move that fails changes nothing
    return false;
}

bool replacePlain (const Path& path, std::string_view content, Flush flush)
{
    return replaceTarget (
        path, [&] (int, std::uint64_t) { return std::optional (content); }, flush);
}

bool replacePlain (const Path& path, const ContentOver& contentOver, Flush flush)
{
    const auto contentFor = [&] (int old, std::uint64_t size)
    {
        std::array<char, 4096> start;
        const ssize_t length = size > 0 ? pread (old, start.data (), start.size (), 0) : 0;
        return length < 0 ? std::nullopt : contentOver ({start.data (), static_cast<std::size_t> (length)}, size);
    };
    return replaceTarget (path, contentFor, flush);
}

bool replaceFile (const Path& path, std::string_view content)
{
    const auto host = hostPath (path);
    if (!host)
        return false;
    const auto info = hostInfo (*host, true);
    if (!info)
    {
        NewContent fresh (linkedPath (*host));
        return (fresh.handle () >= 0 || failHost ()) && writeAll (fresh.handle (), content) && fresh.take (true);
    }

    if (!info->isFile () && !info->isDirectory ()) // a pipe or a device has no content that could stay
    {
        File stream (path, {.access = Access::Write});
        return stream && stream.write (content) == content.size () && stream.close ();
    }
    File old (path, {.access = Access::ReadWrite}); // refused where writing to it would be
    if (!old)
        return false;
    if (info->links > 1)
        return rewrite (old, content);
    const std::string real = linkedPath (*host);
    const Descriptor replaced = openPlain (real, O_PATH);
    NewContent fresh (real, 0600);
    if (fresh.handle () < 0 || !replaced || !copyRights (openPath (replaced.get ()), fresh.handle ()))
        return rewrite (old, content);
    return writeAll (fresh.handle (), content) &&
           ((copyRecord (openPath (replaced.get ()), fresh.handle (), false) && fresh.take (true)) ||
            rewrite (old, content));
}

bool replaceFileBy (const Path& path, const Path& fresh)
{
    const auto place = prepareReplacement (path, fresh, false, false);
    if (!place)
        return false;
    if (place->mayRename && std::rename (place->from.c_str (), place->to.c_str ()) == 0)
        return true;
    if (place->isNew)
        return failHost ();
    File old (path, {.access = Access::ReadWrite});
    const Descriptor content = openPlain (place->from, O_RDONLY);
    return old && content && rewriteFrom (old, content.get ()) && (unlink (place->from.c_str ()) == 0 || failHost ());
}

bool replaceTogether (std::span<const Replacement> files, bool isPrivate)
{
    std::vector<Place> places;
    for (const Replacement& file : files)
    {
        auto place = prepareReplacement (file.path, file.fresh, true, isPrivate);
        if (!place)
            return false;
        places.push_back (std::move (*place));
    }
    if (std::ranges::all_of (places, &Place::mayRename))
    {
        const int reason = places.size () == 1 ? exchange (places) : exchangeApart (places);
        if (reason == 0)
            return true;
        errno = reason;
        if (reason != EPERM && reason != EACCES)
            return failHost ();
    }
    // Files that must stay the same ones are written again; the first one last, since it tells of the others.
    return std::all_of (files.rbegin (), files.rend (),
                        [] (const Replacement& file) { return replaceFileBy (file.path, file.fresh); });
}

Path behindLinks (const Path& path)
{
    const auto host = hostPath (path);
    const std::string place = host ? linkedPath (*host) : std::string ();
    std::error_code error;
    const std::string real = std::filesystem::weakly_canonical (place, error).string ();
    return !host || place == *host || error ? path : Path {finalPathOf (real), true};
}

std::optional<std::string> readFile (const Path& path)
{
    File file (path);
    if (!file)
        return std::nullopt;
    // Some files of the host do not know their size.
    std::string content;
    constexpr std::size_t step = 1 << 16;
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
