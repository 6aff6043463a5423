/*
 * Adds files below one directory, with levels_ as a stack of open directories down to the last one
 * reached. isOpen and add let approach move that stack towards the path, then work in its last
 * level. The name that approach returns may be a directory's, so they compare lengths to see
 * whether it is the file's. findOld keeps an old file that it has found, so that add need not look
 * again after isOpen for the same path.
 */
#include "platform/files/newTree.h"

#include "platform/files/inside/content.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/ownNames.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <utility>

namespace platform
{
NewTree::NewTree (const Path& directory)
{
    const auto host = plainHostPath (directory);
    OpenDirectory first (directory);
    // Without this level each later call returns false. The slash keeps "/t/ab" from passing for
    // something in "/t/a".
    if (host && first)
        levels_.push_back ({*host + (host->ends_with ('/') ? "" : "/"), std::move (first)});
}

// Goes as near to the file as directories lead, and gives the name of what comes next. None is "..", which no path has
// that comes from the program.
std::string_view NewTree::approach (std::string_view host, bool makes)
{
    constexpr std::size_t deepest = 32; // the host lets nobody have any number of open files
    if (levels_.empty () || !host.starts_with (levels_.front ().path))
        return {};
    // Ends at the first level at the latest, whose path has just been found to fit.
    while (!host.starts_with (levels_.back ().path))
        levels_.pop_back ();
    for (;;)
    {
        // With "/t/" and the host path "/t/a/b.txt", end is 4 and the name "a". The next level is
        // "/t/a/"; no slash follows there, so "b.txt" is returned.
        auto& [path, above] = levels_.back ();
        const std::size_t end = host.find ('/', path.size ());
        const std::string_view name = host.substr (path.size (), end - path.size ());
        const bool isNew = end != host.npos && !above.hasName (name);
        if (end == host.npos || (isNew && !makes) || levels_.size () == deepest)
            return name;
        const std::string directory (name);
        if (isNew)
        {
            if (mkdirat (above.get (), directory.c_str (), 0777) != 0 && errno != EEXIST) // others make some, too
                return name;
            above.addName (name);
        }
        Descriptor next (openat (above.get (), directory.c_str (), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
        if (!next)
            return name;
        levels_.push_back ({std::string (host.substr (0, end + 1)), OpenDirectory (std::move (next))});
    }
}

// Looks in the last directory for a file that has this path already.
bool NewTree::findOld (const std::string& host)
{
    if (!old_ || oldHost_ != host)
        old_ = levels_.back ().directory.findOld (host.substr (levels_.back ().path.size ()));
    oldHost_ = host;
    return old_.has_value ();
}

bool NewTree::isOpen (const Path& path)
{
    const auto host = plainHostPath (path);
    const std::string_view next = host ? approach (*host, false) : std::string_view ();
    if (next.empty ())
        return false;
    auto& [above, directory] = levels_.back ();
    // A missing directory on the way is enough for true, as nothing can stand below it.
    return !directory.hasName (next) || (above.size () + next.size () == host->size () && findOld (*host));
}

bool NewTree::add (const Path& path, std::string_view content, const Properties& properties)
{
    const auto host = plainHostPath (path);
    const std::string name (host && !isOwnName (*host) ? approach (*host, true) : std::string_view ());
    if (name.empty ())
        return false;
    auto& [above, directory] = levels_.back ();
    const bool isOld = directory.hasName (name);
    // Where approach stopped early the lengths differ: "/t/" and "a" make 4, but "/t/a/b.txt" has
    // 10.
    if (above.size () + name.size () != host->size () || (isOld && !findOld (*host)))
        return false;
    const std::uint32_t attributes = properties.attributes;
    const FileTime written = properties.times.written;
    // old_ is emptied, since its file is about to be replaced. After a short write the last
    // argument returns false, and put gives up before the new file takes the name.
    return directory.put (name, isOld ? std::exchange (old_, std::nullopt) : std::nullopt,
                          {.times = properties.times,
                           .marks = attributes & (attribute::hidden | attribute::system),
                           .saved = attributes & attribute::archive ? 0
                                    : written != 0                  ? written
                                                                    : systemTime (),
                           .mode = properties.isPrivate ? std::optional (0600) : std::nullopt,
                           .isProgram = properties.isProgram,
                           .isReadOnly = (attributes & attribute::readOnly) != 0},
                          [&] (int file) { return writeTo (file, content) == content.size (); });
}
}
