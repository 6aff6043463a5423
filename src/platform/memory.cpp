#include "platform/memory.h"

#include "platform/inside/descriptor.h"

#include <fcntl.h>
#include <malloc.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>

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

// Where memory counts before it is used, what this program keeps ready would be missing: for itself under a limit, for
// others on hosts that promise no more than there is.
static bool countsUntouchedMemory () noexcept
{
    for (const auto kind : {RLIMIT_AS, RLIMIT_DATA})
        if (rlimit limit; getrlimit (kind, &limit) != 0 || limit.rlim_cur != RLIM_INFINITY)
            return true;
    char mode = 0;
    const Descriptor setting (open ("/proc/sys/vm/overcommit_memory", O_RDONLY | O_CLOEXEC));
    return read (setting.get (), &mode, 1) == 1 && mode == '2';
}

void prepareHeap () noexcept
{
    mallopt (M_MMAP_THRESHOLD, 32 << 20); // the most that it takes
    mallopt (M_TRIM_THRESHOLD, 512 << 20);

    if (countsUntouchedMemory ())
        return;

    // What has been touched keeps its small pages. So the heap goes on right before the first large one, in one step,
    // and short scripts get along with what lies before it.
    constexpr std::uintptr_t largePage = 2 << 20, before = 128 << 10;
    char* const end = static_cast<char*> (sbrk (0));
    sbrk (static_cast<std::intptr_t> (-(reinterpret_cast<std::uintptr_t> (end) + before) & (largePage - 1)));
    mallopt (M_TOP_PAD, 256 << 20);
    void* volatile more = std::malloc (before / 2); // than is left; the compiler would leave out any other variable
    std::free (more);
    mallopt (M_TOP_PAD, 1 << 20);
    expectFullUse (end, static_cast<std::size_t> (static_cast<char*> (sbrk (0)) - end));
}
}
