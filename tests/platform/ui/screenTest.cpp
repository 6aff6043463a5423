/*
 * Tests dialogs, menus, lists and text conversion of the GUI layer by letting a scripted user work
 * on real windows. The usual course is to make a driver, register with it what the user will do in
 * a window of a given title, and then call run, which blocks in an event loop until something ends
 * the dialog and returns its code. The script therefore has to be registered before the call that
 * opens the window. Tests with worker threads keep the GUI thread pumping, since a worker that
 * calls into it waits until it answers.
 */
#include "platform/ui/screen.h"
#include "driver/UiDriver.h"
#include "platform/names.h"
#include "platform/signals.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiKeys.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/UiTimers.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/fonts.h"
#include "platform/ui/pending.h"
#include "platform/ui/text.h"
#include "report/CuExit.h"

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QAccessible>
#include <QApplication>
#include <QClipboard>
#include <QCloseEvent>
#include <QColorDialog>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <QToolTip>
#include <QWindow>

#ifdef VELANTIS_SANITIZED
#include <sanitizer/lsan_interface.h>
#endif

#include <algorithm>
#include <atomic>
#include <chrono>
#include <clocale>
#include <csignal>
#include <memory>
#include <semaphore>
#include <stdexcept>
#include <thread>

namespace
{
// A dialog with one button, which ends it with 7 unless a test sets pressed. So a result of 7
// means that the button was reached and no handler stood in between.
class Box : public UiDialog
{
public:
    explicit Box (std::string_view title, QWidget* owner = nullptr) : UiDialog (owner) { setTitle (title); }

    // Called as the last step of prepare, when the button exists, so it may add controls, open
    // other windows or even end the dialog. It is set after construction but has to be there
    // before the box is run or presented.
    std::function<void (Box&)> make;
    std::function<void ()> pressed;

protected:
    void prepare () override
    {
        resize (200, 100);
        auto* const button = new QPushButton (QStringLiteral ("&Go"), this);
        button->move (20, 20);
        // The handler is looked up at the click, not when the button is made, so a test may set
        // pressed at any time before the click. A handler that is set must end the box itself,
        // because the 7 is then not used.
        connect (button, &QPushButton::clicked, this, [this] { pressed ? pressed () : end (7); });
        if (make)
            make (*this);
    }
};

TEST (Screen, runsDialogs)
{
    // Has to come before the driver starts the toolkit, which takes its locale from the
    // environment. The check at the end of the test relies on it too: a numeric locale taken from
    // here would be named C.UTF-8, not C.
    setenv ("LC_ALL", "C.UTF-8", 1); // others may not be there
    const UiDriver user;
    Box box ("Box");
    user.expect ("Box", [] (UiWindow& window) { window.press ("Go"); });
    EXPECT_EQ (box.run (), 7);
    user.expect ("Box", [] (UiWindow& window) { window.key (Qt::Key_Escape); });
    EXPECT_EQ (box.run (), UiDialog::Cancel);

    Box ended ("Ended");
    // This end comes while prepare is still running. No script is registered for the title,
    // because the box must never appear, and yet run has to return the 3.
    ended.make = [] (Box& self) { self.end (3); };
    EXPECT_EQ (ended.run (), 3) << "ends before it is shown";

    EXPECT_STREQ (std::setlocale (LC_NUMERIC, nullptr), "C") << "numbers are read as before the first window";
}

// A wish that a handler leaves, or a thread, waits until the handler is done and the box above has gone.
TEST (Screen, doesWishesWhenTheDialogIsIdle)
{
    using Wish = UiDialog::Wish;
    const UiDriver user;
    Box box ("Box"), above ("Above", &box);
    std::string order;
    std::thread thread;
    std::binary_semaphore isAbove (0);
    box.pressed = [&]
    {
        box.whenIdle ([&] { order += "wish "; });
        // The number of the window is taken here, on the GUI thread, and the worker asks by that
        // number.
        thread = std::thread (
            [&, id = platform::idOf (&box)]
            {
                const auto ask = [&] (const char* name, std::optional<std::uint32_t> time)
                {
                    return UiDialog::askWhenIdle (
                        id, [&order, name] { order += name; }, time);
                };
                // The box is surely busy for the whole of this time: its handler sits in
                // above.run, and only this thread ends that, further down. So the wish must run
                // out of time, be taken back and leave no "early " in the text.
                EXPECT_EQ (ask ("early ", 20), Wish::TakenBack);
                isAbove.acquire ();
                platform::callGui ([&] { above.end (1); });
                // Has no time limit, so it waits for the handler to return. By then "handler " has
                // been added, and the wish left at the start of the handler goes first, which
                // gives "handler wish late ".
                EXPECT_EQ (ask ("late ", {}), Wish::Done);
                platform::callGui ([&] { box.end (5); });
                // The box has ended with 5 just before, so this must be refused at once rather
                // than wait for an idle moment that will not come.
                EXPECT_EQ (ask ("never ", {}), Wish::Refused);
            });
        user.expect ("Above", [&] (UiWindow&) { isAbove.release (); });
        above.run ();
        order += "handler ";
    };
    user.expect ("Box", [] (UiWindow& window) { window.press ("Go"); });
    EXPECT_EQ (box.run (), 5);
    platform::pumpUntil ([&] { return thread.joinable (); });
    std::atomic<bool> isOver = false;
    // Joining blocks, so a helper does it while this thread goes on pumping. If the GUI thread
    // joined the worker itself, a worker still inside a call to the GUI would wait for a thread
    // that waits for it.
    std::thread waiter ([&] { thread.join (), isOver = true; });
    platform::pumpUntil ([&] { return isOver.load (); });
    waiter.join ();
    EXPECT_EQ (order, "handler wish late ");
}

TEST (Screen, canBeClosedWhileWishesLeadToWishes)
{
    const UiDriver user;
    Box box ("Box");
    // Each run of the wish leaves the next one, so there is always one pending. The lambda refers
    // to the variable it is stored in, and the copy in pressed does so too, so this variable must
    // live until run has returned.
    const std::function<void ()> again = [&] { box.whenIdle (again); };
    box.pressed = again;
    // Fires only if the event loop still gets to its timers between the wishes. Were they all done
    // in one go until none is left, run would never return.
    QTimer::singleShot (200, [&] { box.end (5); });
    user.expect ("Box", [] (UiWindow& window) { window.press ("Go"); });
    EXPECT_EQ (box.run (), 5);
}

// The windows are painted until the very end, with what the toolkit frees then.
TEST (Screen, letsAWorkerEndTheProgram)
{
    // Runs in the child process of the death test, so the screen started here and the exit do not
    // touch the other tests.
    const auto end = []
    {
        platform::startScreen ();
        QPushButton button;
        button.show ();
        QTimer timer;
        QObject::connect (&timer, &QTimer::timeout,
                          [&button, count = 0] () mutable
                          {
                              button.setText (QString::number (++count));
                              button.repaint ();
                          });
        // With an interval of 0 the timer fires whenever the loop has nothing else to do, so the
        // GUI thread is busy painting when the worker ends the program 50 ms later.
        timer.start (0);
        std::thread worker (
            []
            {
                std::this_thread::sleep_for (std::chrono::milliseconds (50));
                CuExit (7);
            });
        // The condition is never true, so only the exit from the worker ends this. The status must
        // be exactly 7; a crash while things are being freed would give another result.
        platform::pumpUntil ([] { return false; });
    };
    EXPECT_EXIT (end (), testing::ExitedWithCode (7), "");
}

TEST (Screen, endsItsDialogsWhenTheUserLogsOut)
{
    const UiDriver user;
    platform::onStopRequest ([] () noexcept {});
    user.expect ("Box",
                 [] (UiWindow&)
                 {
                     QEvent end (QEvent::Quit); // sent when the session ends
                     QCoreApplication::sendEvent (qApp, &end);
                 });
    EXPECT_EQ (Box ("Box").run (), UiDialog::NotShown);
    // The code follows the shell's rule for a program ended by a signal: 128 plus its number,
    // which makes 129 with SIGHUP as 1.
    EXPECT_EQ (platform::stopCode (), 128 + SIGHUP);
}

// Nothing is left of a dialog whose owner has gone, and nothing is deleted twice.
TEST (Screen, endsDialogsWithTheirOwner)
{
    const UiDriver user;
    auto owner = std::make_unique<QWidget> ();
    owner->show ();
    // The box lives on the stack, but Qt deletes the children of a widget that goes. It must have
    // left its owner before that happens, or it would be freed here and once more at the end of
    // the test.
    Box box ("Box", owner.get ());
    user.expect ("Box", [&] (UiWindow&) { owner.reset (); });
    EXPECT_EQ (box.run (), 0);
}

// Two windows of which each stands above the other would stop the program.
TEST (Screen, putsNoDialogAboveWhatItHasOpened)
{
    const UiDriver user;
    Box box ("Box"), list ("List", &box);
    // The list is shown while the box is still being prepared, so it is on the screen before the
    // window that owns it. The box must not take it for the window to stand above.
    box.make = [&] (Box&) { list.present (); };
    ASSERT_TRUE (box.present ());
    EXPECT_EQ (box.windowHandle ()->transientParent (), nullptr);
}

// Who ends the program ends it, whatever is open.
TEST (Screen, endsTheDialogsOfTheToolkitToo)
{
    const UiDriver user;
    Box box ("Box");
    box.pressed = [&]
    {
        QColorDialog colors;
        colors.setWindowTitle (QStringLiteral ("Colours"));
        // The colour dialog is no UiDialog, yet its loop has to end as well. It is the inner one:
        // exec must return before the handler can, and only then can box.run return NotShown.
        user.expect ("Colours", [] (UiWindow&) { platform::endAllDialogs (); });
        EXPECT_EQ (colors.exec (), QDialog::Rejected);
    };
    user.expect ("Box", [] (UiWindow& window) { window.press ("Go"); });
    EXPECT_EQ (box.run (), UiDialog::NotShown);
}

TEST (Screen, carriesExceptionsOutOfDialogs)
{
#ifdef VELANTIS_SANITIZED
    // Covers what this thread allocates from here to the end of the test, so it has to stand
    // before the driver and the boxes.
    const __lsan::ScopedDisabler toolkitForgetsItsMouseEvent;
#endif
    const UiDriver user;
    Box outer ("Outer"), inner ("Inner");
    inner.pressed = [] { throw std::runtime_error ("from a button"); };
    outer.pressed = [&]
    {
        // Qt does not support exceptions that pass through its event loop. The one thrown in the
        // button's handler must come out of run instead, after the inner loop is done, and the
        // outer dialog then goes on and ends with its own 1.
        EXPECT_THROW (inner.run (), std::runtime_error);
        outer.end (1);
    };
    user.expect ("Outer", [] (UiWindow& window) { window.press ("Go"); });
    user.expect ("Inner", [] (UiWindow& window) { window.press ("Go"); });
    EXPECT_EQ (outer.run (), 1);
}

// A window that shows progress keeps its owner from being used, but not the dialogs above it.
TEST (Screen, blocksOwners)
{
    const UiDriver user;
    Box owner ("Owner"), above ("Above", &owner);
    int presses = 0;
    owner.pressed = [&] { ++presses; };
    ASSERT_TRUE (owner.present ());
    UiWindow window = UiDriver::window ("Owner");
    {
        // The second block is given a button instead of the window and must hold for the whole
        // window as well. The blocks overlap, and the owner can be used again when both have gone
        // at the closing brace.
        const platform::InputBlock first (&owner), second (owner.findChild<QPushButton*> ());
        window.press ("Go");
        window.key (Qt::Key_Escape);
        QCloseEvent close; // the user's; the program closes the dialog itself
        QCoreApplication::sendEvent (owner.windowHandle (), &close);
        EXPECT_TRUE (owner.isVisible ());
        // The box above has no handler, so its button returns 7 and leaves the count of the
        // owner's presses at 0.
        user.expect ("Above", [] (UiWindow& dialog) { dialog.press ("Go"); });
        EXPECT_EQ (above.run (), 7);
    }
    EXPECT_EQ (presses, 0);
    window.press ("Go");
    EXPECT_EQ (presses, 1);
    const platform::InputBlock block (&owner);
    owner.end (0);
    EXPECT_FALSE (owner.isVisible ()) << "the program closes it all the same";
}

// It could open a menu, and the script would wait until somebody closes that.
TEST (Screen, dropsAClickThatComesWhenTheDialogHasEnded)
{
    const UiDriver user;
    Box box ("Box");
    int presses = 0;
    box.pressed = [&] { ++presses; };
    ASSERT_TRUE (box.present ());
    box.end (0);
    // The ended box still exists with its button, so a late click has somewhere to go and must be
    // dropped there.
    QTest::mouseClick (box.findChild<QPushButton*> (), Qt::LeftButton);
    EXPECT_EQ (presses, 0);
}

// Workers reach the GUI thread before there is a window, make the first one, and hear of failures.
TEST (Screen, servesWorkers)
{
    // Made and deleted on the GUI thread, but used from a lambda in between, so it is a pointer
    // and not a local of either thread.
    const UiDriver* user = nullptr;
    std::atomic<bool> isDone = false;
    std::atomic<int> posted = 0;
    // This and hasThrown need no atomic, because the worker writes them and they are read only
    // after the join.
    int answer = 0;
    bool hasThrown = false;
    std::thread worker (
        [&]
        {
            EXPECT_FALSE (platform::isGuiThread ());
            platform::callGui ([&] { user = new UiDriver; });
            // These calls are not waited for. The count of 1000 at the end relies on their being
            // served before the later calls that the worker does wait for.
            for (int i = 0; i < 1000; ++i)
                platform::postGui ([&] { ++posted; });
            answer = platform::askGui (
                [&]
                {
                    Box box ("Box");
                    user->expect ("Box", [] (UiWindow& window) { window.press ("Go"); });
                    return box.run ();
                });
            try
            {
                platform::callGui ([] { throw std::runtime_error ("there"); });
            }
            catch (const std::runtime_error&)
            {
                hasThrown = true;
            }
            // The flag is set before the wake-up. The other way round, the GUI thread could wake,
            // find the flag still false and go back to sleep with nothing left to wake it.
            isDone = true;
            platform::wakeGui ();
        });
    platform::pumpUntil ([&] { return isDone.load (); });
    worker.join ();
    delete user;
    EXPECT_EQ (answer, 7);
    EXPECT_EQ (posted, 1000);
    EXPECT_TRUE (hasThrown);
}

TEST (Screen, knowsWindowsByNumber)
{
    const UiDriver user;
    auto box = std::make_unique<Box> ("Größe");
    const platform::WindowId id = platform::idOf (box.get ());
    EXPECT_EQ (platform::windowOf (id), box.get ());
    EXPECT_EQ (platform::textOf (id), "Größe");
    EXPECT_TRUE (platform::setText (id, "5 €"));
    EXPECT_EQ (platform::fromQt (box->windowTitle ()), "5 €");
    const QPlainTextEdit area (platform::toQt ("10\xA0€\nx")); // with a no-break space
    // Qt's own toPlainText turns a no-break space into an ordinary one, so the text has to be read
    // in another way to come back unchanged.
    EXPECT_EQ (platform::textOf (area), "10\xA0€\nx");
    box.reset ();
    // The number outlives its window: it now finds nothing, and setting a text reports false
    // instead of touching a deleted box.
    EXPECT_EQ (platform::windowOf (id), nullptr);
    EXPECT_FALSE (platform::setText (id, "gone"));
}

TEST (Screen, losesNoCharacter)
{
    // The byte 80 stands for the euro sign, as in Windows-1252, and 8F with four hex digits stands
    // for the character of that number, here 0416. The literal is split because a hex escape in
    // C++ would swallow the digits that follow.
    EXPECT_EQ (platform::toQt ("\x8F"
                               "0416 \x80"),
               QStringLiteral ("\u0416 \u20AC"));
    const std::string smile = platform::fromHostName ("\xF0\x9F\x98\x80"), invalid = platform::fromHostName ("\xFF");
    EXPECT_EQ (platform::toQt (smile).toUtf8 (), "\xF0\x9F\x98\x80");
    // Whatever goes to Qt must come back byte for byte: a character beyond 16 bits, a byte that is
    // not valid UTF-8, an escape for a plain "A" that must not come back as "A", and an 8F with no
    // digits after it.
    for (const std::string& text : {smile, invalid, "\x8F" + std::string ("0041"), std::string ("\x8F \x81")})
        EXPECT_EQ (platform::fromQt (platform::toQt (text)), text);
}

TEST (Screen, keepsTextsInTheClipboard)
{
    const UiDriver user;
    const platform::ClipboardFormat rich {"Rich Text Format", "{\\rtf1 x}"};
    EXPECT_TRUE (platform::setClipboard ("eins\r\nzwölf €", {&rich, 1}));
    // Line ends come back as a single \n, although the text was set with \r\n.
    EXPECT_EQ (platform::clipboardText (), "eins\nzwölf €");
    const QMimeData& data = *QApplication::clipboard ()->mimeData ();
    EXPECT_EQ (platform::clipboardDataIn (data, "Rich Text Format"), rich.data);
    EXPECT_EQ (platform::clipboardDataIn (data, "Other"), std::nullopt);
}

TEST (Screen, tracksMenus)
{
    const UiDriver user;
    UiMenu menu;
    menu.addLine ();
    menu.add (5, "&Open");
    menu.addLine ();
    menu.addSubmenu ("Empty");
    menu.addLine ();
    menu.add (6, "&Close\tCtrl+W");
    menu.addLine ();
    // Seven calls leave three entries. The first and the last line go, the submenu goes because it
    // is empty, and the two lines that then meet become one.
    menu.tidy ();
    EXPECT_EQ (menu.count (), 3) << "two commands and the line between them";
    user.expectMenu ("Open");
    EXPECT_EQ (menu.track ({100, 100}), 5);
    EXPECT_TRUE (menu.remove (6));
    EXPECT_FALSE (menu.remove (6));

    menu.popup ({100, 100});
    // The menu is open at this moment. Its entries are replaced in place, so only the new one is
    // counted and the menu stays on the screen.
    menu.refill ([&menu] { menu.add (7, "&New"); });
    EXPECT_TRUE (menu.isVisible ()) << "the user may be choosing";
    EXPECT_EQ (menu.count (), 1);
}

TEST (Screen, listsAndTrees)
{
    const UiDriver user;
    UiReportList list;
    list.setCheckable (true);
    for (const char* const text : {"b", "c", "a"})
        list.setChecked (*list.add (text), *text == 'c');
    list.sort ([] (const UiTreeItem& a, const UiTreeItem& b) { return a.text () < b.text (); });
    list.resize (200, 200);
    list.show ();
    UiWindow window (&list);
    EXPECT_EQ (window.texts (), (std::vector<std::string> {"a", "b", "c"}));
    window.choose ("c");
    EXPECT_EQ (list.current ()->text (), "c");
    window.key (Qt::Key_Space);
    EXPECT_FALSE (list.isChecked (*list.current ())) << "the space bar changes the box";

    UiTree tree;
    UiTreeItem* const root = tree.insert (nullptr, "root");
    UiTreeItem* const child = tree.insert (root, "child");
    UiTreeItem* const last = tree.insert (nullptr, "last");
    // The walk goes through children in the order of the tree, even though root has not been
    // opened.
    EXPECT_EQ (tree.next (child), last);
    EXPECT_EQ (tree.previous (last), child);
    bool isRefused = false;
    // The assignment inside the return is meant: it notes that the handler was asked and gives
    // false, which refuses the opening.
    tree.expanding = [&] (UiTreeItem&, bool) { return !(isRefused = true); };
    tree.setOpen (*root, true);
    EXPECT_TRUE (isRefused);
    EXPECT_FALSE (root->isExpanded ());

    tree.setInsertMark (last, true);
    // Deletes the marked item while the mark is set. The two pictures are equal only if clearing
    // also dropped the mark, as the second is taken after it is removed explicitly.
    tree.clear ();
    tree.insert (nullptr, "new");
    const QImage picture = tree.grab ().toImage ();
    tree.setInsertMark (nullptr, false);
    EXPECT_EQ (picture, tree.grab ().toImage ()) << "the mark goes with its item";
}

// The button of a list is made before the list, and may be the first control of the window.
TEST (Screen, leadsTheTabKeyFromAListToItsButton)
{
    const UiDriver user;
    QWidget widget;
    QPushButton button (&widget);
    UiTree list (&widget);
    // By default Qt follows the order of creation, which is button, list, ok, and Tab would go
    // from the list to ok. This call puts the button behind the list without losing ok, so three
    // presses lead round to the list again.
    platform::setTabOrder ({&list, &button});
    QPushButton ok (&widget);
    widget.show ();
    list.setFocus ();
    UiWindow window (&widget);
    for (const QWidget* const next : std::initializer_list<QWidget*> {&button, &ok, &list})
    {
        window.key (Qt::Key_Tab);
        EXPECT_EQ (window.focus (), next);
    }
}

TEST (Screen, opensTheMenuOfAFieldWithoutAMenuKey)
{
    const UiDriver user;
    QLineEdit edit (QStringLiteral ("text"));
    edit.show ();
    UiWindow window (&edit);
    window.bringToFront ();
    user.expectMenu ("Select All\tCtrl+A");
    window.key (Qt::Key_F10, Qt::ShiftModifier);
    EXPECT_EQ (edit.selectedText (), edit.text ());
}

// Under Wayland, the window below an open list gets the keys.
TEST (Screen, closesAListWithoutItsDialog)
{
    const UiDriver user;
    Box box ("Box");
    QComboBox* list = nullptr;
    box.make = [&] (Box& window)
    {
        list = new QComboBox (&window);
        list->addItems ({QStringLiteral ("One"), QStringLiteral ("Two")});
    };
    ASSERT_TRUE (box.present (true));
    // Down only moves the mark in the open list. Escape then keeps entry 0, and Return takes entry
    // 1. Neither key may reach the dialog, where Escape would cancel it and Return could press its
    // button.
    for (const auto& [key, chosen] : {std::pair (Qt::Key_Escape, 0), std::pair (Qt::Key_Return, 1)})
    {
        list->showPopup ();
        QTest::keyClick (box.windowHandle (), Qt::Key_Down);
        QTest::keyClick (box.windowHandle (), key);
        EXPECT_FALSE (list->view ()->isVisible ());
        EXPECT_EQ (list->currentIndex (), chosen);
        EXPECT_TRUE (box.isVisible ());
    }

    // Nor when the choice opens another one, which is closed with a key of its own.
    Box question ("Question");
    user.expect ("Question", [&] (UiWindow&) { QTest::keyClick (question.windowHandle (), Qt::Key_Return); });
    // The signal activated also comes when the same entry is chosen again, as here. The question
    // thus runs while the first Return is still being handled, and its own Return must press its
    // button and give 7.
    QObject::connect (list, &QComboBox::activated, [&] { EXPECT_EQ (question.run (), 7); });
    list->showPopup ();
    QTest::keyClick (box.windowHandle (), Qt::Key_Return);
    EXPECT_TRUE (box.isVisible ());
}

// Texts come from files and servers, and could name pictures without end.
TEST (Screen, takesNoTextForMarkup)
{
    const UiDriver user;
    const QString text = QStringLiteral ("<img src='file:///dev/null'>Report");
    QLabel label (text);
    label.show ();
    // Taken as markup, the tag would vanish and leave a label about as wide as "Report". It is at
    // least as wide as the whole text only if the tag is shown as written.
    EXPECT_GE (label.sizeHint ().width (), label.fontMetrics ().horizontalAdvance (text));

    QToolTip::showText ({}, text, &label);
    const QWidgetList windows = QApplication::topLevelWidgets ();
    // Qt gives no access to its tip, so it is looked up among the top-level windows by its type.
    const auto tip = std::ranges::find (windows, Qt::ToolTip, &QWidget::windowType);
    ASSERT_NE (tip, windows.end ());
    EXPECT_EQ (dynamic_cast<const QLabel&> (**tip).textFormat (), Qt::PlainText);
    // "Report" is 6 of the 34 characters, so half the width is enough to tell the whole text from
    // the word alone.
    EXPECT_GT ((*tip)->width (), label.fontMetrics ().horizontalAdvance (text) / 2);
}

// The program must answer wherever a screen reader asks for a word.
TEST (Screen, saysTheWordsOfAField)
{
    const UiDriver user;
    QLineEdit edit (QStringLiteral ("/etc hosts"));
    const QAccessibleTextInterface& text = *QAccessible::queryAccessibleInterface (&edit)->textInterface ();
    // The text has 10 characters, so place 10 is the one behind the last and must still give the
    // last word, with start 5 and end 10. A place inside a word, such as 2, gives the whole of it.
    for (const auto& [place, word] : {std::pair {0, "/"}, {2, "etc"}, {4, " "}, {5, "hosts"}, {10, "hosts"}})
    {
        int start = 0, end = 0;
        EXPECT_EQ (text.textAtOffset (place, QAccessible::WordBoundary, &start, &end).toStdString (), word) << place;
        EXPECT_EQ (edit.text ().mid (start, end - start).toStdString (), word) << place;
    }
}

// The driver itself: a dialog that nobody expects fails a test at once.
TEST (Screen, refusesUnexpectedWindows)
{
    const UiDriver user;
    // Exactly one failure is allowed here, the driver's own. If run returned something other than
    // NotShown, the inner check would add a second one and the test would fail.
    EXPECT_NONFATAL_FAILURE (EXPECT_EQ (Box ("Surprise").run (), UiDialog::NotShown), "Nobody expected");
}
}
