// Whether something is there, for whoever needs to know nothing else about it.
#pragma once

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
}
