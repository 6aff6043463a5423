// What the program prints for whoever started it.
#pragma once

#include "platform/error.h"

#include <string_view>

namespace CuStuff
{
// To the standard output, in the host's encoding. It is there at once: somebody may follow a long run in a file or a pipe,
// and other programs may print next.
void PrintConsole (std::string_view text);

// Why a part of that is missing, as on a full disk: the first failure. A reader who has gone misses nothing, nor does
// somebody who started the program without an output.
platform::ErrorCode PrintFailure () noexcept;
}
