// The wizard as its user sees it, with a script that writes down how it is called.
#include "wizard/CDlg.h"

#include "calls.h"
#include "driver/UiDriver.h"
#include "platform/signals.h"
#include "platform/ui/metrics.h"
#include "settings/CwReg.h"
#include "shownErrors.h"
#include "wizard/CDebugDlg.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAccessible>
#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTimer>
#include <QWindow>

#include <csignal>
#include <utility>

namespace
{
// The action plays the user while run is busy, so this returns only after the wizard has closed,
// with its result.
int runWizard (const UiDriver& user, const UiDriver::Action& action)
{
    user.expect ("Steps", action);
    return CDlg (definition ("steps")).run ();
}

// The question opens during the press, so its answer has to be in place before.
void quit (const UiDriver& user, UiWindow& wizard)
{
    user.expect ("Velantis", [] (UiWindow& question) { question.press ("Yes"); });
    wizard.press ("Quit");
}

// The second half of a double click.
void clickAgain (const UiWindow& wizard, const char* text)
{
    // The text is compared as the button holds it, with its "&", unlike the names passed to press.
    // Hidden buttons are left out, as a mouse could not hit them.
    for (QAbstractButton* const button : wizard.widget ()->findChildren<QAbstractButton*> ())
        if (button->isVisible () && button->text () == QLatin1String (text))
            for (const QEvent::Type type : {QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease})
            {
                const QPointF place (5, 5);
                // Qt sends the second press of a double click as MouseButtonDblClick. It goes
                // straight to the button, wherever the real mouse is.
                QMouseEvent event (type, place, button->mapToGlobal (place), Qt::LeftButton, {}, {});
                QCoreApplication::sendEvent (button, &event);
            }
}

// Follows the script through calls, which returns what was called since the last time and forgets
// it. Each comparison therefore covers only the steps right before it.
TEST (CDlg, goesThroughItsPages)
{
    const UiDriver user;
    const int answer = runWizard (user,
                                  [&] (UiWindow& wizard)
                                  {
                                      EXPECT_EQ (calls (), "Change: ");
                                      EXPECT_TRUE (wizard.shows ("There are two."));
                                      wizard.press ("First");
                                      EXPECT_EQ (calls (), "Change:First ");
                                      wizard.press ("> Next");
                                      EXPECT_EQ (calls (), "Leave:First ");
                                      EXPECT_TRUE (wizard.shows ("It will be First."));
                                      EXPECT_EQ (wizard.focus ()->accessibleDescription (), // spoken with "Finish"
                                                 QStringLiteral ("Last look\nIt will be First."));
                                      EXPECT_FALSE (wizard.isEnabled ("> Next"));
                                      // The second click of a double click on "> Next" may land on
                                      // the new page. It must not lead straight back.
                                      clickAgain (wizard, "< &Back");
                                      EXPECT_TRUE (wizard.shows ("It will be First."));
                                      wizard.press ("< Back");
                                      wizard.press ("> Next");
                                      EXPECT_EQ (calls (), "") << "the choice is the same";
                                      // A press in the bar leads back to the first page, where "<
                                      // Back" has nothing to return to.
                                      wizard.press ("Choose"); // in the bar
                                      EXPECT_FALSE (wizard.isEnabled ("< Back"));
                                      wizard.press ("Finish");
                                      // There is no second "Leave:First": the script has already
                                      // agreed to this choice, and it hasn't changed since.
                                      EXPECT_EQ (calls (), "Do:First Change:First ") << "starts anew";
                                      user.expect ("Velantis", [] (UiWindow& question) { question.press ("No"); });
                                      wizard.press ("Quit");
                                      EXPECT_TRUE (wizard.isOpen ());
                                      quit (user, wizard);
                                  });
    EXPECT_EQ (answer, UiDialog::Cancel);
    // The script is told about the end once, after the user has confirmed it, and not for the "No"
    // before.
    EXPECT_EQ (calls (), "Finish ");

    // A new wizard object, so the choice can only come from what the first one has stored.
    runWizard (user,
               [&] (UiWindow& wizard)
               {
                   EXPECT_TRUE (wizard.isChecked ("First")) << "as it was left";
                   wizard.end ();
               });
}

// Large enough to work in from the first time on, and never larger than the screen.
TEST (CDlg, opensInTheMiddleOfTheScreen)
{
    const UiDriver user;
    // Forgets the stored size and place, so that the wizard opens as it does for the first time.
    CwReg::DeleteKey ("HKCU\\Software\\Morvane\\Velantis\\Steps");
    runWizard (user,
               [] (UiWindow& wizard)
               {
                   const QRect screen = platform::workArea (), place = wizard.widget ()->geometry ();
                   const QSize smallest = wizard.widget ()->minimumSize ();
                   // Halfway between the smallest width and that of the screen: with 600 and 1000
                   // it would be 800. Rounding may cost up to two pixels.
                   EXPECT_NEAR (place.width (), (smallest.width () + screen.width ()) / 2, 2);
                   EXPECT_NEAR (place.center ().x (), screen.center ().x (), 2);
                   EXPECT_GT (place.height (), smallest.height ());
                   wizard.end ();
               });
}

TEST (CDlg, doesWhatTheScriptAnswers)
{
    // What the script is told to answer, and what the user must then see. An answer is either a
    // command in brackets or the name of the action to go to.
    struct Case
    {
        const char *leave, *finish, *log; // what the script answers and does
        // A text that only the expected page shows, and the calls from "> Next" on.
        const char *page, *calls;
        // Set where the answer of the script has to move the choice from First to Second.
        bool isSecond = false;
    };
    // The last two cases show the order: with a note logged, the report comes first, so
    // "Change:Second" is still missing from the calls although the script has answered "Second".
    const Case cases[] = {
        {"(Stay)", "", "", "There are two.", "Leave:First "},
        {"(Reset)", "", "", "There are two.", "Leave:First Change:First "},
        {"Second", "", "", "There are two.", "Leave:First Change:Second ", true},
        {"Secnod", "", "", "There are two.", "Leave:First "}, // stays, with a message
        {"", "(Stay)", "", "It will be First.", "Leave:First Do:First "},
        {"", "Second", "", "There are two.", "Leave:First Do:First Change:Second ", true},
        {"", "Second", "A note", "A note", "Leave:First Do:First "},
        {"", "(Stay)", "A note", "There are two.", "Leave:First Do:First "},
    };
    const UiDriver user;
    for (const Case& example : cases)
    {
        // The answers stay set until they are told anew, so each example sets all of them, even
        // those it doesn't need.
        tell ("Leave", example.leave);
        tell ("Do", example.finish);
        tell ("Log", example.log);
        tell ("Second", *example.finish ? "later" : ""); // only the work makes it available
        runWizard (user,
                   [&] (UiWindow& wizard)
                   {
                       wizard.press ("First");
                       // Drops the calls made by opening and choosing, which are the same in each
                       // example.
                       calls ();
                       wizard.press ("> Next");
                       // An example with an answer for "Leave" is about the first page, and the
                       // wizard doesn't get to where it could finish.
                       if (!*example.leave)
                           wizard.press ("Finish");
                       EXPECT_EQ (calls (), example.calls);
                       EXPECT_TRUE (wizard.shows (example.page)) << example.page;
                       // Reads as "if isSecond, then Second is checked"; the other examples leave
                       // it open.
                       EXPECT_TRUE (!example.isSecond || wizard.isChecked ("Second"));
                       wizard.end ();
                   });
    }
    tell ("Second", "");
}

TEST (CDlg, showsTheReportAndGoesOn)
{
    const UiDriver user;
    tell ("Log", "A note");
    tell ("Do", "Second");
    runWizard (user,
               [&] (UiWindow& wizard)
               {
                   wizard.press ("First");
                   wizard.press ("Finish");
                   // The report has just taken the place of the page where "Finish" was pressed. A
                   // second click meant for that one must not skip the report unread.
                   clickAgain (wizard, "E&xecute another action");
                   EXPECT_TRUE (wizard.shows ("Warning"));
                   EXPECT_TRUE (wizard.shows ("The following message was logged"));
                   // Copies the report as plain text, with the details indented below their
                   // message.
                   wizard.key (Qt::Key_C, Qt::ControlModifier);
                   EXPECT_EQ (QGuiApplication::clipboard ()->text ().toStdString (),
                              "- Warning: A note\n  Look at it.");
                   wizard.press ("Execute another action");
                   // The answer "Second" was given when the work ended, but takes effect only when
                   // the user leaves the report.
                   EXPECT_TRUE (wizard.isChecked ("Second"));
                   wizard.end ();
               });

    tell ("Do", "(Close)");
    runWizard (user,
               [&] (UiWindow& wizard)
               {
                   wizard.press ("First");
                   wizard.press ("Finish");
                   const auto texts = wizard.texts ();
                   // After "(Close)" the report is the end: the way to another action isn't
                   // offered at all.
                   EXPECT_EQ (std::ranges::count (texts, "Execute another action"), 0);
                   quit (user, wizard);
               });
}

TEST (CDlg, tellsWhatWasDoneBeforeAnError)
{
    const UiDriver user;
    tell ("Log", "A note");
    // An answer that names no action is an error, and it arises when the work is already done and
    // a note logged.
    tell ("Do", "No such action");
    const ShownErrors errors;
    runWizard (user,
               [&] (UiWindow& wizard)
               {
                   wizard.press ("First");
                   wizard.press ("Finish");
                   const std::string& report = errors.text;
                   // The error alone would hide that something was done, so it has to carry the
                   // logged messages with it.
                   EXPECT_NE (report.find ("- Warning: A note\n  Look at it."), std::string::npos) << report;
                   EXPECT_NE (report.find ("\nThe key is 7"), std::string::npos) << report;
                   wizard.end ();
               });
    tell ("Log", "");
    tell ("Do", "");
}

// The page that comes back asks its script first, which catches an error of its own.
TEST (CDlg, tellsWhyItsWorkHasFailed)
{
    const UiDriver user;
    const ShownErrors errors;
    tell ("Asks", "badly");
    user.expect ("Bare",
                 [&errors] (UiWindow& wizard)
                 {
                     wizard.press ("Finish");
                     // The error of the work must still be the one that is told, although the
                     // script has had another one in the meantime.
                     EXPECT_NE (errors.text.find ("The disk is full"), std::string::npos) << errors.text;
                     wizard.end ();
                 });
    CDlg (definition ("bare")).run ();
    tell ("Asks", "");
}

// Who presses Return again while nothing moves, or while it works, or holds it, does not want it done twice. Nor do
// screen readers, which press buttons at any time.
TEST (CDlg, doesItsWorkOnce)
{
    const UiDriver user;
    // Keeps the wizard on the page with "Finish", where a second press would do the work again.
    tell ("Do", "(Stay)");
    for (const char* const kind : {"Quick", "Busy", "Log"})
    {
        tell (kind, "yes");
        runWizard (user,
                   [&] (UiWindow& wizard)
                   {
                       wizard.press ("First");
                       calls ();
                       // Posts the key instead of sending it, so that it arrives once the wizard
                       // handles events again, be it during the work or after it. Qt deletes the
                       // event. A held key is marked as a repeat.
                       const auto postReturn = [&wizard] (bool isHeld) {
                           QCoreApplication::postEvent (
                               wizard.widget (), new QKeyEvent (QEvent::KeyPress, Qt::Key_Return, {}, {}, isHeld));
                       };
                       for (QAbstractButton* const button : wizard.widget ()->findChildren<QAbstractButton*> ())
                           QObject::connect (button, &QAbstractButton::released, button,
                                             [&postReturn, button, isFirst = true] () mutable
                                             {
                                                 // Each button reacts to its first release only. The
                                                 // click queued below releases it once more, which
                                                 // would otherwise queue the next one without end.
                                                 if (!std::exchange (isFirst, false))
                                                     return;
                                                 postReturn (false);
                                                 // A click without a mouse, as screen readers do it.
                                                 // It is queued, so it comes while the first press is
                                                 // being handled or later.
                                                 QMetaObject::invokeMethod (button, "click", Qt::QueuedConnection);
                                             });
                       wizard.press ("Finish");
                       postReturn (true);
                       // Gives the posted keys and clicks time to arrive, as the comparison would
                       // otherwise pass before they could do harm.
                       wizard.wait (50);
                       EXPECT_EQ (calls (), "Leave:First Do:First ") << kind;
                       wizard.end ();
                   });
        tell (kind, "");
    }
}

TEST (CDlg, showsThatItsScriptWorks)
{
    const UiDriver user;
    // The wizard has to stay responsive in both ways of being busy.
    for (const char* const work : {"long", "compute"})
    {
        tell ("Work", work);
        user.expect ("Control",
                     [work] (UiWindow& wizard)
                     {
                         bool wasGrey = false;
                         wizard.press ("Leave");
                         // Fires within the half second of the script, which also shows that
                         // events are handled meanwhile. The press returns only afterwards, so
                         // wasGrey is set by the time it is looked at.
                         QTimer::singleShot (400, wizard.widget (), [&] { wasGrey = !wizard.isEnabled ("> Next"); });
                         wizard.press ("> Next"); // its script takes half a second
                         EXPECT_TRUE (wasGrey) << work;
                         wizard.press ("< Back");
                         // The buttons must not stay grey once the script is done.
                         EXPECT_TRUE (wizard.isEnabled ("Finish"));
                         wizard.end ();
                     });
        CDlg (definition ("control")).run ();
    }
    tell ("Work", "");
}

// It may wait for a program that never ends.
TEST (CDlg, canBeLeftWhileItsScriptWorks)
{
    // Takes the place of the usual reaction to a stop request, so that the test program itself
    // goes on.
    platform::onStopRequest ([] () noexcept {});
    const UiDriver user;
    tell ("Work", "long");
    user.expect ("Control",
                 [&user] (UiWindow& wizard)
                 {
                     wizard.press ("Leave");
                     // Early enough to fall into the half second in which the script holds up ">
                     // Next".
                     QTimer::singleShot (50, wizard.widget (),
                                         [&]
                                         {
                                             user.expect ("Velantis",
                                                          [] (UiWindow& question)
                                                          {
                                                              EXPECT_TRUE (question.shows ("still at work"));
                                                              question.press ("Yes");
                                                          });
                                             wizard.key (Qt::Key_Escape);
                                         });
                     wizard.press ("> Next"); // its script takes half a second
                 });
    // Not Cancel, as after an ordinary end: the run was broken off.
    EXPECT_EQ (CDlg (definition ("control")).run (), UiDialog::NotShown);
    // The usual exit code of a program ended by a signal, 128 plus its number, as if SIGTERM had
    // come from outside.
    EXPECT_EQ (platform::stopCode (), 128 + SIGTERM);
}

TEST (CDlg, asksBeforeItsWorkIsStopped)
{
    const UiDriver user;
    tell ("Log", "A note");
    runWizard (user,
               [&user] (UiWindow& wizard)
               {
                   // With an interval of 0 it looks each time the wizard comes round to its
                   // events, and so catches the page even if it is shown briefly.
                   QTimer look;
                   look.callOnTimeout (
                       [&]
                       {
                           if (!wizard.shows ("Working"))
                               return;
                           // Stopped before the window is closed, since the question handles
                           // events too and would let the timer fire again.
                           look.stop ();
                           user.expect ("Velantis",
                                        [] (UiWindow& question)
                                        {
                                            EXPECT_TRUE (question.shows ("still at work"));
                                            question.press ("No");
                                        });
                           // Closes the window itself, without the "Quit" button, and must lead to
                           // the same question.
                           wizard.widget ()->close ();
                       });
                   look.start (0);
                   wizard.press ("First");
                   wizard.press ("Finish");
                   // After "No" the work runs to its end, and its report appears as if nobody had
                   // asked.
                   EXPECT_TRUE (wizard.shows ("A note")) << "it has done its work";
                   wizard.end ();
               });
    tell ("Log", "");
}

TEST (CDlg, asksForWhatIsMissing)
{
    const UiDriver user;
    runWizard (user,
               [&] (UiWindow& wizard)
               {
                   user.expect ("Velantis",
                                [] (UiWindow& box)
                                {
                                    EXPECT_TRUE (box.shows ("Please specify the action"));
                                    box.press ("Ok");
                                });
                   // No action is chosen yet, so there is nothing to finish, and the script isn't
                   // asked.
                   wizard.press ("Finish");
                   wizard.press ("Second");
                   user.expect ("Velantis",
                                [] (UiWindow& box)
                                {
                                    EXPECT_TRUE (box.shows ("Please select an element"));
                                    box.press ("Ok");
                                });
                   // Second needs a place as well. The wizard stays on its page until one is
                   // chosen.
                   wizard.press ("> Next");
                   wizard.choose ("There");
                   calls ();
                   wizard.press ("> Next");
                   // The name of the action is followed by the key of the place: Second and "T".
                   EXPECT_EQ (calls (), "Leave:SecondT ");
                   wizard.press ("< Back");
                   // The keys of "There" and "Yonder" differ only in case, "T" and "t". That has
                   // to count as a change, so the script is called again for both steps.
                   wizard.choose ("Yonder"); // "t"
                   wizard.press ("> Next");
                   EXPECT_EQ (calls (), "Change:Secondt Leave:Secondt ");
                   quit (user, wizard);
               });
    // Drops what the end of the first run has called, so that the next comparison sees the second
    // run alone.
    calls ();
    runWizard (user,
               [] (UiWindow& wizard)
               {
                   EXPECT_EQ (calls (), "Change:Secondt ") << "as it was left";
                   wizard.end ();
               });

    tell ("Asks", "where"); // its only action works on what nobody has chosen yet
    // Stores a choice that isn't "Work", the action the wizard has to end up with.
    CuRegSetStr ("HKCU\\Software\\Morvane\\Velantis\\Bare\\Dlg\\Main\\Action", "CurrentAction", "OfAdministrators");
    user.expect ("Bare",
                 [] (UiWindow& wizard)
                 {
                     EXPECT_TRUE (wizard.isChecked ("Work"));
                     wizard.choose ("There");
                     wizard.press ("> Next");
                     EXPECT_TRUE (wizard.shows ("Anna"));
                     wizard.end ();
                 });
    CDlg (definition ("bare")).run ();
    tell ("Asks", "");
}

TEST (CDlg, offersOnlyWhatCanBeDone)
{
    const UiDriver user;
    const std::string key = "HKCU\\Software\\Morvane\\Velantis\\Steps\\Dlg\\Main\\Action";
    // The stored choice names an action that the script doesn't offer at the moment.
    CuRegSetStr (key, "CurrentAction", "Second");
    tell ("Second", "later"); // not available now: no other one is chosen in its place
    // First can be done a single time in each run; after that no action is left to choose.
    tell ("First", "once");
    // The modes differ in how actions are offered: as buttons to press in the first, in the others
    // as entries to choose. The calls must be the same.
    for (const char* const mode : {"1", "2", "3", "4"})
    {
        tell ("Mode", mode);
        runWizard (user,
                   [&] (UiWindow& wizard)
                   {
                       // Nothing is chosen: First must not step in for the missing Second, or the
                       // user might finish with an action never asked for.
                       EXPECT_EQ (calls (), "Change: ") << mode;
                       *mode == '1' ? wizard.press ("First") : wizard.choose ("First");
                       EXPECT_EQ (calls (), "Change:First ") << mode;
                       wizard.press ("Finish");
                       // After the work First is gone too, so the choice is empty again, and the
                       // script is told so.
                       EXPECT_TRUE (calls ().ends_with (" Change: ")) << mode;
                       wizard.end ();
                   });
    }
    tell ("First", "");
    tell ("Second", "");
}

TEST (CDlg, worksByKeyboardAlone)
{
    const UiDriver user;
    runWizard (user,
               [&] (UiWindow& wizard)
               {
                   wizard.bringToFront ();
                   wizard.key (Qt::Key_Down); // nothing is chosen yet, and the first action has the focus
                   EXPECT_TRUE (wizard.isChecked ("Second"));
                   wizard.key (Qt::Key_Up);
                   // Leaves the group of actions as a whole, as a single Tab must reach "Next"
                   // from whichever action is chosen.
                   wizard.key (Qt::Key_Tab);
                   wizard.key (Qt::Key_Space); // at "Next"
                   EXPECT_TRUE (wizard.shows ("It will be First."));
                   // Drops the calls of moving between the actions, so that only those of Return
                   // are compared.
                   calls ();
                   // Return works as "Finish" here. The wizard then starts anew on its first page,
                   // which is where the next keys begin.
                   wizard.key (Qt::Key_Return);
                   EXPECT_EQ (calls (), "Do:First Change:First ");
                   wizard.key (Qt::Key_Backtab); // the box for the place
                   wizard.key (Qt::Key_Backtab); // the bar, as the last stop
                   wizard.key (Qt::Key_Down);
                   wizard.key (Qt::Key_Space);
                   // Reached through the bar this time, with Down and Space and without "Next".
                   EXPECT_TRUE (wizard.shows ("It will be First."));
                   wizard.end ();
               });
}

// Screen readers name everything that gets the focus, be it only for a moment.
TEST (CDlg, leadsTheFocusStraightToThePage)
{
    const UiDriver user;
    tell ("Log", "A note");
    runWizard (user,
               [] (UiWindow& wizard)
               {
                   // Collects the names in the order in which the focus passes, so a stop on the
                   // way shows up as an extra entry.
                   std::string named;
                   // The window is the context of the connection, which therefore ends with it.
                   QObject::connect (qApp, &QApplication::focusChanged, wizard.widget (),
                                     [&named] (QWidget*, QWidget* now)
                                     {
                                         // There is no widget when the focus leaves the program,
                                         // and then no name to add.
                                         if (auto* const control = QAccessible::queryAccessibleInterface (now))
                                             named += control->text (QAccessible::Name).toStdString () + "; ";
                                     });
                   wizard.bringToFront ();
                   wizard.press ("First");
                   wizard.key (Qt::Key_Tab);
                   // Forgets the stops made on the way to "Next", which are not what is tested.
                   named.clear ();
                   wizard.key (Qt::Key_Space); // at "Next", which the last page does not have
                   // "Next" vanishes while it has the focus. If it were hidden before the focus is
                   // moved, Qt would pass the focus to some neighbour first, and its name would be
                   // read out.
                   EXPECT_EQ (std::exchange (named, ""), "Finish; ");
                   wizard.key (Qt::Key_Space);
                   EXPECT_EQ (std::exchange (named, ""), "One; Messages; ") << "the step that is at work";
                   wizard.end ();
               });
    tell ("Log", "");
}

// A list that opened before the wizard would be hidden behind it.
TEST (CDlg, keepsTheListOfItsCallsAboveIt)
{
    const UiDriver user;
    tell ("Debug", "yes");
    runWizard (user,
               [&user] (UiWindow& wizard)
               {
                   // Gives the list time to open, as it comes after the wizard.
                   wizard.wait (50);
                   const auto lists = QApplication::topLevelWidgets ();
                   const auto list =
                       std::ranges::find_if (lists, [] (QWidget* one) { return dynamic_cast<CDebugDlg*> (one); });
                   // Ends this action at once if there is no list, since the lines below use it.
                   ASSERT_TRUE (list != lists.end ());
                   EXPECT_TRUE ((*list)->isVisible ());
                   // A window stays above its transient parent, so this tie keeps the list in
                   // front of the wizard.
                   EXPECT_EQ ((*list)->windowHandle ()->transientParent (), wizard.widget ()->windowHandle ());
                   (*list)->findChild<QCheckBox*> ()->setChecked (true);
                   quit (user, wizard);
               });
    // Read after the run, when the tick set above has been written to the settings.
    EXPECT_EQ (CwReg::GetUInt32 ("HKCU\\Software\\Morvane\\Velantis\\Quickwatch", "ShowInitpageFalse"), 1u)
        << "how it was left";
    tell ("Debug", "");
}

TEST (CDlg, worksWithoutAnyPage)
{
    const UiDriver user;
    user.expect ("Bare",
                 [&] (UiWindow& wizard)
                 {
                     // The definition has no page of its own, so "Finish" is there from the start
                     // and has to work again after the first time.
                     wizard.press ("Finish");
                     wizard.press ("Finish"); // the script has answered that it starts anew
                     quit (user, wizard);
                 });
    EXPECT_EQ (CDlg (definition ("bare")).run (), UiDialog::Cancel);
}

TEST (CDlg, takesWhatIsTypedAtOnceForItsFirstField)
{
    const UiDriver user;
    tell ("Asks", "yes");
    user.expect ("Bare",
                 [] (UiWindow& wizard)
                 {
                     // Typed without clicking or tabbing first, so the field must already have the
                     // focus, and no letter may get lost.
                     wizard.type ("Bert");
                     EXPECT_EQ (wizard.find<QLineEdit> ()->text (), QStringLiteral ("Bert"));
                     wizard.end ();
                 });
    CDlg (definition ("bare")).run ();

    tell ("Asks", "nothing"); // its field is disabled
    user.expect ("Bare",
                 [] (UiWindow& wizard)
                 {
                     // A disabled field can't take the focus. It goes to a button instead of
                     // nowhere, so that the keyboard still works.
                     EXPECT_TRUE (dynamic_cast<QAbstractButton*> (wizard.focus ())) << "for the blank key";
                     wizard.end ();
                 });
    CDlg (definition ("bare")).run ();
    tell ("Asks", "");
}

TEST (CDlg, endsWithoutAWordWhereTheScriptDoesNotWantTo)
{
    const UiDriver user;
    tell ("Start", "no");
    // No window is announced: the script declines at the start, and the run has to end without
    // showing one, with the same result as after quitting.
    EXPECT_EQ (CDlg (definition ("steps")).run (), UiDialog::Cancel);
}
}
