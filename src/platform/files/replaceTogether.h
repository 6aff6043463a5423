// Several files that belong together, such as the volumes of an archive, take the places of older ones.
#pragma once

#include "platform/files/path.h"

#include <span>

namespace platform
{
struct Replacement
{
    Path path, fresh; // where the file shall be, and where it is: beside that
};

// Whatever happens, all of the old files are there or all of the new ones, even if the program is killed meanwhile. The
// rights stay as they were; with `isPrivate`, what is new is its owner's alone.
bool replaceTogether (std::span<const Replacement> files, bool isPrivate);
}
