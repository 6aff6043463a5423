#include "platform/nameSearch.h"

#include "platform/names.h"

#include <dirent.h>
#include <linux/magic.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/utsname.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <ctime>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>

namespace platform
{
namespace
{
// To begin and end the notes of a directory takes as long as to read so many entries.
constexpr int worthAnIndex = 10'000;
constexpr std::size_t indexesKept = 8, readingsKept = 64; // more than a search path has places

struct CloseDirectory
{
    void operator() (DIR* directory) const { closedir (directory); }
};
using Directory = std::unique_ptr<DIR, CloseDirectory>;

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
    // A change between the start of the notes and the first reading is told twice.
    void add (std::string name)
    {
        std::string folded = foldHostName (name);
        const auto [first, last] = names_.equal_range (folded);
        if (std::none_of (first, last, [&] (const auto& entry) { return entry.second == name; }))
            names_.emplace (std::move (folded), std::move (name));
    }

    void remove (std::string_view name)
    {
        const auto [first, last] = names_.equal_range (foldHostName (name));
        const auto gone = std::find_if (first, last, [&] (const auto& entry) { return entry.second == name; });
        if (gone != last)
            names_.erase (gone);
    }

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

class DirectoryIndex
{
public:
    DirectoryIndex (const std::string& directory, const struct stat& info)
        : device_ (info.st_dev), inode_ (info.st_ino), notes_ (inotify_init1 (IN_NONBLOCK | IN_CLOEXEC))
    {
        constexpr std::uint32_t changes = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_ONLYDIR;
        valid_ = notes_ >= 0 && inotify_add_watch (notes_, directory.c_str (), changes) >= 0;
        const Directory open (valid_ ? opendir (directory.c_str ()) : nullptr);
        valid_ = open != nullptr;
        while (const dirent* const entry = valid_ ? readdir (open.get ()) : nullptr)
            names_.add (entry->d_name);
    }
    ~DirectoryIndex ()
    {
        if (notes_ >= 0)
            close (notes_);
    }
    DirectoryIndex (const DirectoryIndex&) = delete;
    DirectoryIndex& operator= (const DirectoryIndex&) = delete;

    bool isFor (const struct stat& info) const { return device_ == info.st_dev && inode_ == info.st_ino; }

    // Takes in what has changed; false when the index is of no use any more.
    bool update ()
    {
        alignas (inotify_event) std::array<char, 16384> buffer;
        ssize_t size = 0;
        while (valid_ && (size = read (notes_, buffer.data (), buffer.size ())) > 0)
            for (ssize_t position = 0; position < size;)
            {
                const auto* const event = reinterpret_cast<const inotify_event*> (buffer.data () + position);
                position += static_cast<ssize_t> (sizeof (inotify_event) + event->len);
                if (event->mask & (IN_CREATE | IN_MOVED_TO))
                    names_.add (event->name);
                else if (event->mask & (IN_DELETE | IN_MOVED_FROM))
                    names_.remove (event->name);
                else
                    valid_ = false; // notes were lost, or the directory is gone
            }
        return valid_;
    }

    const Names& names () const { return names_; }

private:
    dev_t device_;
    ino_t inode_;
    int notes_;
    bool valid_ = false;
    Names names_;
};

std::mutex indexesLock;
auto& indexes = *new std::list<DirectoryIndex>; // the latest used first; threads may need it until the very end

std::optional<NameMatch> findIndexed (const struct stat& info, const std::string& folded, std::string& found)
{
    const std::lock_guard lock (indexesLock);
    const auto index =
        std::find_if (indexes.begin (), indexes.end (), [&] (const auto& known) { return known.isFor (info); });
    if (index == indexes.end ())
        return std::nullopt;
    if (!index->update ())
    {
        indexes.erase (index);
        return std::nullopt;
    }
    indexes.splice (indexes.begin (), indexes, index);
    return index->names ().find (folded, found);
}

struct Reading
{
    dev_t device;
    ino_t inode;
    int entries; // read so far
    std::optional<Names> names;
    timespec changed; // since then they are the same
};
auto& readings = *new std::list<Reading>; // the latest first

auto readingOf (const struct stat& info)
{
    return std::find_if (readings.begin (), readings.end (),
                         [&] (const Reading& reading)
                         { return reading.device == info.st_dev && reading.inode == info.st_ino; });
}

std::optional<NameMatch> findRead (const struct stat& info, const std::string& folded, std::string& found)
{
    const std::lock_guard lock (indexesLock);
    const auto known = readingOf (info);
    const bool isSame = known != readings.end () && known->names && known->changed.tv_sec == info.st_ctim.tv_sec &&
                        known->changed.tv_nsec == info.st_ctim.tv_nsec;
    return isSame ? std::optional (known->names->find (folded, found)) : std::nullopt;
}

// To keep the names of a directory takes longer than to look for one of them.
bool wasRead (const struct stat& info)
{
    const std::lock_guard lock (indexesLock);
    return readingOf (info) != readings.end ();
}

// A small directory is worth an index, too, when it is read again and again. Else its names are kept, if there are any.
bool isWorthAnIndex (const struct stat& info, int entries, std::optional<Names> names)
{
    const std::lock_guard lock (indexesLock);
    if (const auto known = readingOf (info); known != readings.end ())
    {
        entries += known->entries;
        readings.erase (known);
    }
    if (entries >= worthAnIndex)
        return true;
    readings.push_front ({info.st_dev, info.st_ino, entries, std::move (names), info.st_ctim});
    if (readings.size () > readingsKept)
        readings.pop_back ();
    return false;
}

void addIndex (const std::string& directory, const struct stat& info)
{
    std::list<DirectoryIndex> added;
    added.emplace_front (directory, info);
    const std::lock_guard lock (indexesLock);
    indexes.splice (indexes.begin (), added);
    if (indexes.size () > indexesKept)
        indexes.pop_back ();
}
}

NameMatch searchName (const std::string& directory, std::string_view name, std::string& found)
{
    const std::string folded = foldHostName (name);
    struct stat info;
    if (stat (directory.c_str (), &info) != 0)
        return NameMatch::NoDirectory;
    if (const auto known = findIndexed (info, folded, found))
        return *known;
    if (const auto known = findRead (info, folded, found))
        return *known;

    // Nearly all names start with another letter. One that is not ASCII can have any other form.
    const auto mayMatch = [start = folded[0] | 0x20] (const char* entry)
    { return *entry >= 0x80 || (*entry | 0x20) == start; };

    // Other volumes keep times in steps of up to two seconds. Within one, a directory can change without showing it.
    constexpr std::time_t longestStep = 2;
    const bool isAskedAgain = wasRead (info);
    const Directory open (opendir (directory.c_str ()));
    const Changes changes = open ? changesIn (directory) : Changes {};
    const bool hasTime = info.st_ctim.tv_sec != 0; // the root of a memory card has none
    const bool showsChanges = isAskedAgain && changes.areTold && hasTime &&
                              (changes.haveTimes || info.st_ctim.tv_sec + longestStep < std::time (nullptr));
    int entries = 0;
    Names names;
    for (; const dirent* const entry = open ? readdir (open.get ()) : nullptr; ++entries)
        if (isAskedAgain || (mayMatch (entry->d_name) && foldHostName (entry->d_name) == folded))
            names.add (entry->d_name);
    const NameMatch match = names.find (folded, found);
    if (isWorthAnIndex (info, entries, showsChanges ? std::optional (std::move (names)) : std::nullopt) &&
        changes.areTold)
        addIndex (directory, info);
    return match;
}
}
