// Requests of the host to end: Ctrl+C, a closed terminal, `kill`.
#pragma once

namespace platform
{
// The first request calls the handler, which may only set flags; the next one ends the program at once. So does the
// first one without a handler. Requests that come together are one: `timeout` asks the program and then its group.
void onStopRequest (void (*handler) () noexcept) noexcept;

// The exit code that tells the host which request has ended the program; 0 without one.
int stopCode () noexcept;
}
