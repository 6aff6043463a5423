// Memory in large amounts.
#pragma once

#include <cstddef>

namespace platform
{
// For memory that will be used from end to end: the system hands it out in large pages then, which costs a fraction of
// the time. Less than some megabytes stay as they are.
void expectFullUse (void* start, std::size_t size) noexcept;

// From now on, memory that has been freed stays with the program, and more comes in large pages: asking the system again
// costs more than most scripts do with it. To be called once, at the start.
void prepareHeap () noexcept;
}
