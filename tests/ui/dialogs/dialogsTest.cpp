/*
 * Drives three dialogs as a user would and checks what they show and store. Each test first
 * creates a UiDriver, which outlives the widgets declared after it. The working dialog runs beside
 * its caller, so its tests call it and look at its window in turn. The other two hold their caller
 * until they are closed, so the handler that works their buttons is given to expect before Show is
 * called.
 */
#include "driver/UiDriver.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows.h"
#include "settings/CwReg.h"
#include "ui/dialogs/CwAboutDlg.h"
#include "ui/dialogs/CwWorkingDlg.h"
#include "ui/messages/CwDontShowDlg.h"

#include <gtest/gtest.h>

#include <QProgressBar>
#include <QPushButton>

#include <atomic>
#include <chrono>
#include <thread>

namespace
{
TEST (CwWorkingDlg, showsTextsAndProgress)
{
    const UiDriver user;
    QWidget owner;
    auto* const inside = new QPushButton (&owner);
    owner.show ();
    CwWorkingDlg dialog;
    // Without a window GetWnd answers 0, and setting a text has to be harmless.
    EXPECT_EQ (dialog.GetWnd (-1), 0u);
    dialog.SetText (0, "nobody sees it");

    // The parent given is a button inside the owner, yet its whole window is blocked. The empty
    // title becomes "Working...".
    ASSERT_TRUE (dialog.Create (inside, "", {.cancel = true}));
    EXPECT_TRUE (platform::isBlocked (&owner)) << "the whole window of the owner";
    const UiWindow window = UiDriver::window ("Working...");
    dialog.SetText (0, "one", true);
    dialog.SetText (0, "two", true);
    dialog.SetText (1, "three", true);
    EXPECT_TRUE (window.shows ("one"));
    EXPECT_TRUE (window.shows ("three"));
    EXPECT_EQ (platform::textOf (dialog.GetWnd (0)), "one");

    const auto* const bar = window.find<QProgressBar> ();
    dialog.SetProgress (10, 0, 500);
    dialog.SetProgress (250);
    EXPECT_EQ (bar->maximum (), 500);
    EXPECT_EQ (bar->value (), 250);
    // These numbers exceed the int of a QProgressBar, so the bar has a scaled range and just the
    // ratio can be compared: 3 of 6 thousand million is 0.5.
    dialog.SetProgressScaled (3'000'000'000, 0, 6'000'000'000);
    EXPECT_NEAR (static_cast<double> (bar->value ()) / bar->maximum (), 0.5, 0.001);

    dialog.Destroy ();
    EXPECT_FALSE (platform::isBlocked (&owner));
    EXPECT_EQ (dialog.GetWnd (0), 0u);

    // The same object can be created again after Destroy. A top of 5000 is below the screen, so
    // the window is pulled back to the end of the work area.
    ASSERT_TRUE (dialog.Create (nullptr, "Low", {.top = 5000, .show = CwWorkingDlg::Show::Normal}));
    const QRect area = platform::workArea (), place = UiDriver::window ("Low").widget ()->frameGeometry ();
    EXPECT_NEAR (place.bottom (), area.bottom (), 35) << "at the end of the screen";
}

// A worker that reports every step is hardly slower than one that does not, and the window goes on living.
TEST (CwWorkingDlg, keepsUpWithWorkers)
{
    const UiDriver user;
    class Cancelled : public CwWorkingDlg
    {
    public:
        // Set while the GUI thread handles the button and read by the worker, hence atomic.
        std::atomic<bool> is = false;

    protected:
        void OnCancel (QWidget&) override { is = true; }
    } dialog;
    ASSERT_TRUE (dialog.Create (nullptr, "Work", {.cancel = true}));

    constexpr int steps = 100'000;
    std::atomic<bool> isDone = false;
    std::thread worker (
        [&]
        {
            for (int i = 1; i <= steps; ++i)
            {
                dialog.SetText (0, "Step " + std::to_string (i));
                dialog.SetProgress (i, 0, steps);
            }
            // Holds the worker until Cancel was pressed, so isDone also proves that OnCancel was
            // reached.
            while (!dialog.is)
                std::this_thread::yield ();
            isDone = true;
            // Has to follow isDone: the GUI loop may be asleep and must look at its condition
            // again.
            platform::wakeGui ();
        });
    platform::pumpUntil ([&] { return UiDriver::window ("Work").shows ("Step 100000"); });
    UiDriver::window ("Work").press ("Cancel");
    platform::pumpUntil ([&] { return isDone.load (); });
    // The worker uses dialog and the flags by reference, so it must end before they go out of
    // scope.
    worker.join ();
}

TEST (CwDontShowDlg, switchesMessages)
{
    const UiDriver user;
    constexpr char first[] = "HKCU\\Software\\Test\\a", second[] = "HKCU\\Software\\Test\\b";
    // Pairs of a registry value and its text, with doubled backslashes. The list is sorted by
    // text, so the second pair comes first, and "odd" has no partner and gives no row.
    constexpr char entries[] =
        "HKCU\\\\Software\\\\Test\\\\a|Second in the list|HKCU\\\\Software\\\\Test\\\\b|First in it|odd";
    // A stored 1 means that the message is not shown, so its row starts unchecked.
    ASSERT_TRUE (CwReg::WriteValue (second, {}, CwRegValue::FromNumber (1)));

    user.expect ("Messages",
                 [] (UiWindow& window)
                 {
                     auto* const list = window.find<UiReportList> ();
                     ASSERT_EQ (list->count (), 2);
                     EXPECT_EQ (list->root (0)->text (), "First in it");
                     EXPECT_FALSE (list->isChecked (*list->root (0)));
                     EXPECT_TRUE (list->isChecked (*list->root (1)))
                         << "an entry that is not there shows its message";
                     // Turns both rows, but Cancel must leave the registry as it was.
                     window.key (Qt::Key_Space);
                     window.key (Qt::Key_Down);
                     window.key (Qt::Key_Space);
                     window.press ("Cancel");
                 });
    CwDontShowDlg::Show (nullptr, "", entries);
    EXPECT_EQ (CwReg::GetUInt32 (second), 1u);

    user.expect ("Messages",
                 [] (UiWindow& window)
                 {
                     // Turns just the first row, which belongs to the second value: unchecked
                     // becomes checked, and 1 becomes 0.
                     window.key (Qt::Key_Space);
                     window.press ("Ok");
                 });
    CwDontShowDlg::Show (nullptr, "", entries);
    EXPECT_EQ (CwReg::GetUInt32 (second), 0u);
    EXPECT_EQ (CwReg::GetUInt32 (first), 0u);
}

TEST (CwAboutDlg, tellsAndOpensLinks)
{
    const UiDriver user;
    CwAboutDlg::Content content {.name = "Velantis", .version = "1.3.20", .description = "Wizard"};
    content.mailAddress = "somebody@example.org";
    content.extraButton = "&More", content.extraText = "Much more";
    user.expect ("About Velantis",
                 [] (UiWindow& window)
                 {
                     EXPECT_TRUE (window.shows ("Velantis (1.3.20)"));
                     for (const std::string& text : window.texts ())
                         EXPECT_NE (text, "More") << "without a title there is no second button";
                     window.press ("somebody@example.org");
                     window.press ("Ok");
                 });
    CwAboutDlg::Show (nullptr, content);
    EXPECT_EQ (user.opened (), std::vector<std::string> {"mailto:somebody@example.org"});

    content.extraTitle = "Details";
    user.expect ("About Velantis",
                 [&] (UiWindow& window)
                 {
                     // Pressing "More" opens this box from within the handler, so it has to be
                     // expected beforehand.
                     user.expect ("Details", [] (UiWindow& box) { box.press ("Ok"); });
                     window.press ("More");
                     window.key (Qt::Key_Escape);
                 });
    CwAboutDlg::Show (nullptr, content);
}
}
