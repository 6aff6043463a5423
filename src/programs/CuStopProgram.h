// Ends a program that somebody else has started: by the name of its file or by one of its windows.
#pragma once

#include "programs/CuFindProgram.h"

namespace CuStuff
{
enum class StopResult // by the numbers that scripts know
{
    Ended = 0,
    Running = 1, // still, or it may not be ended
    NotFound = 2
};

struct StopWay
{
    bool closesWindows = true; // asks the program to end, and waits for that
    bool terminates = false;   // what is still there then is ended without asking
    std::uint32_t timeout = 1000;
};

// Only the first one that fits. A window is always asked to close first, and it is all that has to go. Nothing after a
// message.
std::optional<StopResult> StopProgram (const ProgramSearch& search, const StopWay& way);
}
