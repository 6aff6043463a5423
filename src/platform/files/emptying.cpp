/*
 * Empties a directory in a loop instead of by recursion; the directory itself stays. clear deletes
 * files and empty directories at once and returns the names of the full ones as a Level.
 * emptyDirectory enters the last of these, and once a level has no names left it climbs by "..",
 * removes the directory it came from and goes on with the next name.
 */
#include "platform/files/emptying.h"

#include "platform/files/inside/entries.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/traps.h"
#include "platform/signals.h"

#include <fcntl.h>
#include <unistd.h>

#include <string>
#include <vector>

namespace platform
{
namespace
{
constexpr int directoryFlags = O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;

struct Level
{
    // Compared on the way up, to prove that ".." is still the directory the walk came down from.
    FileId id;
    std::vector<std::string> full; // directories that have something in them; the walk is in the last one
};

std::optional<FileId> idOf (const Descriptor& directory)
{
    const auto info = directory ? hostInfo (directory.get ()) : std::nullopt;
    return info ? std::optional (FileId {info->device, info->inode}) : std::nullopt;
}

// Reads errno, so it must get the result of a call just made. What somebody else has deleted
// meanwhile counts as done.
bool isGone (int result)
{
    return result == 0 || errno == ENOENT;
}

// Deletes what takes no way down, and tells the rest.
std::optional<Level> clear (const Descriptor& directory)
{
    const auto id = idOf (directory);
    if (!id)
        return std::nullopt;
    Level level = {*id, {}};
    int reason = 0;
    const auto remove = [&] (const dirent64& entry)
    {
        const std::string_view name = entry.d_name;
        // Removing as a directory is tried first: ENOTDIR then shows a file, and ENOTEMPTY or
        // EEXIST a directory to enter. After a first failure the remaining entries are passed
        // over.
        if (reason != 0 || name == "." || name == ".." ||
            isGone (unlinkat (directory.get (), entry.d_name, AT_REMOVEDIR)))
            return;
        if (errno == ENOTEMPTY || errno == EEXIST)
            level.full.emplace_back (name);
        else if (errno != ENOTDIR || !isGone (unlinkat (directory.get (), entry.d_name, 0)))
            reason = errno;
    };
    if (!forEachEntry (directory.get (), remove))
        return std::nullopt;
    // The reading of further entries may have changed errno, which emptyDirectory reports.
    errno = reason;
    return reason == 0 ? std::optional (std::move (level)) : std::nullopt;
}
}

bool emptyDirectory (const Path& path)
{
    Descriptor directory;
    const auto open = [&] (const std::string& host)
    {
        directory = Descriptor (openUnlessTrap (host, O_RDONLY | directoryFlags));
        return static_cast<bool> (directory);
    };
    if (!onHost (path, open))
        return false;
    std::vector<Level> way;
    for (auto entered = clear (directory); entered; entered = clear (directory))
    {
        way.push_back (std::move (*entered));
        while (way.back ().full.empty ())
        {
            way.pop_back ();
            if (way.empty ())
                return true;
            Descriptor above (openat (directory.get (), "..", O_PATH | directoryFlags));
            // No id at all is unequal too, so a parent that cannot be opened also ends the walk
            // here.
            if (idOf (above) != way.back ().id) // somebody has moved this one elsewhere
                return fail (error::accessDenied);
            directory = std::move (above);
            std::vector<std::string>& full = way.back ().full;
            if (!isGone (unlinkat (directory.get (), full.back ().c_str (), AT_REMOVEDIR)))
                return failHost ();
            full.pop_back ();
        }
        if (stopRequest ().isSet ())
            return fail (error::cancelled);
        // The name stays in the list while the walk is below it, since it is needed to remove the
        // directory afterwards. If opening fails, clear gets no handle and the loop ends in
        // failHost.
        directory =
            Descriptor (openat (directory.get (), way.back ().full.back ().c_str (), O_RDONLY | directoryFlags));
    }
    return failHost ();
}
}
