/*
 * A script builds a tree with "May" and "June" under "Reports" and opens a dialog on it, a
 * simulated user works in that dialog, and the text the script returns is compared. The user's
 * action is queued before runDialog, because the dialog holds up the script until it closes.
 */
#include "dialogs/runDialog.h"
#include "driver/UiDriver.h"
#include "platform/ui/UiReportList.h"

#include <gtest/gtest.h>

namespace
{
std::string ask (std::string_view more)
{
    return "TREE t\nINTEGER n = t.Insert (\"Reports\")\nt.Insert (\"May\", , n)\nt.Insert (\"June\", , n)\n"
           "RETURN (\"\" & ExplorerDlg (t, \"\", { \"\", \"Month\", \"1\" }" +
           std::string (more) + "))";
}
}

TEST (ExplorerDlg, givesWhatIsMarked)
{
    const UiDriver user;
    constexpr char marked[] =
        ", { \"Reports\\June\", \"1\", \"\" }, \"Documents\", \"Which?\", ccExplorerSelectInList, \"\", 0, 1";
    user.expect ("Documents",
                 [] (UiWindow& window)
                 {
                     // The script's own list has June marked from the start, so Space takes June's
                     // mark away and gives May one. That is why only May stands in the answer.
                     window.choose ("Reports");
                     auto& list = *window.find<UiReportList> ();
                     EXPECT_TRUE (list.isVisible ());
                     window.choose ("May");
                     window.key (Qt::Key_Space);
                     window.choose ("June");
                     window.key (Qt::Key_Space);
                     window.press ("OK");
                 });
    EXPECT_EQ (runDialog (ask (marked)), "3|||||||Reports\\\\May|1|");

    user.expect ("Documents", [] (UiWindow& window) { window.key (Qt::Key_Escape); });
    EXPECT_EQ (runDialog (ask (marked)), "3|||||||||");
    user.expect ("Documents", [] (UiWindow& window) { window.widget ()->close (); });
    EXPECT_EQ (runDialog (ask (marked)), "3|||||||||");
}
