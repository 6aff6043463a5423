#include "platform/ui/waitingInput.h"

#include "platform/ui/pending.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QInputMethodEvent>
#include <QScopedValueRollback>
#include <QTimer>

#include <xcb/xcb.h>

#include <algorithm>
#include <limits>

void platform::WaitingInput::keep (QObject& receiver, const QEvent& event)
{
    events_.emplace_back (&receiver, event.clone ());
}

void platform::WaitingInput::dropLast ()
{
    if (!events_.empty ())
        events_.pop_back ();
}

void platform::WaitingInput::bring ()
{
    for (const auto& [receiver, event] : std::exchange (events_, {}))
        if (QObject* const focus = QGuiApplication::focusObject (); focus && event->type () == QEvent::InputMethod)
            QCoreApplication::sendEvent (focus, event.get ()); // it may have moved since
        else if (receiver)
            QCoreApplication::sendEvent (receiver, event.get ());
}

int platform::WaitingInput::post ()
{
    int count = 0;
    for (auto& [receiver, event] : std::exchange (events_, {}))
        if (receiver)
        {
            QCoreApplication::postEvent (receiver, event.release (), Qt::HighEventPriority);
            ++count;
        }
    return count;
}

void platform::SpokenKeys::processEvents ()
{
    {
        const QScopedValueRollback depth (depth_, eventDepth () + 1);
        QApplication::processEvents (QEventLoop::ExcludeUserInputEvents);
    }
    underway_ += keys_.post ();
}

bool platform::SpokenKeys::take (QObject& window, const QEvent& key)
{
    underway_ = std::max (underway_ - 1, 0);
    if (eventDepth () != depth_)
        return false;
    keys_.keep (window, key);
    return true;
}

void platform::SpokenKeys::bringAll ()
{
    constexpr int patience = 150; // milliseconds; the toolkit waits 100 for an answer
    if (underway_ == 0)
        return;
    {
        const QScopedValueRollback depth (depth_, eventDepth () + 1);
        QTimer alarm;
        alarm.start (patience);
        for (const QDeadlineTimer end (patience); underway_ > 0 && !end.hasExpired ();)
            QApplication::processEvents (QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
    }
    underway_ = 0; // screen readers keep some for themselves
    keys_.bring ();
}

bool platform::ComposedLetters::nativeEventFilter (const QByteArray& type, void* message, qintptr*)
{
    const auto* const event = static_cast<const xcb_key_press_event_t*> (message);
    isReadingKey_ = type == "xcb_generic_event_t" && (event->response_type & 0x7F) == XCB_KEY_PRESS;
    if (isReadingKey_)
        lastKey_ = event->time;
    return false;
}

bool platform::ComposedLetters::take (const QEvent& event)
{
    if (!std::exchange (isReadingKey_, false) || event.type () != QEvent::InputMethod ||
        static_cast<const QInputMethodEvent&> (event).commitString ().isEmpty ())
        return false;
    letters_.emplace_back (lastKey_, event.clone ());
    bringWhenIdle (eventDepth ());
    return true;
}

void platform::ComposedLetters::bringUntil (std::uint64_t time)
{
    while (!letters_.empty () && letters_.front ().first < time)
    {
        const std::unique_ptr<QEvent> letter = std::move (letters_.front ().second);
        letters_.pop_front ();
        keys_.bringAll ();
        if (QObject* const focus = QGuiApplication::focusObject ())
            QCoreApplication::sendEvent (focus, letter.get ());
    }
}

// Not while a key before them is still at work.
void platform::ComposedLetters::bringWhenIdle (int depth, int delay)
{
    constexpr int patience = 10; // milliseconds
    QTimer::singleShot (delay, qApp,
                        [this, depth]
                        {
                            if (eventDepth () > depth)
                                bringWhenIdle (depth, patience);
                            else
                                bringUntil (std::numeric_limits<std::uint64_t>::max ());
                        });
}
