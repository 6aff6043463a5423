#include "platform/files/inside/nameSearch.h"

#include "platform/files/files.h"
#include "platform/files/inside/entries.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/inside/descriptor.h"
#include "platform/names.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <strings.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/utsname.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstdio>
#include <ctime>
#include <list>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

namespace platform
{
namespace
{
// What the host's calls cost, in names that it could tell meanwhile: to read any directory, and to begin and end its
// notes.
constexpr std::size_t costOfReading = 80, costOfNotes = 100;
constexpr std::size_t indexesKept = 8, readingsKept = 64; // more than a search path has places

template <class Function>
bool forEachName (const std::string& directory, Function function)
{
    const Descriptor open (::open (directory.c_str (), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    return open && forEachEntry (open.get (),
                                 [&] (const dirent64& entry) { function (static_cast<const char*> (entry.d_name)); });
}

FileId idOf (const struct stat& info)
{
    return {info.st_dev, info.st_ino};
}

bool isSame (const timespec& a, const timespec& b)
{
    return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
}

// What the host tells of changes in a directory.
struct Changes
{
    bool areTold = false;   // all of them, since they are made through this host
    bool haveTimes = false; // of their own, however soon they follow upon a look at the directory
};

Changes changesIn (const std::string& directory)
{
    constexpr std::array<unsigned long, 4> exact = {EXT4_SUPER_MAGIC, BTRFS_SUPER_MAGIC, XFS_SUPER_MAGIC,
                                                    TMPFS_MAGIC};
    constexpr std::array<unsigned long, 3> others = {F2FS_SUPER_MAGIC, MSDOS_SUPER_MAGIC, OVERLAYFS_SUPER_MAGIC};
    static const bool hasExactTimes = []
    {
        constexpr std::pair since {6, 13};
        utsname host;
        std::pair version {0, 0};
        return uname (&host) == 0 && std::sscanf (host.release, "%d.%d", &version.first, &version.second) == 2 &&
               version >= since;
    }();
    struct statfs info;
    if (statfs (directory.c_str (), &info) != 0)
        return {};
    const auto type = static_cast<unsigned long> (info.f_type);
    const bool isExact = std::ranges::find (exact, type) != exact.end ();
    return {isExact || std::ranges::find (others, type) != others.end (), isExact && hasExactTimes};
}

// The names in a directory.
class Names
{
public:
    // A change between the start of the notes and the first reading is told twice. False when the name is there
    // already, in another letter case.
    bool add (std::string name)
    {
        std::string folded = foldHostName (name);
        const auto [first, last] = names_.equal_range (folded);
        if (std::any_of (first, last, [&] (const auto& entry) { return entry.second == name; }))
            return true;
        const bool isFirst = first == last;
        names_.emplace (std::move (folded), std::move (name));
        return isFirst;
    }

    void remove (std::string_view name)
    {
        const auto [first, last] = names_.equal_range (foldHostName (name));
        const auto gone = std::find_if (first, last, [&] (const auto& entry) { return entry.second == name; });
        if (gone != last)
            names_.erase (gone);
    }

    std::size_t size () const noexcept { return names_.size (); }
    bool has (const std::string& folded) const { return names_.contains (folded); }

    NameMatch find (const std::string& folded, std::string& found) const
    {
        const auto [first, last] = names_.equal_range (folded);
        if (first == last)
            return NameMatch::None;
        found = first->second;
        return std::next (first) == last ? NameMatch::One : NameMatch::Several;
    }

private:
    std::unordered_multimap<std::string, std::string> names_; // folded name, name
};

bool isFoldedTo (std::string_view folded, const char* name)
{
    std::size_t length = 0;
    for (; name[length] != '\0' && name[length] < 0x80; ++length) // nearly all differ soon
    {
        const char c = name[length];
        if (length == folded.size () || folded[length] != (c >= 'a' && c <= 'z' ? c - 0x20 : c))
            return false;
    }
    return name[length] == '\0' ? length == folded.size () : foldHostName (name) == folded;
}

// The names in a directory that changes, followed through the host's notes.
struct DirectoryIndex
{
    FileId directory;
    int watch = -1;
    Names names;
    bool isValid = false;
    std::size_t quietAnswers = 0; // since the last change

    // Of two files that exchange their names, the host tells that each came and went, in any order. So only a look
    // shows whether what was renamed has gone. There are volumes that find a file by every spelling of its name: a
    // second one is a reason to read the directory again.
    std::vector<std::string> renamed;

    void look (const std::string& path)
    {
        for (std::string& name : renamed)
            if (hostInfo (path + '/' + name))
                isValid = names.add (std::move (name)) && isValid;
        renamed.clear ();
    }
};

std::mutex indexesLock;
auto& indexes = *new std::list<DirectoryIndex>; // the latest used first; threads may need it until the very end

// One for all directories: to end it takes the host longer than anything else here.
int notes ()
{
    static const int only = inotify_init1 (IN_NONBLOCK | IN_CLOEXEC);
    return only;
}

void dropIndex (std::list<DirectoryIndex>::iterator index)
{
    inotify_rm_watch (notes (), index->watch);
    indexes.erase (index);
}

void takeNote (const inotify_event& event)
{
    for (DirectoryIndex& index : indexes)
    {
        if (index.watch != event.wd && !(event.mask & IN_Q_OVERFLOW))
            continue;
        index.quietAnswers = 0;
        if (event.mask & (IN_CREATE | IN_MOVED_TO))
            index.isValid &= index.names.add (event.name) || event.mask & IN_CREATE;
        else if (event.mask & (IN_DELETE | IN_MOVED_FROM))
            index.names.remove (event.name);
        else
            index.isValid = false; // notes were lost, or the directory is gone
        if (event.mask & IN_MOVED_FROM && index.isValid)
            index.renamed.emplace_back (event.name);
        if (index.renamed.size () > costOfReading + index.names.size ())
            index.isValid = false;
    }
}

void takeNotes ()
{
    constexpr ssize_t longestNote = sizeof (inotify_event) + NAME_MAX + 1;
    alignas (inotify_event) std::array<char, 16384> buffer;
    constexpr ssize_t nearlyFull = buffer.size () - longestNote;
    ssize_t size = buffer.size (); // the host gives as many notes as there is room for
    while (size >= nearlyFull && (size = read (notes (), buffer.data (), buffer.size ())) > 0)
        for (ssize_t position = 0; position < size;)
        {
            const auto* const event = reinterpret_cast<const inotify_event*> (buffer.data () + position);
            position += static_cast<ssize_t> (sizeof (inotify_event) + event->len);
            takeNote (*event);
        }
}

// What is kept of a directory. It comes to the front, since the next question is most likely about the same one.
template <class Kept>
auto keptOf (std::list<Kept>& all, const struct stat& info)
{
    const auto kept = std::ranges::find (all, idOf (info), &Kept::directory);
    if (kept != all.end ())
        all.splice (all.begin (), all, kept);
    return kept;
}

std::optional<NameMatch> findIndexed (const std::string& directory, const struct stat& info,
                                      const std::string& folded, std::string& found)
{
    const auto index = keptOf (indexes, info);
    if (index == indexes.end ())
        return std::nullopt;
    takeNotes ();
    if (index->isValid)
        index->look (directory);
    // Names that stay the same are better kept without notes: one look at the time of the directory is enough then.
    const bool isQuiet = ++index->quietAnswers > costOfReading + index->names.size ();
    if (!index->isValid || isQuiet)
    {
        dropIndex (index);
        return std::nullopt;
    }
    return index->names.find (folded, found);
}

struct Reading
{
    FileId directory;
    std::size_t cost; // so far
    std::optional<Names> names;
    timespec changed; // since then they are the same
};
auto& readings = *new std::list<Reading>; // the latest used first

std::optional<NameMatch> findRead (const struct stat& info, const std::string& folded, std::string& found)
{
    const auto known = keptOf (readings, info);
    const bool isKept = known != readings.end () && known->names && isSame (known->changed, info.st_ctim);
    return isKept ? std::optional (known->names->find (folded, found)) : std::nullopt;
}

std::optional<NameMatch> findKept (const std::string& directory, const struct stat& info, const std::string& folded,
                                   std::string& found)
{
    const auto match = findIndexed (directory, info, folded, found);
    return match ? match : findRead (info, folded, found);
}

// To keep the names of a directory takes longer than to look for one of them, and they may change with each file.
bool isAskedAgain (const struct stat& info)
{
    const std::lock_guard lock (indexesLock);
    const auto known = keptOf (readings, info);
    return known != readings.end () && isSame (known->changed, info.st_ctim);
}

// Whether a directory that keeps changing has been read so often that notes would have been cheaper. Else its names are
// kept, if there are any.
bool isWorthAnIndex (const struct stat& info, std::size_t entries, std::optional<Names> names)
{
    const std::lock_guard lock (indexesLock);
    std::size_t cost = costOfReading + entries;
    if (const auto known = keptOf (readings, info); known != readings.end ())
    {
        cost += known->cost;
        readings.erase (known);
    }
    if (!names && cost > costOfReading + costOfNotes + entries)
        return true;
    readings.push_front ({idOf (info), cost, std::move (names), info.st_ctim});
    if (readings.size () > readingsKept)
        readings.pop_back ();
    return false;
}

// Nobody else may take the notes before the names are there.
void addIndex (const std::string& directory, const struct stat& info)
{
    constexpr std::uint32_t changes = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_ONLYDIR;
    const std::lock_guard lock (indexesLock);
    if (keptOf (indexes, info) != indexes.end ()) // another thread was faster
        return;
    DirectoryIndex& index = indexes.emplace_front ();
    index.directory = idOf (info);
    index.watch = inotify_add_watch (notes (), directory.c_str (), changes);
    index.isValid = index.watch >= 0 && forEachName (directory, [&] (const char* name) { index.names.add (name); });
    if (indexes.size () > indexesKept)
        dropIndex (std::prev (indexes.end ()));
}

// The directory that was searched last.
struct Place
{
    std::string directory;
    struct stat info;
};
auto& latest = *new Place;

std::optional<NameMatch> findAtHand (const std::string& directory, const struct stat& info, const std::string& folded,
                                     std::string& found)
{
    const std::lock_guard lock (indexesLock);
    latest.directory = directory;
    latest.info = info;
    return findKept (directory, info, folded, found);
}
}

NameMatch searchName (const std::string& directory, std::string_view name, std::string& found)
{
    const std::string folded = foldHostName (name);
    struct stat info;
    if (stat (directory.c_str (), &info) != 0)
        return NameMatch::NoDirectory;
    if (const auto known = findAtHand (directory, info, folded, found))
        return *known;

    // Other volumes keep times in steps of up to two seconds. Within one, a directory can change without showing it.
    constexpr std::time_t longestStep = 2;
    const bool hasTime = info.st_ctim.tv_sec != 0; // the root of a memory card has none
    const bool isWorthKeeping = hasTime && isAskedAgain (info);
    const Changes changes = isWorthKeeping ? changesIn (directory) : Changes {};
    const bool showsChanges =
        changes.areTold && (changes.haveTimes || info.st_ctim.tv_sec + longestStep < std::time (nullptr));
    std::size_t entries = 0;
    Names names;
    forEachName (directory,
                 [&] (const char* entry)
                 {
                     ++entries;
                     if (showsChanges || isFoldedTo (folded, entry))
                         names.add (entry);
                 });
    const NameMatch match = names.find (folded, found);
    if (isWorthAnIndex (info, entries, showsChanges ? std::optional (std::move (names)) : std::nullopt) &&
        changesIn (directory).areTold)
        addIndex (directory, info);
    return match;
}

bool isLinkName (std::string_view name) noexcept
{
    constexpr std::string_view ending = ".lnk";
    return name.size () > ending.size () &&
           strncasecmp (name.data () + name.size () - ending.size (), ending.data (), ending.size ()) == 0;
}

bool isKnownToMiss (const std::string& path, int place)
{
    if (isLinkName (path))
        return false;
    const std::size_t end = path.rfind ('/');
    std::unique_lock lock (indexesLock);
    if (end == path.npos || latest.directory != std::string_view (path).substr (0, end))
        return false;
    const std::string folded = foldHostName (std::string_view (path).substr (end + 1));
    const struct stat before = latest.info;
    const auto index = keptOf (indexes, before);
    const auto reading = index == indexes.end () ? keptOf (readings, before) : readings.end ();
    const bool isIndexed = index != indexes.end (), isRead = reading != readings.end () && reading->names;
    if (isIndexed ? index->names.has (folded) : !isRead || reading->names->has (folded))
        return false;
    const timespec changed = isRead ? reading->changed : timespec {};

    lock.unlock ();                     // the host may take its time
    thread_local std::string directory; // keeps its room
    directory.assign (path, 0, end);
    struct stat info;
    const bool isThere = (place < 0 ? stat (directory.c_str (), &info) : fstat (place, &info)) == 0;
    if (isRead && isThere && idOf (info) == idOf (before) && isSame (info.st_ctim, changed))
        return true;
    lock.lock ();
    std::string found;
    const auto match = isThere ? findKept (directory, info, folded, found) : std::nullopt;
    if (!match)
        latest.directory.clear (); // until it is searched again
    return match == NameMatch::None;
}
}
