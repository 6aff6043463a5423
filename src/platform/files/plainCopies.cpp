#include "platform/files/plainCopies.h"

#include "platform/files/inside/content.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/nameSearch.h"
#include "platform/files/inside/newContent.h"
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

// Until it is complete.
std::string nameOfFresh ()
{
    return passingName () + "copy";
}
}

PlainCopies::PlainCopies (const Path& source, const Path& target, const Options& options)
    : source_ (source),
      target_ (target),
      options_ (options),
      usualMode_ (newFileMode ()),
      directory_ (plainHostPath (target).value_or (""))
{
    if (isTakenByTwin (directory_))
        target_ = {};
}

PlainCopies::PlainCopies (Descriptor target, const Options& options)
    : target_ (std::move (target)), options_ (options), usualMode_ (newFileMode ())
{
}

std::optional<HostInfo> PlainCopies::infoOfPlain (int handle)
{
    const auto info = handle >= 0 ? hostInfo (handle) : std::nullopt;
    return info && info->isFile () && info->size <= largest && !noteOpened (*info) ? info : std::nullopt;
}

bool PlainCopies::copyOne (const Path& source, const Path& target, const Options& options)
{
    const auto from = plainHostPath (source), to = from ? plainHostPath (target) : std::nullopt;
    if (!to || PinnedDirectory::isThere () || isOwnName (*to))
        return false;
    // A pipe must not even be opened: its writer would begin, and lose what nobody reads.
    if (!hostInfo (*from).value_or (HostInfo {}).isFile ())
        return false;
    const Descriptor file (openUnlessTrap (*from, O_RDONLY | always));
    const auto info = infoOfPlain (file.get ());
    if (!info)
        return false;
    const File original = {file.get (), *info};
    const std::size_t end = to->rfind ('/');
    const std::string directory = to->substr (0, std::max<std::size_t> (end, 1)), name = to->substr (end + 1);
    PlainCopies copies (Descriptor (openUnlessTrap (directory, O_PATH | O_DIRECTORY | O_CLOEXEC)), options);
    const int place = copies.target_.get ();
    if (place < 0)
        return false;
    const bool isMissing = isKnownToMiss (*to, place);
    if (const auto before = isMissing ? std::nullopt : hostInfo (place, name.c_str ()))
    {
        const bool mayReplace = options.replaces && before->isFile ();
        const Descriptor old (mayReplace ? openat (place, name.c_str (), O_RDWR | always) : -1);
        return old && !isOpenElsewhere (old.get ()) && copies.replace (original, old.get (), name);
    }
    std::string found;
    return (isMissing || searchName (directory, name, found) == NameMatch::None) && copies.create (original, name);
}

bool PlainCopies::add (std::string_view name)
{
    const auto host = source_ && target_ ? toHostName (name) : std::nullopt;
    if (!host)
        return false;
    const Descriptor from (openat (source_.get (), host->c_str (), O_RDONLY | always));
    const auto info = infoOfPlain (from.get ());
    if (!info)
        return false;
    const File original = {from.get (), *info};
    if (options_.isNew)
        return create (original, *host);

    if (target_.isInUse (*host) || isOwnName (directory_ + '/' + *host))
        return false;
    const Descriptor old (openat (target_.get (), host->c_str (), O_RDWR | always));
    if (old)
        return options_.replaces && replace (original, old.get (), *host);
    // A name that is missing may be there in another letter case; then that file is meant.
    return errno == ENOENT && !target_.hasName (*host) && create (original, *host);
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
    if (old ? old->isDirectory () || old->isReadOnly () || target_.isInUse (host)
            : !options_.isNew && target_.hasName (host))
        return fail (error::accessDenied);
    const std::string fresh = nameOfFresh ();
    const MakesFor owner (link.st_uid, link.st_gid);
    if (!owner || symlinkat (target.data (), target_.get (), fresh.c_str ()) != 0)
        return errno == EPERM || failHost (); // a volume without links, or a container without their owner
    target_.addName (host);
    const std::array times = {link.st_atim, link.st_mtim};
    if (utimensat (target_.get (), fresh.c_str (), times.data (), AT_SYMLINK_NOFOLLOW) == 0 &&
        renameat (target_.get (), fresh.c_str (), target_.get (), host.c_str ()) == 0)
        return true;
    failHost ();
    unlinkat (target_.get (), fresh.c_str (), 0);
    return false;
}

bool PlainCopies::replace (const File& original, int old, const std::string& host)
{
    const auto info = hostInfo (old);
    const bool isSame = info && info->isSameFile (original.info);
    if (!info || isSame || !info->isFile () || info->links != 1 || info->isReadOnly ())
        return false;
    if (info->owner != geteuid () &&
        !Descriptor (openat (target_.get (), host.c_str (), O_RDWR | O_CREAT | always, 0600)))
        return false; // the host knows why
    // Nobody else may use it before it belongs to whom it will.
    const mode_t mode = info->owner == geteuid () ? info->mode & 0777 : 0600;
    const std::string fresh = nameOfFresh ();
    const Descriptor to (openat (target_.get (), fresh.c_str (), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
    if (!to)
        return false;
    const File replaced = {old, *info};
    if (!fill (original, to.get (), &replaced) ||
        renameat (target_.get (), fresh.c_str (), target_.get (), host.c_str ()) != 0)
    {
        unlinkat (target_.get (), fresh.c_str (), 0);
        return false;
    }
    removeLeftFiles (target_.get ());
    return true;
}

bool PlainCopies::create (const File& original, const std::string& host)
{
    NewContent copy (target_.get (), host.c_str (), modeOfCopy (original.info.mode, usualMode_));
    if (!copy || !fill (original, copy.handle (), nullptr) || !copy.take (false))
        return false;
    target_.addName (host);
    return true;
}

bool PlainCopies::fill (const File& original, int to, const File* old)
{
    // In one directory, the host makes the same of the same rights.
    const std::uint32_t mode = old ? 0 : modeOfCopy (original.info.mode, usualMode_);
    auto copy = mode == 0 || mode != usual_.asked ? hostInfo (to) : HostInfo {.mode = usual_.made};
    if (!copy || !copyAll (original.handle, to, original.info.size))
        return false;
    if (mode != 0)
        usual_ = {mode, copy->mode};
    const auto isLikeOld = [&]
    { return old->info.owner == copy->owner && old->info.group == copy->group && hasOnlyRecord (old->handle); };
    const std::uint32_t made = old && !isLikeOld () ? 0 : copy->mode;
    if (made == 0 && !copyRights (openPath (old->handle), to))
        return false;

    const FileRecord record = records_.read (original.info, original.handle);
    const FileTimes& originalTimes = original.info.times;
    FileRecord noted = {.created = record.created != 0 ? record.created : originalTimes.created};
    copy->mode = old ? old->info.mode : S_IFREG | mode;
    if (options_.copiesAttributes)
    {
        noted.marks = record.marks;
        noted.saved = record.saved >= originalTimes.written ? originalTimes.written : 0;
        copy->mode &= original.info.isReadOnly () ? ~0222u : ~0u;
    }
    const std::array<timespec, 2> times = {hostTime (originalTimes.accessed), hostTime (originalTimes.written)};
    return futimens (to, times.data ()) == 0 && records_.write (*copy, to, noted) &&
           (copy->mode == made || fchmod (to, copy->mode & 07777) == 0);
}
}
