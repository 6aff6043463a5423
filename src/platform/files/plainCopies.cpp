#include "platform/files/plainCopies.h"

#include "platform/files/inside/content.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/sharing.h"
#include "platform/files/inside/traps.h"
#include "platform/files/leftovers.h"
#include "platform/files/output.h"
#include "platform/files/ownNames.h"
#include "platform/files/pinned.h"
#include "platform/names.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <climits>
#include <cstdio>

namespace platform
{
namespace
{
constexpr std::uint64_t largest = 4 << 20; // others show their progress, or have holes that are worth keeping
constexpr int always = O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | O_CLOEXEC;

// Some files of the host tell a size that is not theirs. Asking for one byte more shows where the file ends.
bool copyAll (int from, int to, std::uint64_t size)
{
    // To copy such a piece by itself takes the host longer. Once it is here, it no longer matters what others do: it is
    // enough that nobody had the file for himself.
    std::array<char, 1 << 12> small;
    if (size < small.size ())
        return read (from, small.data (), small.size ()) == static_cast<ssize_t> (size) && mayRead (from) &&
               writeTo (to, {small.data (), size}) == size;
    if (!claimFile (from, Access::Read, Share::ReadWrite))
        return false;
    for (std::uint64_t left = size; left > 0;)
    {
        const ssize_t count = copy_file_range (from, nullptr, to, nullptr, left + 1, 0);
        if (count <= 0 || static_cast<std::uint64_t> (count) > left)
            return false;
        left -= static_cast<std::uint64_t> (count);
    }
    return true;
}

struct Original
{
    Descriptor file;
    HostInfo info;
};

std::optional<Original> openPlain (int handle)
{
    Descriptor file (handle);
    const auto info = file ? hostInfo (handle) : std::nullopt;
    const bool isPlain = info && info->isFile () && info->size <= largest && !noteOpened (*info);
    return isPlain ? std::optional (Original {std::move (file), *info}) : std::nullopt;
}

bool copy (const Original& original, OpenDirectory& directory, const std::string& name,
           const std::optional<OpenDirectory::OldFile>& old, bool copiesAttributes, const FileRecords& records)
{
    const HostInfo& info = original.info;
    if (old && old->info.isSameFile (info))
        return false;
    const int from = original.file.get ();
    const FileRecord record = records.read (info, from);
    OpenDirectory::Properties properties = {.times = info.times, .mode = modeOfCopy (info.mode, newFileMode ())};
    if (record.created != 0)
        properties.times.created = record.created;
    if (copiesAttributes)
    {
        properties.marks = record.marks;
        properties.saved = record.saved >= info.times.written ? info.times.written : 0;
        properties.isReadOnly = info.isReadOnly ();
    }
    return directory.put (name, old, properties, [&] (int to) { return copyAll (from, to, info.size); });
}
}

PlainCopies::PlainCopies (const Path& source, const Path& target, const Options& options)
    : source_ (source), target_ (target), options_ (options), directory_ (plainHostPath (target).value_or (""))
{
    if (isTakenByTwin (directory_))
        target_ = {};
}

bool PlainCopies::copyOne (const Path& source, const Path& target, const Options& options)
{
    const auto from = plainHostPath (source), to = from ? plainHostPath (target) : std::nullopt;
    // A pipe must not even be opened: its writer would begin, and lose what nobody reads.
    if (!to || PinnedDirectory::isThere () || !hostInfo (*from).value_or (HostInfo {}).isFile ())
        return false;
    const auto original = openPlain (openUnlessTrap (*from, O_RDONLY | always));
    auto place = original ? findPlainTarget (target) : std::nullopt;
    // What has the name in another letter case may be the copy of another file.
    return place && to->ends_with ('/' + place->name) && (!place->old || options.replaces) &&
           copy (*original, place->directory, place->name, place->old, options.copiesAttributes, {});
}

bool PlainCopies::add (std::string_view name, bool replaces)
{
    const auto host = source_ && target_ ? toHostName (name) : std::nullopt;
    const auto original =
        host ? openPlain (openat (source_.get (), host->c_str (), O_RDONLY | always)) : std::nullopt;
    if (!original || (!options_.isNew && isOwnName (directory_ + '/' + *host)))
        return false;
    std::optional<OpenDirectory::OldFile> old;
    replaces = replaces || options_.replaces;
    if (!options_.isNew && target_.hasName (*host) && !(replaces && (old = target_.findOld (*host))))
        return false;
    if (!copy (*original, target_, *host, old, options_.copiesAttributes, records_))
        return false;
    if (old) // not every volume tells the new file from the one that was to go at the restart
        keepAtRestart ({programPath (directory_ + '/' + *host)});
    return true;
}

// The new link belongs to whom the original does, or the administrator would follow what somebody else has made.
bool PlainCopies::addLink (std::string_view name)
{
    const std::string host = toHostName (name).value_or ("");
    struct stat link;
    std::array<char, PATH_MAX> target {};
    if (fstatat (source_.get (), host.c_str (), &link, AT_SYMLINK_NOFOLLOW) != 0 ||
        readlinkat (source_.get (), host.c_str (), target.data (), target.size () - 1) <= 0)
        return failHost ();
    const auto old = options_.isNew ? std::nullopt : hostInfo (target_.get (), host.c_str ());
    if (old && !options_.replaces)
        return true;
    if (old ? old->isDirectory () || old->isReadOnly () || (old->isFile () && target_.isInUse (host, old))
            : !options_.isNew && target_.hasName (host))
        return fail (error::accessDenied);
    const std::string fresh = passingName () + "copy";
    const MakesFor owner (link.st_uid, link.st_gid);
    // Volumes without links say so in several ways, and a container may lack their owner.
    if (!owner || symlinkat (target.data (), target_.get (), fresh.c_str ()) != 0)
        return errno == EPERM || errno == EOPNOTSUPP || errno == ENOSYS || failHost ();
    target_.addName (host);
    const std::array times = {link.st_atim, link.st_mtim};
    utimensat (target_.get (), fresh.c_str (), times.data (), AT_SYMLINK_NOFOLLOW); // not every volume can do that
    if (renameat (target_.get (), fresh.c_str (), target_.get (), host.c_str ()) == 0)
        return true;
    failHost ();
    unlinkat (target_.get (), fresh.c_str (), 0);
    return false;
}
}
