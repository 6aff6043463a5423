// Whether a path leads to a disk of this machine: to no other computer, and to no disc that is only read.
#pragma once

#include <string_view>

namespace platform
{
bool isOwnVolume (std::string_view path);
}
