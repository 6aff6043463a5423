#include "platform/desktop/guiThread.h"

#include "platform/inside/servers.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <thread>

namespace platform
{
namespace
{
const std::thread::id guiThread = std::this_thread::get_id (); // statics are made by the main thread

constexpr std::uint32_t longestWait = 50;

class Calls
{
public:
    void add (std::function<void ()> work)
    {
        const std::lock_guard lock (mutex_);
        waiting_.push_back (std::move (work));
        wakeLocked ();
    }

    void wake ()
    {
        const std::lock_guard lock (mutex_);
        isWoken_ = true;
        wakeLocked ();
    }

    // Each leaves the queue before it runs: it may show a dialog, which carries out the others.
    void run ()
    {
        while (const auto work = next ())
            work ();
    }

    // Nothing where there are no windows.
    EventLoop* loop ()
    {
        const std::lock_guard lock (mutex_);
        return loop_;
    }

    void setLoop (EventLoop* loop)
    {
        const std::lock_guard lock (mutex_);
        loop_ = loop;
        wakeLocked ();
    }

    void waitWithoutWindows ()
    {
        std::unique_lock lock (mutex_);
        changed_.wait_for (lock, std::chrono::milliseconds (longestWait),
                           [this] { return isWoken_ || !waiting_.empty (); });
        isWoken_ = false;
    }

private:
    std::function<void ()> next ()
    {
        const std::lock_guard lock (mutex_);
        if (waiting_.empty ())
            return nullptr;
        std::function<void ()> work = std::move (waiting_.front ());
        waiting_.pop_front ();
        return work;
    }

    void wakeLocked ()
    {
        if (loop_)
            loop_->wake ();
        else
            changed_.notify_all ();
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<std::function<void ()>> waiting_;
    EventLoop* loop_ = nullptr;
    bool isWoken_ = false;
};

Calls& calls ()
{
    static auto* const all = new Calls; // workers may outlive the statics
    return *all;
}
}

bool isGuiThread () noexcept
{
    return std::this_thread::get_id () == guiThread;
}

void callGui (const std::function<void ()>& work)
{
    if (isGuiThread ())
        return work ();

    std::mutex mutex;
    std::condition_variable changed;
    bool isDone = false;
    std::exception_ptr exception;
    calls ().add (
        [&]
        {
            try
            {
                work ();
            }
            catch (...)
            {
                exception = std::current_exception ();
            }
            const std::lock_guard lock (mutex);
            isDone = true;
            changed.notify_one ();
        });
    std::unique_lock lock (mutex);
    changed.wait (lock, [&] { return isDone; });
    if (exception)
        std::rethrow_exception (exception);
}

void postGui (std::function<void ()> work)
{
    calls ().add (std::move (work));
}

void wakeGui ()
{
    calls ().wake ();
}

void pumpUntil (const std::function<bool ()>& done)
{
    while (!done ())
        if (EventLoop* const loop = calls ().loop ())
            loop->run (longestWait);
        else
        {
            calls ().waitWithoutWindows ();
            calls ().run ();
        }
}

void pumpWaiting ()
{
    calls ().run ();
    if (EventLoop* const loop = calls ().loop ())
        loop->run (0);
}

void pumpWithoutInput ()
{
    calls ().run ();
    if (EventLoop* const loop = calls ().loop ())
        loop->runWithoutInput ();
}

void leaveToGui (std::function<void ()> end)
{
    constexpr auto patience = std::chrono::milliseconds (500);
    if (isGuiThread () || !calls ().loop ())
        return;
    postGui (std::move (end));
    std::this_thread::sleep_for (patience);
}

bool waitPumping (const Event& event, std::optional<std::uint32_t> milliseconds)
{
    if (!isGuiThread ())
        return event.wait (milliseconds);

    using std::chrono::steady_clock;
    constexpr std::uint32_t withWindows = 5; // what they notice of the wait
    const auto end = steady_clock::now () + std::chrono::milliseconds (milliseconds.value_or (0));
    for (;;)
    {
        std::uint32_t step = calls ().loop () ? withWindows : longestWait;
        if (milliseconds)
        {
            const auto left = std::chrono::ceil<std::chrono::milliseconds> (end - steady_clock::now ()).count ();
            step = static_cast<std::uint32_t> (std::clamp<std::int64_t> (left, 0, step));
        }
        if (event.wait (step))
            return true;
        pumpWaiting (); // also after a short wait: who asks in a loop must not keep others waiting
        if (milliseconds && steady_clock::now () >= end)
            return false;
    }
}

void setEventLoop (EventLoop* loop)
{
    calls ().setLoop (loop);
    holdsWindows = loop != nullptr;
}

void runGuiCalls ()
{
    calls ().run ();
}
}
