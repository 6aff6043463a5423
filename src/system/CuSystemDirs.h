// The directories that the program works in and with, and what its drives are.
#pragma once

#include "platform/files/drives.h"
#include "platform/files/folders.h"

#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
// The current directory belongs to the whole program. A failure is reported only under a message id.
std::string GetCurrentDirectory ();
bool SetCurrentDirectory (std::string_view path, int messageId = 0);

enum class SystemDir
{
    System = 1,
    Windows = 2,
    WindowsVariable = 3 // as the environment tells
};
std::optional<std::string> GetSystemDir (SystemDir kind);

std::optional<std::string> GetSpecialFolder (platform::Folder folder);

// The directory that a drive letter was assigned to; empty for real drives and all other paths.
std::optional<std::string> GetSubstTarget (std::string_view path);

// `appendBackslash` is for a bare drive: without it, "C:" is the current directory there.
std::optional<platform::DiskSpace> GetDiskFreeSpace (std::string_view path, bool appendBackslash = false);
}
