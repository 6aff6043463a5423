// How long something may take. Counted is the work of this program alone: on a machine where others work too, the clock
// tells nothing.
#pragma once

#include <ctime>

template <class Work>
bool worksWithin (int milliseconds, Work work)
{
#ifdef __SANITIZE_ADDRESS__
    constexpr int patience = 30;
#else
    constexpr int patience = 3; // a processor that is shared is slower too
#endif
    const std::clock_t start = std::clock ();
    work ();
    return (std::clock () - start) / (CLOCKS_PER_SEC / 1000) < milliseconds * patience;
}
