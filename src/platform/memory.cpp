#include "platform/memory.h"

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
}
