// Events between threads, and what the host keeps for each thread.
#pragma once

#include "platform/inside/descriptor.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>

namespace platform
{
// Stays signalled until it is reset. Waiting costs no time of the processor, unless the host has no more handles: then
// whoever waits looks again and again.
class Event
{
public:
    Event ();

    // False where the host had no more handles, so that others cannot watch it; lastError () says why.
    explicit operator bool () const noexcept { return bool (descriptor_); }

    void set () noexcept;
    void reset () noexcept;
    bool isSet () const noexcept;

    // False once the time is up, in milliseconds; without one it waits for as long as it takes.
    bool wait (std::optional<std::uint32_t> timeout = {}) const noexcept;

    // For waits of this room that watch other things too. Readable while signalled.
    int descriptor () const noexcept { return descriptor_.get (); }

private:
    Descriptor descriptor_;
    std::atomic<bool> isSet_ = false; // without it
};

// The place of the first signalled event in the list; nothing once the time is up.
std::optional<std::size_t> waitForAny (std::initializer_list<const Event*> events,
                                       std::optional<std::uint32_t> timeout = {}) noexcept;

// The same for whatever else this room has open: what can be read, or has come to its end, is ready. Places that hold
// -1 are skipped.
std::optional<std::size_t> waitForDescriptors (std::span<const int> descriptors,
                                               std::optional<std::uint32_t> timeout = {}) noexcept;

std::uint32_t currentThreadId () noexcept;

// True until the program starts a second thread. So long, nothing has to be locked.
bool hasOneThread () noexcept;

// For the calling thread: from -15, only when nobody else has work, to 15; 0 is normal.
bool setThreadPriority (int priority) noexcept;
}
