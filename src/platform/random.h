// Random numbers: one generator per thread for games and fillers, and the host's own source for secrets and
// identifiers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace platform
{
// The next value of the calling thread's generator, 0 to 32767. A new thread starts at a place of its own.
int randomNumber () noexcept;

// The same seed gives the same values again; 0 starts at a new place.
void seedRandom (std::uint32_t seed) noexcept;

// Bytes that nobody can foresee.
std::string randomBytes (std::size_t count);
}
