// What the program prints for whoever started it.
#pragma once

#include <string_view>

namespace CuStuff
{
// To the standard output, in the host's encoding. It may wait there for more, but no longer than until another program
// is started or this one ends.
void PrintConsole (std::string_view text);
}
