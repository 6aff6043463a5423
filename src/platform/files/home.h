// The program's own directory on this machine: its C: drive, its registries and what else outlives a run.
//
// VELANTIS_HOME names it; else it is `velantis` below the user's data directory. Only the user may look inside.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// Host paths, in UTF-8, without a slash at the end. The directory is there after the call, unless it cannot be made.
const std::string& homeDirectory ();

// Where the machine's own state lies: /var/lib/velantis where that exists, else the home. A home named by VELANTIS_HOME
// holds everything.
const std::string& machineDirectory ();

// Why the program does not work in the directory that VELANTIS_HOME names. Only the administrator is so careful:
// whoever could change his settings, or put other ones in their place, could have them carried out.
struct UnsafeHome
{
    std::string named; // as the variable has it
    std::string weak;  // the directory on the way to it that others can change; empty where that cannot be found out
    std::string owner; // of that directory; empty where all may write to it
};
std::optional<UnsafeHome> unsafeHome ();

// The home of the user on the host, and the directory for one kind of files: the one that the variable names, else the
// usual one below the home.
std::string userHome ();
std::string userDirectory (const char* variable, std::string_view usual);
}
