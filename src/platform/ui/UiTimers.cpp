/*
 * Maps a caller's own numbers to the timers of QObject and hands their ticks to one handler,
 * together with the number.
 */
#include "platform/ui/UiTimers.h"

#include "platform/ui/activeWindow.h"

#include <QScopedValueRollback>
#include <QTimerEvent>

void UiTimers::start (int number, int milliseconds)
{
    run (number, milliseconds, false);
}

void UiTimers::startOnce (int number, int milliseconds)
{
    run (number, milliseconds, true);
}

void UiTimers::run (int number, int milliseconds, bool once)
{
    // Without this, a running timer of the same number would tick on with nobody knowing its host
    // id.
    stop (number);
    timers_[number] = {startTimer (milliseconds), once};
}

void UiTimers::stop (int number)
{
    const auto found = timers_.find (number);
    if (found == timers_.end ())
        return;
    killTimer (found->second.host);
    timers_.erase (found);
}

void UiTimers::timerEvent (QTimerEvent* event)
{
    for (const auto& [number, timer] : timers_)
        if (timer.host == event->timerId ())
        {
            const int which = number; // the handler may stop the timer
            // What is done once has only been put off.
            const QScopedValueRollback deed (platform::lastDeed (), timer.once ? platform::lastDeed () : 0);
            // Forgotten before the handler runs, so the handler may start the same number again
            // and keep it.
            if (timer.once)
                stop (which);
            return handler_ (which);
        }
}
