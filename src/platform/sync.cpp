#include "platform/sync.h"

#include "platform/error.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <sys/single_threaded.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <vector>

namespace platform
{
namespace
{
using Clock = std::chrono::steady_clock;
}

Event::Event () : descriptor_ (eventfd (0, EFD_CLOEXEC | EFD_NONBLOCK))
{
    if (!descriptor_)
        failHost ();
}

void Event::set () noexcept
{
    isSet_ = true;
    eventfd_write (descriptor_.get (), 1);
}

void Event::reset () noexcept
{
    isSet_ = false;
    eventfd_t ignored;
    eventfd_read (descriptor_.get (), &ignored);
}

bool Event::isSet () const noexcept
{
    return descriptor_ ? wait (0) : isSet_.load ();
}

bool Event::wait (std::optional<std::uint32_t> timeout) const noexcept
{
    return waitForAny ({this}, timeout).has_value ();
}

std::optional<std::size_t> waitForAny (std::initializer_list<const Event*> events,
                                       std::optional<std::uint32_t> timeout) noexcept
{
    std::vector<int> descriptors;
    for (const Event* const event : events)
        descriptors.push_back (event->descriptor ());
    if (std::ranges::all_of (events, [] (const Event* event) { return bool (*event); }))
        return waitForDescriptors (descriptors, timeout);

    // An event without a handle wakes nobody.
    constexpr std::int64_t longestStep = 10; // milliseconds
    const auto end = Clock::now () + std::chrono::milliseconds (timeout.value_or (0));
    while (true)
    {
        const auto found =
            std::ranges::find_if (events, [] (const Event* event) { return !*event && event->isSet (); });
        if (found != events.end ())
            return found - events.begin ();
        const std::int64_t left =
            timeout ? std::chrono::ceil<std::chrono::milliseconds> (end - Clock::now ()).count () : longestStep;
        const auto step = static_cast<std::uint32_t> (std::clamp<std::int64_t> (left, 0, longestStep));
        if (const auto watched = waitForDescriptors (descriptors, step))
            return watched;
        if (left <= 0)
            return std::nullopt;
    }
}

std::optional<std::size_t> waitForDescriptors (std::span<const int> descriptors,
                                               std::optional<std::uint32_t> timeout) noexcept
{
    std::vector<pollfd> watched;
    for (const int descriptor : descriptors)
        watched.push_back ({descriptor, POLLIN, 0});

    // A signal may break a wait, and the host counts in an int: then it goes on with the time that is left.
    const auto end = Clock::now () + std::chrono::milliseconds (timeout.value_or (0));
    while (true)
    {
        const auto left = std::chrono::ceil<std::chrono::milliseconds> (end - Clock::now ()).count ();
        const int wait = timeout ? static_cast<int> (std::clamp<std::int64_t> (left, 0, 1'000'000'000)) : -1;
        const int ready = poll (watched.data (), watched.size (), wait);
        if (ready > 0)
            break;
        if (ready < 0 ? errno != EINTR : left <= wait)
            return std::nullopt;
    }
    const auto first =
        std::find_if (watched.begin (), watched.end (), [] (const pollfd& one) { return one.revents; });
    return first - watched.begin ();
}

std::uint32_t currentThreadId () noexcept
{
    return static_cast<std::uint32_t> (gettid ());
}

bool hasOneThread () noexcept
{
    return __libc_single_threaded;
}

bool setThreadPriority (int priority) noexcept
{
    // Whoever has started the program with `nice` may not go back behind that.
    const auto thread = static_cast<id_t> (gettid ());
    const int nice = getpriority (PRIO_PROCESS, thread) - std::clamp (priority, -15, 15) * 19 / 15;
    return setpriority (PRIO_PROCESS, thread, nice) == 0 || failHost ();
}
}
