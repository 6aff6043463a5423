// Files that are deleted or renamed at the next start of the machine: a list in the home, one line for each, the old
// and the new name with a tab between them. Behind a second tab stands when the file was made that goes: the one of the
// old name, or what has the new one. No path of the program can hold a tab.
#include "platform/files/files.h"

#include "platform/files/home.h"
#include "platform/files/inside/bootLines.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/place.h"
#include "platform/files/pinned.h"
#include "platform/inside/hostText.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <sstream>
#include <utility>

namespace platform
{
namespace
{
std::string listFile ()
{
    return homeDirectory () + "/restart";
}

Path directoryOf (const Path& path)
{
    return path.upTo (path.text.rfind ('\\') + 1);
}

// The host's path without links in front of the name. Empty, with the error, where the way is barred: what may not be
// changed behind somebody's link now may not be then.
std::string realPath (const std::string& hostPath)
{
    const Place place = Place::inOpenDirectory (hostPath);
    std::error_code error;
    if (place)
        if (const auto directory = std::filesystem::read_symlink (openPath (place.directory ()), error); !error)
            return (directory / place.name ()).string ();
    failHost ();
    return {};
}

// Empty where nothing has that name, or the volume does not know it.
std::string birthOf (const std::optional<HostInfo>& info)
{
    return info && info->knowsBirth ? std::to_string (info->times.created) : std::string ();
}

// Nobody waits for the result: what is gone, or in the way, stays so. `moved` holds the new names so far.
void carryOut (const std::string& line, std::set<std::string>& moved)
{
    Path from {{}, true}, to {{}, true};
    std::string birth;
    std::istringstream fields (line);
    std::getline (std::getline (std::getline (fields, from.text, '\t'), to.text, '\t'), birth);
    const Path& old = to.text.empty () ? from : to;
    // Who has put a link into the way since then would decide what is deleted.
    const PinnedDirectory source (directoryOf (from), PinnedDirectory::Links::Refused);
    const PinnedDirectory target (directoryOf (old), PinnedDirectory::Links::Refused);
    if (!source || !target || !fileAttributes (from)) // somebody has deleted what was to take the other's place
        return;
    if (std::ranges::count (line, '\t') > 1)
    {
        // What somebody has put there since is not what was to go; what this list has moved there is.
        const auto entry = birth.empty () || moved.contains (old.text) ? std::nullopt : findEntry (old);
        if (entry && entry->info && birthOf (entry->info) != birth)
            return;
        const std::uint32_t attributes = fileAttributes (old).value_or (0);
        if (attributes & attribute::readOnly && !setFileAttributes (old, attributes & ~attribute::readOnly))
            return;
        if (!deleteFile (old))
            removeDirectory (old);
    }
    if (!to.text.empty () && moveFile (from, to))
        moved.insert (to.text);
}

// Whoever may not do it now may not do it then either, and nobody would tell him.
bool mayChange (const std::string& hostPath)
{
    const std::string directory = hostPath.substr (0, hostPath.rfind ('/') + 1);
    if (faccessat (AT_FDCWD, directory.c_str (), W_OK | X_OK, AT_EACCESS) != 0)
        return failHost ();
    struct stat above, file;
    const bool isShared = geteuid () != 0 && stat (directory.c_str (), &above) == 0 && above.st_mode & S_ISVTX &&
                          above.st_uid != geteuid () && lstat (hostPath.c_str (), &file) == 0;
    return !isShared || file.st_uid == geteuid () || fail (error::accessDenied);
}
}

bool moveAtRestart (const Path& from, const std::optional<Path>& to)
{
    const auto known = fileAttributes (from) ? hostPath (from) : std::nullopt;
    const auto wanted = to ? hostPath (*to) : std::string ();
    if (!known || !wanted)
        return false;
    const std::string source = realPath (*known), target = to ? realPath (*wanted) : std::string ();
    if (source.empty () || (to && target.empty ()) || !mayChange (source) || (to && !mayChange (target)))
        return false;
    finishDelayedMoves ();
    const auto old = hostInfo (to ? target : source);
    const std::string line =
        programPath (source) + '\t' + (to ? programPath (target) : "") + (old ? '\t' + birthOf (old) : "");
    const auto add = [&] (BootLines& list)
    {
        list.lines.push_back (line);
        return true;
    };
    return changeBootLines (listFile (), add);
}

void keepAtRestart (const Path& path)
{
    const std::string known = hostText (listFile ()); // read fast: it may be long, and a copy asks for each file
    if (known.find ('\t') == known.npos)              // as nearly always
        return;
    const auto host = hostPath (path);
    const std::string real = host ? realPath (*host) : std::string (), name = programPath (real);
    // A new file in the place of one that was to be deleted stays anyway.
    const std::string deletion = name + "\t\t" + birthOf (hostInfo (real)), replacement = '\t' + name + '\t';
    const auto isMeant = [&] (const std::string& line)
    { return line == deletion || line.find (replacement) != line.npos; };
    if (!name.empty () &&
        (known.find ('\n' + deletion + '\n') != known.npos || known.find (replacement) != known.npos))
        changeBootLines (listFile (),
                         [&] (BootLines& list) { return list.current && std::erase_if (list.lines, isMeant) > 0; });
}

void finishDelayedMoves ()
{
    if (readBootLines (listFile ()).current)
        return;
    Lines due;
    const auto take = [&] (BootLines& list)
    {
        if (!list.current)
            due = std::exchange (list.lines, {});
        return !due.empty ();
    };
    // What stayed on the list would be done again at every start, to whatever has the name by then.
    std::set<std::string> moved;
    if (changeBootLines (listFile (), take))
        for (const std::string& line : due)
            carryOut (line, moved);
}
}
