// What the program still does when it ends before its time.
#pragma once

#include <cstdlib>

namespace platform
{
// However it ends: `exit` destroys all statics, `quick_exit` leaves them to the threads that still work.
inline void callAtExit (void (*work) ()) noexcept
{
    std::atexit (work);
    std::at_quick_exit (work);
}
}
