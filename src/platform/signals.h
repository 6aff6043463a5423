// Requests of the host to end: Ctrl+C, a closed terminal, `kill`.
#pragma once

#include "platform/sync.h"

namespace platform
{
// The first request calls the handler, which may only set flags; the next one ends the program at once. So does the
// first one without a handler. Requests that come together are one: `timeout` asks the program and then its group.
//
// From then on a write that nobody reads, or that makes a file larger than the host allows, fails as on a full disk. It
// would end the program otherwise.
void onStopRequest (void (*handler) () noexcept) noexcept;

// Lets a thread of its own hear the requests. The others may be stuck at the files of a server that has gone: such a
// call ends when the program is killed, but lets no handler run before. Programs that use no such files do without it,
// since a single thread works faster; whoever mounts some calls this.
void hearRequestsApart () noexcept;

// Signalled from the first request until the thread acts on it. Whoever waits for others gives up then; what the
// program still does in order to end well waits undisturbed, also on the threads that it starts for that.
const Event& stopRequest () noexcept;
void actOnStopRequest () noexcept;
bool isActingOnStopRequest () noexcept;

// The user of a window wants what Ctrl+C does.
void requestStop () noexcept;

// For whoever writes the program's output: nobody reads it any more, which counts as such a request.
void stopWithoutReader () noexcept;

// For an end that may wait for what never comes: then the program is gone after that time, with this exit code.
void endWithin (unsigned seconds, int exitCode) noexcept;

// The exit code that tells the host which request has ended the program; 0 without one.
int stopCode () noexcept;
}
