// The one thread that may touch the screen, and how others reach it.
//
// The main thread is the GUI thread: it makes the windows and answers the user. Other threads hand their calls over.
// They are carried out whenever the GUI thread looks at its events: while a dialog runs, and while it waits for a
// worker with the functions of this file, which is the only way in which it does. All this works before there is a
// window, so that a worker may ask for the first one.
#pragma once

#include "platform/sync.h"

#include <concepts>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <type_traits>
#include <utility>

namespace platform
{
bool isGuiThread () noexcept;

// Carries out `work` on the GUI thread and waits for it; on that thread itself, at once. What it throws arrives here.
void callGui (const std::function<void ()>& work);

template <std::invocable Work>
requires (!std::is_void_v<std::invoke_result_t<Work>>) auto askGui (Work&& work)
{
    std::optional<std::invoke_result_t<Work>> result;
    callGui ([&] { result.emplace (work ()); });
    return std::move (*result);
}

// The same without waiting, in the order of the calls.
void postGui (std::function<void ()> work);

// Keeps the windows alive until `done`. It is asked again after everything that happened, and at least every 50 ms; a
// worker that sets what it looks at calls wakeGui, and the wait ends at once.
void pumpUntil (const std::function<bool ()>& done);
void wakeGui ();

// Carries out what is waiting, and returns.
void pumpWaiting ();

// The same, but keys and clicks wait on: for whoever is at work and will take them afterwards.
void pumpWithoutInput ();

// Leaves the end of the program to the GUI thread, which could not go on with its windows meanwhile. Returns where
// there are none, and where that thread does not come to it soon.
void leaveToGui (std::function<void ()> end);

// Waits for an event, on the GUI thread while the windows live. False once the time is up.
bool waitPumping (const Event& event, std::optional<std::uint32_t> milliseconds = {});

// For a lock that other threads hold while they wait for the GUI thread.
template <class Mutex>
std::unique_lock<Mutex> lockPumping (Mutex& mutex)
{
    std::unique_lock lock (mutex, std::defer_lock);
    if (isGuiThread ())
        pumpUntil ([&lock] { return lock.try_lock (); });
    else
        lock.lock ();
    return lock;
}

// The events of the windows, as soon as there are some.
class EventLoop
{
public:
    virtual ~EventLoop () = default;

    virtual void wake () = 0; // from any thread: lets the GUI thread carry out the calls that wait
    virtual void run (std::uint32_t longestWait) = 0; // what is there; without anything, waits so many milliseconds
    virtual void runWithoutInput () = 0;
};
void setEventLoop (EventLoop* loop);

// For the event loop.
void runGuiCalls ();
}
