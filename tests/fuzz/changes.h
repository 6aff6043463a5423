// For readers of sealed files. An input is a list of changes to a good file: where, and which byte stands there then.
#pragma once

#include "platform/files/files.h"

#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

namespace
{
// Fresh, and in memory.
const std::string& makeHome ()
{
    static const std::string home = "/dev/shm/velantis-fuzz-" + std::to_string (getpid ());
    std::filesystem::remove_all (home);
    std::filesystem::create_directory (home);
    setenv ("VELANTIS_HOME", home.c_str (), 1);
    return home;
}

void writeFile (const std::string& path, std::string_view content)
{
    platform::File ({path}, {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways})
        .write (content);
}

std::string changed (const std::vector<std::string>& files, std::span<const std::uint8_t> input)
{
    std::string file = files[input[0] % files.size ()];
    for (std::size_t i = 1; i + 2 < input.size (); i += 3)
        file[(input[i] << 8 | input[i + 1]) % file.size ()] = static_cast<char> (input[i + 2]);
    return file;
}
}
