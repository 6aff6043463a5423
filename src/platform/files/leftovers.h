// Files that are of no use to anybody unless the program completes them.
//
// Whoever makes one takes it away again. But when the display has gone, the toolkit ends the program where it stands; then
// the exit does it.
#pragma once

#include "platform/files/path.h"

namespace platform
{
void removeAtExit (const Path& path);
void keepAtExit (const Path& path); // it is complete
}
