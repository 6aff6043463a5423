// The hash of a name, which does not depend on the case of its letters. Tables that are constant data of the program
// are hashed when it is compiled.
#pragma once

#include "base/CuChars.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

constexpr std::size_t CuHashName (std::string_view name) noexcept
{
    std::uint64_t hash = name.size ();
    for (std::size_t i = 0; i < name.size (); i += 8)
    {
        std::uint64_t letters = 0;
        for (const char c : name.substr (i, 8))
            letters = letters << 8 | CuWeight (c);
        hash = (hash ^ letters) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    }
    return hash;
}
