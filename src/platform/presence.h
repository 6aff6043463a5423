// Whether something is there, and how large, for whoever needs to know nothing else about it.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace platform
{
enum class Presence
{
    None,
    File, // also a link that leads nowhere
    Directory
};

Presence presenceOf (std::string_view path);

// Of a plain file that can be read. Whoever gets nothing opens the file, which tells why.
std::optional<std::uint64_t> sizeOf (std::string_view path);
}
