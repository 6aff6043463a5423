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
constexpr std::size_t mostKnown = 64, mostFollowed = 8; // more than a search path has places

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
    constexpr std::array<unsigned long, 3> exact = {EXT4_SUPER_MAGIC, BTRFS_SUPER_MAGIC, XFS_SUPER_MAGIC};
    constexpr std::array<unsigned long, 4> others = {F2FS_SUPER_MAGIC, MSDOS_SUPER_MAGIC, OVERLAYFS_SUPER_MAGIC,
                                                     TMPFS_MAGIC}; // which has them, but not when it links files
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

// What is known of a directory that was searched.
struct Known
{
    FileId directory;
    std::string path; // by which it was searched last
    std::optional<Names> names;
    timespec changed {}; // when it was read
    int watch = -1;      // of the host's notes, once it has some

    // Of all readings; of answers since the last change, once there are notes.
    std::size_t cost = 0;

    // Of two files that exchange their names, the host tells that each came and went, in any order. So only a look
    // shows whether what was renamed has gone. There are volumes that find a file by every spelling of its name: a
    // second one is a reason to read the directory again.
    std::vector<std::string> renamed;

    void take (const inotify_event& note)
    {
        const bool isNew = note.mask & (IN_CREATE | IN_MOVED_TO), isGone = note.mask & (IN_DELETE | IN_MOVED_FROM);
        cost = 0;
        if (!names)
            return;
        bool holds = isNew || isGone; // else notes were lost, or the directory is gone
        if (isNew)
            holds = names->add (note.name) || note.mask & IN_CREATE;
        else if (isGone)
            names->remove (note.name);
        if (note.mask & IN_MOVED_FROM)
            renamed.emplace_back (note.name);
        if (!holds || renamed.size () > costOfReading + names->size ())
            names.reset ();
    }

    void look ()
    {
        for (std::string& name : std::exchange (renamed, {}))
            if (names && hostInfo (path + '/' + name) && !names->add (std::move (name)))
                names.reset ();
    }
};

std::mutex lock;
auto& known = *new std::list<Known>; // the latest searched first; threads may need it until the very end

// One for all directories: to end it takes the host longer than anything else here.
int notes ()
{
    static const int only = inotify_init1 (IN_NONBLOCK | IN_CLOEXEC);
    return only;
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
            const auto& note = *reinterpret_cast<const inotify_event*> (buffer.data () + position);
            position += static_cast<ssize_t> (sizeof note + note.len);
            for (Known& each : known)
                if (each.watch >= 0 && (each.watch == note.wd || note.mask & IN_Q_OVERFLOW))
                    each.take (note);
        }
}

void forget (std::list<Known>::iterator directory)
{
    if (directory->watch >= 0)
        inotify_rm_watch (notes (), directory->watch);
    known.erase (directory);
}

// It comes to the front, since the next question is most likely about the same one.
std::list<Known>::iterator findKnown (FileId directory)
{
    const auto found = std::ranges::find (known, directory, &Known::directory);
    if (found != known.end ())
        known.splice (known.begin (), known, found);
    return found;
}

// Whether the names of a directory are at hand and true: the rule stands in the header.
bool areTrue (std::list<Known>::iterator directory, const struct stat& now)
{
    if (directory == known.end ())
        return false;
    if (directory->watch < 0)
    {
        if (!isSame (directory->changed, now.st_ctim))
            directory->names.reset ();
        return directory->names.has_value ();
    }
    takeNotes ();
    directory->look ();
    // Names that stay the same are better kept without notes: one look at the time of the directory is enough then.
    const bool isQuiet = directory->names && ++directory->cost > costOfReading + directory->names->size ();
    if (directory->names && !isQuiet)
        return true;
    forget (directory);
    return false;
}

// From now on the host tells of changes. Nobody else may take the notes before the names are there.
void follow (Known& directory)
{
    constexpr std::uint32_t changes = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_ONLYDIR;
    directory.cost = 0;
    directory.watch =
        changesIn (directory.path).areTold ? inotify_add_watch (notes (), directory.path.c_str (), changes) : -1;
    if (directory.watch < 0)
        return;
    directory.names.emplace ();
    if (!forEachName (directory.path, [&] (const char* name) { directory.names->add (name); }))
        directory.names.reset ();
}

// After a directory has been read, perhaps with names that can be kept. Where it keeps changing, and has been read so
// often that notes would have been cheaper, it is followed.
void keep (const std::string& path, const struct stat& info, std::size_t entries, std::optional<Names> names)
{
    const std::lock_guard guard (lock);
    auto directory = findKnown (idOf (info));
    if (directory == known.end ())
        directory = known.insert (known.begin (), Known {.directory = idOf (info)});
    directory->path = path;
    if (directory->watch >= 0) // another thread was faster
        return;
    directory->cost += costOfReading + entries;
    directory->changed = info.st_ctim;
    directory->names = std::move (names);
    if (!directory->names && directory->cost > costOfReading + costOfNotes + entries)
        follow (*directory);
    std::size_t followed = 0;
    const auto isTooMuch = [&] (const Known& each) { return each.watch >= 0 && ++followed > mostFollowed; };
    if (const auto oldest = std::ranges::find_if (known, isTooMuch); oldest != known.end ())
        forget (oldest);
    if (known.size () > mostKnown)
        forget (std::prev (known.end ()));
}
}

NameMatch searchName (const std::string& directory, std::string_view name, std::string& found)
{
    const std::string folded = foldHostName (name);
    struct stat info;
    if (stat (directory.c_str (), &info) != 0)
        return NameMatch::NoDirectory;
    bool isAskedAgain = false; // without a change: to keep names takes longer than to look for one of them
    {
        const std::lock_guard guard (lock);
        const auto at = findKnown (idOf (info));
        if (at != known.end ())
            at->path = directory;
        isAskedAgain = at != known.end () && isSame (at->changed, info.st_ctim);
        if (areTrue (at, info))
            return at->names->find (folded, found);
    }

    // Other volumes keep times in steps of up to two seconds. Within one, a directory can change without showing it.
    constexpr std::time_t longestStep = 2;
    const bool hasTime = info.st_ctim.tv_sec != 0; // the root of a memory card has none
    const bool isWorthKeeping = hasTime && isAskedAgain;
    const Changes changes = isWorthKeeping ? changesIn (directory) : Changes {};
    const bool isExact = changes.haveTimes && info.st_ctim.tv_nsec != 0; // old volumes of the same kind have seconds
    const bool showsChanges = changes.areTold && (isExact || info.st_ctim.tv_sec + longestStep < std::time (nullptr));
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
    keep (directory, info, entries, showsChanges ? std::optional (std::move (names)) : std::nullopt);
    return match;
}

bool isLinkName (std::string_view name) noexcept
{
    constexpr std::string_view ending = ".lnk";
    return name.size () > ending.size () &&
           strncasecmp (name.data () + name.size () - ending.size (), ending.data (), ending.size ()) == 0;
}

bool isKnownToMiss (const std::string& path)
{
    if (isLinkName (path))
        return false;
    const std::size_t end = path.rfind ('/');
    if (end == path.npos)
        return false;
    thread_local std::string directory; // keeps its room
    directory.assign (path, 0, end);
    std::unique_lock guard (lock);
    const auto searched = std::ranges::find (known, directory, &Known::path);
    if (searched == known.end () || !searched->names)
        return false;
    const std::string folded = foldHostName (std::string_view (path).substr (end + 1));
    if (searched->names->has (folded))
        return false;
    const FileId id = searched->directory;

    guard.unlock (); // the host may take its time
    struct stat info;
    const bool isThere = stat (directory.c_str (), &info) == 0;
    guard.lock ();
    const auto at = findKnown (id);
    if (isThere && idOf (info) == id)
        return areTrue (at, info) && !at->names->has (folded);
    if (at != known.end ())
        at->path.clear ();
    return false;
}
}
