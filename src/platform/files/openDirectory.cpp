#include "platform/files/openDirectory.h"

#include "platform/files/inside/entries.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/sharing.h"
#include "platform/files/inside/traps.h"
#include "platform/names.h"

#include <fcntl.h>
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
    const auto info = host && !isInUse (*host) ? hostInfo (get (), host->c_str ()) : std::nullopt;
    return info && info->isFile () && !info->isReadOnly () && unlinkat (get (), host->c_str (), 0) == 0;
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

bool OpenDirectory::isInUse (const std::string& name)
{
    if (!used_)
        used_ = openFilesIn (get ());
    return used_->contains (name);
}
}
