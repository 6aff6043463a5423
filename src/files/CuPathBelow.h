// Whether a path leads into a directory. Names from archives, scripts and peers are held against this before anything
// is written there.
#pragma once

#include "platform/files/path.h"

#include <string_view>

namespace CuPath
{
// Links are followed as far as the path exists, so one that leads out of the directory helps nobody to get there.
// Reports only what is no path at all.
bool LiesBelow (std::string_view path, std::string_view directory);
bool LiesBelow (std::string_view path, const platform::Path& fullDirectory);

// Whether a link leads back to one of the directories that its path goes through: whoever followed it would never end.
bool LeadsBack (std::string_view path);
}
