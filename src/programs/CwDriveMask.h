// The drives that a script's functions have touched. They go along with requests to the administration service, so that
// it can reach the same files.
#pragma once

#include "base/CuBytes.h"

#include <cstdint>
#include <string_view>

struct CwDriveMask
{
    std::uint32_t drives = 0; // one bit for each letter, A: the lowest

    // Paths without a letter change nothing.
    void AddPath (std::string_view path) noexcept;

    // The network paths and directories that the letters stand for. Real drives are left out.
    void WriteMappings (CuByteWriter& bytes) const;
};

// What a letter stands for, as the service knows the kinds.
struct CwDriveMapping
{
    enum class Kind : std::uint16_t
    {
        None = 0,
        Network = 1,
        Directory = 2
    };

    Kind kind = Kind::None;
    std::string target;

    static CwDriveMapping Of (std::string_view path);
};
