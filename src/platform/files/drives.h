// Drive letters and network paths: which directory of the host they stand for.
//
// C: is a tree in the program's home, Z: the host's root. Further letters, and directories for network paths, are lines
// of the file `drives` in the home, "D: /srv/data" or "\\server\share /mnt/share"; letters that scripts assign live
// until the machine starts again. Letter case does not matter when a name is looked up: the exact name first, else the
// one that fits. Where several fit, none is taken (error 1920).
//
// Paths of the program are full ("X:\dir\name", "\\server\share\dir"), may carry the prefix "\\?\", or are relative to
// the current directory. Names are taken literally.
#pragma once

#include "platform/files/path.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// The host's path (UTF-8) for a path of the program. The last name need not exist, those before it must.
std::optional<std::string> hostPath (const Path& path);

// The program's path for a path of the host: its C: form inside that tree, else its Z: form. A relative one counts
// from the host's current directory.
std::string programPath (std::string_view hostPath);

// A path as people write it: one of the host's own, "/srv/data", gets its drive, others stay. Behind a variable of the
// host, as in "%HOME%\jobs.log", separators are a mixture.
std::string withDrive (std::string_view path);

// One bit for each letter in use; bit 0 is A:.
std::uint32_t driveMask ();

// Lets a letter stand for a directory, or for a network path, until the machine starts again. One that a script has
// assigned before gets a new meaning; removing that brings the old one back. Error 85 for other letters in use.
bool defineDrive (char letter, std::string_view target);
bool removeDrive (char letter);

// What a letter was assigned to: "\??\X:\dir" for a directory, a device's name for a real drive. Error 2 when the
// letter is free.
std::optional<std::string> driveTarget (char letter);

enum class DriveType
{
    Unknown,
    NoRoot,
    Removable,
    Fixed,
    Remote,
    CdRom,
    RamDisk
};
DriveType driveType (std::string_view path);

struct DiskSpace
{
    std::uint64_t freeForCaller, total, free;
};
std::optional<DiskSpace> diskSpace (std::string_view path);

// The current directory belongs to the whole process. `drive` asks for that of another drive: the root, unless this
// process has been there.
std::string currentDirectory ();
std::string currentDirectory (char drive);
bool setCurrentDirectory (std::string_view path);
}
