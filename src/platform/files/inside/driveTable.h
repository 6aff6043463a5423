// The letters and network paths that stand for directories of the user's choice, beside C: and Z:.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
struct DriveEntry
{
    std::string name;   // "D:" or "\\server\share"
    std::string target; // a host path in UTF-8, or for an assigned letter a path of the program
    bool isAssigned;    // until the machine starts again; else a line of the user's file
};
using DriveEntries = std::vector<DriveEntry>;

// What holds now, in this process and all others.
std::shared_ptr<const DriveEntries> driveEntries ();

// For a letter, or for "\\server\share". Network paths that the host has mounted count too.
std::optional<DriveEntry> findDriveEntry (std::string_view name);

// What is assigned last holds, until it is released.
bool assignDrive (std::string_view name, std::string_view target);
bool releaseDrive (std::string_view name); // error 2 when it was not assigned

// A remembered letter is assigned anew whenever the machine starts.
bool rememberDrive (std::string_view name, std::string_view target);
bool forgetDrive (std::string_view name); // error 2 when it was not remembered

// Directories of other computers that the host, or the user's desktop, has mounted.
struct NetworkMount
{
    std::string remote;    // "\\server\share"
    std::string directory; // a host path in UTF-8
    std::string kind;      // the host's name for it
};
std::vector<NetworkMount> networkMounts (const std::string& list = "/proc/self/mountinfo");
}
