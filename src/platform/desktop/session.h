// The login session that the program belongs to, and who follows it there.
#pragma once

#include <cstdint>
#include <optional>

namespace platform
{
// Nothing where this process belongs to none.
std::optional<std::uint32_t> sessionId ();

// Whether somebody can read what the program says: there is a display, or an open standard output.
bool isInteractive ();
}
