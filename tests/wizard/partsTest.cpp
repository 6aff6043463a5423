// Parts of the wizard's window that are easier to look at alone.
#include "driver/UiDriver.h"
#include "wizard/CDebugDlg.h"
#include "wizard/frame/CWizardBar.h"
#include "wizard/frame/CWizardButton.h"
#include "wizard/frame/CuWizardPictures.h"
#include "wizard/pages/action/CuActionList.h"
#include "wizard/pages/log/CuLogRows.h"

#include "archive/CwCompRes.h"
#include "platform/ui/text.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>
#include <QPlainTextEdit>

#include <array>

namespace
{
// Tests three pieces of the wizard's window apart from the rest: the bar with its buttons, the
// dialog that lists calls, and the rules for choosing an action. The helper here packs a blank
// white BMP of a given size under one number, so that the bar gets its pictures from memory and no
// file is needed. The bar and the dialog are real widgets, shown and then asked what can be seen;
// the actions are plain data that go through the functions of CuStuff.
CwCompRes::Bitmap picture (std::uint32_t number, QSize size)
{
    QImage image (size, QImage::Format_RGB888);
    image.fill (Qt::white);
    QBuffer buffer;
    buffer.open (QIODevice::WriteOnly);
    image.save (&buffer, "BMP");
    return {.ids = {number}, .file = buffer.data ().toStdString ()};
}

// More pages than there is room for: the current one and the next are seen, whole.
TEST (CWizardBar, showsWhereTheUserIs)
{
    const UiDriver user;
    CwCompRes resources;
    resources.bitmaps = {picture (CuWizardPictures::BarTop, {216, 8}), picture (100, {40, 28})};
    CuWizardPictures pictures;
    EXPECT_TRUE (pictures.Add (resources, std::array {CuWizardPictures::BarTop + 0, 100}));
    CWizardBar bar (nullptr, pictures);
    bar.resize (216, 449);
    bar.show ();

    // How many buttons fit follows from the height of 449 and the picture sizes given above, so
    // whoever changes those must change the room too.
    constexpr int count = 20, room = 12;
    // One bar is used for all the steps, so their order counts. With rows 0 to 11 in view, 11 is
    // the last that fits and its successor forces a move; 19 is the end of the list, and 5 and 0
    // must bring earlier rows back.
    for (const int current : {0, 11, 12, 19, 5, 0})
    {
        std::vector<CWizardBar::Row> rows;
        for (int i = 0; i < count; ++i)
            rows.push_back ({100, std::to_string (i),
                             i < current    ? CWizardBar::Row::Place::Done
                             : i == current ? CWizardBar::Row::Place::Current
                                            : CWizardBar::Row::Place::ToCome});
        bar.SetRows (rows, 100);
        int seen = 0;
        for (const CWizardButton* const button : bar.Buttons ())
            if (button->isVisible ())
            {
                ++seen;
                EXPECT_TRUE (bar.rect ().contains (button->geometry ()));
            }
        EXPECT_EQ (seen, room) << current;
        EXPECT_TRUE (bar.Buttons ()[current]->isVisible ()) << current;
        // The last row has no successor: for 19, the smaller of 20 and 19 is 19, and the current
        // button is looked at again.
        EXPECT_TRUE (bar.Buttons ()[std::min (current + 1, count - 1)]->isVisible ()) << current;
    }
}

TEST (CDebugDlg, listsTheLastCallFirst)
{
    const UiDriver user;
    CDebugDlg dialog (nullptr);
    ASSERT_TRUE (dialog.present ());
    dialog.AddEntry ("VxepInit ()");
    dialog.AddEntry ("VxepInitPage_Name (false, false, \"\", \"\")");
    dialog.AddEntry ("VxepInitPage_Name (true, false, \"\", \"\")");
    const UiWindow window (&dialog);
    // Three calls were added but two lines are expected: a call to the same function as the one
    // before takes its place and keeps the number 2.
    EXPECT_TRUE (window.shows ("2: VxepInitPage_Name (true, false, \"\", \"\")\n1: VxepInit ()"));
    // The bracket belongs to the search, because the line that stays has a "false" too, as its
    // second argument.
    EXPECT_FALSE (window.shows ("(false"));
    dialog.end (0);
}

TEST (CuActionList, passesOverWhatCannotBeChosen)
{
    std::vector<WizardAction> actions (4);
    actions[0].headerLine = "Some";
    actions[1].isActive = false;
    actions[0].label = "&One";
    actions[1].label = "Two && two";
    const std::vector<CuActionEntry> entries = CuStuff::ListActions (actions); // heading, one, two, three, four
    EXPECT_EQ (CuStuff::ActionBoxText (entries[0]), "--- Some ---------");
    EXPECT_EQ (CuStuff::ActionBoxText (entries[1]), "One");
    // Brackets mark an action that is not active. A doubled "&" stands for one real character,
    // while the single one in "&One" is dropped.
    EXPECT_EQ (CuStuff::ActionBoxText (entries[2]), "( Two & two )");
    struct Case
    {
        int previous, wanted, found;
    };
    // Entry 0 is the heading and entry 2 is not active, so the search goes on in the direction of
    // the move: from 1 to 2 ends at 3, from 3 to 2 ends at 1. Above the heading there is nothing,
    // so from 1 to 0 stays at 1. Wanting -1 chooses nothing.
    for (const Case& example : {Case {-1, 0, 1}, {1, 2, 3}, {3, 2, 1}, {1, 0, 1}, {-1, -1, -1}, {1, 4, 4}})
        EXPECT_EQ (CuStuff::NearestAction (entries, example.previous, example.wanted), example.found)
            << example.previous << " to " << example.wanted;
    actions = {};
    EXPECT_EQ (CuStuff::NearestAction (CuStuff::ListActions (actions), 0, 0), -1);
}
}
