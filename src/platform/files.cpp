/*
 * Finds, lists, changes, moves and deletes files on a POSIX host for paths of the program. Most
 * functions first look up the entry itself, which leaves the host path that really exists and its
 * state; then they test for refusals that the host would not make, such as a read-only or open
 * file, and change the entry last. The changing calls that go by name take a Way, which must
 * outlive the call. Reasons of the host travel in errno, so failHost has to follow a failed call
 * before anything else disturbs it.
 */
#include "platform/files.h"

#include "platform/content.h"
#include "platform/descriptor.h"
#include "platform/entries.h"
#include "platform/hostInfo.h"
#include "platform/hostPath.h"
#include "platform/nameSearch.h"
#include "platform/names.h"
#include "platform/presence.h"
#include "platform/rights.h"
#include "platform/sharing.h"
#include "platform/traps.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

namespace platform
{
namespace
{
// A picture of the moment of the lookup: it holds no handle, so the file may change or vanish
// before the next step, whose host call then has to fail by itself.
struct Entry
{
    std::string host;
    HostInfo info;
};

// What a path names itself, be it a link.
std::optional<Entry> findEntry (std::string_view path)
{
    Entry entry;
    const auto look = [&] (const std::string& host)
    {
        // A look that fails leaves the entry untouched, so its host path is the one that hostInfo
        // accepted, which may differ in letter case from the one asked for.
        const auto info = hostInfo (host);
        if (info)
            entry = {host, *info};
        return info.has_value ();
    };
    return onHost (path, look, true) ? std::optional (std::move (entry)) : std::nullopt;
}

// The way to something that is to be changed, for the administrator through no trap. False where it is barred, with errno.
class Way
{
public:
    // Beside `known`, which lives longer, it is the same way.
    explicit Way (const std::string& host, const Way* known = nullptr) : host_ (host)
    {
        // For other users the path stays as it was given and the way counts as open.
        if (!actsAsRoot ())
            return;
        // For "/srv/a.txt", end is 4 and the directory "/srv"; for "/a", end is 0 and the minimum
        // length of 1 keeps the "/".
        const std::size_t end = host.rfind ('/');
        name_ = host.substr (0, std::max<std::size_t> (end, 1));
        // Two ways in one directory share the handle of the first, so a rename between them stays
        // in that directory even if its name has come to mean another one meanwhile.
        const bool isKnown = known && known->directory_ && known->name_ == name_;
        if (!isKnown)
            directory_ = Descriptor (openUnlessTrap (name_, O_PATH | O_DIRECTORY | O_CLOEXEC));
        const Descriptor& directory = isKnown ? known->directory_ : directory_;
        isOpen_ = static_cast<bool> (directory);
        // From here on the directory is reached by its handle and only the last name by spelling,
        // as "/a.txt" above. Closing the handle would end this path, hence the lifetime of Way and
        // of `known`.
        if (isOpen_)
            host_ = openPath (directory.get ()) + host.substr (end);
    }

    explicit operator bool () const noexcept { return isOpen_; }
    const char* host () const noexcept { return host_.c_str (); }

private:
    Descriptor directory_;
    std::string name_, host_; // of the directory, and of what the way leads to
    bool isOpen_ = true;
};

// Looks through a link; one whose target is gone leads to no directory.
bool leadsToDirectory (const Entry& entry)
{
    const auto info = hostInfo (entry.host, true);
    return info && info->isDirectory ();
}

// Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole string is the name.
std::string lastName (std::string_view host)
{
    return fromHostName (host.substr (host.rfind ('/') + 1));
}

// What stands in the way of deleting or renaming something. The host would do both.
ErrorCode refusalToMove (const Entry& entry, bool isDeleted)
{
    // The host asks for rights to the directory, not to the file, when a name is deleted, so a
    // read-only file needs this test. What is no plain file is refused if it is a directory or a
    // link to one; a link to nothing may go.
    if (isDeleted && (entry.info.isFile () ? entry.info.isReadOnly () : leadsToDirectory (entry)))
        return error::accessDenied;
    return entry.info.isFile () && isOpenElsewhere (entry.host) ? error::sharingViolation : error::none;
}

std::optional<std::vector<FileInfo>> failList ()
{
    failHost ();
    return std::nullopt;
}

// The names in a directory, in their order without regard to case, which scripts see; the host has none.
class NameList
{
public:
    // The views and pointers lead into the strings of the list. They are set in sorted, since
    // those strings may still move while add makes them grow.
    struct Name
    {
        std::uint64_t start = 0; // the first letters, which settle nearly everything
        std::string_view folded;
        const char* host = nullptr;
        std::uint64_t inode = 0;
        unsigned char type = DT_UNKNOWN;

        bool operator<(const Name& other) const
        {
            // Names that are equal but for their case are ordered by the host's spelling, so the
            // order does not depend on how the host lists them.
            if (start != other.start)
                return start < other.start;
            const int order = folded.compare (other.folded);
            return order != 0 ? order < 0 : std::string_view (host) < other.host;
        }
    };

    NameList ()
    {
        constexpr std::size_t usual = 64;
        names_.reserve (usual);
        ends_.reserve (usual);
    }

    void add (const dirent64& entry)
    {
        names_.push_back ({.inode = entry.d_ino, .type = entry.d_type});
        hostNames_.append (entry.d_name).push_back ('\0');
        foldHostName (folded_, entry.d_name);
        // Folded names have no separator, so their ends are noted; folding may change the length,
        // which rules out using the host names for it.
        ends_.push_back (folded_.size ());
    }

    // They live as long as the list.
    const std::vector<Name>& sorted ()
    {
        // To be called once, after the last add: entry i belongs to the i-th piece of both
        // strings, and sorting ends that match.
        const char* host = hostNames_.c_str ();
        const std::size_t shared = sharedLength ();
        for (std::size_t i = 0; i < names_.size (); ++i)
        {
            Name& name = names_[i];
            // What all names begin with cannot order them. Without it, "img001" and "img002"
            // differ in the first byte of `start`, as "1" and "2".
            name.folded = foldedAt (i).substr (shared);
            name.host = host;
            host += std::string_view (host).size () + 1;
            // The first byte ends up highest, so comparing numbers is comparing bytes: "12"
            // becomes 0x3132000000000000. The zeros behind a short name put it before longer ones
            // that begin alike.
            for (std::size_t at = 0; at < sizeof name.start; ++at)
                name.start =
                    name.start << 8 | (at < name.folded.size () ? static_cast<unsigned char> (name.folded[at]) : 0);
        }
        std::sort (names_.begin (), names_.end ());
        return names_;
    }

private:
    std::string_view foldedAt (std::size_t index) const
    {
        // With ends 3 and 8, the name at index 1 starts at 3 and has 5 bytes.
        const std::size_t start = index == 0 ? 0 : ends_[index - 1];
        return std::string_view (folded_).substr (start, ends_[index] - start);
    }

    std::size_t sharedLength () const
    {
        // Starts with the whole first name and cuts it at the first difference from each other
        // one. An empty list gives 0; a single name shares all of itself, which does no harm as
        // there is nothing to compare.
        std::string_view shared = ends_.empty () ? std::string_view () : foldedAt (0);
        for (std::size_t i = 0; i < ends_.size (); ++i)
        {
            const std::string_view name = foldedAt (i);
            const auto different = std::mismatch (shared.begin (), shared.end (), name.begin (), name.end ()).first;
            shared = shared.substr (0, static_cast<std::size_t> (different - shared.begin ()));
        }
        return shared.size ();
    }

    std::vector<Name> names_;
    std::string hostNames_, folded_; // all of them, one behind the other
    std::vector<std::size_t> ends_;
};

// Where a volume does not answer, or lets nobody in but the user who mounted it, the host tells nothing of its place but
// the name. That is no reason to hide what else is in the directory. Leaves errno.
std::optional<HostInfo> silentVolume (int directory, const NameList::Name& name)
{
    // faccessat may overwrite errno, from which the caller still reports the first failure if this
    // is no silent volume.
    const int reason = errno;
    // If the directory itself may not be searched, every look into it fails, which says nothing
    // about a volume.
    const bool isSilent = name.type == DT_DIR && faccessat (directory, ".", X_OK, AT_EACCESS) == 0;
    errno = reason;
    return isSilent ? std::optional (HostInfo {.inode = name.inode, .mode = S_IFDIR, .isMountPoint = true})
                    : std::nullopt;
}
}

std::optional<FileInfo> fileInfo (std::string_view path)
{
    const auto entry = findEntry (path);
    if (!entry)
        return std::nullopt;
    FileInfo info = FileRecords ().describe (entry->info, entry->host);
    // A full path that ends in a separator is a root, whose host directory has a name that means
    // nothing to the program.
    if (!fullPath (path).ends_with ('\\'))
    {
        // Behind "/." the last name would be ".", so it is taken from the plain path instead.
        info.name = lastName (entry->host.ends_with ("/.") ? plainHostPath (path).value_or ("") : entry->host);
        return info;
    }
    info.link = LinkKind::None; // a drive is no link, wherever it is mounted
    info.attributes &= ~attribute::link;
    return info;
}

std::optional<std::vector<FileInfo>> listDirectory (std::string_view path, Detail detail)
{
    Descriptor opened;
    std::string directory;
    const auto look = [&] (const std::string& host)
    {
        // The handle stays open for the whole listing, so the names read from it are looked up in
        // the same directory, whatever happens to its path.
        opened = Descriptor (open (host.c_str (), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
        directory = host + '/';
        return static_cast<bool> (opened);
    };
    if (!onHost (path, look))
        return std::nullopt;

    const int handle = opened.get ();
    NameList names;
    const auto add = [&] (const dirent64& entry)
    {
        if (const std::string_view name = entry.d_name; name != "." && name != "..")
            names.add (entry);
    };
    // A directory that was read in part gives no list at all, so a caller cannot take a short one
    // for complete.
    if (!forEachEntry (handle, add))
        return failList ();

    const FileRecords records;
    std::vector<FileInfo> found;
    const auto& sorted = names.sorted ();
    found.reserve (sorted.size ());
    for (const NameList::Name& name : sorted)
    {
        // The directory entry already tells that this is a plain file, which saves a host call for
        // each. Callers who ask for names get no real attributes, times or id here; a type that
        // the host leaves unknown takes the longer way.
        if (detail == Detail::Names && name.type == DT_REG)
        {
            found.push_back (
                {.name = fromHostName (name.host), .attributes = attribute::normal, .times = {}, .id = {}});
            continue;
        }
        auto info = hostInfo (handle, name.host);
        if (!info && errno == ENOENT) // gone meanwhile
            continue;
        if (!info)
            info = silentVolume (handle, name);
        if (!info)
            return failList ();
        // The path is put together only for those who use it: the records and the description of a
        // link.
        const bool needsPath = detail == Detail::All || info->isLink ();
        const std::string entryPath = needsPath ? directory + name.host : std::string ();
        // Short of Detail::All an empty record takes the place of the noted one, so marks that are
        // kept in records are not read.
        found.push_back (detail == Detail::All ? records.describe (*info, entryPath)
                                               : FileRecords::describe (*info, entryPath, {}));
        found.back ().name = fromHostName (name.host);
    }
    return found;
}

Presence presenceOf (std::string_view path)
{
    const auto entry = findEntry (path);
    if (!entry)
        return Presence::None;
    // A link counts as what it leads to, and one that leads nowhere as a file.
    const bool isDirectory = entry->info.isLink () ? leadsToDirectory (*entry) : entry->info.isDirectory ();
    return isDirectory ? Presence::Directory : Presence::File;
}

std::optional<FileTimes> timesOf (std::string_view path)
{
    const auto entry = findEntry (path);
    return entry ? std::optional (entry->info.times) : std::nullopt;
}

std::optional<std::uint32_t> fileAttributes (std::string_view path)
{
    const auto info = fileInfo (path);
    return info ? std::optional (info->attributes) : std::nullopt;
}

bool setFileAttributes (std::string_view path, std::uint32_t attributes)
{
    std::string host;
    Descriptor opened; // the same file from here on, whatever somebody puts under its name
    const auto look = [&] (const std::string& exact)
    {
        // O_NOFOLLOW with O_PATH opens a link itself and needs no right to read the file. `host`
        // keeps the spelling that was tried last, the one that worked.
        opened = Descriptor (openUnlessTrap (host = exact, O_PATH | O_NOFOLLOW | O_CLOEXEC));
        return static_cast<bool> (opened);
    };
    if (!onHost (path, look))
        return false;
    const auto found = hostInfo (opened.get ());
    if (!found)
        return failHost ();
    HostInfo info = *found;
    // Going by the handle makes chmod and the records meet the opened file; a link keeps its own
    // path.
    if (!info.isLink ())
        host = openPath (opened.get ());
    const auto setMode = [&] (std::uint32_t mode)
    {
        info.mode = mode;
        return chmod (host.c_str (), mode & 07777) == 0 || failHost ();
    };
    // For plain files read-only is a matter of the mode, for others a mark in their record.
    const bool isReadOnly = attributes & attribute::readOnly,
               changes = info.isFile () && isReadOnly != info.isReadOnly ();
    // Write permission comes back before the record is written: 0444 becomes 0644. Only the owner
    // gets it back, so 0664 made read-only and writable again ends as 0644.
    if (changes && !isReadOnly && !setMode (info.mode | 0200))
        return false;

    FileRecords records;
    FileRecord record = records.read (info, host);
    const FileRecord before = record;
    record.marks = attributes & (attribute::hidden | attribute::system);
    if (!info.isFile ())
        record.marks |= attributes & attribute::readOnly;
    // A cleared archive bit is kept as the time of the last write, a set one as 0; a later write
    // can then be told by its newer time.
    if (!info.isDirectory ())
        record.saved = attributes & attribute::archive ? 0 : info.times.written;
    // Last, since the host notes nothing about a file that its owner may not write.
    return (record == before || records.write (info, host, record)) &&
           (!changes || !isReadOnly || setMode (info.mode & ~(0222u | S_ISVTX)));
}

Making makeDirectory (std::string_view path)
{
    const auto plain = plainHostPath (path);
    auto host = plain ? exactHostPath (*plain) : std::nullopt;
    if (host && !isKnownToMiss (*host))
    {
        if (const auto info = hostInfo (*host))
        {
            // The error is noted even for WasThere, so lastError alone does not tell a directory
            // from a file in the way.
            fail (error::alreadyExists);
            return info->isDirectory () ? Making::WasThere : Making::Failed;
        }
        // Only a missing name leads on to the search for another spelling; any other reason is
        // final.
        if (errno != ENOENT && errno != ENOTDIR)
        {
            failHost ();
            return Making::Failed;
        }
        host = otherHostPath (*plain);
    }
    if (!host)
        return Making::Failed;
    const Way way (*host);
    // failHost returns false, so a barred way or a failed mkdir falls through to Failed with its
    // error noted.
    return (way && mkdir (way.host (), 0777) == 0) || failHost () ? Making::Done : Making::Failed;
}

bool createDirectory (std::string_view path)
{
    // A directory that was there already is a failure here, unlike in makeDirectory.
    return makeDirectory (path) == Making::Done;
}

bool removeDirectory (std::string_view path)
{
    const auto entry = findEntry (path);
    if (!entry)
        return false;
    // A link may have lost its directory, which was deleted first.
    const auto target = entry->info.isLink () ? hostInfo (entry->host, true) : std::optional (entry->info);
    // A link without a target passes and is removed like any other.
    if (target && !target->isDirectory ())
        return fail (error::notADirectory);
    // The host knows no read-only directories of this kind; the mark stands in the record where
    // setFileAttributes puts it.
    if (FileRecords ().read (entry->info, entry->host).marks & attribute::readOnly)
        return fail (error::accessDenied);
    const Way way (entry->host);
    // Of a link only the link goes, and rmdir refuses a directory that still has something in it.
    return (way && (entry->info.isLink () ? unlink (way.host ()) : rmdir (way.host ())) == 0) || failHost ();
}

bool deleteFile (std::string_view path)
{
    const auto entry = findEntry (path);
    if (!entry)
        return false;
    const ErrorCode refusal = refusalToMove (*entry, true);
    if (refusal != error::none)
        return fail (refusal);
    const Way way (entry->host);
    return (way && unlink (way.host ()) == 0) || failHost ();
}

bool moveFile (std::string_view from, std::string_view to)
{
    const auto source = findEntry (from);
    auto target = source ? hostPath (to) : std::nullopt;
    if (!target)
        return false;
    if (const ErrorCode refusal = refusalToMove (*source, false); refusal != error::none)
        return fail (refusal);
    // Renaming "a.txt" to "A.txt" finds the old file as its own target; the last name is then
    // taken as the caller wrote it.
    if (*target == source->host) // found under another letter case: a new spelling of its name
    {
        const std::string exact = plainHostPath (to).value_or (*target);
        target = target->substr (0, target->rfind ('/')) + exact.substr (exact.rfind ('/'));
    }
    const Way start (source->host), end (*target, &start);
    if (!start || !end)
        return failHost ();
    // Equal even now means the same spelling, so nothing is left to do.
    if (*target == source->host || renameToNew (start.host (), end.host ()))
        return true;
    // A rename cannot cross file systems. Plain files then go by moveToVolume, while directories
    // and links fail with the host's error.
    return errno == EXDEV && source->info.isFile () ? moveToVolume (start.host (), end.host ()) : failHost ();
}

bool isSameFile (std::string_view a, std::string_view b)
{
    const auto follow = [] (std::string_view path)
    {
        const auto entry = findEntry (path);
        return entry ? hostInfo (entry->host, true) : std::nullopt;
    };
    const auto first = follow (a), second = follow (b);
    // Where either path leads nowhere the answer is false, even for the same path twice.
    return first && second && first->isSameFile (*second);
}
}
