// What the program prints for whoever started it.
#pragma once

#include <string_view>

namespace CuStuff
{
// To the standard output, in the host's encoding. It is there at once: somebody may follow a long run in a file or a pipe,
// and other programs may print next.
void PrintConsole (std::string_view text);
}
