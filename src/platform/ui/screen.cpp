#include "platform/ui/screen.h"

#include "platform/signals.h"
#include "platform/sync.h"
#include "platform/time.h"
#include "platform/ui/UiChoiceAccess.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiKeys.h"
#include "platform/ui/UiTextAccess.h"
#include "platform/ui/activeWindow.h"
#include "platform/ui/composedLetters.h"
#include "platform/ui/foundScreen.h"
#include "platform/ui/heldInput.h"
#include "platform/ui/icons.h"
#include "platform/ui/instances.h"
#include "platform/ui/pending.h"
#include "platform/ui/scale.h"
#include "platform/ui/theme.h"
#include "platform/ui/waitingInput.h"
#include "platform/ui/windows.h"
#include "platform/users/rights.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QLoggingCategory>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QRadioButton>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QTextEdit>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <unistd.h>

#include <chrono>
#include <clocale>
#include <csignal>
#include <cstdlib>
#include <memory>
#include <utility>
#include <vector>

namespace platform
{
namespace
{
SpokenKeys spokenKeys;

// The toolkit's events, with the calls of other threads among them.
class Events : public QObject, public EventLoop
{
public:
    Events ()
    {
        connect (&stop_, &QSocketNotifier::activated, this,
                 [this]
                 {
                     stop_.setEnabled (false);
                     endAllDialogs ();
                 });
    }

    void wake () override { QCoreApplication::postEvent (this, new QEvent (QEvent::User)); }

    void run (std::uint32_t longestWait) override
    {
        QTimer alarm;
        if (longestWait > 0)
            alarm.start (std::chrono::milliseconds (longestWait));
        QApplication::processEvents (longestWait > 0 ? QEventLoop::WaitForMoreEvents : QEventLoop::AllEvents);
        throwPending ();
    }

    void runWithoutInput () override
    {
        spokenKeys.processEvents ();
        throwPending ();
    }

protected:
    void customEvent (QEvent*) override { runGuiCalls (); }

private:
    QSocketNotifier stop_ {stopRequest ().descriptor (), QSocketNotifier::Read};
};

std::exception_ptr pendingException;

bool isInput (const QEvent& event)
{
    switch (event.type ())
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
    case QEvent::InputMethod:
    case QEvent::ContextMenu:
    case QEvent::DragEnter:
    case QEvent::Drop:
    case QEvent::TouchBegin:
    case QEvent::TabletPress:
    case QEvent::Enter:
    case QEvent::HoverEnter: return true;
    case QEvent::Close: return event.spontaneous (); // the program may close a window that takes no input
    default: return false;
    }
}

bool isKey (const QEvent& event)
{
    return event.type () == QEvent::KeyPress || event.type () == QEvent::KeyRelease ||
           event.type () == QEvent::ShortcutOverride;
}

// Input methods also tell that there is none, as when a window opens.
bool hasText (const QEvent& event)
{
    const auto* const word = dynamic_cast<const QInputMethodEvent*> (&event);
    return word && !(word->preeditString ().isEmpty () && word->commitString ().isEmpty ());
}

// What may be a click, or the letter of a button or a field.
bool overtakesKeys (const QEvent& event)
{
    if (event.type () == QEvent::ShortcutOverride)
        return static_cast<const QKeyEvent&> (event).modifiers () & (Qt::AltModifier | Qt::ControlModifier);
    return event.type () == QEvent::MouseButtonPress;
}

// The display may still send keys to a list that has closed, and the toolkit take it for the window with the focus.
QWindow& openWindow (QWindow& window)
{
    if (window.type () != Qt::Popup || window.isVisible ())
        return window;
    const QWidget *const control = QApplication::focusWidget (), *const modal = QApplication::activeModalWidget ();
    QWindow* const open = control ? control->window ()->windowHandle () : window.transientParent ();
    return open && open->isVisible () && (!modal || modal->windowHandle () == open) ? *open : window;
}

// Whoever types at a window that only tells what the program does has not asked for what opens next, unless he presses
// its button.
bool isDeed (const QWidget& control)
{
    const auto* const dialog = dynamic_cast<const UiDialog*> (control.window ());
    const auto* const button = qobject_cast<const QPushButton*> (&control);
    return !dialog || dialog->isModal () || (button && (button->isDown () || button->isDefault ()));
}

// Whoever presses a button has written before, and waits for what it opens, maybe by a timer. Ctrl, Alt and the Windows
// key may begin a hotkey, of which no window gets the rest. With Escape somebody wants to get out, and sees what keeps
// him.
void noteTyping (const QKeyEvent& key)
{
    const auto* const button = qobject_cast<const QAbstractButton*> (QApplication::focusWidget ());
    const bool presses = key.key () == Qt::Key_Space || key.key () == Qt::Key_Return || key.key () == Qt::Key_Enter;
    const bool mayBeginHotkey = key.key () >= Qt::Key_Control && key.key () <= Qt::Key_Alt;
    if (presses && button && !button->isCheckable () && !isBlocked (button) && isDeed (*button))
        forgetKeys ();
    else if (!mayBeginHotkey && key.key () != Qt::Key_Escape)
        noteKey ();
}

bool keysBefore (QWidget* control, const QKeyEvent& key)
{
    for (QWidget* window = control; window; window = window->isWindow () ? nullptr : window->parentWidget ())
        if (auto* const keys = dynamic_cast<UiKeys*> (window); keys && keys->keyBefore (control, key))
            return true;
    return false;
}

// What is written into a field can be seen there, and taken back.
bool mayAnswer (const QKeyEvent& key)
{
    const QWidget* const control = QApplication::focusWidget ();
    const bool isWritten = control && control->testAttribute (Qt::WA_InputMethodEnabled) &&
                           !(key.modifiers () & Qt::AltModifier); // letters of buttons
    return !isWritten || key.key () == Qt::Key_Return || key.key () == Qt::Key_Enter || key.key () == Qt::Key_Escape;
}

// Many keyboards have no key for the menu of a control; the toolkit knows no other.
bool opensMenu (const QWidget& control, const QKeyEvent& key)
{
    QWindow* const window = control.window ()->windowHandle ();
    if (key.key () != Qt::Key_F10 || key.modifiers () != Qt::ShiftModifier || !window)
        return false;
    QContextMenuEvent menu (QContextMenuEvent::Keyboard, {}, {}, {});
    QCoreApplication::sendEvent (window, &menu);
    return true;
}

// A letter with Alt is meant for a button. Where none has it, the toolkit would write it, maybe in place of a whole
// text.
bool isMissedButton (const QWidget& control, const QKeyEvent& key)
{
    const Qt::KeyboardModifiers held = key.modifiers () & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    return held == Qt::AltModifier && !key.text ().isEmpty () && key.text ().front ().isPrint () &&
           !qobject_cast<const QMenu*> (&control);
}

// Under GNOME and its kin, the toolkit lets Return open a list or tick a box, where it is meant for the default button.
bool isForDefaultButton (const QWidget& control, const QKeyEvent& key)
{
    if ((key.key () != Qt::Key_Return && key.key () != Qt::Key_Enter) || control.isWindow ())
        return false;
    if (const auto* const button = qobject_cast<const QPushButton*> (&control))
        return !button->autoDefault () && !button->isDefault ();
    const auto* const list = qobject_cast<const QComboBox*> (&control);
    return (list && !list->isEditable ()) || qobject_cast<const QCheckBox*> (&control) ||
           qobject_cast<const QRadioButton*> (&control);
}

// The toolkit's lists keep the tab key to themselves, and would get what is typed for the next field. Here it takes the
// marked item along. A handler that hears of it may have moved the focus already.
bool leavesList (QWidget& control, const QKeyEvent& key)
{
    const QWidget& list = *control.window ();
    const QPointer box = qobject_cast<QComboBox*> (list.parentWidget ());
    const bool isTab = key.key () == Qt::Key_Tab || key.key () == Qt::Key_Backtab;
    if (!isTab || !box || list.windowType () != Qt::Popup)
        return false;
    const QModelIndexList marked = box->view ()->selectionModel ()->selectedIndexes ();
    const bool chooses = !marked.empty () && marked.front ().row () != box->currentIndex ();
    QKeyEvent choice (QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    if (chooses)
        QCoreApplication::sendEvent (&control, &choice);
    else
        box->hidePopup ();
    QKeyEvent next (QEvent::KeyPress, key.key (), key.modifiers ());
    if (box && box->window ()->focusWidget () == box)
        QCoreApplication::sendEvent (box, &next);
    return true;
}

// The click that closes a list or a menu goes no further. What is typed next is for the field that was clicked.
void goToField (QPoint place)
{
    QWidget* field = QApplication::widgetAt (place);
    while (field && !field->testAttribute (Qt::WA_InputMethodEnabled)) // long texts have a widget of their own inside
        field = field->parentWidget ();
    if (field && field->isActiveWindow () && field->focusPolicy () & Qt::ClickFocus) // the titles of a table have none
        field->setFocus (Qt::MouseFocusReason);
}

bool goesOnWhileHeld (QWidget& control)
{
    return qobject_cast<QAbstractSlider*> (&control) || qobject_cast<QTextEdit*> (control.parent ()) ||
           qobject_cast<QPlainTextEdit*> (control.parent ());
}

// A button that is pressed by its letter leaves the focus where it is: in the name of an item that somebody types. What
// the button does is meant for the new name, which is there a moment later.
bool endTyping ()
{
    const QWidget* const editor = QApplication::focusWidget ();
    QWidget* const around = editor ? editor->parentWidget () : nullptr;
    auto* const view = around ? dynamic_cast<QAbstractItemView*> (around->parentWidget ()) : nullptr;
    if (!view || view->viewport () != around)
        return false;
    view->setFocus ();
    return true;
}

// The toolkit would show the button pressed for 100 ms first. What is typed meanwhile, for the next page, would get
// into the one that is left.
bool clicks (QWidget* control, const QShortcutEvent& letter)
{
    auto* const button = qobject_cast<QAbstractButton*> (control);
    if (!button || letter.isAmbiguous ())
        return false;
    if (button->isCheckable () && button->focusPolicy () & Qt::ClickFocus)
        button->setFocus (Qt::ShortcutFocusReason);
    button->click ();
    return true;
}

// With what is known better here. Still one of the display, for screen readers: others would overtake those that they
// are asked about.
struct CorrectedKey : QKeyEvent
{
    CorrectedKey (const QKeyEvent& key, const QString& text, bool isRepeated) : QKeyEvent (key)
    {
        m_autoRepeat |= isRepeated;
        if (text != m_text)
            m_key = text.front ().toUpper ().unicode ();
        m_text = text;
    }
};

class Application : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify (QObject* receiver, QEvent* event) override
    {
        if (isGuiThread ())
            noteFocus ();
        const bool isQuestion = event->type () == QEvent::ShortcutOverride;
        ++eventDepth ();
        const bool isHandled = deliver (receiver, event);
        --eventDepth ();
        if (isGuiThread () && !isQuestion) // after which the toolkit needs the window for the key itself
            runWishes ();
        return isHandled;
    }

    // The user logs out: scripts have a moment to end well before the display goes.
    bool event (QEvent* event) override
    {
        if (event->type () != QEvent::Quit)
            return QApplication::event (event);
        if (stopCode () == 0) // the terminal may have closed before, and a second request ends the program at once
            kill (getpid (), SIGHUP);
        return true;
    }

private:
    bool deliver (QObject* receiver, QEvent* event)
    {
        // The toolkit cannot carry exceptions through its event loop: whoever started the loop throws them again.
        try
        {
            if (receiver->isWidgetType () && isInput (*event)) // others may come on any thread
            {
                keysOfControls_ += isKey (*event);
                if (hasText (*event)) // from an input method, of whose keys no window hears
                    noteKey ();
                if (takes (static_cast<QWidget*> (receiver), event))
                    return true;
            }
            // A menu that has closed would be deleted meanwhile, and the toolkit needs its window for the key that
            // follows.
            if (receiver->isWindowType () && static_cast<QWindow*> (receiver)->isVisible () && event->spontaneous () &&
                overtakesKeys (*event))
            {
                const QPointer<QObject> window (receiver);
                spokenKeys.bringAll ();
                if (!window)
                    return true;
            }
            if (isKey (*event) && receiver->isWindowType ())
            {
                QWindow& window = openWindow (static_cast<QWindow&> (*receiver));
                return event->spontaneous ()
                           ? useKey (window, static_cast<QKeyEvent&> (*event))
                           : spokenKeys.take (window, *event) || QApplication::notify (&window, event);
            }
            const bool isMouse = event->type () == QEvent::MouseButtonPress || event->type () == QEvent::MouseMove;
            if (isMouse && event->spontaneous () && receiver->isWidgetType ())
                return useMouse (static_cast<QWidget*> (receiver), static_cast<QMouseEvent&> (*event));
            return QApplication::notify (receiver, event);
        }
        catch (...)
        {
            keepException (std::current_exception ());
            return true;
        }
    }

    bool useKey (QWindow& window, QKeyEvent& event)
    {
        const HeldInput::Key found = held_.look (window, event);
        if (found != HeldInput::Key::LeftOver && event.type () != QEvent::KeyRelease)
            noteTyping (event);
        const bool isStray = event.type () != QEvent::KeyRelease && isStrayKey () && mayAnswer (event);
        const bool isLost = found == HeldInput::Key::LeftOver || isStray;
        const std::optional<QString> text =
            isLost || event.type () != QEvent::KeyPress ? event.text () : composedText (event);
        if (isLost || !text)
        {
            event.accept ();
            return true;
        }
        CorrectedKey key (event, *text, found == HeldInput::Key::Repeated);
        const bool isHandled = pass (window, key);
        event.setAccepted (key.isAccepted ());
        return isHandled;
    }

    bool pass (QWindow& window, QKeyEvent& event)
    {
        const unsigned before = keysOfControls_;
        const QWidget* const popup = QApplication::activePopupWidget ();
        const bool isHandled = QApplication::notify (&window, &event);
        if (event.type () == QEvent::ShortcutOverride)
            held_.noteAsked (popup);
        else if (keysOfControls_ == before)
            spokenKeys.noteAsked ();
        return isHandled;
    }

    // What a press or a move begins, a dialog or the dragging of a text, takes the release of the button along. Without
    // it, a slider would run on, and a text scroll and be dragged again and again.
    bool useMouse (const QPointer<QWidget>& control, QMouseEvent& event)
    {
        const QPoint place = event.globalPosition ().toPoint ();
        const QWidget* const list = QApplication::activePopupWidget ();
        const bool isBeside = event.type () == QEvent::MouseButtonPress && list && !list->geometry ().contains (place);
        const bool isHandled = QApplication::notify (control, &event);
        if (isBeside && !QApplication::activePopupWidget ())
            goToField (place);
        if (event.buttons () != Qt::NoButton && mouseButtons () == Qt::NoButton && control &&
            goesOnWhileHeld (*control))
        {
            QMouseEvent release (QEvent::MouseButtonRelease, event.position (), event.globalPosition (), Qt::NoButton,
                                 Qt::NoButton, event.modifiers ());
            QApplication::notify (control, &release);
        }
        return isHandled;
    }

    bool takes (QWidget* window, QEvent* event)
    {
        // What was typed or clicked right before a dialog closed may come afterwards.
        const auto* const dialog = dynamic_cast<const UiDialog*> (window->window ());
        if (isBlocked (window) || (dialog && dialog->hasEnded ()))
        {
            noteRefused (*window, *event);
            // The letters of buttons come as such, and not as keys.
            event->setAccepted (event->type () != QEvent::Close && event->type () != QEvent::ShortcutOverride);
            return true;
        }
        if (isDeed (*window))
            lastDeed () = tickCount64 ();
        if (const auto* const click = dynamic_cast<const QMouseEvent*> (event);
            click && held_.isLeftOver (*window, *click))
            return true;
        if (event->type () == QEvent::Shortcut)
            return !endTyping () && clicks (window, static_cast<const QShortcutEvent&> (*event));
        if (event->type () != QEvent::KeyPress)
            return false;
        const auto& key = static_cast<const QKeyEvent&> (*event);
        if (keysBefore (window, key) || opensMenu (*window, key) || isMissedButton (*window, key) ||
            leavesList (*window, key))
        {
            event->accept ();
            return true;
        }
        if (!isForDefaultButton (*window, key))
            return false;
        QApplication::notify (window->parentWidget (), event);
        return true;
    }

    HeldInput held_;
    unsigned keysOfControls_ = 0;
};
}

int& eventDepth () noexcept
{
    thread_local int depth = 0;
    return depth;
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
    return foundScreen ().has_value ();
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

    // The toolkit ends a program that works as another user when it begins.
    const ProgramRights own;
    // Without a display the toolkit would end the program. It also takes over the user's locale for all number
    // formats of the process; a window must not change how numbers are read.
    static QByteArray kind = foundScreen ().value_or (QStringLiteral ("offscreen")).toLocal8Bit ();
    quietToolkit ();
    const std::string locale = std::setlocale (LC_ALL, nullptr);
    static char name[] = "velantis", option[] = "-platform";
    static char* arguments[] = {name, option, kind.data (), nullptr};
    static int count = kind.isEmpty () ? 1 : 3;
    // Letters are put together from several keys here, except where an input method does it.
    const bool composes = kind.startsWith ("xcb") && qEnvironmentVariableIsEmpty ("QT_IM_MODULE");
    if (composes)
        qputenv ("QT_IM_MODULE", "none");
    new Application (count, arguments); // lives as long as the process, which may end at any place
    if (composes)
        qunsetenv ("QT_IM_MODULE");
    std::setlocale (LC_ALL, locale.c_str ());
    // When a program that it has started asks something on the terminal of a background job, the host stops the whole
    // job. The windows go on, and only that program waits until somebody brings the job to the foreground.
    for (const int signal : {SIGTTIN, SIGTTOU})
        std::signal (signal, SIG_IGN);
    leaveScreenToToolkit ();

    QApplication::setQuitOnLastWindowClosed (false);
    // Only a display that has gone makes the toolkit quit. New ones merely leave their loops then, with dialogs that
    // nobody has answered.
    QObject::connect (qApp, &QCoreApplication::aboutToQuit, [] { std::exit (1); });
    // The next session would start the program without its definition.
    QObject::connect (qApp, &QGuiApplication::saveStateRequest,
                      [] (QSessionManager& session) { session.setRestartHint (QSessionManager::RestartNever); });
    QApplication::setKeyboardInputInterval (1000); // for names that are typed with two fingers
    applyTheme ();
    followScale ();
    UiTextAccess::install ();
    UiChoiceAccess::install ();
    QApplication::setWindowIcon (iconOf (icon::program));
    setEventLoop (new Events);
    listenToInstances ();
}
}
