// Small files of the host that tell about itself, such as those below /proc.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace platform
{
// The whole file, or so much of its start at least. Nothing, or empty, where it cannot be read, or where what it tells
// about went away meanwhile.
std::optional<std::string> readHostText (const std::filesystem::path& file, std::size_t enough = std::string::npos);
std::string hostText (const std::filesystem::path& file);

// The lines of a file; none when it cannot be read.
using Lines = std::vector<std::string>;
Lines readLines (const std::string& hostFile);

// What a process was given at its start, by the name of the file in its folder below /proc: "cmdline" or "environ".
// Empty where that is hidden. The host lays it out a moment after the program has begun, and is waited for.
std::string givenText (const std::filesystem::path& process, const char* file);

// The file that runs as the process of a folder below /proc; empty where that is hidden.
std::string hostProgram (const std::filesystem::path& process);
}
