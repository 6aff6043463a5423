#include "platform/files/newTree.h"

#include "platform/files/inside/content.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/newContent.h"
#include "platform/files/inside/sharing.h"
#include "platform/files/output.h"
#include "platform/files/ownNames.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <utility>

namespace platform
{
NewTree::NewTree (const Path& directory)
{
    const auto host = plainHostPath (directory);
    OpenDirectory first (directory);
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
    while (!host.starts_with (levels_.back ().path))
        levels_.pop_back ();
    for (;;)
    {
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

// Whether a file in the last directory is one against which nothing stands.
bool NewTree::isPlain (const std::string& host)
{
    if (old_ && old_->host == host)
        return true;
    old_.reset ();
    const Level& level = levels_.back ();
    const Descriptor file (openat (level.directory.get (), host.c_str () + level.path.size (),
                                   O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    const auto info = file ? hostInfo (file.get ()) : std::nullopt;
    if (!info || !info->isFile () || info->isReadOnly () || info->links != 1 || noteOpened (*info) ||
        isOpenElsewhere (file.get ()) || !hasOnlyRecord (file.get ()))
        return false;
    const FileRecord record = records_.read (*info, file.get ());
    if (record.marks == 0)
        old_ = {host, *info, record};
    return old_.has_value ();
}

bool NewTree::isOpen (const Path& path)
{
    const auto host = plainHostPath (path);
    const std::string_view next = host ? approach (*host, false) : std::string_view ();
    if (next.empty ())
        return false;
    auto& [above, directory] = levels_.back ();
    return !directory.hasName (next) || (above.size () + next.size () == host->size () && isPlain (*host));
}

bool NewTree::add (const Path& path, std::string_view content, const Properties& properties)
{
    const auto host = plainHostPath (path);
    const std::string name (host && !isOwnName (*host) ? approach (*host, true) : std::string_view ());
    if (name.empty ())
        return false;
    auto& [above, directory] = levels_.back ();
    const bool isOld = directory.hasName (name);
    if (above.size () + name.size () != host->size () || (isOld && !isPlain (*host)))
        return false;
    const auto old = isOld ? std::exchange (old_, std::nullopt) : std::nullopt;

    NewContent fresh (directory.get (), name.c_str (), old || properties.isPrivate ? 0600 : 0666);
    const auto info =
        fresh && writeTo (fresh.handle (), content) == content.size () ? hostInfo (fresh.handle ()) : std::nullopt;
    if (!info || (old && (info->owner != old->info.owner || info->group != old->info.group)))
        return false;

    const auto orKept = [] (FileTime time) { return time == 0 ? timespec {0, UTIME_OMIT} : hostTime (time); };
    const FileTimes& times = properties.times;
    const std::array<timespec, 2> set = {orKept (times.accessed), orKept (times.written)};
    FileRecord record = old ? old->record : FileRecord ();
    record.marks = properties.attributes & (attribute::hidden | attribute::system);
    record.created = times.created != 0 ? times.created : record.created;
    record.saved = properties.attributes & attribute::archive ? 0
                   : times.written != 0                       ? times.written
                                                              : info->times.written;
    std::uint32_t mode = old ? old->info.mode : info->mode;
    if (!old && properties.isProgram)
        mode |= (mode & 0444) >> 2;
    if (properties.attributes & attribute::readOnly)
        mode &= ~0222u;
    if (futimens (fresh.handle (), set.data ()) != 0 || !records_.write (*info, fresh.handle (), record) ||
        (mode != info->mode && fchmod (fresh.handle (), mode & 07777) != 0) || !fresh.take (old.has_value ()))
        return false;
    directory.addName (name);
    return true;
}
}
