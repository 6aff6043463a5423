/*
 * Looks up, lists, changes, moves and removes files and directories on a Linux host for callers
 * who use Windows paths, drives and attributes. Most functions first turn the path into an entry
 * or host path, with findExisting, findEntry or onHost, and then work on what the host tells of
 * it. Changes to names go through a Place, a directory handle with a name, and failures are noted
 * as the last error. Attributes that the host has no mode bits for are kept in FileRecords. For
 * listDirectory, NameList gathers the raw names and sorts them before details are read.
 */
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
#include "platform/files/presence.h"
#include "platform/inside/descriptor.h"
#include "platform/inside/servers.h"
#include "platform/names.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>

namespace platform
{
namespace
{
// findEntry may also give an entry without info, for a name that is not there yet. Both that and
// no entry at all become nullopt here, so callers may use entry->info unchecked.
std::optional<Entry> findExisting (const Path& path)
{
    auto entry = findEntry (path);
    return entry && entry->info ? std::move (entry) : std::nullopt;
}

bool leadsToDirectory (const std::string& host)
{
    const auto info = hostInfo (host, true);
    return info && info->isDirectory ();
}

// Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole text is the name.
std::string lastName (std::string_view host)
{
    return fromHostName (host.substr (host.rfind ('/') + 1));
}

// The host would delete and rename it all the same.
bool isInUse (const Entry& entry, const Place& way)
{
    return entry.info->isFile () && isOpenElsewhere (way.directory (), way.name ());
}

// Compares the first two characters of the full paths: C:\a and C:\b\c share "C:". A first path
// without a drive gives false.
bool isSameDrive (std::string_view a, std::string_view b)
{
    const std::string first = fullPath (a), second = fullPath (b);
    return hasDrive (first) && second.starts_with (std::string_view (first).substr (0, 2));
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
    struct Name
    {
        std::uint64_t start = 0; // the first letters, which settle nearly everything
        std::string_view folded;
        const char* host = nullptr;
        std::uint64_t inode = 0;
        unsigned char type = DT_UNKNOWN;

        // Folded names that are equal, which differ in case alone, are settled by the bytes of the
        // host's name, so that the order does not depend on how the host hands them out.
        bool operator<(const Name& other) const
        {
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

    // Stores offsets instead of views, since both texts may still move while they grow. The zero
    // byte after the host's name lets sorted () find where the next one starts.
    void add (const dirent64& entry)
    {
        names_.push_back ({.inode = entry.d_ino, .type = entry.d_type});
        hostNames_.append (entry.d_name).push_back ('\0');
        foldHostName (folded_, entry.d_name);
        ends_.push_back (folded_.size ());
    }

    // The texts of the names live as long as the list.
    const std::vector<Name>& sorted ()
    {
        // Call this once, after the last add (): the views point into texts that another add ()
        // may move, and the loop pairs names_[i] with the i-th text, which holds just until the
        // sort.
        const char* host = hostNames_.c_str ();
        const std::size_t shared = sharedLength ();
        for (std::size_t i = 0; i < names_.size (); ++i)
        {
            Name& name = names_[i];
            name.folded = foldedAt (i).substr (shared);
            name.host = host;
            host += std::string_view (host).size () + 1;
            // Packs the first eight bytes behind the shared beginning, highest first, so that
            // comparing numbers orders like comparing bytes. Folded ABC1 and ABC2 share three
            // bytes, which leaves 0x31 and 0x32 in the top byte. Shorter names are filled up with
            // zeros and so come before longer ones that begin alike.
            for (std::size_t at = 0; at < sizeof name.start; ++at)
                name.start =
                    name.start << 8 | (at < name.folded.size () ? static_cast<unsigned char> (name.folded[at]) : 0);
        }
        std::sort (names_.begin (), names_.end ());
        return names_;
    }

private:
    // ends_ holds where each folded name stops: with lengths 3 and 5 it is 3, 8, and the second
    // name starts at 3.
    std::string_view foldedAt (std::size_t index) const
    {
        const std::size_t start = index == 0 ? 0 : ends_[index - 1];
        return std::string_view (folded_).substr (start, ends_[index] - start);
    }

    // How many bytes all folded names begin with. Left in, a long common beginning would fill
    // `start` with the same bytes everywhere and send the sort to the slower comparison of texts.
    std::size_t sharedLength () const
    {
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

// Where a volume does not answer, or lets nobody in but the user who mounted it, the host tells nothing of its place
// but the name. That is no reason to hide what else is in the directory. Leaves errno.
std::optional<HostInfo> silentVolume (int directory, const NameList::Name& name)
{
    const int reason = errno;
    // The right to search the directory itself must be there. Without it, looking at any name in
    // it fails, which says nothing about a volume, and the listing has to fail.
    const bool isSilent = name.type == DT_DIR && faccessat (directory, ".", X_OK, AT_EACCESS) == 0;
    errno = reason;
    return isSilent ? std::optional (HostInfo {.inode = name.inode, .mode = S_IFDIR, .isMountPoint = true})
                    : std::nullopt;
}
}

std::optional<FileInfo> fileInfo (const Path& path)
{
    const auto entry = findExisting (path);
    if (!entry)
        return std::nullopt;
    FileInfo info = FileRecords ().describe (*entry->info, entry->host);
    // A full path that ends with a backslash is the root of a drive, which keeps the name that
    // describe () gave and is handled below.
    if (!fullPath (path.text).ends_with ('\\'))
    {
        // The last name of a host path ending in "/." would be just a dot, so the name comes from
        // the path as it was written.
        info.name = lastName (entry->host.ends_with ("/.") ? plainHostPath (path).value_or ("") : entry->host);
        // Asked for as a .lnk but stored under another ending, the file is shown with the ending
        // that was asked for: notes.abc becomes notes.lnk.
        if (isLinkName (path.text) && !isLinkName (info.name)) // on the desktop
            info.name = info.name.substr (0, info.name.rfind ('.')) + ".lnk";
        return info;
    }
    info.link = LinkKind::None; // a drive is no link, wherever it is mounted
    info.attributes &= ~attribute::link;
    return info;
}

std::optional<std::vector<FileInfo>> listDirectory (const Path& path, Detail detail)
{
    Descriptor opened;
    std::string directory;
    const auto look = [&] (const std::string& host)
    {
        opened = Descriptor (open (host.c_str (), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
        directory = host + '/';
        return static_cast<bool> (opened);
    };
    if (!onHost (path, look))
        return std::nullopt;

    // Taken only now, because `look` sets `opened` while onHost runs.
    const int handle = opened.get ();
    NameList names;
    const auto add = [&] (const dirent64& entry)
    {
        if (const std::string_view name = entry.d_name; name != "." && name != "..")
            names.add (entry);
    };
    if (!forEachEntry (handle, add))
    {
        struct statfs volume; // some network drives say the same of directories that are there
        if (errno == EINVAL && fstatfs (handle, &volume) == 0 && volume.f_type == PROC_SUPER_MAGIC)
            errno = ENOENT; // its process has ended
        return failList ();
    }

    const FileRecords records;
    std::vector<FileInfo> found;
    const auto& sorted = names.sorted ();
    found.reserve (sorted.size ());
    for (const NameList::Name& name : sorted)
    {
        // The type from the directory entry is enough here, which spares a call to the host per
        // file. Times and id stay empty, so callers who need them must ask for more than names.
        if (detail == Detail::Names && name.type == DT_REG)
        {
            found.push_back (
                {.name = fromHostName (name.host), .attributes = attribute::normal, .times = {}, .id = {}});
            continue;
        }
        // Listed by name alone, so that hostInfo below does not touch a place whose server is
        // silent.
        if (holdsWindows && name.type != DT_REG && !serverAnswers (directory + name.host))
        {
            found.push_back (
                {.name = fromHostName (name.host), .attributes = attribute::directory, .times = {}, .id = {}});
            continue;
        }
        auto info = hostInfo (handle, name.host);
        if (!info && (errno == ENOENT || errno == ESRCH)) // gone meanwhile, or its process
            continue;
        // Must follow the failed hostInfo directly, since it saves errno and puts it back for
        // failList (). Any other failure gives up the whole list instead of returning one with
        // gaps.
        if (!info)
            info = silentVolume (handle, name);
        if (!info)
            return failList ();
        // Paths are put together only for links and for full detail; other entries are described
        // without one, which is why the name is set afterwards.
        const bool needsPath = detail == Detail::All || info->isLink ();
        const std::string entryPath = needsPath ? directory + name.host : std::string ();
        const FileRecord record =
            detail == Detail::All ? records.read (*info, {handle, name.host, entryPath}) : FileRecord {};
        found.push_back (FileRecords::describe (*info, entryPath, record));
        found.back ().name = fromHostName (name.host);
    }
    return found;
}

Presence presenceOf (const Path& path)
{
    bool isDirectory = false;
    const auto look = [&] (const std::string& host)
    {
        const auto info = hostInfo (host);
        // A link counts as a directory only if its target is one. A link that leads nowhere is
        // still present, as a file.
        isDirectory = info && (info->isLink () ? leadsToDirectory (host) : info->isDirectory ());
        return info.has_value ();
    };
    if (!onHost (path, look, true))
        return Presence::None;
    return isDirectory ? Presence::Directory : Presence::File;
}

// True for what is neither directory nor plain file once links are followed, such as a pipe or
// device, and for paths that namesHandle recognises. Something missing, or a link without a
// target, gives false.
bool isStream (const Path& path)
{
    const auto entry = findExisting (path);
    const auto info = entry ? hostInfo (entry->host, true) : std::nullopt;
    return info && !info->isDirectory () && (!info->isFile () || namesHandle (entry->host));
}

std::optional<FileTimes> timesOf (const Path& path)
{
    const auto entry = findExisting (path);
    return entry ? std::optional (entry->info->times) : std::nullopt;
}

std::optional<std::uint32_t> fileAttributes (const Path& path)
{
    const auto info = fileInfo (path);
    return info ? std::optional (info->attributes) : std::nullopt;
}

bool setFileAttributes (const Path& path, std::uint32_t attributes)
{
    std::string host;
    Descriptor opened; // the same file from here on, whatever somebody puts under its name
    const auto look = [&] (const std::string& exact)
    {
        // O_PATH needs no right to read the file, and O_NOFOLLOW takes hold of a link itself
        // rather than its target.
        opened = Descriptor (openUnlessTrap (host = exact, O_PATH | O_NOFOLLOW | O_CLOEXEC));
        return static_cast<bool> (opened);
    };
    if (!onHost (path, look))
        return false;
    const auto found = hostInfo (opened.get ());
    if (!found)
        return failHost ();
    HostInfo info = *found;
    // From here the path goes through the open handle. A link keeps its own path.
    if (!info.isLink ())
        host = openPath (opened.get ());
    const auto setMode = [&] (std::uint32_t mode)
    {
        // `info` is kept in step, because the record and the later change of mode work from it.
        // The mask drops the bits for the file type: 0100644 becomes 0644.
        info.mode = mode;
        return chmod (host.c_str (), mode & 07777) == 0 || failHost ();
    };
    const bool isReadOnly = attributes & attribute::readOnly,
               changes = info.isFile () && isReadOnly != info.isReadOnly ();
    // Write permission comes first, or the record could not be noted: 0444 becomes 0644. Taking it
    // away waits until the record is written, and 0664 then becomes 0444.
    if (changes && !isReadOnly && !setMode (info.mode | 0200))
        return false;

    FileRecords records;
    FileRecord record = records.read (info, host);
    const FileRecord before = record;
    record.marks = attributes & (attribute::hidden | attribute::system);
    // Mode bits stand for read-only at plain files alone; for everything else it is a mark in the
    // record, which removeDirectory checks.
    if (!info.isFile ())
        record.marks |= attributes & attribute::readOnly;
    // Without the archive attribute, the time of the last write is remembered. A later write
    // changes that time, so the two no longer match. Zero stands for the attribute being set.
    if (!info.isDirectory ())
        record.saved = attributes & attribute::archive ? 0 : info.times.written;
    // Last, since the host notes nothing about a file that its owner may not write.
    return (record == before || records.write (info, host, record)) &&
           (!changes || !isReadOnly || setMode (info.mode & ~(0222u | S_ISVTX)));
}

// Uses findEntry, since a name that is not there yet is the normal case; no entry at all means
// failure.
Making makeDirectory (const Path& path)
{
    const auto entry = findEntry (path);
    if (!entry)
        return Making::Failed;
    if (entry->info)
    {
        // The error is set even when the result is WasThere, so createDirectory, which accepts
        // only Done, fails with the right reason.
        fail (error::alreadyExists);
        return entry->info->isDirectory () ? Making::WasThere : Making::Failed;
    }
    const Place way (entry->host);
    return (way && mkdirat (way.directory (), way.name (), 0777) == 0) || failHost () ? Making::Done : Making::Failed;
}

bool createDirectory (const Path& path)
{
    return makeDirectory (path) == Making::Done;
}

bool removeDirectory (const Path& path)
{
    const auto entry = findExisting (path);
    if (!entry)
        return false;
    // A link may have lost its directory, which was deleted first.
    const auto target = entry->info->isLink () ? hostInfo (entry->host, true) : entry->info;
    // A link without a target passes this check, so that it can still be removed.
    if (target && !target->isDirectory ())
        return fail (error::notADirectory);
    if (FileRecords ().read (*entry->info, entry->host).marks & attribute::readOnly)
        return fail (error::accessDenied);
    const Place way (entry->host);
    // A link is removed as a name and its target stays. AT_REMOVEDIR makes the host refuse a
    // directory that is not empty.
    const int kind = entry->info->isLink () ? 0 : AT_REMOVEDIR;
    return (way && unlinkat (way.directory (), way.name (), kind) == 0) || failHost ();
}

bool deleteFile (const Path& path)
{
    const auto entry = findExisting (path);
    if (!entry)
        return false;
    // Directories and links to them are refused here and belong to removeDirectory. Links to
    // files, or to nothing, can be deleted, and the read-only check is for plain files.
    if (entry->info->isFile () ? entry->info->isReadOnly () : leadsToDirectory (entry->host))
        return fail (error::accessDenied);
    const Place way (entry->host);
    if (way && isInUse (*entry, way))
        return fail (error::sharingViolation);
    return (way && unlinkat (way.directory (), way.name (), 0) == 0) || failHost ();
}

bool moveFile (const Path& from, const Path& to)
{
    const auto source = findExisting (from);
    // The target is looked up only once the source is found, so a missing source is the failure
    // that gets reported.
    auto target = source ? hostPath (to) : std::nullopt;
    if (!target)
        return false;
    const Place start (source->host);
    if (start && isInUse (*source, start))
        return fail (error::sharingViolation);
    // Only the last name takes the new spelling; the directory stays as found. Moving a.txt to
    // A.txt turns /d/a.txt into /d/A.txt. If the spelling is the same too, the paths stay equal
    // and the move succeeds below without a rename.
    if (*target == source->host) // found under another letter case: a new spelling of its name
    {
        const std::string exact = plainHostPath (to).value_or (*target);
        target = target->substr (0, target->rfind ('/')) + exact.substr (exact.rfind ('/'));
    }
    const Place end (*target, &start);
    if (!start || !end)
        return failHost ();
    if (*target == source->host || renameToNew (start.directory (), start.name (), end.directory (), end.name ()))
        return true;
    // EXDEV means that the host cannot rename across volumes. Files are then moved to any drive,
    // but directories only within one, which may span several volumes of the host: from C: to C:
    // works, from C: to D: fails.
    if (errno != EXDEV || !(source->info->isFile () || isSameDrive (from.text, to.text)))
        return failHost ();
    return source->info->isFile () ? moveToVolume (start.host (), end.host ())
                                   : moveTreeToVolume (start.host (), end.host ());
}

// Links are followed on both sides, so a link and its target are the same file. If either leads
// nowhere, the answer is false.
bool isSameFile (const Path& a, const Path& b)
{
    const auto follow = [] (const Path& path)
    {
        const auto entry = findExisting (path);
        return entry ? hostInfo (entry->host, true) : std::nullopt;
    };
    const auto first = follow (a), second = follow (b);
    return first && second && first->isSameFile (*second);
}
}
