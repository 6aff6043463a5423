#include "platform/files/openDirectory.h"

#include "platform/files/inside/content.h"
#include "platform/files/inside/entries.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/newContent.h"
#include "platform/files/inside/place.h"
#include "platform/files/inside/sharing.h"
#include "platform/files/inside/traps.h"
#include "platform/files/output.h"
#include "platform/names.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform
{
OpenDirectory::OpenDirectory (const Path& path)
{
    onHost (path,
            [&] (const std::string& host)
            {
                directory_ = Descriptor (openUnlessTrap (host, O_PATH | O_DIRECTORY | O_CLOEXEC));
                return static_cast<bool> (directory_);
            });
}

bool OpenDirectory::deletePlain (std::string_view name)
{
    const auto host = directory_ ? toHostName (name) : std::nullopt;
    const auto info = host ? hostInfo (get (), host->c_str ()) : std::nullopt;
    return info && info->isFile () && !info->isReadOnly () && !isInUse (*host, info) &&
           unlinkat (get (), host->c_str (), 0) == 0;
}

bool OpenDirectory::hasName (std::string_view name)
{
    if (!names_)
    {
        const Descriptor opened (openat (get (), ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC));
        std::unordered_set<std::string> names;
        if (!forEachEntry (opened.get (),
                           [&] (const dirent64& entry) { names.insert (foldHostName (entry.d_name)); }))
            return true;
        names_ = std::move (names);
    }
    return names_->contains (foldHostName (name));
}

void OpenDirectory::addName (std::string_view name)
{
    if (names_)
        names_->insert (foldHostName (name));
}

bool OpenDirectory::isInUse (const std::string& name, const std::optional<HostInfo>& known)
{
    const auto isOpen = [&] { return isOpenElsewhere (get (), name.c_str ()); };
    // The list of all locks takes the host up to 20 ms, and keeps others from locking files. It is for volumes that
    // have no disk here, where it may take long to open a file.
    const bool isOnDisk = known && known->device >> 32 != 0;
    if (isOnDisk && !isOpen ())
        return false;
    if (!used_)
        used_.emplace ();
    // The list has files of other volumes too, and what ordinary users mark without a right to.
    return (!known || used_->has (known->inode).value_or (true)) && (isOnDisk || isOpen ());
}

std::optional<OpenDirectory::OldFile> OpenDirectory::findOld (const std::string& name,
                                                              const std::optional<HostInfo>& known) const
{
    const auto isPlain = [] (const std::optional<HostInfo>& info)
    { return info && info->isFile () && !info->isReadOnly () && info->links == 1; };
    if (!isPlain (known)) // a pipe must not even be opened: who reads from it would take that for its end
        return std::nullopt;
    // In a directory that is open to all, the host may keep us from somebody else's, but only where the file would also
    // be made.
    const int makes = known->owner != geteuid () ? O_CREAT : 0;
    constexpr int always = O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | O_CLOEXEC;
    Descriptor file (openat (get (), name.c_str (), O_RDWR | always | makes, 0600));
    if (!file && errno == EOPNOTSUPP) // shares that the desktop has mounted let it be replaced, but not changed
        file = Descriptor (openat (get (), name.c_str (), O_RDONLY | always));
    const auto info = file ? hostInfo (file.get ()) : std::nullopt;
    const bool isFree = isPlain (info) && !noteOpened (*info) && mayReplace (file.get ());
    return isFree ? std::optional (OldFile {std::move (file), *info}) : std::nullopt;
}

bool OpenDirectory::put (const std::string& name, const std::optional<OldFile>& old, const Properties& properties,
                         const Fill& fill)
{
    const int oldFile = old ? old->file.get () : -1;
    const bool hasFurtherRights = old && !hasOnlyRecord (oldFile);
    const bool isLikeOurs =
        old && !hasFurtherRights && old->info.owner == geteuid () && old->info.group == getegid ();
    // Nobody else may use it before it belongs to whom it will.
    const std::uint32_t mode = !old ? properties.mode.value_or (0666) : isLikeOurs ? old->info.mode & 0777 : 0600;
    NewContent fresh (get (), name.c_str (), mode, old.has_value ());
    if (fresh && (!made_ || mode != askedMode_))
    {
        made_ = hostInfo (fresh.handle ());
        askedMode_ = mode;
    }
    const int handle = fresh.handle ();
    if (!fresh || !made_ || !fill (handle))
        return false;
    HostInfo info = *made_;
    const bool takesRights =
        hasFurtherRights || (old && (info.owner != old->info.owner || info.group != old->info.group));
    if (takesRights && !copyRights (openPath (oldFile), handle)) // last, since writing to a program takes some away
        return false;

    const FileTimes& times = properties.times;
    if ((times.accessed != 0 || times.written != 0) && !copyTimes (handle, hostTimesToSet (times)))
        return false;

    FileRecord record = {properties.marks, times.created, properties.saved};
    if (old && record.created == 0)
        record.created = records_.read (old->info, oldFile).created;
    if ((takesRights || record != FileRecord {}) && !records_.write (info, handle, record))
        return false;

    info.mode = old ? old->info.mode : properties.mode ? S_IFREG | *properties.mode : info.mode;
    if (!old && properties.isProgram)
        info.mode |= (info.mode & 0444) >> 2;
    if (properties.isReadOnly)
        info.mode &= ~0222u;
    if ((info.mode != made_->mode && fchmod (handle, info.mode & 07777) != 0) ||
        (properties.flushes && fsync (handle) != 0) || !fresh.take (old.has_value ()))
        return false;
    if (!old)
        addName (name);
    return true;
}

std::optional<PlainTarget> findPlainTarget (const Path& path)
{
    const auto entry = findEntry (path);
    if (!entry)
        return std::nullopt;
    const std::size_t start = entry->host.rfind ('/') + 1;
    PlainTarget target = {OpenDirectory (Descriptor (openUnlessTrap (entry->host.substr (0, start) + '.',
                                                                     O_PATH | O_DIRECTORY | O_CLOEXEC))),
                          entry->host.substr (start),
                          {}};
    if (target.directory && entry->info)
        target.old = target.directory.findOld (target.name, entry->info);
    return target.directory && entry->info.has_value () == target.old.has_value ()
               ? std::optional (std::move (target))
               : std::nullopt;
}
}
