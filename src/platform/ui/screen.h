// The screen, and the one thread that may touch it.
//
// The main thread is the GUI thread: it makes the windows and answers the user. The toolkit starts with the first window,
// not with the program, so that scripts without windows start at once and run where there is no display.
//
// Other threads hand their calls over. They are carried out whenever the GUI thread looks at its events: while a dialog
// runs, and in pumpUntil, which is the only way in which it waits for a worker. Calls work before the first window too.
#pragma once

#include "platform/sync.h"

#include <concepts>
#include <functional>
#include <optional>
#include <type_traits>
#include <utility>

namespace platform
{
// Whether windows can be shown: a screen was chosen by hand, or there is a display that answers. Looked up once.
bool hasScreen ();

// Called by everything that makes windows, fonts or icons, on the GUI thread. Without a screen the toolkit works on one
// that nobody sees, for those who only measure.
void startScreen ();
bool isScreenStarted () noexcept;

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

// Waits for an event, on the GUI thread while the windows live. False once the time is up.
bool waitPumping (const Event& event, std::optional<std::uint32_t> milliseconds);
}
