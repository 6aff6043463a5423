// Worker threads that are asked to stop, never forced.
//
// A thread is the work it does: a function that looks now and then whether it shall stop. Its messages and its exit
// code reach the thread that stops it. A worker that does not stop in time is given up: it ends by itself, some time
// later. So a worker that somebody may give up holds everything it uses itself, by value or by a shared pointer.
#pragma once

#include "base/CuThreadContext.h"
#include "platform/sync.h"

#include <atomic>
#include <functional>
#include <memory>
#include <thread>
#include <utility>

// How a worker learns that it shall stop.
class CwStopSignal
{
public:
    bool Requested () const noexcept { return requested_; }

    // Sleeps; true as soon as the worker shall stop.
    bool Wait (std::uint32_t milliseconds) const noexcept { return event_.wait (milliseconds); }

    // For waits on other things at the same time.
    const platform::Event& Event () const noexcept { return event_; }

private:
    friend class CwThread;

    std::atomic<bool> requested_ = false;
    platform::Event event_;
};

// Belongs to one thread, which starts and stops it.
class CwThread
{
public:
    // False where the work has failed.
    using Work = std::function<bool (const CwStopSignal& stop)>;

    explicit CwThread (Work work) : work_ (std::move (work)) {}

    // Waits for the worker, unless it was given up.
    ~CwThread () { Stop (0); }

    CwThread (const CwThread&) = delete;
    CwThread& operator= (const CwThread&) = delete;

    // Signalled when the worker has ended or was given up. To be set before the start.
    void SetCompletionEvent (std::shared_ptr<platform::Event> event) { completion_ = std::move (event); }

    // From -15 to 15; 0 leaves the priority of this thread. A priority that the host refuses is a failure, but the
    // worker runs.
    bool Start (int priority = 0);

    // From the start until the work is done.
    bool IsRunning () const noexcept;

    // Asks the worker to stop; then waits for its end, without limit for a time-out of 0 and not at all for one below.
    // After the wait its messages are those of the calling thread. False where the work has failed.
    bool Stop (int timeout, bool* terminated = nullptr);

private:
    struct Worker;

    Work work_;
    std::shared_ptr<platform::Event> completion_;
    std::shared_ptr<Worker> worker_;
    std::thread thread_;
};
