// What the program prints for whoever started it.
#pragma once

#include "platform/error.h"

#include <string_view>

namespace CuStuff
{
// To the standard output, in the host's encoding: see platform/files/output.h.
void PrintConsole (std::string_view text);
void PrintConsoleLine (std::string_view line);

// Why a part of that is missing, as on a full disk.
platform::ErrorCode PrintFailure ();
}
