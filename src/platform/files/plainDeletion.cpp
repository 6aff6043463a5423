/*
 * Opens the directory and lists its files in use once, so that each removal needs only a look and
 * an unlink by handle.
 */
#include "platform/files/plainDeletion.h"

#include "platform/files/inside/content.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/sharing.h"
#include "platform/names.h"

#include <unistd.h>

platform::PlainDeletion::PlainDeletion (const Path& directory) : directory_ (openPlace (directory))
{
    if (directory_)
        opened_ = openFilesIn (directory_.get ());
}

bool platform::PlainDeletion::remove (std::string_view name)
{
    // Without an open directory or a host name, both values stay empty and the answer is false.
    const auto host = directory_ ? toHostName (name) : std::nullopt;
    const auto info = host && !opened_.contains (*host) ? hostInfo (directory_.get (), host->c_str ()) : std::nullopt;
    return info && info->isFile () && !info->isReadOnly () && unlinkat (directory_.get (), host->c_str (), 0) == 0;
}
