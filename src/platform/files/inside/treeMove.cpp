// Moving a directory to another volume, where the host can only copy. Nothing is deleted before all of it is there.
#include "platform/files/inside/content.h"
#include "platform/files/inside/entries.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/sharing.h"
#include "platform/inside/descriptor.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <string>
#include <vector>

namespace platform
{
namespace
{
// O_NOFOLLOW keeps copying and deleting inside the tree: a link put in the place of a directory
// fails to open.
constexpr int directoryFlags = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;

// An entry of an open directory.
struct Entry
{
    int directory;
    const char* name;
};

Descriptor open (const Entry& entry, int flags)
{
    return Descriptor (openat (entry.directory, entry.name, flags));
}

// All names are gathered before anything is done with them, so the directory is not changed while
// it is read. Nothing means that reading failed, unlike an empty list.
std::optional<std::vector<std::string>> namesIn (int directory)
{
    std::vector<std::string> names;
    const auto add = [&] (const dirent64& entry)
    {
        if (const std::string_view name = entry.d_name; name != "." && name != "..")
            names.emplace_back (name);
    };
    return forEachEntry (directory, add) ? std::optional (std::move (names)) : std::nullopt;
}

// Tries to unlink first, which removes anything but a directory and follows no link. A directory
// is emptied from the bottom up; the first failure ends it, and the rest stays.
bool removeTree (const Entry& entry)
{
    if (unlinkat (entry.directory, entry.name, 0) == 0)
        return true;
    const Descriptor directory = open (entry, directoryFlags);
    const auto names = directory ? namesIn (directory.get ()) : std::nullopt;
    return names &&
           std::ranges::all_of (*names,
                                [&] (const std::string& name) {
                                    return removeTree ({directory.get (), name.c_str ()});
                                }) &&
           unlinkat (entry.directory, entry.name, AT_REMOVEDIR) == 0;
}

// copy and copyDirectory call each other down the tree, with two directories open for each level.
// After a failure the part made so far stays, for the caller to remove.
class TreeCopy
{
public:
    // What is mounted somewhere stays where it is, and so does the whole directory.
    explicit TreeCopy (std::uint64_t volume) : volume_ (volume) {}

    // False with the error.
    bool copy (const Entry& from, const Entry& to)
    {
        struct stat info;
        const auto place = hostInfo (from.directory, from.name);
        if (!place || fstatat (from.directory, from.name, &info, AT_SYMLINK_NOFOLLOW) != 0)
            return failHost ();
        // Files may tell of the layer that holds them, as in containers.
        if (place->isMountPoint || (place->isDirectory () && place->device != volume_))
            return fail (error::notSameDevice);
        if (S_ISDIR (info.st_mode))
            return copyDirectory (from, to, info);
        if (S_ISREG (info.st_mode))
        {
            // The entry may have changed since it was looked at: O_NONBLOCK keeps a pipe from
            // holding up the opening, O_NOFOLLOW refuses a link.
            const Descriptor file = open (from, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
            if (!file)
                return failHost ();
            // The marks are looked up only for a file that is open elsewhere. If they cannot be
            // told, it counts as in use.
            const bool isInUse = isOpenElsewhere (file.get ()) && MarkedFiles ().has (info.st_ino).value_or (true);
            return isInUse ? fail (error::sharingViolation)
                           : copyToVolume (file.get (), to.directory, to.name, false);
        }
        const bool isDevice = S_ISCHR (info.st_mode) || S_ISBLK (info.st_mode);
        if (isDevice && isHeededOnlyThere (openPath (from.directory), to.directory, ST_NODEV))
        {
            // The type stays, the rights shrink: a device with 0666 arrives with 0600 and belongs
            // to root, so ordinary users cannot open it.
            info.st_mode = (info.st_mode & S_IFMT) | 0600;
            info.st_uid = info.st_gid = 0;
        }
        const MakesFor owner (info.st_uid, info.st_gid); // before somebody else can put another file there
        const bool isMade =
            owner && (S_ISLNK (info.st_mode) ? copyLink (from, to)
                                             : mknodat (to.directory, to.name, info.st_mode, info.st_rdev) == 0);
        return (isMade && finish (to, info)) || failHost ();
    }

private:
    static bool copyLink (const Entry& from, const Entry& to)
    {
        // readlinkat writes no zero at the end. The array starts as zeros and its last byte is not
        // offered, so the target is terminated.
        std::array<char, PATH_MAX> target {};
        return readlinkat (from.directory, from.name, target.data (), target.size () - 1) > 0 &&
               symlinkat (target.data (), to.directory, to.name) == 0;
    }

    // For what mknodat or symlinkat has made. EPERM is no failure, since an ordinary user may not
    // give files away; root skips that step, as MakesFor was given the owner before.
    static bool finish (const Entry& to, const struct stat& info)
    {
        const std::array times = {info.st_atim, info.st_mtim};
        const bool isOwned = actsAsRoot () ||
                             fchownat (to.directory, to.name, info.st_uid, info.st_gid, AT_SYMLINK_NOFOLLOW) == 0 ||
                             errno == EPERM;
        const bool isDated =
            utimensat (to.directory, to.name, times.data (), AT_SYMLINK_NOFOLLOW) == 0 || errno == EPERM;
        return (isOwned && isDated) || S_ISLNK (info.st_mode); // some volumes look for what a link leads to
    }

    // Until all is in it, the copy is its owner's alone.
    bool copyDirectory (const Entry& from, const Entry& to, const struct stat& info)
    {
        const Descriptor source = open (from, directoryFlags);
        const auto names = source ? namesIn (source.get ()) : std::nullopt;
        if (!names || (!names->empty () && faccessat (source.get (), ".", W_OK | X_OK, AT_EACCESS) != 0))
            return failHost (); // what cannot be deleted later would be there twice
        // mkdirat fails if the name is taken, so nothing is mixed into an older directory.
        const Descriptor copies =
            mkdirat (to.directory, to.name, 0700) == 0 ? open (to, directoryFlags) : Descriptor ();
        if (!copies)
            return failHost ();
        for (const std::string& name : *names)
            if (!copy ({source.get (), name.c_str ()}, {copies.get (), name.c_str ()}))
                return false;
        // Times and rights come last: each entry made in the copy changes its time of writing, and
        // rights without writing could have kept entries out.
        const std::array times = {info.st_atim, info.st_mtim};
        copyAllRights (source.get (), copies.get ());
        return copyTimes (copies.get (), times) || failHost ();
    }

    const std::uint64_t volume_;
};
}

bool moveTreeToVolume (const std::string& hostFrom, const std::string& hostTo)
{
    // For "/a/b" this gives 3: the directory is "/a/" and the name "b".
    const auto split = [] (const std::string& host) { return host.rfind ('/') + 1; };
    const std::size_t nameFrom = split (hostFrom), nameTo = split (hostTo);
    constexpr int place = O_PATH | O_DIRECTORY | O_CLOEXEC;
    const Descriptor above = open ({AT_FDCWD, hostFrom.substr (0, nameFrom).c_str ()}, place),
                     target = open ({AT_FDCWD, hostTo.substr (0, nameTo).c_str ()}, place);
    const Entry from = {above.get (), hostFrom.c_str () + nameFrom}, to = {target.get (), hostTo.c_str () + nameTo};
    const auto info = above && target ? hostInfo (from.directory, from.name) : std::nullopt;
    if (!info)
        return failHost ();
    // Without this, takeBack could delete what was there before the move.
    if (hostInfo (to.directory, to.name))
        return fail (error::alreadyExists);
    if (faccessat (above.get (), ".", W_OK | X_OK, AT_EACCESS) != 0)
        return failHost (); // what cannot be deleted later would be there twice
    const auto takeBack = [&to]
    {
        // The error is read first, because removing the copy may set another.
        const ErrorCode reason = lastError ();
        removeTree (to);
        return fail (reason);
    };
    if (!TreeCopy (info->device).copy (from, to))
        return takeBack ();
    // syncfs does not take a descriptor opened with O_PATH, so the directory is opened again. The
    // original goes only after the copy has been written to the volume.
    const Descriptor volume = open ({target.get (), "."}, directoryFlags); // what has been moved may be a link
    if (!volume || syncfs (volume.get ()) != 0)
        return failHost ();
    // Once part of the original may be gone, the copy is the only whole one and must stay.
    if (info->isDirectory ())
        return removeTree (from) || failHost ();
    // A single entry that cannot be deleted is still whole, so here the copy goes: failHost sets
    // the error, and takeBack passes it on.
    return unlinkat (from.directory, from.name, 0) == 0 || failHost () || takeBack ();
}
}
