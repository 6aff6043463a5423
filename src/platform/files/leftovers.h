// Files that are of no use to anybody unless the program completes them.
//
// Whoever makes one takes it away again. But when the display has gone, the toolkit ends the program where it stands; then
// the exit does it.
#pragma once

#include <string_view>

namespace platform
{
void removeAtExit (std::string_view path);
void keepAtExit (std::string_view path); // it is complete
}
