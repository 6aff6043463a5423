// Files that other computers serve. Where the server has gone, a call that needs it waits, for hours if need be, and
// the thread that made it hears no signal.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace platform
{
// The directories where such files are mounted.
std::vector<std::string> servedDirectories ();

// Whether windows stand still while this thread waits, or people before them.
inline constinit thread_local bool holdsWindows = false;

// For such a thread: false, with error 53, where the path leads to a server that does not answer within that time, and
// from then on at once until it does.
bool serverAnswers (const std::string& hostPath, std::uint32_t patience = 5000); // milliseconds
}
