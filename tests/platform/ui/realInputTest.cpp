// The small controls under a real keyboard and a real mouse.
#include "driver/RealDisplay.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/UiTimers.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "ui/buttons/CmIconButton.h"
#include "ui/buttons/CmMenuButton.h"
#include "ui/buttons/CmODButton.h"
#include "ui/dialogs/CmScriptWorkDlg.h"
#include "ui/dialogs/CwWorkingDlg.h"
#include "ui/fields/CComboBoxExt.h"
#include "ui/fields/CmVEdit_Int.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/trees/CDragBar.h"

#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QAbstractScrollArea>
#include <QAccessible>
#include <QApplication>
#include <QDrag>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSlider>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>

#include <array>
#include <cstdlib>
#include <thread>

namespace
{
// For editable boxes: the others have no line edit.
std::string selected (const QComboBox& box)
{
    return platform::fromQt (box.lineEdit ()->selectedText ());
}

// Goes by the role that screen readers are told, not by a class, so it finds the balloon of
// whichever control shows one. Hidden windows are skipped before their role is asked for.
bool isBalloonShown ()
{
    return std::ranges::any_of (QApplication::topLevelWidgets (),
                                [] (QWidget* window)
                                {
                                    return window->isVisible () &&
                                           QAccessible::queryAccessibleInterface (window)->role () ==
                                               QAccessible::Notification;
                                });
}
}

TEST (RealInput, numbersAreTypedLetterByLetter)
{
    const RealDisplay display;
    UiDialog window;
    QVBoxLayout layout (&window);
    // Numbers from 10 to 120 are allowed. 1 is too small but has to be accepted, since 15 begins
    // with it, while a third digit that makes 150 is refused at once because nothing typed after
    // it could help.
    CmVEdit_Int edit (nullptr, true, {10, 120, 10, 20});
    QPushButton ok;
    layout.addWidget (&edit);
    layout.addWidget (&ok);
    display.show (window);
    edit.setFocus ();

    display.use ("key 1");
    EXPECT_EQ (edit.Text (), "1");
    EXPECT_EQ (edit.GetState (), CmVEdit::State::Error) << "on its way";
    display.use ("key 5");
    EXPECT_EQ (edit.GetState (), CmVEdit::State::Normal);
    display.use ("key 0");
    EXPECT_EQ (edit.Text (), "15") << "150 is too much";
    EXPECT_TRUE (isBalloonShown ());
    // From "15" to "1", "10" and "100": a number that is allowed but outside the usual ones, so it
    // gives a warning and no balloon.
    display.use ("key BackSpace 0 0");
    EXPECT_EQ (edit.Text (), "100");
    EXPECT_EQ (edit.GetState (), CmVEdit::State::Warning);
    EXPECT_FALSE (isBalloonShown ());
    // A refused letter must leave the cursor where it was as well as the text.
    display.use ("key Home x");
    EXPECT_EQ (edit.Text (), "100");
    EXPECT_EQ (edit.cursorPosition (), 0);
    EXPECT_TRUE (isBalloonShown ());
    // Escape is used up by the balloon. If it went on to the dialog, that would close.
    display.use ("key Escape");
    EXPECT_FALSE (isBalloonShown ());
    EXPECT_TRUE (window.isVisible ()) << "with all that has been typed";
    // Brings the balloon back, so that the click below happens while it is shown.
    display.use ("key x");
    int presses = 0;
    QObject::connect (&ok, &QPushButton::clicked, [&] { ++presses; });
    display.click (ok);
    EXPECT_EQ (presses, 1) << "the balloon hides no button";
}

TEST (RealInput, comboBoxesCompleteAndFilter)
{
    const RealDisplay display;
    UiDialog window;
    QVBoxLayout layout (&window);
    CComboBoxExt box (nullptr);
    CmODButton other (nullptr, "Other");
    for (const char* const text : {"Abc", "abd", "xab", "Server"})
        box.AddString (text);
    layout.addWidget (&box);
    layout.addWidget (&other);
    display.show (window);
    box.setFocus ();

    box.typing = CComboBoxExt::Typing::Complete;
    // "ab" is completed with the first entry that begins like this, in the entry's own spelling.
    // The added "c" is selected, so the next letter replaces it.
    display.use ("key a b");
    EXPECT_EQ (box.Text (), "Abc");
    EXPECT_EQ (selected (box), "c");
    display.use ("key Escape");
    EXPECT_EQ (box.Text (), "Ab") << "only what was added goes";
    EXPECT_TRUE (window.isVisible ());
    // Goes from "Ab" to "A", is completed to "Abc" by the b, and loses the selected "c" again.
    // Deleting must not complete the text anew, or nobody could shorten it.
    display.use ("key BackSpace b BackSpace");
    EXPECT_EQ (box.Text (), "Ab");
    display.use ("key d Tab");
    EXPECT_EQ (box.currentIndex (), 1) << "as it was typed, but for the capital letter";
    EXPECT_EQ (box.Text (), "abd");

    box.typing = CComboBoxExt::Typing::Filter;
    box.matchesAnywhere = true;
    display.click (*box.lineEdit ());
    // "Abc", "abd" and "xab" have an a somewhere, "Server" has none. The items that do not fit are
    // really taken out of the box, so count () and the indices change while the list is filtered.
    display.use ("key ctrl+a a");
    EXPECT_EQ (box.count (), 3);
    ASSERT_TRUE (QApplication::activePopupWidget ());
    display.use ("key b c");
    EXPECT_EQ (box.count (), 1);
    EXPECT_EQ (box.currentText ().toStdString (), "abc") << "typing goes on while the list is open";
    display.use ("key Down Return");
    EXPECT_EQ (box.Text (), "Abc");
    EXPECT_FALSE (QApplication::activePopupWidget ());
    // Closing the list brings back the items that the filter had removed.
    EXPECT_EQ (box.count (), 4);
    display.use ("key ctrl+a q");
    EXPECT_FALSE (QApplication::activePopupWidget ()) << "nothing fits";
    EXPECT_EQ (box.count (), 4);
    EXPECT_EQ (box.Text (), "q");
    // "ab" leaves three items, of which the second, "abd", is marked after two steps down.
    display.use ("key ctrl+a a b Down Down Tab");
    EXPECT_EQ (box.Text (), "abd") << "the tab key takes the marked item along";
    EXPECT_EQ (box.currentText ().toStdString (), "abd");

    // Eight pixels from the right edge is the arrow of the box.
    display.moveTo (box, {box.width () - 8, box.height () / 2});
    display.use ("click --repeat 2 --delay 150 1");
    EXPECT_TRUE (QApplication::activePopupWidget ()) << "a list does not go again with the second click";
}

TEST (RealInput, listsOfFittingItemsCloseForWhoeverTypesFast)
{
    const RealDisplay display;
    // Whether the list is up already when Tab arrives is a matter of time, so this is tried five
    // times, each with a new window.
    for (int i = 0; i < 5; ++i)
    {
        UiDialog window;
        QVBoxLayout layout (&window);
        CComboBoxExt box (nullptr);
        QLineEdit next;
        box.AddString ("Abc");
        box.typing = CComboBoxExt::Typing::Filter;
        layout.addWidget (&box);
        layout.addWidget (&next);
        display.show (window);
        box.setFocus ();
        // With a millisecond between the keys, Tab and the letters come while the list is still
        // opening. It must neither keep them nor lose them.
        display.use ("key --delay 1 a Tab x y");
        EXPECT_EQ (box.Text () + '/' + platform::fromQt (next.text ()), "a/xy");
    }
}

TEST (RealInput, listsTakeNothingFromTheNextField)
{
    const RealDisplay display;
    UiDialog window;
    QVBoxLayout layout (&window);
    UiReportList table;
    table.setColumns (std::array {std::string ("Title")});
    QLineEdit above;
    CComboBoxExt box (nullptr);
    box.AddString ("Abc");
    box.typing = CComboBoxExt::Typing::Filter;
    layout.addWidget (&table);
    layout.addWidget (&above);
    layout.addWidget (&box);
    display.show (window);
    // The list is opened by typing and by key. The box keeps its "a" from the first round, so both
    // expect the same text.
    for (const auto& [opening, place] : {std::pair ("key a", QPoint (9, 9)), {"key alt+Down", {60, 9}}})
    {
        above.clear ();
        box.setFocus ();
        display.use (opening);
        ASSERT_TRUE (QApplication::activePopupWidget ());
        // One click has to close the list and reach the field below it: no second click follows
        // before the z is typed.
        display.click (above, place);
        display.use ("key z");
        EXPECT_EQ (platform::fromQt (above.text ()) + '/' + box.Text (), "z/a") << opening;
    }

    box.setFocus ();
    display.use ("key alt+Down");
    display.click (*table.header ());
    EXPECT_EQ (QApplication::focusWidget (), &box) << "no click gives the focus to titles";
    // Types the a once more, because it is the typing that opens the filtered list.
    display.use ("key End BackSpace a");
    ASSERT_TRUE (QApplication::activePopupWidget ());
    // Here the focus moves without a key or a click that the list could notice, and it has to let
    // go of the keyboard all the same.
    above.setFocus (Qt::ShortcutFocusReason); // by its letter, or by a handler
    display.use ("key x y");
    EXPECT_EQ (platform::fromQt (above.text ()) + '/' + box.Text (), "xy/a");
}

TEST (RealInput, menuButtonsOpenWithMouseAndKeys)
{
    const RealDisplay display;
    QWidget window;
    QVBoxLayout layout (&window);
    UiMenu menu;
    menu.add (1, "&First");
    menu.add (2, "&Second");
    // Counts how often the menu is about to open, which shows openings that are over before the
    // test can look.
    struct : CmMenuButtonCB
    {
        void OnMenuButton (CmMenuButton&, UiMenu&) override { ++count; }
        int count = 0;
    } openings;
    std::vector<int> commands;
    CmMenuButton button (
        nullptr, "&Options", &menu, [&] (int command) { commands.push_back (command); }, &openings);
    layout.addWidget (&button);
    display.show (window);

    display.moveTo (button);
    // The press that closes the menu lands on the button too, and must not open the menu again.
    display.use ("click 1 sleep 0.2 click 1 sleep 0.2");
    EXPECT_EQ (openings.count, 1) << "the second click closes it";
    EXPECT_TRUE (commands.empty ());
    display.use ("click 1 sleep 0.2 key Down Down Return");
    EXPECT_EQ (commands, std::vector {2});

    button.setFocus ();
    // The first is the letter from the button's text. Each opens the menu, where f then takes
    // "First".
    for (const char* const key : {"alt+o", "space", "Return"})
    {
        commands.clear ();
        display.use (std::string ("key ") + key + " sleep 0.2 key f");
        EXPECT_EQ (commands, std::vector {1}) << key;
    }

    openings.count = 0;
    button.animateClick (); // as its letter does: the click comes when the menu is open already
    // Closes the menu after the late click has had its chance to open a second one, which the
    // count would show.
    QTimer::singleShot (300, [] { QApplication::activePopupWidget ()->close (); });
    button.ShowMenuAt ({300, 300});
    EXPECT_EQ (openings.count, 1);

    // The pointer leaves while the menu has the mouse, so the button is not told of it in the
    // usual way and could stay highlighted.
    display.use ("click 1 sleep 0.2 mousemove 900 900 click 1 sleep 0.2");
    EXPECT_FALSE (button.underMouse ()) << "nobody points at it any more";
}

TEST (RealInput, openMenusDoNotKeepABoxThatClosesItself)
{
    const RealDisplay display;
    CwMsgBoxOptions options;
    options.timeout = 1;
    // The context menu is open when the second is over. The box has to end with its timeout all
    // the same and not wait for the menu.
    QTimer::singleShot (300, [&] { display.use ("key Menu"); });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::Ok, options), CwMsgBox::TimeIsUp);
}

// Whoever holds a key too long, or clicks twice on everything, answers one question and not the next.
TEST (RealInput, whatBeginsInOneWindowEndsThere)
{
    const RealDisplay display;
    const auto ask = [] (int seconds)
    {
        CwMsgBoxOptions options;
        options.timeout = seconds;
        return CwMsgBox::Show (nullptr, "Title", "Delete?", CwMsgBox::YesNo, options);
    };
    // A key that is held long enough to repeat, a double click, and a shortcut that is held. Each
    // answers the first box and is still going on when the second one opens.
    for (const std::string input : {"keydown Return sleep 0.9 keyup Return", "click --repeat 2 --delay 150 1",
                                    "keydown alt keydown y sleep 0.9 keyup y keyup alt"})
    {
        // The input has to continue across the end of the first box, so it comes from a thread of
        // its own.
        std::thread hand;
        QTimer::singleShot (200,
                            [&]
                            {
                                ASSERT_TRUE (QTest::qWaitFor ([] { return QApplication::activeWindow (); }));
                                // Puts the pointer on the first button. The second box opens with
                                // the same layout, so the second click would hit its button if it
                                // counted.
                                display.moveTo (*QApplication::activeWindow ()->findChild<QPushButton*> ());
                                hand = std::thread ([&] { std::system (("xdotool " + input).c_str ()); });
                            });
        EXPECT_EQ (ask (10), CwMsgBox::AnswerYes) << input;
        // No answer at all is the right result: the rest of the input belongs to the box that has
        // gone.
        EXPECT_EQ (ask (1), CwMsgBox::TimeIsUp) << input;
        hand.join ();
    }
}

// Somebody who writes a letter shall not answer a question that he has not seen. Where he was only early, the text
// counts.
TEST (RealInput, whatIsTypedElsewhereAnswersNothing)
{
    const RealDisplay display;
    QTest::qSleep (2100); // the user has long turned to something else
    display.use ("key a");
    // Return and space would both press a button, and come while the user is still thought to be
    // writing elsewhere. The n follows after a pause and is the first key that counts, so the
    // answer must be No.
    QTimer::singleShot (300, [&] { display.use ("key Return sleep 0.3 key space"); });
    QTimer::singleShot (2000, [&] { display.use ("key n"); });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Delete?", CwMsgBox::YesNo), CwMsgBox::AnswerNo);

    QTest::qWait (2100);
    UiDialog form;
    QVBoxLayout layout (&form);
    QLineEdit name;
    QPushButton ok (QStringLiteral ("&Ok"));
    layout.addWidget (&name);
    layout.addWidget (&ok);
    ok.setDefault (true);
    QObject::connect (&ok, &QPushButton::clicked, [&] { form.end (UiDialog::Ok); });
    display.use ("key a");
    // The letters x and y reach the field, but Return and Alt+O between them press nothing. After
    // a second of rest the last Return counts. Had the first one counted, the text would be "x".
    QTimer::singleShot (300, [&] { display.use ("key x Return alt+o y sleep 1 key z Return"); });
    EXPECT_EQ (form.run (), UiDialog::Ok);
    EXPECT_EQ (platform::fromQt (name.text ()), "xyz");

    // Nor does he answer the window that follows one which has only got such keys.
    QTest::qWait (2100);
    display.use ("key a");
    // 23 characters, 200 ms apart, take about 4.6 seconds. They run through the first box and the
    // pause into the second one, where a y would mean Yes.
    std::thread hand (
        [] { std::system ("xdotool type --delay 200 --args 1 'yes, yes, yes, yes, yes' sleep 1.2 key n"); });
    CwMsgBoxOptions options;
    options.timeout = 1;
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Delete?", CwMsgBox::YesNo, options), CwMsgBox::TimeIsUp);
    QTest::qWait (900);
    options.timeout = 4;
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Move?", CwMsgBox::YesNo, options), CwMsgBox::AnswerNo);
    hand.join ();
}

TEST (RealInput, whatIsTypedAtOnceIntoTheNextWindowCounts)
{
    const RealDisplay display;
    CwMsgBoxOptions options;
    options.timeout = 4;
    // Nothing has been typed for a while, so this n counts. The next box follows directly on that
    // answer, and its n counts after only 300 ms.
    QTimer::singleShot (2500, [&] { display.use ("key n"); });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Delete?", CwMsgBox::YesNo, options), CwMsgBox::AnswerNo);
    QTimer::singleShot (300, [&] { display.use ("key n"); });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Move?", CwMsgBox::YesNo, options), CwMsgBox::AnswerNo);
}

// Nobody has asked for what a timer opens: it comes when he pauses, and the fields have all that he has typed.
TEST (RealInput, whatIsTypedWhileATimerAsksAnswersNothing)
{
    const RealDisplay display;
    UiDialog form;
    QVBoxLayout layout (&form);
    QLineEdit name, place (QStringLiteral ("Berlin"));
    layout.addWidget (&name);
    layout.addWidget (&place);
    std::vector<int> answers;
    UiTimers timers (
        [&] (int timer)
        {
            // The boxes below handle events while they are open, so a timer that still ran could
            // call this again from inside itself.
            timers.stop (timer);
            CwMsgBoxOptions options;
            options.timeout = 10;
            for (const char* const question : {"Delete?", "Really?"})
                answers.push_back (CwMsgBox::Show (&form, "Title", question, CwMsgBox::YesNo, options));
            form.activateWindow (); // as window managers do
            QTimer::singleShot (100, &form, [&] { form.end (UiDialog::Ok); });
        });
    std::thread hand;
    // The typing goes on for more than a second, while the timer is due after 300 ms. The boxes
    // may only take keys after the pause of 1.2 seconds: n for the first, and y 0.3 seconds later
    // for the second.
    const char* const input =
        "xdotool type --delay 100 --args 1 'yes, yes, yes' key Tab x sleep 1.2 key n sleep 0.3 key y";
    QTimer::singleShot (200,
                        [&]
                        {
                            timers.start (1, 300);
                            hand = std::thread ([&] { std::system (input); });
                        });
    EXPECT_EQ (form.run (), UiDialog::Ok);
    hand.join ();
    EXPECT_EQ (answers, (std::vector<int> {CwMsgBox::AnswerNo, CwMsgBox::AnswerYes})) << "the second at once";
    EXPECT_EQ (platform::fromQt (name.text ()), "yes, yes, yes");
    // Tab selects the whole "Berlin", so the x replaces it. This shows that Tab too went to the
    // form and not to a box.
    EXPECT_EQ (platform::fromQt (place.text ()), "x");
}

// The widgets are members and also children of the dialog. Members are destroyed before the base
// class and take themselves out of it, so nothing is deleted twice.
struct FieldAndButton : UiDialog
{
    FieldAndButton ()
    {
        layout.addWidget (&field);
        layout.addWidget (&button);
    }

    QVBoxLayout layout {this};
    QLineEdit field;
    QPushButton button;
};

// Input methods keep the keys from which they put words together.
TEST (RealInput, whatIsComposedWhileATimerAsksAnswersNothing)
{
    const RealDisplay display;
    FieldAndButton form;
    CwMsgBoxOptions options;
    options.timeout = 4;
    int answer = 0;
    UiTimers timers (
        [&] (int timer)
        {
            timers.stop (timer);
            answer = CwMsgBox::Show (&form, "Title", "Delete?", CwMsgBox::YesNo, options);
            form.end (UiDialog::Ok);
        });
    timers.start (1, 500);
    // The y comes about 800 ms after the start, when the box has been due for 300 ms, and must not
    // answer it. The n comes after a pause and does.
    QTimer::singleShot (200, [&] { display.use ("sleep 0.6 key y sleep 1.2 key n"); });
    QTimer::singleShot (400,
                        [&]
                        {
                            // Text that is still being put together, with nothing committed: the
                            // field gets no key press from which one could tell that somebody is
                            // writing.
                            QInputMethodEvent word (QStringLiteral ("ni"), {});
                            QCoreApplication::sendEvent (&form.field, &word);
                        });
    form.run ();
    EXPECT_EQ (answer, CwMsgBox::AnswerNo);
}

// Neither the key that has opened a form is writing, nor one that may begin a hotkey, nor what presses a button; unless
// the next one follows at once.
TEST (RealInput, whatATimerAsksWhileNobodyWritesTakesTheNextKey)
{
    const RealDisplay display;
    CwMsgBoxOptions options;
    options.timeout = 4;
    // The number is the delay of the timer in the form that Return opens. In the second case the y
    // comes so soon that it counts as writing, and only the n after the pause answers. In the last
    // two, Ctrl or Tab and space come just before the question, and the n 0.4 seconds later must
    // still count.
    for (const auto& [delay, keys] :
         {std::pair (50, "key Return sleep 0.4 key n"), std::pair (50, "key Return sleep 0.15 key y sleep 1.2 key n"),
          std::pair (1000, "key Return sleep 0.9 key ctrl sleep 0.4 key n"),
          std::pair (1000, "key Return sleep 0.8 key Tab space sleep 0.4 key n")})
    {
        FieldAndButton window;
        int answer = 0;
        const auto ask = [&]
        {
            FieldAndButton form;
            UiTimers timers (
                [&] (int timer)
                {
                    timers.stop (timer);
                    answer = CwMsgBox::Show (&form, "Title", "Delete?", CwMsgBox::YesNo, options);
                    form.end (UiDialog::Ok);
                });
            timers.start (1, delay);
            form.run ();
            // Ends the outer window as well, so that run () below returns.
            window.end (UiDialog::Ok);
        };
        QObject::connect (&window.button, &QPushButton::clicked, ask);
        QTimer::singleShot (200, [&] { display.use (keys); });
        window.run ();
        EXPECT_EQ (answer, CwMsgBox::AnswerNo) << keys;
    }
}

// Else the key that chooses an entry would press the default button.
TEST (RealInput, listsThatATimerClosesTakeTheirKeysAlong)
{
    const RealDisplay display;
    UiDialog form;
    QVBoxLayout layout (&form);
    QComboBox list;
    list.addItems ({QStringLiteral ("a"), QStringLiteral ("b")});
    QPushButton ok;
    layout.addWidget (&list);
    layout.addWidget (&ok);
    QObject::connect (&ok, &QPushButton::clicked, [&] { form.end (UiDialog::Ok); });
    CwMsgBoxOptions options;
    options.timeout = 1;
    UiTimers timers (
        [&] (int timer)
        {
            timers.stop (timer);
            CwMsgBox::Show (&form, "Title", "Delete?", CwMsgBox::YesNo, options);
            // If nothing presses the button, the form ends with Cancel. A Return that got through
            // to it would end it with Ok.
            QTimer::singleShot (500, &form, [&] { form.end (UiDialog::Cancel); });
        });
    std::thread hand;
    QTimer::singleShot (200,
                        [&]
                        {
                            timers.start (1, 500);
                            // The list is opened at once, and the timer puts its question there
                            // after half a second. Down and Return come 0.1 seconds later, meant
                            // for a list that has gone.
                            hand =
                                std::thread ([] { std::system ("xdotool key alt+Down sleep 0.6 key Down Return"); });
                        });
    EXPECT_EQ (form.run (), UiDialog::Cancel);
    hand.join ();
}

// The message comes at once, but takes no key from somebody who presses again because nothing moves, or only a window
// that tells of the work.
TEST (RealInput, whatIsPressedAtTheEndOfLongWorkAnswersNothing)
{
    const RealDisplay display;
    for (const bool isTold : {false, true})
    {
        UiDialog form;
        QPushButton start (&form);
        int answer = 0;
        QObject::connect (&start, &QPushButton::clicked,
                          [&]
                          {
                              {
                                  // The block and the window about the work are gone at the end of
                                  // this scope, before the question is asked.
                                  const platform::InputBlock block (&form);
                                  CwWorkingDlg work;
                                  if (isTold)
                                      work.Create (&form, "Work", {.cancel = true});
                                  // Longer than four of the presses below, which are half a second
                                  // apart. The later ones arrive when the question is already
                                  // there.
                                  QTest::qWait (2200);
                              }
                              CwMsgBoxOptions options;
                              options.timeout = 4;
                              answer = CwMsgBox::Show (&form, "Title", "Delete?", CwMsgBox::YesNo, options);
                              form.end (UiDialog::Ok);
                          });
        const char* const input =
            "xdotool key --delay 500 Return Return Return Return Return Return Return sleep 1.2 key n";
        std::thread hand;
        QTimer::singleShot (200, [&] { hand = std::thread ([&] { std::system (input); }); });
        form.run ();
        hand.join ();
        // Return would say Yes, as the default button does, so No proves that the answer came from
        // the n after the pause.
        EXPECT_EQ (answer, CwMsgBox::AnswerNo) << isTold;
    }
}

TEST (RealInput, whoeverStopsTheWorkAnswersAtOnce)
{
    const RealDisplay display;
    struct Work : CwWorkingDlg
    {
        void OnCancel (QWidget& window) override
        {
            CwMsgBoxOptions options;
            options.timeout = 4;
            // Asked from inside the handler, while the window about the work is still open.
            answer = CwMsgBox::Show (&window, "Title", "Stop?", CwMsgBox::YesNo, options);
        }
        int answer = 0;
    } work;
    work.Create (nullptr, "Work", {.cancel = true});
    display.show (*platform::windowOf (work.GetWnd (-1)));
    QTest::qWait (2200);
    // The n comes 0.4 seconds after Escape. It counts without a longer pause, because the question
    // is the consequence of the user's own key.
    std::thread hand ([] { std::system ("xdotool key Return sleep 0.1 key Escape sleep 0.4 key n"); });
    // The answer stays 0 until the box has returned, so this waits for the end of the handler and
    // not only for its call.
    EXPECT_TRUE (QTest::qWaitFor ([&] { return work.answer != 0; }));
    hand.join ();
    EXPECT_EQ (work.answer, CwMsgBox::AnswerNo);
}

// Also from the lines that he has read.
TEST (RealInput, whoeverClosesTheLogAnswersAtOnce)
{
    const RealDisplay display;
    CmScriptWorkDlg log (nullptr, {.title = "Log"});
    log.present ();
    log.ShowCloseButton ();
    display.show (log);
    // The focus is on the lines and not on the button, so Return has to close the log from there.
    log.findChild<QAbstractScrollArea*> ()->setFocus ();
    QTest::qWait (2200);
    std::thread hand ([] { std::system ("xdotool key Return sleep 0.4 key n"); });
    EXPECT_TRUE (QTest::qWaitFor ([&] { return log.IsClosed (); }));
    CwMsgBoxOptions options;
    options.timeout = 4;
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Delete?", CwMsgBox::YesNo, options), CwMsgBox::AnswerNo);
    hand.join ();
}

TEST (RealInput, returnIsForTheDefaultButtonOnAllDesktops)
{
    setenv ("XDG_CURRENT_DESKTOP", "GNOME", 1);
    const RealDisplay display;
    UiDialog window;
    QVBoxLayout layout (&window);
    QComboBox box;
    box.addItem (QStringLiteral ("One"));
    QPushButton button (QStringLiteral ("OK"));
    button.setDefault (true);
    layout.addWidget (&box);
    layout.addWidget (&button);
    bool isPressed = false;
    QObject::connect (&button, &QPushButton::clicked, [&] { isPressed = true; });
    display.show (window);
    // The focus is on the box, which must not use Return for itself.
    box.setFocus ();
    display.use ("key Return");
    EXPECT_TRUE (isPressed);
}

TEST (RealInput, listsCloseForWhoeverGoesOn)
{
    const RealDisplay display;
    UiDialog window;
    QVBoxLayout layout (&window);
    QComboBox list;
    list.addItems ({QStringLiteral ("One"), QStringLiteral ("Two")});
    list.setCurrentIndex (-1);
    QLineEdit next;
    int choices = 0;
    QObject::connect (&list, &QComboBox::activated,
                      [&]
                      {
                          ++choices;
                          // Tab moves the focus as well. The two must not add up, or the next
                          // letter would miss this field.
                          next.setFocus (Qt::TabFocusReason); // as handlers do
                      });
    layout.addWidget (&list);
    layout.addWidget (&next);
    display.show (window);
    list.setFocus ();
    // Tab has to close the list and move on in one step, without choosing anything.
    display.use ("key alt+Down Tab a");
    EXPECT_EQ (list.currentIndex (), -1) << "nothing was marked";
    // The t marks "Two", and Tab chooses it. The field is entered with its old text selected, so
    // the b replaces the a.
    display.use ("key shift+Tab alt+Down t Tab b");
    EXPECT_EQ (list.currentIndex (), 1);
    EXPECT_EQ (next.text (), QStringLiteral ("b"));
    // "Two" is marked again because it is the current entry. Leaving with Tab is no new choice, so
    // the handler is not called.
    display.use ("key shift+Tab alt+Down Tab c");
    EXPECT_EQ (next.text (), QStringLiteral ("c"));
    EXPECT_EQ (choices, 1) << "it was chosen before";
}

TEST (RealInput, lettersWithAltAreNotWritten)
{
    const RealDisplay display;
    UiDialog window;
    QVBoxLayout layout (&window);
    QLineEdit edit (QStringLiteral ("Some text"));
    QComboBox box;
    box.addItems ({QStringLiteral ("One"), QStringLiteral ("Two")});
    layout.addWidget (&edit);
    layout.addWidget (&box);
    display.show (window);
    edit.setFocus ();
    edit.selectAll ();
    // No control here has this letter. A plain t would replace the selected text, and in the box
    // below it would choose "Two".
    display.use ("key alt+t");
    EXPECT_EQ (edit.text (), QStringLiteral ("Some text"));
    box.setFocus ();
    display.use ("key alt+t");
    EXPECT_EQ (box.currentIndex (), 0);
}

// Whoever types faster than the window works.
TEST (RealInput, keysCountWhereTheyAreMeantFor)
{
    setenv ("LC_ALL", "en_US.UTF-8", 1); // tells how letters are put together
    const RealDisplay display;
    ASSERT_EQ (std::system ("setxkbmap de"), 0);
    UiDialog window;
    QVBoxLayout layout (&window);
    QComboBox list;
    QLineEdit edit;
    QPushButton ok;
    list.addItems ({QStringLiteral ("One"), QStringLiteral ("Two")});
    layout.addWidget (&list);
    layout.addWidget (&edit);
    layout.addWidget (&ok);
    ok.setDefault (true);
    int presses = 0;
    QObject::connect (&ok, &QPushButton::clicked, [&] { ++presses; });
    // Each change takes 50 ms while the keys come a millisecond apart, so most of them wait in the
    // queue while the focus and the list still change.
    const auto work = [] { QTest::qSleep (50); };
    QObject::connect (&list, &QComboBox::currentIndexChanged, work);
    QObject::connect (&edit, &QLineEdit::textEdited, work);
    display.show (window);
    list.setFocus ();
    // The t chooses "Two", Up in the open list goes back to "One", and Return takes it there
    // without pressing the default button. After Tab, each accent has to join the e that follows
    // it, also while keys are queued.
    display.use ("key --delay 1 t alt+Down Up Return Tab dead_acute e r e n dead_acute e x");
    QTest::qWait (50);
    unsetenv ("LC_ALL");
    EXPECT_EQ (list.currentIndex (), 0);
    EXPECT_EQ (presses, 0) << "the list has had the key";
    EXPECT_EQ (edit.text (), QStringLiteral ("\u00E9ren\u00E9x"));
}

TEST (RealInput, languagesWithoutAccentsAreNoMatterForTheTerminal)
{
    setenv ("LC_ALL", "xx_YY", 1);
    const RealDisplay display;
    UiDialog window;
    QLineEdit edit (&window);
    display.show (window);
    edit.setFocus ();
    // Starts after the window is shown, so only what the key itself causes is captured.
    testing::internal::CaptureStderr ();
    display.use ("key a");
    EXPECT_EQ (testing::internal::GetCapturedStderr (), "");
    unsetenv ("LC_ALL");
    EXPECT_EQ (edit.text (), QStringLiteral ("a"));
}

// The toolkit asks screen readers about each key, and brings it when they have answered.
TEST (RealInput, keysStayAheadOfWhatIsPressedAfterThem)
{
    struct Reader : QObject
    {
        bool eventFilter (QObject* window, QEvent* event) override
        {
            const bool isKey = event->type () == QEvent::KeyPress || event->type () == QEvent::KeyRelease;
            // Takes only keys that come from the display. The posted copy is no longer spontaneous
            // when it arrives, so it passes here and is not held back again.
            if (!isKey || !event->spontaneous () || !window->isWindowType ())
                return false;
            const auto answer = [window, key = event->clone ()] { QCoreApplication::postEvent (window, key); };
            // The window is the timer's context: if it goes first, nothing is posted to it.
            QTimer::singleShot (20, window, answer);
            return true;
        }
    } reader;
    const RealDisplay display;
    UiDialog window;
    QVBoxLayout layout (&window);
    QLineEdit first, second;
    QLabel title (QStringLiteral ("&Second"));
    title.setBuddy (&second);
    layout.addWidget (&first);
    layout.addWidget (&title);
    layout.addWidget (&second);
    display.show (window);
    first.setFocus ();
    // Near the right end, so that the click puts the cursor behind "ab".
    display.moveTo (first, {first.width () - 5, 5});
    qApp->installEventFilter (&reader);
    // The keys are 20 ms late through the filter, but the click is not. Without care it would
    // overtake c and d, which would then land in the first field.
    display.use ("key --delay 1 a b alt+s c d click 1 key --delay 1 e f");
    QTest::qWait (100);
    EXPECT_EQ (first.text (), QStringLiteral ("abef"));
    EXPECT_EQ (second.text (), QStringLiteral ("cd"));
}

// The field does not see how the button comes up, which must not keep the window from closing.
TEST (RealInput, textIsDraggedOutOfItsFieldOnce)
{
    const RealDisplay display;
    UiDialog window;
    window.resize (400, 300);
    QPlainTextEdit edit (QStringLiteral ("Some text"), &window);
    edit.setGeometry (0, 0, 400, 50);
    edit.selectAll ();
    display.show (window);

    display.moveTo (*edit.viewport (), {15, 10});
    // Ends on an empty part of the window, below the field, which is 50 pixels high.
    display.use (
        "mousedown 1 sleep 0.1 mousemove_relative 0 200 sleep 0.1 mousemove_relative 5 5 sleep 0.1 mouseup 1");
    int more = 0;
    QTimer watch;
    QObject::connect (&watch, &QTimer::timeout,
                      [&]
                      {
                          // A field that still believed the button to be down would start another
                          // drag at the next move. It is counted here, and cancelled below so that
                          // the test can end.
                          more += window.findChild<QDrag*> () != nullptr;
                          QDrag::cancel ();
                      });
    watch.start (150);
    QTest::qWait (400);
    EXPECT_EQ (more, 0);
}

TEST (RealInput, slidersStopWhereAMessageTakesTheRelease)
{
    const RealDisplay display;
    UiDialog window;
    window.resize (400, 100);
    QSlider slider (Qt::Horizontal, &window);
    slider.setGeometry (0, 0, 400, 30);
    // The message opens while the mouse button is down, so the release goes to the box and the
    // slider does not get it.
    QObject::connect (&slider, &QSlider::valueChanged,
                      [&]
                      {
                          CwMsgBoxOptions options;
                          options.timeout = 1;
                          CwMsgBox::Show (&window, "Title", "Text", CwMsgBox::Ok, options);
                      });
    display.show (window);
    display.moveTo (slider, {300, 15});
    display.use ("mousedown 1 sleep 0.2 mouseup 1 sleep 1");
    QTest::qWait (700);
    // One page step only, although the pointer is much further to the right: a slider that went on
    // repeating would have moved towards it.
    EXPECT_EQ (slider.value (), slider.pageStep ());
}

TEST (RealInput, dragBarsMoveAndCancel)
{
    struct Bar : CDragBar
    {
        using CDragBar::CDragBar;
        void OnDragged (int id, int position) override { dragged.emplace_back (id, position); }
        std::vector<std::pair<int, int>> dragged;
    };
    const RealDisplay display;
    UiDialog window;
    window.resize (400, 200);
    // The id is 7. The bar keeps at least 50 pixels free on the left and 100 on the right.
    Bar bar (&window, Qt::Horizontal, 7, 50, 100);
    bar.setGeometry (200, 0, 6, 200);
    display.show (window);

    const auto drag = [&] (int to, const std::string& more)
    {
        // Takes hold two pixels inside the bar, which are subtracted again: letting go at 262
        // gives 260.
        display.moveTo (bar, {2, 100});
        display.use ("mousedown 1");
        display.moveTo (window, {to, 100});
        display.use (more + " mouseup 1");
    };
    drag (262, "sleep 0");
    drag (390, "sleep 0");
    drag (10, "sleep 0");
    // In a window 400 wide, 390 is held back at 300, and 10 at 50.
    EXPECT_EQ (bar.dragged, (std::vector<std::pair<int, int>> {{7, 260}, {7, 300}, {7, 50}}));
    // Escape comes before the button is released, so no fourth position may be reported.
    drag (262, "key Escape");
    EXPECT_EQ (bar.dragged.size (), 3u);
    EXPECT_TRUE (window.isVisible ()) << "Escape has ended the dragging only";
}
