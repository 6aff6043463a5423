/*
 * Opens real message boxes and answers them from a function that runs while CwMsgBox::Show waits.
 * That function has to be registered with expect under the box's title before Show is called,
 * because Show returns only once the box is closed or was not needed. What Show returns then tells
 * which button, timeout or stored choice ended it. The last test reaches the same box through a
 * report from a worker thread.
 */
#include "ui/messages/CwMsgBox.h"

#include "base/CuText.h"
#include "base/CwThread.h"
#include "driver/UiDriver.h"
#include "platform/names.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"
#include "report/CuMsgSink.h"
#include "settings/CwReg.h"
#include "ui/windows/CuScreen.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>

namespace
{
constexpr char entry[] = "HKCU\\Software\\Test\\Messages\\First";

using Options = CwMsgBoxOptions;

// Buttons, keys and answers, as callers and scripts know them.
TEST (CwMsgBox, answers)
{
    struct Case
    {
        std::uint32_t style;
        const char* buttons; // the caller's own
        // The label without its marks, so "&Yes" would be pressed as "Yes".
        const char* press;   // empty: Escape
        // Own buttons answer with their index from 0, which is taken here, so 1000 stands for a
        // real 0 and is reduced by the remainder below.
        int answer;          // 0: the key does nothing
    };
    // In own buttons "&&" marks the default, "&-" the one Escape presses, a single "&" the letter,
    // and "\|" is a bar inside a label. So "&&&-&Both" is default, Escape's button and has the
    // letter B. Without such a mark Escape does nothing, as in "One|Two". A lone Ok answers Escape
    // with 2, not 1, and style 7 acts like Ok.
    const Case cases[] = {
        {CwMsgBox::Ok, "", "Ok", 1},
        {CwMsgBox::Ok, "", "", 2},
        {7, "", "Ok", 1},
        {CwMsgBox::OkCancel, "", "Cancel", 2},
        {CwMsgBox::AbortRetryIgnore, "", "Retry", 4},
        {CwMsgBox::AbortRetryIgnore, "", "", 0},
        {CwMsgBox::YesNoCancel, "", "", 2},
        {CwMsgBox::YesNo, "", "No", 7},
        {CwMsgBox::YesNo, "", "", 0},
        {CwMsgBox::RetryCancel, "", "Retry", 4},
        {CwMsgBox::YesNoEscapeYes, "", "", 6},
        {CwMsgBox::YesNoEscapeNo, "", "", 7},
        {CwMsgBox::YesNo, "&&First|&-Second", "", 1},
        {CwMsgBox::Ok, "&&&-&Both|Other", "Both", 0 + 1000},
        {CwMsgBox::Ok, "a\\|b|c", "a|b", 0 + 1000},
        {CwMsgBox::Ok, "One|Two", "", 0},
    };
    const UiDriver user;
    for (const Case& test : cases)
    {
        bool hasStayed = false;
        user.expect ("Title",
                     [&] (UiWindow& box)
                     {
                         if (*test.press)
                             return box.press (test.press);
                         box.key (Qt::Key_Escape);
                         // If Escape did nothing the box is still open, and it must be ended by
                         // hand or Show would not return. The 99 can't be mistaken for a button's
                         // answer.
                         hasStayed = box.isOpen ();
                         if (hasStayed)
                             box.end (99);
                     });
        Options options;
        options.buttons = test.buttons;
        const int answer = CwMsgBox::Show (nullptr, "Title", "Text", test.style, options);
        EXPECT_EQ (answer, test.answer == 0 ? 99 : test.answer % 1000) << test.style << ' ' << test.buttons;
        EXPECT_EQ (hasStayed, test.answer == 0) << test.style << ' ' << test.buttons;
    }
    user.expect ("Title", [] (UiWindow& box) { box.type ("n"); }); // the letter alone
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::YesNo), 7);
    Options options;
    // S belongs to two buttons, so typing it presses neither. K is the only one of its kind and
    // answers with index 2.
    options.buttons = "&Save|&Skip|&Keep";
    user.expect ("Title", [] (UiWindow& box) { box.type ("sk"); });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::Ok, options), 2) << "a letter of two is nobody's";
}

TEST (CwMsgBox, choosesTheDefaultButton)
{
    const UiDriver user;
    // Return presses whatever button is the default, so the answer tells which one it was.
    const auto enter = [&] (std::uint32_t style, const char* buttons)
    {
        user.expect ("Velantis", [] (UiWindow& box) { box.key (Qt::Key_Return); }); // without a title of its own
        Options options;
        options.buttons = buttons;
        return CwMsgBox::Show (nullptr, "", "Text", style, options);
    };
    EXPECT_EQ (enter (CwMsgBox::YesNoCancel, ""), 6);
    EXPECT_EQ (enter (CwMsgBox::YesNoCancel | CwMsgBox::SecondIsDefault, ""), 7);
    EXPECT_EQ (enter (CwMsgBox::YesNoCancel | CwMsgBox::ThirdIsDefault, ""), 2);
    // There is no third button here, so the default falls back to the first.
    EXPECT_EQ (enter (CwMsgBox::Ok | CwMsgBox::ThirdIsDefault, ""), 1);
    // The answer is the index of b, which carries the default mark.
    EXPECT_EQ (enter (CwMsgBox::Ok, "a|&&b|c"), 1);
}

TEST (CwMsgBox, isNotShownAgain)
{
    const UiDriver user;
    Options options;
    options.dontShowEntry = entry;
    options.dontShowAnswer = 7;
    // The box is not ticked this time, so nothing is stored and the next call must open a window
    // again.
    user.expect ("Title", [] (UiWindow& box) { box.press ("Yes"); });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::YesNo, options), 6);

    // Honoured whichever way the box closes.
    user.expect ("Title",
                 [] (UiWindow& box)
                 {
                     box.press ("Don't show this message again");
                     box.key (Qt::Key_Escape);
                 });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::YesNoCancel, options), 2);
    EXPECT_EQ (CwReg::GetUInt32 (entry), 1u);
    // No box is expected here. The stored 1 makes Show return dontShowAnswer at once, though
    // neither Yes nor Cancel, the answers given before, was 7.
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::YesNo, options), 7) << "without a window";
}

TEST (CwMsgBox, closesByItself)
{
    const UiDriver user;
    Options options;
    // In seconds. The script presses nothing, so only the countdown can end the box.
    options.timeout = 1;
    user.expect ("Title", [] (UiWindow& box) { EXPECT_TRUE (box.shows ("closed in 1 seconds...")); });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::YesNo, options), CwMsgBox::TimeIsUp);

    options.timeout = 300;
    user.expect ("Title",
                 [] (UiWindow& box)
                 {
                     EXPECT_TRUE (box.shows ("closed in 300 seconds...")) << "on one line";
                     box.press ("Yes");
                 });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::YesNo, options), 6);

    options.timeout = 3601;
    // The short form replaces "[*]" with hours, minutes and seconds: 3601 is 01:00:01.
    options.shortCountdown = "Rest: [*]";
    // The box asks this again and again while it is open, and the third call closes it. The count
    // lives in the lambda itself, hence mutable.
    options.isToClose = [asked = 0] () mutable { return ++asked == 3; };
    user.expect ("Title",
                 [] (UiWindow& box)
                 {
                     EXPECT_TRUE (box.shows ("Rest: 01:00:01"));
                     // A little more than a second, so that the countdown has moved by one step,
                     // to 3600.
                     box.wait (1100);
                     EXPECT_TRUE (box.shows ("Rest: 01:00:00"));
                 });
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Title", "Text", CwMsgBox::YesNo, options), CwMsgBox::CallerClosed);
}

// Whatever the text, the box fits the screen, nothing overlaps, and the end of the text can be reached by keys.
TEST (CwMsgBox, fitsTheScreen)
{
    // One text is too tall, one has to be wrapped at its blanks, and the last is a single word of
    // 5000 letters with no place to break. The short "x" is the contrast.
    std::string lines, words;
    for (int i = 1; i <= 80; ++i)
        lines += "Line " + std::to_string (i) + "\r\n";
    for (int i = 0; i < 3000; ++i)
        words += "word ";
    const UiDriver user;
    for (const std::string& text : {std::string ("x"), lines + "the end", words + "the end", std::string (5000, 'W')})
        for (const char* const buttons :
             {"", "One|Two|Three|Four|Five|Six|Seven|&-A very long text on the last button"})
        {
            Options options;
            options.buttons = buttons;
            // Naming an entry adds the check box, one more part to place. It is not ticked, so the
            // later boxes still appear.
            options.dontShowEntry = "HKCU\\Software\\Test\\Other";
            user.expect (
                "Title",
                [&] (UiWindow& box)
                {
                    const QRect area = platform::workArea ();
                    EXPECT_TRUE (area.contains (box.widget ()->frameGeometry ()));
                    QList<QWidget*> parts;
                    // Direct children only, because deeper ones lie inside their parents and would
                    // count as overlapping. Each is compared with those before it, so each pair is
                    // checked once.
                    for (QWidget* const child : box.widget ()->findChildren<QWidget*> (Qt::FindDirectChildrenOnly))
                    {
                        EXPECT_TRUE (box.widget ()->rect ().contains (child->geometry ())) << text.substr (0, 10);
                        for (const QWidget* const other : parts)
                            EXPECT_FALSE (child->geometry ().intersects (other->geometry ())) << text.substr (0, 10);
                        parts.append (child);
                    }
                    // A scroll bar is there only if the text needs one. End must then reach it
                    // although the focus may be on a button.
                    if (const auto* const bar = box.find<QScrollBar> ())
                    {
                        box.key (Qt::Key_End);
                        EXPECT_EQ (bar->value (), bar->maximum ());
                        EXPECT_GT (bar->maximum (), 0);
                    }
                    box.key (Qt::Key_Escape);
                });
            CwMsgBox::Show (nullptr, "Title", text, CwMsgBox::OkCancel, options);
        }
}

TEST (CwMsgBox, leavesTheFieldToBeSeen)
{
    const UiDriver user;
    QWidget owner;
    owner.setGeometry (300, 300, 400, 200);
    QLineEdit field (&owner);
    field.setGeometry (50, 80, 300, 28);
    owner.show ();
    // The box gets only the owner, so the focus is what tells it which field to leave uncovered.
    field.setFocus ();
    // The field lies 80 below the owner's top, so at 300 there is space under it, and at 800 the
    // box has to go elsewhere.
    for (const int y : {300, 800}) // then there is no room below it
    {
        owner.move (300, y);
        user.expect ("Title",
                     [&] (UiWindow& box)
                     {
                         // Screen coordinates, to match frameGeometry, and taken after the owner
                         // was moved.
                         const QRect place (field.mapToGlobal (QPoint ()), field.size ());
                         EXPECT_FALSE (box.widget ()->frameGeometry ().intersects (place)) << y;
                         box.press ("Ok");
                     });
        CwMsgBox::Show (&owner, "Title", "Please fill this in.");
    }
}

TEST (CwMsgBox, copiesItsText)
{
    const UiDriver user;
    user.expect ("Title",
                 [&] (UiWindow& box)
                 {
                     // Must be announced before the click, because the menu opens during it and
                     // waits for a choice.
                     user.expectMenu ("Copy message text to clipboard");
                     box.click ({5, 5}, Qt::RightButton);
                     box.press ("Ok");
                 });
    // The copy holds the title, an empty line and the text, with plain line ends. The question
    // mark is in the program's form for file names here and must come out as an ordinary one.
    CwMsgBox::Show (nullptr, "Title", "one\r\n\r\nZ:\\" + platform::fromHostName ("two?"));
    EXPECT_EQ (platform::clipboardText (), "Title\n\none\n\nZ:\\two?");
}

// What a worker reports appears while the program waits for it.
TEST (CwMsgBox, showsReports)
{
    const UiDriver user;
    CuMsgSink::SetDisplayCallback (CwMsgBox::ShowReport);
    // One byte per part: 01, 03 and hex 14, which is 20, give "1.3.20". The last byte is 0 and
    // does not appear in the title.
    CuMsgSink::SetProgram ("Velantis", 0x01031400);
    CuMsgSink::SetDisplayAll (true);
    int seen = 0;
    user.expect ("Velantis 1.3.20 - Error (Code 7.10501):",
                 [&] (UiWindow& box)
                 {
                     // Adds 1 only if both texts are in the same box, so a final 1 also means that
                     // it came once.
                     seen += box.shows ("The key is missing.") && box.shows ("It could not be opened");
                     box.press ("Ok");
                 });
    CwThread worker (
        [] (const CwStopSignal&)
        {
            // The detail is put into the thread's context before the failure, and Report then
            // shows both. The code in the title joins the 7 passed to Report with the 10501 of the
            // failure.
            CuThreadContext::Get ().message.Append ("It could not be opened");
            CuFail (10501, "The key is missing.");
            CuMsgSink::Report (0, CuMsgKind::Error, 7, 0);
            return true;
        });
    ASSERT_TRUE (worker.Start ());
    // The box has to be opened and answered before this returns, since the count is read right
    // after it.
    EXPECT_TRUE (worker.Stop (0));
    EXPECT_EQ (seen, 1);
}
}
