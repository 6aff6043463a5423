#include "platform/ui/screen.h"

#include "platform/ui/UiKeys.h"
#include "platform/ui/icons.h"
#include "platform/ui/pending.h"
#include "platform/ui/theme.h"
#include "platform/ui/windows.h"

#include <QApplication>
#include <QDir>
#include <QKeyEvent>
#include <QLibraryInfo>
#include <QLoggingCategory>
#include <QTimer>
#include <QWidget>

#include <xcb/xcb.h>

#include <chrono>
#include <clocale>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>

namespace platform
{
namespace
{
const std::thread::id guiThread = std::this_thread::get_id (); // statics are made by the main thread

// The calls that wait for the GUI thread. They need no toolkit, so that a worker may ask for the first window.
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
        for (;;)
        {
            std::function<void ()> work;
            {
                const std::lock_guard lock (mutex_);
                if (waiting_.empty ())
                    return;
                work = std::move (waiting_.front ());
                waiting_.pop_front ();
            }
            work ();
        }
    }

    void waitWithoutToolkit (std::chrono::milliseconds time)
    {
        std::unique_lock lock (mutex_);
        changed_.wait_for (lock, time, [this] { return isWoken_ || !waiting_.empty (); });
        isWoken_ = false;
    }

    // From now on the toolkit's events tell the GUI thread to look here.
    void setReceiver (QObject* receiver)
    {
        const std::lock_guard lock (mutex_);
        receiver_ = receiver;
        wakeLocked ();
    }

private:
    void wakeLocked ()
    {
        if (receiver_)
            QCoreApplication::postEvent (receiver_, new QEvent (QEvent::User));
        else
            changed_.notify_all ();
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<std::function<void ()>> waiting_;
    QObject* receiver_ = nullptr;
    bool isWoken_ = false;
};

Calls& calls ()
{
    static auto* const all = new Calls; // workers may outlive the statics
    return *all;
}

class CallReceiver : public QObject
{
protected:
    void customEvent (QEvent*) override { calls ().run (); }
};

std::exception_ptr pendingException;

bool isInput (QEvent::Type type)
{
    switch (type)
    {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::ShortcutOverride:
    case QEvent::Shortcut:
    case QEvent::ContextMenu:
    case QEvent::Close:
    case QEvent::DragEnter:
    case QEvent::Drop:
    case QEvent::TouchBegin:
    case QEvent::TabletPress:
    case QEvent::Enter:
    case QEvent::HoverEnter: return true;
    default: return false;
    }
}

bool keysBefore (QWidget* control, const QKeyEvent& key)
{
    for (QWidget* window = control; window; window = window->isWindow () ? nullptr : window->parentWidget ())
        if (auto* const keys = dynamic_cast<UiKeys*> (window); keys && keys->keyBefore (control, key))
            return true;
    return false;
}

class Application : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify (QObject* receiver, QEvent* event) override
    {
        // The toolkit cannot carry exceptions through its event loop: whoever started the loop throws them again.
        try
        {
            if (receiver->isWidgetType () && isInput (event->type ()) &&
                takes (static_cast<QWidget*> (receiver), event))
                return true;
            return QApplication::notify (receiver, event);
        }
        catch (...)
        {
            keepException (std::current_exception ());
            return true;
        }
    }

private:
    static bool takes (QWidget* window, QEvent* event)
    {
        if (isBlocked (window))
        {
            event->setAccepted (event->type () != QEvent::Close);
            return true;
        }
        if (event->type () != QEvent::KeyPress || !keysBefore (window, static_cast<QKeyEvent&> (*event)))
            return false;
        event->accept ();
        return true;
    }
};

bool isSet (const char* variable)
{
    const char* const value = std::getenv (variable);
    return value && *value;
}

// Open from the first look at the display until the toolkit has a connection of its own: a display server without any
// other client starts anew when the last one leaves, and refuses everybody meanwhile.
std::unique_ptr<xcb_connection_t, decltype (&xcb_disconnect)> firstLook (nullptr, xcb_disconnect);

bool displayAnswers ()
{
    if (isSet ("DISPLAY"))
    {
        firstLook.reset (xcb_connect (nullptr, nullptr));
        if (!xcb_connection_has_error (firstLook.get ()))
            return true;
        firstLook.reset ();
    }
    return isSet ("WAYLAND_DISPLAY") &&
           !QDir (QLibraryInfo::path (QLibraryInfo::PluginsPath) + QStringLiteral ("/platforms"))
                .entryList ({QStringLiteral ("*wayland*")})
                .isEmpty ();
}
}

void keepException (std::exception_ptr exception)
{
    if (!pendingException)
        pendingException = std::move (exception);
    endDialogs ();
}

void throwPending ()
{
    if (pendingException)
        std::rethrow_exception (std::exchange (pendingException, nullptr));
}

bool hasScreen ()
{
    static const bool has = isSet ("QT_QPA_PLATFORM") || displayAnswers ();
    return has;
}

bool isScreenStarted () noexcept
{
    return QCoreApplication::instance () != nullptr;
}

bool isGuiThread () noexcept
{
    return std::this_thread::get_id () == guiThread;
}

void startScreen ()
{
    if (isScreenStarted ())
        return;
    if (!isGuiThread ())
        return callGui (startScreen);

    // Without a display the toolkit would end the program. It also takes over the user's locale for all number
    // formats of the process; a window must not change how numbers are read.
    if (!hasScreen ())
        setenv ("QT_QPA_PLATFORM", "offscreen", 1);
    QLoggingCategory::setFilterRules (QStringLiteral ("*.warning=false")); // QT_LOGGING_RULES brings them back
    const std::string locale = std::setlocale (LC_ALL, nullptr);
    static int count = 1;
    static char name[] = "velantis";
    static char* arguments[] = {name, nullptr};
    new Application (count, arguments); // lives as long as the process, which may end at any place
    std::setlocale (LC_ALL, locale.c_str ());
    firstLook.reset ();

    QApplication::setQuitOnLastWindowClosed (false);
    applyTheme ();
    QApplication::setWindowIcon (iconOf (icon::program));
    calls ().setReceiver (new CallReceiver);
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
    constexpr std::chrono::milliseconds longest {50};
    while (!done ())
    {
        if (!isScreenStarted ())
        {
            calls ().waitWithoutToolkit (longest);
            calls ().run ();
            continue;
        }
        QTimer alarm;
        alarm.start (longest);
        QApplication::processEvents (QEventLoop::WaitForMoreEvents);
        throwPending ();
    }
}

void pumpWaiting ()
{
    calls ().run ();
    if (isScreenStarted ())
        QApplication::processEvents ();
    throwPending ();
}

bool waitPumping (const Event& event, std::optional<std::uint32_t> milliseconds)
{
    if (!isGuiThread ())
        return event.wait (milliseconds);

    constexpr std::uint32_t step = 5; // what the windows notice of the wait
    const auto start = std::chrono::steady_clock::now ();
    while (!event.wait (step))
    {
        const auto passed = std::chrono::steady_clock::now () - start;
        if (milliseconds && passed >= std::chrono::milliseconds (*milliseconds))
            return false;
        pumpWaiting ();
    }
    return true;
}
}
