/*
 * Checks the tools around windows: placement and remembered state, trees, lists, button pictures,
 * help, the folder and file dialogs and background looks at the disk. They run on real Qt widgets,
 * with settings kept in the registry and files made on drive C:. Each test creates its UiDriver
 * before anything else. For a dialog that holds its caller, a handler is given to expect first,
 * and a box that opens from within such a handler is expected inside it, before the key or button
 * that brings it up.
 */
#include "drawing/CuButtonBitmaps.h"
#include "driver/UiDriver.h"
#include "messages.h"
#include "platform/desktop/guiThread.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/names.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/text.h"
#include "settings/CwReg.h"
#include "ui/dialogs/CuBrowseForFolder.h"
#include "ui/dialogs/CuDiskLook.h"
#include "ui/dialogs/CuFileDialog.h"
#include "ui/fields/CuComboList.h"
#include "ui/messages/CuHelp.h"
#include "ui/state/CuTreeView.h"
#include "ui/state/CuWindowState.h"
#include "ui/windows/CuScreen.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QComboBox>
#include <QFontMetricsF>
#include <QHeaderView>
#include <QLineEdit>
#include <QPainter>
#include <QProgressBar>
#include <QScreen>
#include <QTest>

#include <filesystem>
#include <thread>

namespace
{
// Shared by the tests of placements, columns and trees, which store their values below it.
constexpr char key[] = "HKCU\\Software\\Test\\State";
using Texts = std::vector<std::string>;

TEST (CuScreen, placesWindows)
{
    const UiDriver user; // 1280 by 1024
    // Half of the 1280 pixels is 640, which wins over a smaller second argument, while a larger
    // one counts up to the width of the screen. With 0 as second argument the result is 800
    // instead.
    EXPECT_EQ (CuFitWidth (0.5, 0), 800);
    EXPECT_EQ (CuFitWidth (0.5, 300), 640);
    EXPECT_EQ (CuFitWidth (0.5, 5000), 1280);

    QWidget owner;
    owner.setGeometry (900, 700, 300, 200);
    owner.show ();
    UiDialog dialog (&owner);
    // The owner's centre is near x = 1050, so a dialog 400 wide starts near 850 and still fits.
    // One of 700 would end at 1400 and is moved left to 580. One of 2000 can't fit at all and
    // starts at 0, so that its left edge stays in sight.
    CuCenterWindow (dialog, {400, 100}, false);
    EXPECT_NEAR (dialog.x () + 200, owner.frameGeometry ().center ().x (), 1);
    CuCenterWindow (dialog, {700, 100}, false);
    EXPECT_EQ (dialog.x () + 700, 1280) << "kept on the screen";
    CuCenterWindow (dialog, {2000, 100}, false);
    EXPECT_EQ (dialog.x (), 0);
    // A minimized owner gives no useful centre, so the screen's is taken: (1280 - 300) / 2 = 490
    // and (1024 - 200) / 2 = 412.
    owner.showMinimized ();
    CuCenterWindow (dialog, {300, 200}, false);
    EXPECT_EQ (dialog.pos (), QPoint (490, 412));

    const platform::TextMeasure measure (platform::messageFont ());
    EXPECT_GT (CuWidestLine (CuWrapLines ("a\tb\tc", measure, 500), measure), 160) << "tabs need their room";
    // A hundred equal letters make small errors visible: being wrong by a fiftieth of a pixel for
    // each letter would already add up to 2 pixels. Wide and narrow letters are both tried.
    for (const char letter : {'W', 'i', '_'})
        EXPECT_NEAR (measure.width (std::string (100, letter)),
                     QFontMetricsF (measure.font ()).horizontalAdvance (QString (100, QLatin1Char (letter))), 1);
}

// The menu of a field is the toolkit's own.
TEST (ToolkitTexts, speakTheLanguageOfTheProgram)
{
    const UiDriver user;
    CuSetLanguage (CuGerman);
    QLineEdit edit;
    QString menu;
    // A separator has an empty text, so groups of entries end up divided by "||" in the joined
    // string.
    for (const QAction* const item : edit.createStandardContextMenu ()->actions ())
        menu += item->text ().section (u'\t', 0, 0) + u'|'; // without the keys, which are the desktop's
    // The marks of the access keys are removed, since only the words are compared.
    EXPECT_EQ (platform::fromQt (menu.remove (u'&')),
               "Rückgängig|Wiederholen||Ausschneiden|Kopieren|Einfügen|Löschen||Alles auswählen|");
}

// Placements go through the registry: SaveWindowPlacement writes a rectangle, and
// RestoreWindowPlacement reads it, fits it to the present screen, reports it in place and also
// sizes the window it is given. The steps build on each other, as both the stored values and the
// size of window carry over to the next one.
TEST (CuWindowState, remembersPlacements)
{
    const UiDriver user;
    UiDialog window (nullptr, UiDialog::Sizable | UiDialog::MaximizeBox);
    window.resize (300, 200);
    QRect place;
    CuShow shown = CuShow::Normal;
    const auto restore = [&] (CuStuff::Placement mode, CuShow how = CuShow::Normal)
    { return CuStuff::RestoreWindowPlacement (key, place, window, mode, how, &shown); };
    // Nothing is stored yet, so the answer is false, but place is still filled in: centred on a
    // screen 1280 wide, hence 640.
    EXPECT_FALSE (restore (CuStuff::Placement::SizeTooElseCentred));
    EXPECT_NEAR (place.center ().x (), 640, 1);

    struct Case
    {
        QRect stored;
        QPoint place;
    };
    // The stored size is kept in all three cases. Of the second rectangle just 40 by 24 pixels
    // would be on the screen, so it moves to the corner. The third keeps its negative position.
    const Case cases[] = {
        {{100, 50, 400, 300}, {100, 50}},
        {{1240, 1000, 400, 300}, {0, 0}}, // hardly anything would be seen
        {{-300, 10, 200, 300}, {-300, 10}},
    };
    for (const Case& test : cases)
    {
        ASSERT_TRUE (CuStuff::SaveWindowPlacement (key, window, test.stored));
        EXPECT_TRUE (restore (CuStuff::Placement::SizeToo));
        EXPECT_EQ (place, QRect (test.place, test.stored.size ()));
    }
    // Restoring the last case has sized the window itself to 200 by 300, so that is its size now
    // and no longer the 300 by 200 from the start.
    EXPECT_TRUE (restore (CuStuff::Placement::PositionOnly));
    EXPECT_EQ (place.size (), QSize (200, 300)) << "that of the window";
    ASSERT_TRUE (CuStuff::SaveWindowPlacement (key, window, {10, 20, 5000, 4000}));
    EXPECT_TRUE (restore (CuStuff::Placement::SizeToo));
    EXPECT_EQ (place, QRect ({10, 20}, window.screen ()->size ())) << "the larger screen is gone";
    // The placement is marked as coming from a larger screen, so it is moved in until it fits:
    // 1280 - 400 = 880 and 1024 - 300 = 724. The size does not change.
    ASSERT_TRUE (CuStuff::SaveWindowPlacement (key, window, {1000, 900, 400, 300}));
    ASSERT_TRUE (CuRegSetStr (key, "Screen", "1920x1200"));
    EXPECT_TRUE (restore (CuStuff::Placement::SizeToo));
    EXPECT_EQ (place, QRect (880, 724, 400, 300)) << "wholly on the smaller one";

    // What is saved is the rectangle with its frame, so restoring has to take the frame off again.
    // Otherwise a window would grow each time it is closed and opened.
    window.show ();
    ASSERT_TRUE (CuStuff::SaveWindowPlacement (key, window, window.frameGeometry ()));
    UiDialog next (nullptr, UiDialog::Sizable);
    CuStuff::RestoreWindowPlacement (key, place, next, CuStuff::Placement::SizeToo, CuShow::Hide);
    EXPECT_EQ (next.size (), window.size ()) << "whatever frame the desktop had put around it";
    window.hide ();

    // The stored state comes back through shown, but a caller who wants the window hidden gets it
    // hidden, whatever is stored.
    ASSERT_TRUE (CuRegSetStr (key, "State", "Max"));
    EXPECT_TRUE (restore (CuStuff::Placement::SizeToo));
    EXPECT_EQ (shown, CuShow::Maximized);
    EXPECT_TRUE (restore (CuStuff::Placement::SizeToo, CuShow::Hide));
    EXPECT_EQ (shown, CuShow::Hide);

    UiDialog large (nullptr, UiDialog::Sizable | UiDialog::MaximizeBox);
    CuStuff::RestoreWindowPlacement (key, place, large, CuStuff::Placement::SizeToo, CuShow::Normal, &shown);
    large.setWindowState (Qt::WindowMaximized);
    large.show ();
    // A maximized window must save the place it returns to, not the whole screen. normalGeometry
    // leaves out the frame, which the earlier save included, so the margins are added here.
    ASSERT_TRUE (
        CuStuff::SaveWindowPlacement (key, large, large.normalGeometry ().marginsAdded (platform::frameOf (&large))));
    EXPECT_TRUE (restore (CuStuff::Placement::SizeToo));
    EXPECT_EQ (place.topLeft (), large.normalGeometry ().topLeft ()) << "closed as it had opened";
    large.hide ();

    // A numbered dialog has its own place as soon as it was stored there, unless another dialog took its number.
    std::string use, own;
    // The number becomes eight hexadecimal digits in the name of the dialog's own key. As nothing
    // is stored there yet, use still names the common key, and it turns to own after the save
    // below.
    ASSERT_TRUE (CuStuff::DialogStateKey (key, 0x1F, 5, use, own));
    EXPECT_EQ (use, key);
    EXPECT_EQ (own, std::string (key) + "\\Dialog_0000001F");
    ASSERT_TRUE (CuStuff::SaveWindowPlacement (own, window, {1, 2, 3, 4}));
    ASSERT_TRUE (CuStuff::DialogStateKey (key, 0x1F, 5, use, own));
    EXPECT_EQ (use, own);
    EXPECT_TRUE (CuStuff::HasWindowPlacement (own));
    // The same number with 6 instead of 5 counts as another dialog, and asking for its key drops
    // the placement stored for the first one.
    ASSERT_TRUE (CuStuff::DialogStateKey (key, 0x1F, 6, use, own));
    EXPECT_FALSE (CuStuff::HasWindowPlacement (own));

    ASSERT_TRUE (CuStuff::SaveWindowPlacement (own, window, {1, 2, 3, 4}));
    // With true the placements of numbered dialogs below the key are cleared as well.
    EXPECT_TRUE (CuStuff::ClearWindowPlacement (key, true));
    EXPECT_FALSE (CuStuff::HasWindowPlacement (key));
    EXPECT_FALSE (CuStuff::HasWindowPlacement (own));
}

TEST (CuWindowState, remembersColumns)
{
    const UiDriver user;
    UiReportList list;
    const std::string titles[] = {"a", "b", "c"};
    list.setColumns (titles);
    // A stretched last section would take a width of its own, and the widths set below could not
    // be compared.
    list.header ()->setStretchLastSection (false);
    const auto widths = [&] {
        return std::vector {list.columnWidth (0), list.columnWidth (1), list.columnWidth (2)};
    };
    const auto set = [&] (std::vector<int> values)
    {
        for (int i = 0; i < 3; ++i)
            list.setColumnWidth (i, values[static_cast<std::size_t> (i)]);
    };
    set ({70, 80, 90});
    ASSERT_TRUE (CuStuff::ListViewSaveColumns (list, key));
    // Other widths are set before loading, so that 70, 80 and 90 can only come from the registry.
    set ({100, 100, 100});
    bool all = false;
    EXPECT_TRUE (CuStuff::ListViewLoadColumns (list, key, &all));
    EXPECT_TRUE (all);
    EXPECT_EQ (widths (), (std::vector {70, 80, 90}));

    // Each column has a value named by its index. Loading ends at the first one missing: column 0
    // gets its 70, and column 2 keeps 100 although its 90 is still stored.
    ASSERT_TRUE (CwReg::DeleteValue (key, "1"));
    set ({100, 100, 100});
    EXPECT_FALSE (CuStuff::ListViewLoadColumns (list, key, &all));
    EXPECT_FALSE (all);
    EXPECT_EQ (widths (), (std::vector {70, 100, 100}));

    // Answers true if the list is sorted upwards after the call.
    const auto sort = [&list] (int column, bool isClick)
    {
        CuStuff::ListViewSetSortColumn (list, column, isClick);
        return !list.isDescending ();
    };
    EXPECT_TRUE (sort (1, true));
    EXPECT_FALSE (sort (1, true)) << "the second click turns the order";
    EXPECT_FALSE (sort (1, false)) << "a list that is filled anew keeps it";
    // Another column starts upwards again, whatever the order of the last one was.
    EXPECT_TRUE (sort (2, true));

    std::vector<bool> clicks;
    list.headerClicked = [&] (int clicked) { clicks.push_back (sort (clicked, true)); };
    list.show ();
    // All three clicks hit column 0, which is 70 wide. The list was sorted by column 2 before, so
    // the first click sorts upwards and the next two turn the order.
    for (int i = 0; i < 3; ++i)
        QTest::mouseClick (list.header ()->viewport (), Qt::LeftButton, {}, {20, 5});
    EXPECT_EQ (clicks, (std::vector {true, false, true})) << "as the user does it";

    // The first two columns take 170 of the 800 pixels and the last fills the rest. Its own width
    // of 100 is what must be saved, or the list would come back with a huge column. The last check
    // shows that saving leaves the stretching on.
    list.resize (800, 200);
    list.header ()->setStretchLastSection (true);
    EXPECT_GT (list.columnWidth (2), 500);
    ASSERT_TRUE (CuStuff::ListViewSaveColumns (list, key));
    EXPECT_EQ (CwReg::GetUInt32 (key, "2"), 100u) << "without what it fills";
    EXPECT_GT (list.columnWidth (2), 500);
}

// Builds the tops "a|b" and "c", each with "x" and "y", and a "leaf" below each of these. The
// comparison with 'c' serves as index 0 or 1, so a top is inserted for its first child and found
// again for the second. The bar in "a|b" is there because saved paths use it as separator.
void fill (UiTree& tree)
{
    for (const char* const top : {"a|b", "c"})
        for (const char* const below : {"x", "y"})
            tree.insert (
                tree.insert (tree.root (*top == 'c') ? tree.root (*top == 'c') : tree.insert (nullptr, top), below),
                "leaf");
}

TEST (CuWindowState, remembersTrees)
{
    const UiDriver user;
    UiTree tree;
    fill (tree);
    ASSERT_EQ (tree.topLevelItemCount (), 2);
    tree.setOpen (*tree.root (), true);
    tree.setOpen (*tree.root ()->item (1), true);
    // This "Leaf" differs from its neighbour "leaf" in nothing but case, so restoring the
    // selection must compare exactly.
    tree.setCurrentItem (tree.insert (tree.root ()->item (1), "Leaf"));
    const std::vector<UiTreeItem*> marked {tree.root (1)};
    CuStuff::TreeSaveState (tree, nullptr, key, CuStuff::SaveExpanded | CuStuff::SaveSelected, &marked);
    // A bar inside a text is written with a backslash before it, which tells it from the bar
    // between two levels. The inner node is listed before its parent.
    EXPECT_EQ (CwReg::GetMultiString (key, "ExpandedNodes2"), (Texts {"a\\|b|y", "a\\|b"}));

    UiTree other;
    fill (other);
    const UiTreeItem* const chosen = other.insert (other.root ()->item (1), "Leaf"); // beside "leaf"
    std::vector<UiTreeItem*> found;
    // The tree is a new one, so items are found by their texts. The nodes come back expanded,
    // "Leaf" becomes current and the marked "c" is handed over in found.
    EXPECT_TRUE (CuStuff::TreeRestoreState (other, nullptr, key, 0, &found));
    EXPECT_TRUE (other.root ()->item (1)->isExpanded ());
    EXPECT_FALSE (other.root ()->item (0)->isExpanded ());
    EXPECT_EQ (other.current (), chosen);
    EXPECT_EQ (found, std::vector {other.root (1)});
    // A key without a saved state gives false.
    EXPECT_FALSE (CuStuff::TreeRestoreState (other, nullptr, "HKCU\\Software\\None"));
}

TEST (CuTreeView, walksAndChanges)
{
    const UiDriver user;
    UiTree tree;
    CuTreePathIndex paths (tree, '\\', true);
    int made = 0;
    const auto count = [&] (UiTreeItem&, std::string_view) { ++made; };
    // Makes whatever is missing along the path and calls count for each new item, here for "C:",
    // "Windows" and "Bin". The backslash at the end adds no empty item, and the same path in other
    // case finds the same item, so made stays at 3.
    UiTreeItem* const bin = paths.Insert ("C:\\Windows\\Bin\\", 0, 0, count);
    EXPECT_EQ (paths.Insert ("c:\\windows\\BIN", 0, 0, count), bin);
    EXPECT_EQ (made, 3);
    EXPECT_EQ (CuStuff::TreeItemPath (*bin, '\\'), "C:\\Windows\\Bin");
    // The two leading backslashes belong to the name of the server and do not separate empty
    // levels.
    UiTreeItem* const share = paths.Insert ("\\\\server\\share", 0, 0, count);
    EXPECT_EQ (share->parentItem ()->text (), "\\\\server");

    CuStuff::TreeSelectPath (tree, "C:\\windows", '\\');
    EXPECT_EQ (tree.current ()->text (), "Windows");
    bool wrapped = false;
    // The share is the last item of the tree, so the next one is the first again, and wrapped
    // reports that. Going back from the first item leads to the share in the same way.
    EXPECT_EQ (CuStuff::TreeNextItem (tree, *share, wrapped), tree.root ());
    EXPECT_TRUE (wrapped);
    EXPECT_EQ (CuStuff::TreePrevItem (tree, *tree.root (), wrapped), share);

    int told = 0;
    tree.expanded = [&] (UiTreeItem&, bool) { ++told; };
    CuStuff::TreeExpandAll (tree, nullptr, CuStuff::TreeAction::Collapse);
    CuStuff::TreeExpandAll (tree, nullptr, CuStuff::TreeAction::Expand);
    // Three items have children: "C:", "Windows" and the server. Each of them has to be reported.
    EXPECT_GE (told, 3);
    tree.setCurrentItem (bin);
    // The current item is deleted, and as it has no neighbour, the selection goes to its parent.
    CuStuff::TreeDeleteItem (tree, *bin);
    EXPECT_EQ (tree.current ()->text (), "Windows");

    tree.expanded = [&] (UiTreeItem& item, bool open) // fetches the children anew
    {
        // takeChildren hands over the items, so they have to be deleted here.
        qDeleteAll (item.takeChildren ());
        if (open)
            tree.insert (&item, "Windows");
    };
    // The current "Windows" is deleted while its parent is filled anew. It has to be found again
    // by its path, as the old pointer is no longer valid.
    CuStuff::TreeRefreshRoot (tree);
    ASSERT_EQ (tree.root ()->childCount (), 1);
    EXPECT_EQ (tree.current (), tree.root ()->item (0));
}

TEST (CuComboList, keepsRecentEntries)
{
    const UiDriver user;
    QComboBox box;
    box.setEditable (true);
    // Enters a text as a user would and answers the whole list, newest first. It holds 2 entries
    // at most.
    const auto enter = [&] (const char* text)
    {
        box.setEditText (platform::toQt (text));
        CuStuff::ComboAddRecent (box, 2);
        Texts all;
        for (int i = 0; i < box.count (); ++i)
            all.push_back (platform::fromQt (box.itemText (i)));
        return all;
    };
    enter ("one");
    enter ("two");
    // A text entered twice in a row is listed once.
    EXPECT_EQ (enter ("two"), (Texts {"two", "one"}));
    // The comparison ignores case: "ONE" replaces "one", moves to the front and keeps the new
    // spelling. Then "three" pushes out "two", which is the oldest by now.
    EXPECT_EQ (enter ("ONE"), (Texts {"ONE", "two"}));
    EXPECT_EQ (enter ("three"), (Texts {"three", "ONE"}));
    EXPECT_TRUE (CuStuff::ComboSelectByText (box, "one"));
    EXPECT_FALSE (CuStuff::ComboSelectByText (box, "two"));
    // A long entry must not be cut off on its way through the list.
    const std::string whole (3000, 'x');
    EXPECT_EQ (enter (whole.c_str ()), (Texts {whole, "three"}));
}

TEST (CuButtonBitmaps, paintsThreePictures)
{
    const UiDriver user;
    const auto save = [] (const char* name, int width, int height, QColor color)
    {
        QImage picture (width, height, QImage::Format_RGB32);
        picture.fill (color);
        // One corner gets the transparent colour, so that painting can be checked for leaving it
        // out.
        picture.setPixelColor (0, 0, Qt::magenta);
        QByteArray data;
        QBuffer buffer (&data);
        buffer.open (QIODevice::WriteOnly);
        picture.save (&buffer, "BMP");
        ASSERT_TRUE (platform::replaceFile ({name}, data.toStdString ()));
    };
    save ("C:\\top.bmp", 10, 5, Qt::red);
    save ("C:\\bottom.bmp", 20, 5, Qt::blue);
    CuButtonBitmaps pictures;
    // Three pictures for top, middle and bottom, then the transparent colour: 16711935 is 255 *
    // 65536 + 255, full red and blue, the magenta of the corners. A missing picture makes Load
    // answer false, but the other two stay usable, and the widest gives the width.
    EXPECT_FALSE (pictures.Load ("C:\\\\top.bmp|C:\\\\none.bmp|C:\\\\bottom.bmp|16711935"));
    EXPECT_NE (takeMessages ().find ("Couldn't load bitmap file \"C:\\none.bmp\""), std::string::npos);
    EXPECT_EQ (pictures.Width (), 20);

    QImage canvas (30, 30, QImage::Format_RGB32);
    canvas.fill (Qt::white);
    QPainter painter (&canvas);
    // Paints from x = 2 over the height from 0 to 30: the top picture covers rows 0 to 4 and the
    // bottom one rows 25 to 29. Between them the canvas stays white, as there is no middle
    // picture.
    pictures.Paint (painter, 2, 0, 30);
    EXPECT_EQ (canvas.pixelColor (2, 0), QColor (Qt::white)) << "the transparent colour";
    EXPECT_EQ (canvas.pixelColor (3, 0), QColor (Qt::red));
    EXPECT_EQ (canvas.pixelColor (3, 10), QColor (Qt::white));
    EXPECT_EQ (canvas.pixelColor (20, 29), QColor (Qt::blue));

    save ("C:\\strip.bmp", 15, 4, Qt::green);
    ASSERT_TRUE (pictures.Load ("C:\\\\top.bmp|C:\\\\strip.bmp|C:\\\\bottom.bmp|16711935"));
    // The strip is 4 high and is repeated between the two ends. The canvas was not cleared, so
    // white at both transparent corners proves that the strip does not reach behind the end
    // pictures.
    pictures.Paint (painter, 2, 0, 30);
    EXPECT_EQ (canvas.pixelColor (3, 10), QColor (Qt::green));
    EXPECT_EQ (canvas.pixelColor (2, 0), QColor (Qt::white)) << "not the strip behind it";
    EXPECT_EQ (canvas.pixelColor (2, 25), QColor (Qt::white));
}

TEST (CuHelp, opensWhatTheDesktopKnows)
{
    const UiDriver user;
    // A topic of "." stands for the address itself, another one is appended to it, and a context
    // number becomes the last part of the path.
    CuStuff::ShowHelpTopic (nullptr, "https://help.example/start/", ".");
    CuStuff::ShowHelpTopic (nullptr, "https://help.example/start/", "page.htm");
    CuStuff::ShowHelp (nullptr, "https://help.example", CuStuff::HelpCommand::Context, "", 17);
    CuStuff::ShowHelpTopic (nullptr, "file:///etc/passwd", "."); // a path of the host, as its own programs write it
    // Drive Z: is the root of the host, so these spellings lead to the same file. The part after
    // "#" is kept, and "%77" is decoded to "w".
    CuStuff::ShowHelpTopic (nullptr, "file://Z:\\etc\\passwd#root", ".");
    CuStuff::ShowHelpTopic (nullptr, "file:///Z:/etc/passwd", ".");
    CuStuff::ShowHelpTopic (nullptr, "file://Z:\\etc\\pass%77d#root", ".");
    CuStuff::ShowHelpTopic (nullptr, "file:///Z:\\etc\\passwd", "."); // from "file:///%MainDir%passwd"
    CuStuff::ShowHelpTopic (nullptr, "file:///", ".");
    EXPECT_EQ (user.opened (), (Texts {"https://help.example/start/", "https://help.example/start/page.htm",
                                       "https://help.example/17", "file:///etc/passwd", "file:///etc/passwd#root",
                                       "file:///etc/passwd", "file:///etc/passwd#root", "file:///etc/passwd",
                                       "file:///"}));

    // The file really has "#" and "%20" in its name. Both must be encoded, "#" as "%23" and "%" as
    // "%25", or the desktop would look for a file "c" and a place in it.
    ASSERT_TRUE (platform::replaceFile ({"C:\\c#%20.htm"}, ""));
    CuStuff::ShowHelpTopic (nullptr, "file://C:\\", "c#%20.htm");
    EXPECT_TRUE (user.opened ().back ().ends_with ("/c%23%2520.htm")) << "with a backslash from each of the two";

    user.expect ("Velantis",
                 [] (UiWindow& box)
                 {
                     EXPECT_TRUE (box.shows ("Could not find help file \"C:\\none.chm\"."));
                     box.press ("Ok");
                 });
    CuStuff::ShowHelpTopic (nullptr, "C:\\none.chm", "x");

    // With this setting, administrators see what is asked for.
    ASSERT_TRUE (CuRegSetStr ("HKCU\\Software\\Morvane\\Control", "HelpVerbose", "YES"));
    user.expect ("Velantis",
                 [] (UiWindow& box)
                 {
                     EXPECT_TRUE (box.shows (
                         "User asked for help\nURL: \"https://help.example/17\"\nType: HH_HELP_CONTEXT (15)"));
                     box.press ("Ok");
                 });
    // The box with the details takes the place of the page. The list is empty because opened also
    // forgets what it has answered before.
    CuStuff::ShowHelp (nullptr, "https://help.example", CuStuff::HelpCommand::Context, "", 17);
    EXPECT_TRUE (user.opened ().empty ());
}

TEST (CuBrowseForFolder, choosesAndMakesFolders)
{
    const UiDriver user;
    // Its name is the beginning of "One", so comparing just the start of the path would choose the
    // wrong folder.
    ASSERT_TRUE (platform::createDirectory ({"C:\\On"})); // is not on the way
    ASSERT_TRUE (platform::createDirectory ({"C:\\One"}));
    ASSERT_TRUE (platform::createDirectory ({"C:\\One\\Two"}));
    user.expect ("Choose a directory",
                 [] (UiWindow& window)
                 {
                     // The initial folder is given in lower case, but the tree finds it, and the
                     // result has the names as they are on the disk.
                     EXPECT_EQ (window.find<UiTree> ()->current ()->text (), "Two");
                     window.press ("New directory");
                     window.type ("Three");
                     window.key (Qt::Key_Return);
                     window.press ("Ok");
                 });
    EXPECT_EQ (CuStuff::BrowseForFolder (nullptr, {.initial = "C:\\one\\two"}), "C:\\One\\Two\\Three");
    EXPECT_TRUE (platform::fileInfo ({"C:\\One\\Two\\Three"}));

    user.expect ("Choose a directory",
                 [&user] (UiWindow& window)
                 {
                     window.press ("New directory");
                     // A colon is not allowed in a name. After the message the new folder keeps
                     // the name "New directory" and stays chosen, so the next one is made inside
                     // it, as the result shows.
                     window.type ("no:name");
                     user.expect ("Choose a directory", [] (UiWindow& box) { box.press ("Ok"); });
                     window.key (Qt::Key_Return);
                     window.bringToFront ();
                     window.press ("New directory");
                     window.type ("Four");
                     // Alt+O presses "Ok" before Return has ended the editing, so the name typed
                     // so far has to be applied first.
                     window.key (Qt::Key_O, Qt::AltModifier); // while the name is being typed
                     window.wait (200);
                 });
    EXPECT_EQ (CuStuff::BrowseForFolder (nullptr, {.initial = "C:\\one\\two"}), "C:\\One\\Two\\New directory\\Four");

    user.expect ("Choose a directory",
                 [] (UiWindow& window)
                 {
                     // The initial folder is no drive, so there is nothing to accept until one is
                     // chosen.
                     EXPECT_FALSE (window.isEnabled ("Ok"));
                     window.choose ("C:");
                     EXPECT_TRUE (window.isEnabled ("Ok"));
                     // In a Qt tree this key opens everything below an item. Here it must open
                     // just one level.
                     window.key (Qt::Key_Asterisk);
                     const UiTreeItem& drive = *window.find<UiTree> ()->current ();
                     EXPECT_TRUE (drive.isExpanded ());
                     EXPECT_FALSE (drive.item (0)->isExpanded ()) << "below it may be a whole disk";
                     window.press ("Cancel");
                 });
    EXPECT_EQ (CuStuff::BrowseForFolder (nullptr, {.initial = "C:\\One", .drivesOnly = true}), std::nullopt);

    // Made directly on the host, so that two folders differ only in case. The exact spelling then
    // has to win, although a path in other case is accepted when it fits one folder.
    ASSERT_TRUE (std::filesystem::create_directory (*platform::hostPath ({"C:\\One"}) + "/TWO"));
    for (const char* const directory : {"C:\\One\\Two", "C:\\One\\TWO"})
    {
        user.expect ("Choose a directory", [] (UiWindow& window) { window.press ("Ok"); });
        EXPECT_EQ (CuStuff::BrowseForFolder (nullptr, {.initial = directory}), directory);
    }
}

TEST (CuFileDialog, choosesFilesToOpen)
{
    const UiDriver user;
    ASSERT_TRUE (platform::createDirectory ({"C:\\Files"}));
    ASSERT_TRUE (platform::createDirectory ({"C:\\Files\\Sub"}));
    // The host allows a name with a colon, which a Windows path could not hold, so the program
    // sees it in a converted form. The dialog shows the host's spelling and returns the converted
    // one.
    const std::string ofHost = platform::fromHostName ("c: d.log");
    for (const std::string& name : Texts {"a.txt", "b.txt", ofHost, "Sub\\e.txt"})
        ASSERT_TRUE (platform::replaceFile ({"C:\\Files\\" + name}, "x"));
    const std::string current = platform::currentDirectory ();

    CuStuff::FileChoice choice {.flags = CuStuff::FileChoice::FileMustExist | CuStuff::FileChoice::MultiSelect,
                                .initial = "C:\\Files",
                                .extension = "txt",
                                .filters = CuStuff::ParseFileFilters ("Texts|*.txt")};
    user.expect ("Open",
                 [&] (UiWindow& window)
                 {
                     const auto& list = *window.find<UiReportList> ();
                     EXPECT_EQ (list.count (), 3) << "a folder and two texts";
                     window.choose ("All files (*.*)");
                     EXPECT_EQ (list.count (), 4);
                     // The quotation mark is never closed, so the text can't be split into names.
                     // The dialog reports that and stays open.
                     window.type ("a \"b");
                     user.expect ("Open", [] (UiWindow& box) { box.press ("Ok"); });
                     window.press ("Open"); // can be no name
                     window.choose ("c: d.log");
                     window.press ("Open");
                 });
    EXPECT_EQ (CuStuff::FileDialog (nullptr, choice), Texts {"C:\\Files\\" + ofHost});
    // The chosen filter is written back, counted from 1: "All files" comes after "Texts".
    EXPECT_EQ (choice.filter, 2);

    choice.filter = 1;
    user.expect ("Open",
                 [&] (UiWindow& window)
                 {
                     // The default extension is added before the file is looked for, so the
                     // message names "none.txt".
                     window.type ("none");
                     user.expect ("Open",
                                  [] (UiWindow& box)
                                  {
                                      EXPECT_TRUE (box.shows ("Could not find the file \"C:\\Files\\none.txt\"."));
                                      box.press ("Ok");
                                  });
                     window.press ("Open");
                     // Opening a folder moves into it and does not end the dialog. It holds one
                     // text, "e.txt".
                     window.choose ("Sub");
                     window.press ("Open");
                     EXPECT_EQ (window.find<UiReportList> ()->count (), 1);
                     window.press ("Up");
                     window.choose ("Sub"); // what is typed afterwards counts
                     window.find<QLineEdit> ()->setFocus ();
                     window.find<QLineEdit> ()->selectAll ();
                     // Several names are given in quotation marks. "a" gets its extension, and the
                     // other may contain a folder, seen from the one shown.
                     window.type ("\"a\" \"Sub\\e.txt\"");
                     window.key (Qt::Key_Return);
                 });
    EXPECT_EQ (CuStuff::FileDialog (nullptr, choice), (Texts {"C:\\Files\\a.txt", "C:\\Files\\Sub\\e.txt"}));

    user.expect ("Open",
                 [] (UiWindow& window)
                 {
                     window.type ("a");
                     // The size is remembered even if the dialog is cancelled, so the next one
                     // must be cut down to the 1024 pixels of the screen.
                     window.widget ()->resize (700, 5000); // on a screen that is gone the next time
                     for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Return}) // on "Cancel"
                         window.key (key);
                 });
    EXPECT_EQ (CuStuff::FileDialog (nullptr, choice), Texts ());
    user.expect ("Open",
                 [] (UiWindow& window)
                 {
                     EXPECT_LT (window.widget ()->height (), 1024);
                     window.key (Qt::Key_Escape);
                 });
    EXPECT_EQ (CuStuff::FileDialog (nullptr, choice), Texts ());
    // Walking through folders must not change the current directory, which the whole process
    // shares.
    EXPECT_EQ (platform::currentDirectory (), current);
}

TEST (CuFileDialog, choosesMoreFilesThanHaveRoomInItsField)
{
    const UiDriver user;
    ASSERT_TRUE (platform::createDirectory ({"C:\\Photos"}));
    Texts photos;
    // Numbers from 100 to 299 have three digits, so the order by name is also the order in which
    // they are made, and the results can be compared directly.
    for (int i = 100; i < 300; ++i)
    {
        photos.push_back ("C:\\Photos\\" + std::string (200, 'x') + std::to_string (i));
        ASSERT_TRUE (platform::replaceFile ({photos.back ()}, "x"));
    }
    CuStuff::FileChoice choice {.flags = CuStuff::FileChoice::MultiSelect, .initial = "C:\\Photos"};
    user.expect ("Open",
                 [] (UiWindow& window)
                 {
                     // The names alone have 200 * 203 = 40600 characters, and a QLineEdit holds
                     // 32767 by default. The result therefore has to come from the selection in
                     // the list and not from the text in the field.
                     window.find<UiReportList> ()->selectAll ();
                     window.press ("Open");
                 });
    EXPECT_EQ (CuStuff::FileDialog (nullptr, choice), photos);

    user.expect ("Open",
                 [] (UiWindow& window)
                 {
                     window.find<UiReportList> ()->selectAll ();
                     window.find<QLineEdit> ()->setFocus ();
                     window.find<QLineEdit> ()->selectAll ();
                     // What is typed replaces the selection, although all files are still marked
                     // in the list. The file need not exist, as that flag is not set.
                     window.type ("one");
                     window.press ("Open");
                 });
    EXPECT_EQ (CuStuff::FileDialog (nullptr, choice), Texts {"C:\\Photos\\one"}) << "typed last";
}

TEST (CuFileDialog, asksBeforeItReplaces)
{
    const UiDriver user;
    // "C:\\new" has no extension. It is there to show that the question is asked about the
    // completed name and not about the typed one.
    for (const char* const name : {"C:\\old.log", "C:\\new"})
        ASSERT_TRUE (platform::replaceFile ({name}, "x"));
    CuStuff::FileChoice choice {.toSave = true,
                                .flags = CuStuff::FileChoice::OverwritePrompt | CuStuff::FileChoice::PathMustExist,
                                .title = "Save file",
                                .initial = "C:\\old.log",
                                .extension = "txt"};
    user.expect ("Save file",
                 [&] (UiWindow& window)
                 {
                     // Escape and Return both mean no, so a hasty key can't replace a file, and
                     // the dialog stays open for another name.
                     for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Return}) // both keep it
                     {
                         user.expect ("Save file",
                                      [key] (UiWindow& box)
                                      {
                                          EXPECT_TRUE (box.shows ("\"C:\\old.log\" already exists."));
                                          box.key (key);
                                      });
                         window.press ("Save");
                         EXPECT_TRUE (window.isOpen ());
                     }
                     window.find<QLineEdit> ()->setFocus ();
                     window.find<QLineEdit> ()->selectAll ();
                     window.type ("What now?");
                     user.expect ("Save file", [] (UiWindow& box) { box.press ("Ok"); }); // can be no name
                     window.key (Qt::Key_Return);
                     window.find<QLineEdit> ()->selectAll ();
                     // Becomes "new.txt", which does not exist, so no question comes up although
                     // there is a file "new".
                     window.type ("new");
                     window.press ("Save");
                 });
    EXPECT_EQ (CuStuff::FileDialog (nullptr, choice), Texts {"C:\\new.txt"});
}

TEST (CuFileDialog, makesDirectoriesAndHidesDotFiles)
{
    const UiDriver user;
    ASSERT_TRUE (platform::createDirectory ({"C:\\Save"}));
    ASSERT_TRUE (platform::replaceFile ({"C:\\Save\\.settings"}, "x"));
    CuStuff::FileChoice choice {.toSave = true, .initial = "C:\\Save"};
    user.expect ("Save as",
                 [&user] (UiWindow& window)
                 {
                     const auto& list = *window.find<UiReportList> ();
                     EXPECT_EQ (list.count (), 0);
                     // Ctrl+H shows the file whose name starts with a dot, and the list that was
                     // empty has one entry.
                     window.key (Qt::Key_H, Qt::ControlModifier);
                     EXPECT_EQ (list.count (), 1);
                     window.press ("New directory");
                     window.type ("Mine");
                     window.key (Qt::Key_Return);
                     window.wait (50);
                     EXPECT_TRUE (window.shows ("Mine"));
                     // The new folder is still chosen, so "Save" enters it and does not close the
                     // dialog.
                     window.press ("Save"); // goes there
                     window.find<QLineEdit> ()->setFocus ();
                     // The slash separates folders as a backslash does, but "~" is an ordinary
                     // name here and not the home directory.
                     window.type ("~/new.txt");
                     user.expect ("Save as", [] (UiWindow& box) { box.press ("Ok"); }); // no directory "~"
                     window.key (Qt::Key_Return);
                     window.find<QLineEdit> ()->selectAll ();
                     window.type ("new.txt");
                     window.press ("Save");
                 });
    EXPECT_EQ (CuStuff::FileDialog (nullptr, choice), Texts {"C:\\Save\\Mine\\new.txt"});
}

TEST (CuDiskLook, holdsNobodyUp)
{
    const UiDriver user;
    // Stands for a disk that takes its time to answer.
    const auto slow = [] (int result)
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (400));
        return result;
    };
    std::vector<int> found;
    const auto take = [&] (int result) { found.push_back (result); };
    {
        QWidget window;
        CuDiskLook disk (window);
        // Start returns while the slow look is still going on, and its result would be handed to
        // take later.
        disk.Start ([slow] { return slow (1); }, take);
        EXPECT_TRUE (disk.IsWaiting ());
        // A new look replaces the one before, whose 1 must never arrive. This one is so quick that
        // its result is there when Start returns.
        disk.Start ([] { return 2; }, take); // instead of the first
        EXPECT_EQ (found, std::vector {2});
        disk.Start ([slow] { return slow (3); }, take);
        // A slow result is delivered by the GUI loop, so the loop has to run until it has come.
        platform::pumpUntil ([&] { return !disk.IsWaiting (); });
        EXPECT_EQ (found, (std::vector {2, 3}));
        // Still under way when the block ends. disk is destroyed before window, and its result
        // must not be delivered after that.
        disk.Start ([slow] { return slow (4); }, take);
    }
    // Long enough for the last look to finish. The waiting events are then handled, so a late
    // result would show up in found.
    std::this_thread::sleep_for (std::chrono::milliseconds (400));
    platform::pumpWaiting ();
    EXPECT_EQ (found, (std::vector {2, 3})) << "nobody waits for the last one any more";
}

TEST (CuWindow, smallThings)
{
    const UiDriver user;
    // The letter after a single "&" is answered in upper case. A doubled "&&" is a plain character
    // and is passed over, and without a mnemonic the answer is '\0'.
    EXPECT_EQ (CuStuff::GetMnemonic ("Sa&ve"), 'V');
    EXPECT_EQ (CuStuff::GetMnemonic ("Save && &close"), 'C');
    EXPECT_EQ (CuStuff::GetMnemonic ("Save && close"), '\0');
    // At 96 pixels to the inch, 9 points are 9 * 96 / 72 = 12 pixels. The minus sign marks the
    // height of the letters without the space above them, as Windows fonts have it.
    EXPECT_EQ (CuStuff::PointsToFontHeight (9), -12);
    EXPECT_EQ (CuStuff::PixelsToPoints (-12), 9);

    QProgressBar bar;
    // An empty range from 0 to 0 leaves nothing to show, so the bar is hidden. With a real range
    // it comes back, even when it is full.
    CuStuff::SetProgressBar (bar, 0, 0, 0, true);
    EXPECT_TRUE (bar.isHidden ());
    CuStuff::SetProgressBar (bar, 100, 0, 100, true);
    EXPECT_FALSE (bar.isHidden ());
    EXPECT_EQ (bar.value (), 100);

    UiMenu menu;
    menu.add (4, "Mark");
    // Toggle answers the new state: checked after the first call, unchecked after the second.
    EXPECT_TRUE (CuStuff::CheckMenuItem (menu, 4, CuStuff::MenuCheck::Toggle));
    EXPECT_FALSE (CuStuff::CheckMenuItem (menu, 4, CuStuff::MenuCheck::Toggle));
}
}
