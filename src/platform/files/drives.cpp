/*
 * Tells which letters are in use, what they stand for, what kind of volume a path is on and how
 * much room it has, and keeps the current directory. Letters come from the drive table, with C:
 * and Z: always added; facts about volumes come from the host at each call. The state kept here is
 * one CurrentDirectory, guarded by its mutex. It has to follow the directory of the process, so
 * setCurrentDirectory notes a path only after chdir has succeeded.
 */
#include "platform/files/drives.h"

#include "platform/files/inside/driveTable.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/ownVolume.h"

#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <mutex>

namespace platform
{
namespace
{
// Keeps the program's spelling of the current directory and the last one set on each drive. Until
// one is set, path_ is filled from the host at the first question.
class CurrentDirectory
{
public:
    std::string get ()
    {
        const std::lock_guard lock (lock_);
        return path ();
    }

    std::string get (char drive)
    {
        const std::lock_guard lock (lock_);
        // path() comes first because it fills path_, which the second half reads.
        if (hasDrive (path ()) && upperLetter (drive) == path_[0])
            return path_;
        // The drive must be a letter: 'd' becomes 'D' and gives place 3 of 26. A drive not visited
        // yet answers with its root.
        const std::string& visited = visited_[static_cast<std::size_t> (upperLetter (drive) - 'A')];
        return visited.empty () ? std::string {upperLetter (drive), ':', '\\'} : visited;
    }

    void set (std::string path)
    {
        const std::lock_guard lock (lock_);
        // Takes the letter as a capital, unlike get, which converts it.
        if (hasDrive (path))
            visited_[static_cast<std::size_t> (path[0] - 'A')] = path;
        path_ = std::move (path);
    }

private:
    // To be called with the lock held, since it may fill path_.
    const std::string& path ()
    {
        std::error_code error;
        if (path_.empty ())
            path_ = programPath (std::filesystem::current_path (error).string ());
        if (error) // it has been deleted: nothing is there, and nothing can be made there
            path_ = programPath ("/proc/self/cwd");
        return path_;
    }

    std::mutex lock_;
    std::string path_;
    std::array<std::string, 26> visited_;
};

CurrentDirectory& current ()
{
    static CurrentDirectory& directory = *new CurrentDirectory; // threads may ask until the very end
    return directory;
}

std::string nameOf (char letter)
{
    return {upperLetter (letter), ':'};
}
}

std::uint32_t driveMask ()
{
    // C: is bit 2 and Z: bit 25. Entries for network paths have no letter and add nothing.
    std::uint32_t mask = 1u << ('C' - 'A') | 1u << ('Z' - 'A');
    for (const auto entries = driveEntries (); const DriveEntry& entry : *entries)
        if (hasDrive (entry.name))
            mask |= 1u << (upperLetter (entry.name[0]) - 'A');
    return mask;
}

bool defineDrive (char letter, std::string_view target)
{
    if (!hasDrive (nameOf (letter)))
        return fail (error::invalidParameter);
    const auto before = findDriveEntry (nameOf (letter));
    // Only a letter assigned to a directory may be given a new meaning; one that stands for a
    // network path is treated as in use.
    const bool isAssigned = before && before->isAssigned && !before->target.starts_with ("\\\\");
    if (!isAssigned && driveMask () >> (upperLetter (letter) - 'A') & 1)
        return fail (error::alreadyAssigned);
    return assignDrive (nameOf (letter), fullPath (target));
}

bool removeDrive (char letter)
{
    return releaseDrive (nameOf (letter));
}

std::optional<std::string> driveTarget (char letter)
{
    const std::string name = nameOf (letter);
    const auto entry = findDriveEntry (name);
    if (entry && entry->isAssigned)
        return entry->target.starts_with ("\\\\") ? "\\??\\UNC" + entry->target.substr (1) : "\\??\\" + entry->target;
    // The number follows from the letter alone: C: is volume 2, Z: volume 25.
    if (entry || name == "C:" || name == "Z:")
        return "\\Device\\HarddiskVolume" + std::to_string (name[0] - 'A');
    fail (error::fileNotFound);
    return std::nullopt;
}

// Fixed stands for all that only the device can tell apart.
static DriveType volumeType (const std::string& host)
{
    struct statfs volume;
    if (statfs (host.c_str (), &volume) != 0)
        return DriveType::NoRoot;
    switch (static_cast<unsigned long> (volume.f_type))
    {
    case NFS_SUPER_MAGIC:
    case SMB_SUPER_MAGIC:
    case SMB2_SUPER_MAGIC:
    case CIFS_SUPER_MAGIC:
    case V9FS_MAGIC: return DriveType::Remote;
    case ISOFS_SUPER_MAGIC:
    case UDF_SUPER_MAGIC: return DriveType::CdRom;
    case RAMFS_MAGIC:
    case TMPFS_MAGIC: return DriveType::RamDisk;
    default: return DriveType::Fixed;
    }
}

bool isOwnVolume (std::string_view path)
{
    const auto host = hostPath ({std::string (path)});
    const DriveType type = host ? volumeType (*host) : DriveType::NoRoot;
    // NoRoot counts as own, so a path without a host path answers true.
    return type != DriveType::Remote && type != DriveType::CdRom;
}

DriveType driveType (std::string_view path)
{
    const auto host = hostPath ({std::string (path)});
    const DriveType type = host ? volumeType (*host) : DriveType::NoRoot;
    struct stat info;
    // Past this line the type is Fixed, which proves that `host` has a value.
    if (type != DriveType::Fixed)
        return type;
    if (stat (host->c_str (), &info) != 0)
        return DriveType::NoRoot;
    // A partition's disk is the directory above it.
    const std::string device =
        "/sys/dev/block/" + std::to_string (major (info.st_dev)) + ':' + std::to_string (minor (info.st_dev));
    // For a partition such as 8:1 the first place does not exist and the second is that of its
    // disk. Where neither can be read, the drive counts as fixed.
    for (const char* const place : {"/removable", "/../removable"})
        if (char removable = '0'; std::ifstream (device + place) >> removable && removable == '1')
            return DriveType::Removable;
    return DriveType::Fixed;
}

std::optional<DiskSpace> diskSpace (std::string_view path)
{
    struct statvfs volume;
    if (!onHost ({std::string (path)},
                 [&] (const std::string& host) { return statvfs (host.c_str (), &volume) == 0; }))
        return std::nullopt;
    // statvfs counts blocks in units of f_frsize, not of f_bsize; f_bavail leaves out what is
    // reserved for the administrator.
    const std::uint64_t unit = volume.f_frsize;
    return DiskSpace {volume.f_bavail * unit, volume.f_blocks * unit, volume.f_bfree * unit};
}

std::string currentDirectory ()
{
    return current ().get ();
}

std::string currentDirectory (char drive)
{
    return current ().get (drive);
}

bool setCurrentDirectory (std::string_view path)
{
    const std::string full = fullPath (path);
    if (!onHost ({full}, [] (const std::string& host) { return chdir (host.c_str ()) == 0; }))
        return false;
    current ().set (full);
    return true;
}
}
