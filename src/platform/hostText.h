// Small files of the host that tell about itself, such as those below /proc.
#pragma once

#include <filesystem>
#include <string>

namespace platform
{
// The whole file; empty where it cannot be read, or where what it tells about went away meanwhile.
std::string hostText (const std::filesystem::path& file);

// The file that runs as the process of a folder below /proc; empty where that is hidden.
std::string hostProgram (const std::filesystem::path& process);
}
