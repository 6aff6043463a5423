// How the program ends before its time.
#pragma once

#include <cstdint>

// What the host sees of an exit code: its lowest 8 bits, but never 0 for a failure.
constexpr int CuExitStatus (std::uint32_t code) noexcept
{
    return code != 0 && (code & 0xFF) == 0 ? 0xFF : static_cast<int> (code & 0xFF);
}

// Runs what is registered for the exit. Safe from any thread; the first one decides.
[[noreturn]] void CuExit (std::uint32_t code);

// The toolkit ends the program where it stands when the display has gone. Once the first is called, such an end is
// explained on the standard error output; the second is for the end of `main`, which needs no explanation. The first is
// for the GUI thread.
void CuExplainExit ();
void CuExpectExit () noexcept;

// From now on an allocation that fails ends the program with code 200, after a line on the standard error output and,
// once there can be one, in the log.
void CuEndWhenOutOfMemory () noexcept;
void CuReportWhenOutOfMemory ();
