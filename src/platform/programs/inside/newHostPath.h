// The host's path for a file that another program is to make.
#pragma once

#include "platform/files/path.h"

#include <optional>
#include <string>

namespace platform
{
// Directories that do not exist yet are part of it: the program may be about to make them.
std::optional<std::string> newHostPath (const Path& path);
}
