// Where a file is, or would be.
//
// Somebody else can put a link in the place of his directory at any moment, also between two calls of the
// administrator, who would then write, rename or delete in another one. So his way to a file is gone once: the
// directory is opened, past all traps, and every call names what is in it. For others the host finds the whole path as
// fast.
#pragma once

#include "platform/files/inside/hostInfo.h"
#include "platform/inside/descriptor.h"

#include <optional>
#include <string>

namespace platform
{
// What a path names itself, be it a link, or would name.
struct Entry
{
    std::string host;
    std::optional<HostInfo> info; // nothing, with the error, where it is missing in a directory that is there
};
std::optional<Entry> findEntry (const Path& path);

// To change something there.
class Place
{
public:
    // Beside `known`, which lives longer, it is the same directory.
    explicit Place (const std::string& host, const Place* known = nullptr);

    // With the directory open for others as well: for several calls, and for those that need it.
    static Place inOpenDirectory (const std::string& host) { return Place (host, nullptr, true); }

    // The same behind the links that have that name. A trap stands for itself, as do all links in a pinned directory.
    static Place behindLinks (const std::string& host, const Place* known = nullptr);

    // False where the way is barred, with errno.
    explicit operator bool () const noexcept { return directory_ != -1; }

    // For calls that name what is in a directory.
    int directory () const noexcept { return directory_; }
    const char* name () const noexcept { return name_.c_str (); }

    std::string host () const; // for those that do not

    // What has that name itself now. Leaves errno.
    std::optional<HostInfo> info () const { return hostInfo (directory_, name ()); }
    Descriptor open (int flags) const;

private:
    Place (const std::string& host, const Place* known, bool opens);
    static Place behindLinks (const std::string& host, const Place* known, int most);

    Descriptor opened_;
    int directory_;
    std::string path_, name_; // of the directory, and of what is in it
};
}
