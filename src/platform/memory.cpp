#include "platform/memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <cstdint>

namespace platform
{
void expectFullUse (void* start, std::size_t size) noexcept
{
    constexpr std::uintptr_t largePage = 2 << 20;
    const auto first = (reinterpret_cast<std::uintptr_t> (start) + largePage - 1) & ~(largePage - 1);
    const auto end = (reinterpret_cast<std::uintptr_t> (start) + size) & ~(largePage - 1);
    if (first < end)
        madvise (reinterpret_cast<void*> (first), end - first, MADV_HUGEPAGE); // only advice: it may be refused
}

void keepFreedMemory () noexcept
{
    mallopt (M_MMAP_THRESHOLD, 32 << 20); // the most that it takes
    mallopt (M_TRIM_THRESHOLD, 512 << 20);
    mallopt (M_TOP_PAD, 1 << 20);
}
}
