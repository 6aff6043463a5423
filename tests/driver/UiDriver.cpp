/*
 * Plays the user of dialogs and menus that block their caller. Tests queue what they expect, and
 * an event filter on the whole application sees each modal window or menu appear, compares it with
 * the front of the queue and runs the action stored there from the event loop. The action gets a
 * UiWindow, which finds controls by their text and sends them clicks and keys. The queue and the
 * list of opened addresses are shared by all drivers of the process, so expectations must be
 * queued in the order in which the windows will come.
 */
#include "driver/UiDriver.h"

#include "base/CuText.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiTree.h"
#include "platform/ui/pending.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QAccessible>
#include <QApplication>
#include <QComboBox>
#include <QDesktopServices>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QTemporaryFile>
#include <QTest>
#include <QTextEdit>
#include <QTimer>
#include <QUrl>
#include <QWindow>

#include <algorithm>
#include <cstdlib>
#include <deque>
#include <map>

using platform::fromQt;
using platform::toQt;

namespace
{
struct Expected
{
    std::string title;
    bool isMenu = false;
    UiDriver::Action action;
};
std::deque<Expected> expected;

constexpr int patience = 5000; // milliseconds until a dialog that its user has left must be gone

// The toolkit's screen for tests without one would be small, and each machine's own would differ.
void chooseScreen ()
{
    if (std::getenv ("QT_QPA_PLATFORM"))
        return;
    // Static, because the file is deleted with its object and Qt opens it by name only when the
    // application starts. The flush below is needed for the same reason.
    static QTemporaryFile file;
    file.open ();
    file.write (R"({"screens": [{"name": "test", "x": 0, "y": 0, "width": 1280, "height": 1024,
                 "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1}]})");
    file.flush ();
    setenv ("QT_QPA_PLATFORM", ("offscreen:configfile=" + file.fileName ().toStdString ()).c_str (), 1);
}

// The first kind that fits decides. A button without text falls through to its accessible name,
// while a label with only a picture gives an empty text. An ampersand marks a letter only in
// labels with a buddy; in others it is shown as it is and therefore kept.
std::string textOf (const QWidget& widget)
{
    if (const auto* const button = dynamic_cast<const QAbstractButton*> (&widget);
        button && !button->text ().isEmpty ())
        return CuWithoutMnemonic (fromQt (button->text ()));
    if (const auto* const label = dynamic_cast<const QLabel*> (&widget);
        label && (!label->text ().isEmpty () || !label->pixmap ().isNull ()))
        return label->buddy () ? CuWithoutMnemonic (fromQt (label->text ())) : fromQt (label->text ());
    if (const auto* const edit = dynamic_cast<const QLineEdit*> (&widget))
        return fromQt (edit->text ());
    if (const auto* const box = dynamic_cast<const QComboBox*> (&widget))
        return fromQt (box->currentText ());
    if (const auto* const area = dynamic_cast<const QPlainTextEdit*> (&widget))
        return fromQt (area->toPlainText ());
    if (const auto* const area = dynamic_cast<const QTextEdit*> (&widget))
        return fromQt (area->toPlainText ());
    // Scroll areas that paint their own text have no common getter, so it is read through the
    // interface meant for screen readers.
    if (dynamic_cast<const QAbstractScrollArea*> (&widget))
        if (auto* const access = QAccessible::queryAccessibleInterface (const_cast<QWidget*> (&widget));
            access && access->textInterface ())
            return fromQt (access->textInterface ()->text (0, access->textInterface ()->characterCount ()));
    return fromQt (widget.accessibleName ());
}

// A control may be a window too.
QList<QWidget*> everythingIn (QWidget& window)
{
    return QList<QWidget*> {&window} + window.findChildren<QWidget*> ();
}

// Each filled cell becomes a text of its own: a row with "May" and "1" adds two entries, and empty
// cells add none.
void addRows (const UiTree& tree, std::vector<std::string>& texts)
{
    for (const UiTreeItem* item = tree.root (); item; item = tree.next (item))
        for (int column = 0; column < tree.columnCount (); ++column)
            if (std::string text = item->text (column); !text.empty ())
                texts.push_back (std::move (text));
}

std::string describe (const UiWindow& window)
{
    std::string text = "\"" + window.title () + "\"";
    for (const std::string& line : window.texts ())
        text += "\n    " + line;
    return text;
}

std::vector<std::string> openedAddresses;

class Desktop : public QObject
{
    Q_OBJECT

public:
    Desktop ()
    {
        // Qt calls the handler by the name of its slot, so renaming open without changing this
        // string would break it unnoticed by the compiler.
        for (const char* const scheme : {"http", "https", "mailto", "file"})
            QDesktopServices::setUrlHandler (QString::fromLatin1 (scheme), this, "open");
    }

public Q_SLOTS:
    void open (const QUrl& address) { openedAddresses.push_back (fromQt (address.toString ())); }
};

// Looks at every window that comes to the screen.
class Watcher : public QObject
{
public:
    bool eventFilter (QObject* object, QEvent* event) override
    {
        if (event->type () != QEvent::Show || !object->isWidgetType ())
            return false;
        auto* const widget = static_cast<QWidget*> (object);
        const bool isMenu = dynamic_cast<QMenu*> (widget) != nullptr;
        // At the show event the dialog's own loop is not yet running, so the meeting waits for the
        // next turn of the event loop. The widget is the timer's context, which drops the call if
        // it is destroyed first. Windows that are neither modal nor menus are left alone; tests
        // reach them through UiDriver::window.
        if (widget->isWindow () && (widget->isModal () || isMenu))
            QTimer::singleShot (0, widget, [widget, isMenu] { meet (*widget, isMenu); });
        return false;
    }

private:
    Desktop desktop_;

    static void meet (QWidget& widget, bool isMenu)
    {
        UiWindow window (&widget);
        // The window may have been hidden again between its show event and this call.
        if (!window.isOpen ())
            return;
        // Only the front of the queue is compared, menus by kind alone. A stranger is ended so
        // that its caller returns, and the expectation stays queued, to be met later or reported
        // by the driver's destructor.
        if (expected.empty () || expected.front ().isMenu != isMenu ||
            (!isMenu && expected.front ().title != window.title ()))
        {
            ADD_FAILURE () << "Nobody expected the " << (isMenu ? "menu " : "window ") << describe (window)
                           << (expected.empty () ? "" : "\nbut " + expected.front ().title);
            return window.end (UiDialog::NotShown);
        }
        // Taken off the queue before the action runs, because the action may open a further
        // dialog. That one is met in a nested event loop, inside the call below, and must find its
        // own expectation at the front.
        const Expected now = std::move (expected.front ());
        expected.pop_front ();
        --platform::eventDepth (); // the user is no part of the program's own events
        now.action (window);
        ++platform::eventDepth ();
        if (!window.isOpen ())
            return;
        // Leaving a dialog can take more events than the action itself handled, hence the delay.
        // The timer is dropped if the widget is destroyed before.
        QTimer::singleShot (patience, &widget,
                            [&widget]
                            {
                                UiWindow left (&widget);
                                ADD_FAILURE () << "Still open: " << describe (left);
                                left.end (UiDialog::NotShown);
                            });
    }
};
}

std::string UiWindow::title () const
{
    return window_ ? fromQt (window_->windowTitle ()) : "";
}

std::vector<std::string> UiWindow::texts () const
{
    std::vector<std::string> texts;
    if (!window_)
        return texts;
    if (const auto* const menu = dynamic_cast<const QMenu*> (window_.data ()))
        for (const QAction* const action : menu->actions ())
            texts.push_back (CuWithoutMnemonic (fromQt (action->text ())));

    QList<QWidget*> children = everythingIn (*window_);
    const auto placeOf = [&] (const QWidget* child)
    {
        const QPoint place = child->mapTo (window_.data (), QPoint ());
        return std::pair (place.y (), place.x ());
    };
    // Sorted by the upper edge and then the left one, within the window: a control at x 10, y 40
    // comes before one at x 5, y 60. Controls at the same place keep the order in which Qt lists
    // them.
    std::ranges::stable_sort (children, {}, placeOf);
    for (const QWidget* const child : children)
        if (!child->isVisibleTo (window_))
            continue;
        else if (const auto* const tree = dynamic_cast<const UiTree*> (child))
            addRows (*tree, texts);
        else if (std::string text = textOf (*child); !text.empty () && child != window_)
            texts.push_back (std::move (text));
    return texts;
}

bool UiWindow::shows (std::string_view part) const
{
    return std::ranges::any_of (texts (),
                                [&] (const std::string& text) { return text.find (part) != std::string::npos; });
}

// Maps each shortcut to the text that had it last. "&Open" and "&Options" both give Alt+O and so
// one line with both; a third text would be reported together with the second. The window must
// still exist.
std::string UiWindow::sharedLetters () const
{
    std::map<QString, std::string> places;
    std::string shared;
    for (const QWidget* const child : everythingIn (*window_))
    {
        const auto* const button = dynamic_cast<const QAbstractButton*> (child);
        const auto* const label = dynamic_cast<const QLabel*> (child);
        const QString text = button ? button->text () : label && label->buddy () ? label->text () : QString ();
        const QString letter = QKeySequence::mnemonic (text).toString ();
        if (letter.isEmpty () || !child->isVisible ())
            continue;
        std::string& place = places[letter];
        if (!place.empty ())
            shared += fromQt (letter) + ": " + place + ", " + fromQt (text) + "\n";
        place = fromQt (text);
    }
    return shared;
}

// Finds buttons only, including check boxes and radio buttons, and the first visible one wins.
// Where there is none it fails the test and returns null, so callers check the result.
QWidget* UiWindow::control (std::string_view text) const
{
    if (window_)
        for (QAbstractButton* const button : window_->findChildren<QAbstractButton*> ())
            if (button->isVisible () && textOf (*button) == text)
                return button;
    ADD_FAILURE () << "No \"" << text << "\" in " << describe (*this);
    return nullptr;
}

void UiWindow::press (std::string_view text)
{
    QWidget* const button = control (text);
    if (!button)
        return;
    EXPECT_TRUE (button->isEnabled ()) << text;
    // Near the left edge, since a wide check box reacts only on its box and text: a width of 200
    // gives x = 10, a width of 12 gives 6. The click goes to the window, so whatever lies at that
    // place receives it.
    click (button->mapTo (window_.data (), QPoint (std::min (10, button->width () / 2), button->height () / 2)));
}

bool UiWindow::isChecked (std::string_view text) const
{
    // The cast holds because control returns nothing but buttons or null.
    const auto* const button = static_cast<QAbstractButton*> (control (text));
    return button && button->isChecked ();
}

bool UiWindow::isEnabled (std::string_view text) const
{
    const QWidget* const button = control (text);
    return button && button->isEnabled ();
}

QWidget* UiWindow::focus () const
{
    return window_ ? window_->focusWidget () : nullptr;
}

void UiWindow::type (std::string_view text)
{
    QWidget* const control = focus ();
    if (!control)
        return;
    // Below 128 the test library finds a key for the character itself.
    for (const QChar letter : toQt (text))
        if (letter.unicode () < 128)
            QTest::keyClick (control, letter.toLatin1 ());
        else // not every keyboard has a key for it
            QTest::sendKeyEvent (QTest::Click, control, Qt::Key_unknown, letter, Qt::NoModifier);
}

void UiWindow::key (Qt::Key key, Qt::KeyboardModifiers modifiers)
{
    // Sent to the window and not to a control, so that Qt itself decides between shortcuts and the
    // focus.
    if (window_)
        QTest::keyClick (window_->windowHandle (), key, modifiers);
}

void UiWindow::click (QPoint place, Qt::MouseButton button)
{
    if (!window_)
        return;
    // Moves the simulated clock on by a whole interval, or two clicks in a row at one place would
    // count as a double click.
    QTest::lastMouseTimestamp += QTest::mouseDoubleClickInterval; // also where the last click is still at work
    QTest::mouseClick (window_->windowHandle (), button, {}, place);
}

void UiWindow::bringToFront ()
{
    if (window_)
        window_->activateWindow ();
    EXPECT_TRUE (QTest::qWaitForWindowActive (window_));
}

// In a menu the matching action is made active and confirmed with Return. In other windows visible
// trees are searched before combo boxes, so a text found in both is clicked in the tree. The first
// match counts, and without one the test fails.
void UiWindow::choose (std::string_view text)
{
    if (auto* const menu = dynamic_cast<QMenu*> (window_.data ()))
    {
        for (QAction* const action : menu->actions ())
            if (CuWithoutMnemonic (fromQt (action->text ())) == text)
            {
                menu->setActiveAction (action);
                return QTest::keyClick (menu, Qt::Key_Return);
            }
    }
    else if (window_)
    {
        for (QWidget* const child : everythingIn (*window_))
            if (auto* const tree = dynamic_cast<UiTree*> (child); tree && tree->isVisible ())
                for (UiTreeItem* item = tree->root (); item; item = tree->next (item))
                    if (item->text () == text)
                    {
                        // Scrolling changes where the item lies, so it must come before the
                        // rectangle is read.
                        tree->scrollToItem (item);
                        const QPoint place = tree->visualItemRect (item).center ();
                        return click (tree->viewport ()->mapTo (window_.data (), place));
                    }
        for (QComboBox* const box : window_->findChildren<QComboBox*> ())
            if (const int place = box->findText (toQt (text)); place >= 0 && box->isVisible ())
            {
                box->setCurrentIndex (place);
                // Qt sends this signal only when a person chooses, not for setCurrentIndex, so it
                // is sent by hand for code that listens to it.
                Q_EMIT box->activated (place);
                return;
            }
    }
    ADD_FAILURE () << "No \"" << text << "\" to choose in " << describe (*this);
}

void UiWindow::wait (int milliseconds) const
{
    QTest::qWait (milliseconds);
}

QImage UiWindow::picture () const
{
    return window_ ? window_->grab ().toImage () : QImage ();
}

// Both kinds of dialog hand the answer to their caller; a plain window or a menu is just closed,
// and the answer is dropped.
void UiWindow::end (int answer)
{
    if (auto* const dialog = dynamic_cast<UiDialog*> (window_.data ()))
        dialog->end (answer);
    else if (auto* const other = dynamic_cast<QDialog*> (window_.data ()))
        other->done (answer);
    else if (window_)
        window_->close ();
}

UiDriver::UiDriver ()
{
    // The screen must be chosen first, because Qt reads the variable when its application starts.
    chooseScreen ();
    platform::startScreen ();
    // One watcher serves the whole process. It stays after the driver has gone, so that later
    // dialogs nobody expects are still caught, and a second one would meet each window twice.
    static Watcher* watcher = nullptr;
    if (!watcher)
        qApp->installEventFilter (watcher = new Watcher);
}

UiDriver::~UiDriver ()
{
    for (const Expected& window : expected)
        ADD_FAILURE () << "Never came: " << (window.isMenu ? "a menu" : "\"" + window.title + "\"");
    // Cleared after the report, or leftovers would be taken for expectations of the next test.
    expected.clear ();
}

void UiDriver::expect (std::string_view title, Action action) const
{
    expected.push_back ({std::string (title), false, std::move (action)});
}

void UiDriver::expectMenu (std::string_view choice) const
{
    // The text is copied into the action, because the view may point to something that is gone
    // when the menu comes.
    expected.push_back ({{}, true, [choice = std::string (choice)] (UiWindow& menu) { menu.choose (choice); }});
}

UiWindow UiDriver::window (std::string_view title)
{
    for (QWidget* const widget : QApplication::topLevelWidgets ())
        if (widget->isVisible () && fromQt (widget->windowTitle ()) == title)
            return UiWindow (widget);
    ADD_FAILURE () << "No window \"" << title << "\"";
    // A UiWindow around null is not open and has no texts, so a test can go on to its next check
    // after the failure.
    return UiWindow (nullptr);
}

std::vector<std::string> UiDriver::openWindows ()
{
    std::vector<std::string> titles;
    for (const QWidget* const widget : QApplication::topLevelWidgets ())
        if (widget->isVisible ())
            titles.push_back (fromQt (widget->windowTitle ()));
    return titles;
}

std::vector<std::string> UiDriver::opened ()
{
    // Empties the list while returning it, so each call tells only what came after the one before.
    return std::exchange (openedAddresses, {});
}

#include "UiDriver.moc"
