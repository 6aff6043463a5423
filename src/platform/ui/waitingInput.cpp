#include "platform/ui/waitingInput.h"

#include "platform/ui/pending.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QScopedValueRollback>
#include <QTimer>

#include <algorithm>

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
