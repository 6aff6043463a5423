#include "platform/ui/screen.h"

#include "platform/ui/UiKeys.h"
#include "platform/ui/icons.h"
#include "platform/ui/instances.h"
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
#include <memory>

namespace platform
{
namespace
{
// The toolkit's events, with the calls of other threads among them.
class Events : public QObject, public EventLoop
{
public:
    void wake () override { QCoreApplication::postEvent (this, new QEvent (QEvent::User)); }

    void run (std::uint32_t longestWait) override
    {
        QTimer alarm;
        if (longestWait > 0)
            alarm.start (std::chrono::milliseconds (longestWait));
        QApplication::processEvents (longestWait > 0 ? QEventLoop::WaitForMoreEvents : QEventLoop::AllEvents);
        throwPending ();
    }

protected:
    void customEvent (QEvent*) override { runGuiCalls (); }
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

// Desktops name their kind of display for all programs, also for those that run without one later.
bool hasScreen ()
{
    static const bool has = []
    {
        const QByteArray kind = qgetenv ("QT_QPA_PLATFORM");
        const bool needsServer = kind.isEmpty () || kind.startsWith ("xcb") || kind.startsWith ("wayland");
        return !needsServer || displayAnswers ();
    }();
    return has;
}

bool isScreenStarted () noexcept
{
    return QCoreApplication::instance () != nullptr;
}

void quietToolkit ()
{
    // QT_LOGGING_RULES brings them back.
    QLoggingCategory::setFilterRules (QStringLiteral ("*.warning=false\n*.info=false"));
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
    quietToolkit ();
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
    setEventLoop (new Events);
    listenToInstances ();
}
}
