/*
 * Tests a control with a tree of directories and a list of their entries through clicks, keys and
 * menus, and also the room that a CuDescription gives its text. TestExplorer fills the control
 * with a small fixed tree, and some tests then fill it again with their own. Tables go in as short
 * texts through tableOf, and results come out as short texts through Marked and Listed. Part picks
 * the widget that gets the keys, 0 for the tree and 1 for the list. An entry is named by its path
 * with backslashes, or by its Id if it has one.
 */
#include "base/CuListText.h"
#include "driver/UiDriver.h"
#include "patience.h"
#include "platform/ui/text.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSTree.h"
#include "ui/trees/CmScriptExplorerCtrl.h"
#include "ui/trees/CuDescription.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QContextMenuEvent>
#include <QScrollBar>
#include <QTest>

namespace
{
using Explorer = CmScriptExplorerCtrl;

// Semicolons part the rows and commas the cells, so "gone,1;x,1" gives two rows. The table has
// three columns, so each row is brought to three cells, with empty texts where the test names
// fewer.
CwSValue tableOf (std::string_view rows)
{
    CwSValue value;
    auto& table = value.Create<CwSTable> (CwSTypeDesc::InitTable (CwSType::String, 3));
    for (const std::string& row : CuSplit (rows, ';'))
    {
        std::vector<CwSValue> cells;
        for (const std::string& cell : CuSplit (row, ','))
            cells.push_back (CwSValue::String (cell));
        cells.resize (3, CwSValue::String (""));
        table.AddRow (cells);
    }
    return value;
}

class TestExplorer : public Explorer
{
public:
    // The tree has a with a1 (Size 10), a2 (Size 9) and the directory a3, which holds deep; then b
    // with b1, whose Id is x; then c, which cannot be selected. Each row of columns is an
    // attribute, a title and a kind, and an empty attribute stands for the name of the node. Null
    // passes no table at all.
    explicit TestExplorer (std::uint64_t options, const char* columns = ",Name,1;Size,Size,2", int minimum = 0)
        : Explorer (nullptr)
    {
        CwSValue text = CwSValue::String (R"({N"a"{}{N"a1"{"Size""10"}{}N"a2"{"Size""9"}{}N"a3"{}{N"deep"{}{}}})"
                                          R"(N"b"{}{N"b1"{"Id""x"}{}}N"c"{"Selectable""n"}{}})");
        // Turns the text into a tree in place, so it has to come before Get asks for a CwSTree.
        // EXPECT is used since the ASSERT macros return from the function, which a constructor
        // does not allow.
        EXPECT_TRUE (CwSValue::ConvertToType (ConvParseText, text, CwSTypeDesc::InitTree ()));
        const CwSValue table = tableOf (columns ? columns : "");
        Fill (text.Get<CwSTree> (), columns ? &table.Get<CwSTable> () : nullptr,
              {.minSelect = minimum, .options = options});
        resize (600, 300);
        show ();
        QApplication::processEvents ();
    }

    void Choose (const char* name) { UiWindow (this).choose (name); }
    void Key (int part, Qt::Key key, Qt::KeyboardModifiers held = Qt::NoModifier)
    {
        QTest::keyClick (Part (part), key, held);
    }
    // Aims five pixels inside the lower right corner of the tree, which is free as long as the
    // rows do not fill the view.
    void ClickBesideItems () const
    {
        QWidget* const items = Part (0)->viewport ();
        QTest::mouseClick (items, Qt::LeftButton, {}, items->rect ().bottomRight () - QPoint (5, 5));
    }
    // The tree is the focus proxy of the control, and the list is found by its type in the window.
    // The casts are not checked, so part 0 relies on the tree staying the focus proxy.
    UiTree* Part (int part) const
    {
        return part == 0 ? static_cast<UiTree*> (focusProxy ())
                         : static_cast<UiTree*> (UiWindow (window ()).find<UiReportList> ());
    }
    // Writes path and mark of each row, as in "a:2 a\a1:1 ", where 1 means marked and 2 partly
    // marked. The message that GetMarked returns for too few entries is dropped, so the rows can
    // be compared below the minimum too.
    std::string Marked () const
    {
        CwSTable rows (CwSTypeDesc::InitTable (CwSType::String, 3));
        GetMarked (rows);
        std::string text;
        for (std::int64_t i = 0; i < rows.GetRowCount (); ++i)
            text +=
                std::string (rows.Row (i)[0].GetString ()) + ":" + std::string (rows.Row (i)[1].GetString ()) + " ";
        return text;
    }
    std::string Listed () const
    {
        std::string text;
        for (int i = 0; i < Part (1)->topLevelItemCount (); ++i)
            text += Part (1)->root (i)->text () + " ";
        return text;
    }

    // goesThroughDirectories expects 1 after a single entry was marked, so sorting and moving
    // about must not count as changes.
    int changes = 0;

protected:
    void OnContentChanged () override { ++changes; }
};
}

TEST (CuDescription, hasRoomForItsLines)
{
    const UiDriver user;
    for (const int lines : {1, 2, 5})
    {
        QWidget window, above (&window);
        CuDescription description (&window);
        std::string text = "1";
        for (int line = 2; line <= lines; ++line)
            text += "\n" + std::to_string (line);
        description.SetText (text);
        description.PlaceBelow (above, {0, 0, 400, 300}, lines);
        window.show ();
        // A maximum of 0 leaves nothing to scroll, so all lines fit into the height that
        // PlaceBelow gave.
        EXPECT_EQ (description.verticalScrollBar ()->maximum (), 0) << lines;
    }
}

// Space at one node after the other, in the tree.
TEST (CmScriptExplorerCtrl, spreadsMarks)
{
    const UiDriver user;
    const std::uint64_t inTree =
        Explorer::FilesInTree | Explorer::SelectInTree | Explorer::OpenAll | Explorer::AddDirectories;
    // Without a limiting option, marks go down to all that a directory holds and up to the
    // directory, as 1 if everything in it is marked and 2 if only some is. Taking the mark from
    // deep after marking a empties a3, which drops out, and leaves a at 2. Marking b1 completes b,
    // so Space at b clears both.
    const struct
    {
        std::uint64_t options;
        std::vector<const char*> toggled;
        const char* marked;
    } cases[] = {
        {0, {"a"}, "a:1 a\\a1:1 a\\a2:1 a\\a3:1 a\\a3\\deep:1 "},
        {0, {"a", "deep"}, "a:2 a\\a1:1 a\\a2:1 "},
        {0, {"deep"}, "a:2 a\\a3:1 a\\a3\\deep:1 "},
        {0, {"b1", "b"}, ""},
        {Explorer::Flat, {"a", "c", "b1"}, "a:1 x:1 "},
        {Explorer::Single, {"a1", "b1"}, "x:1 "},
        {Explorer::SinglePerDirectory, {"a1", "b1", "a2"}, "a\\a2:1 x:1 "},
        {Explorer::OneDirectory, {"a", "a1", "a2"}, "a\\a1:1 a\\a2:1 "},
        {Explorer::OneDirectory, {"a1", "b1"}, "x:1 "},
    };
    // The other options hold marks back. Flat keeps each to its own node. Single lets b1 replace
    // a1, while with SinglePerDirectory a2 replaces a1 and x stays, as it is in another directory.
    // OneDirectory drops a1 as soon as b1 is marked.
    for (const auto& [options, toggled, marked] : cases)
    {
        TestExplorer explorer (inTree | options, nullptr);
        for (const char* const name : toggled)
        {
            explorer.Choose (name);
            if (!(options & (Explorer::Single | Explorer::SinglePerDirectory))) // where a click marks
                explorer.Key (0, Qt::Key_Space);
        }
        EXPECT_EQ (explorer.Marked (), marked) << toggled[0] << options;
    }

    TestExplorer all (inTree | Explorer::SelectInList | Explorer::Flat);
    // A menu from the keyboard is about the part that has the focus, so the event needs no
    // position. sendEvent delivers at once, which is why the expected command is set before it.
    const auto markedBy = [&] (const TestExplorer& explorer, int part, const char* command)
    {
        explorer.Part (part)->setFocus ();
        user.expectMenu (command);
        QContextMenuEvent menu (QContextMenuEvent::Keyboard, {}, {});
        QApplication::sendEvent (explorer.Part (part), &menu);
        return explorer.Marked ();
    };
    all.ClickBesideItems ();
    EXPECT_EQ (markedBy (all, 1, "Select all (in this directory only)"), "")
        << "nobody can choose the only entry there";
    EXPECT_EQ (markedBy (all, 0, "Select all"), "a:1 a\\a1:1 a\\a2:1 a\\a3:1 a\\a3\\deep:1 b:1 x:1 ");

    TestExplorer passing (inTree | Explorer::PassMarksDown, nullptr);
    // Only a3 and x are named. PassMarksDown takes the mark of a3 on to deep. Upwards, b is
    // complete with its one entry and gets 1, while a still lacks a1 and a2 and gets 2.
    passing.SetMarked (tableOf ("a\\a3,1;x,1").Get<CwSTable> ());
    EXPECT_EQ (passing.Marked (), "a:2 a\\a3:1 a\\a3\\deep:1 b:1 x:1 ");

    TestExplorer one (inTree | Explorer::OneDirectory, nullptr);
    one.Choose ("a1");
    one.Key (0, Qt::Key_Space);
    one.ClickBesideItems ();
    EXPECT_EQ (one.Marked (), "a\\a1:1 ") << "a click beside the items leads to no other directory";
    one.Choose ("a");
    // a3 stays out, as it is a directory itself and what it holds lies outside the one directory
    // allowed.
    EXPECT_EQ (markedBy (one, 0, "Select all in directory"), "a\\a1:1 a\\a2:1 ");

    // The braces need elements of a single type; the plus promotes the first constant just as |
    // does with the others.
    for (const std::uint64_t more : {+Explorer::Flat, Explorer::Flat | Explorer::OneDirectory,
                                     Explorer::Flat | Explorer::OneDirectory | Explorer::SelectInTree})
    {
        TestExplorer inList (Explorer::FilesInTree | Explorer::SelectInList | Explorer::AddDirectories | more);
        inList.Choose ("a1");
        inList.ClickBesideItems ();
        // The click beside the items has put the top level into the list. Its first entry is a, so
        // Space marks that, and Down and Space do the same for b.
        for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Down, Qt::Key_Space})
            inList.Key (1, key);
        EXPECT_EQ (inList.Marked (), "a:1 b:1 ") << "which no other directory lists";
    }

    TestExplorer explorer (inTree, nullptr);
    explorer.Choose ("deep");
    explorer.Key (0, Qt::Key_Space);
    // Reads what Qt tells screen readers about a top node. The mark at deep makes a partly marked,
    // which is said, while b has nothing marked and gets no description.
    const auto spoken = [&] (int root)
    {
        return platform::fromQt (static_cast<QTreeWidgetItem&> (*explorer.Part (0)->root (root))
                                     .data (0, Qt::AccessibleDescriptionRole)
                                     .toString ());
    };
    EXPECT_EQ (spoken (0) + "|" + spoken (1), "partly selected|");
}

TEST (CmScriptExplorerCtrl, goesThroughDirectories)
{
    const UiDriver user;
    TestExplorer explorer (Explorer::SelectInList | Explorer::OpenAll, ",Name,1;Size,Size,2", 2);
    explorer.Choose ("a");
    EXPECT_EQ (explorer.Listed (), "a3 a1 a2 ") << "directories first";
    // As texts 10 would come before 9, but by number a2 with 9 comes before a1 with 10. a3 is a
    // directory and stays in front.
    static_cast<UiReportList*> (explorer.Part (1))->headerClicked (1);
    EXPECT_EQ (explorer.Listed (), "a3 a2 a1 ") << "numbers as numbers";
    // Home leads to a3 and Return enters it. Backspace goes up again, where the order by size
    // still holds and the directory just left is the current entry.
    explorer.Key (1, Qt::Key_Home);
    explorer.Key (1, Qt::Key_Return);
    EXPECT_EQ (explorer.Listed (), "deep ");
    explorer.Key (1, Qt::Key_Space);
    explorer.Key (1, Qt::Key_Backspace);
    EXPECT_EQ (explorer.Listed (), "a3 a2 a1 ");
    EXPECT_EQ (explorer.Part (1)->current ()->text (), "a3") << "selected last";
    explorer.Key (1, Qt::Key_End);
    // Moves without marking: deep stays the only mark, and the one Space above stays the only
    // change.
    explorer.Key (1, Qt::Key_Down, Qt::AltModifier);
    EXPECT_EQ (explorer.Marked (), "a\\a3\\deep:1 ");
    EXPECT_EQ (explorer.changes, 1);

    CwSTable rows (CwSTypeDesc::InitTable (CwSType::String, 3));
    // deep alone is marked, one short of the minimum of 2 given to the constructor.
    EXPECT_EQ (explorer.GetMarked (rows), "Please select at least 2 entries from the tree or the list.");
    // Replaces the earlier marks, so deep is no longer among them. X finds b1 by its Id in spite
    // of the case, and a path without a node is passed over. As AddDirectories is not set, a and b
    // are left out of the result.
    explorer.SetMarked (tableOf ("X,1;gone,1;a\\a2,1").Get<CwSTable> ());
    EXPECT_EQ (explorer.Marked (), "a\\a2:1 x:1 ");
    // Searching ignores case too, so A1 leads to a1.
    explorer.FindText (2, "A1");
    EXPECT_EQ (explorer.Part (1)->current ()->text (), "a1");
}

// They are in no directory of the tree.
TEST (CmScriptExplorerCtrl, showsTheEntriesAtTheTop)
{
    const UiDriver user;
    CwSTree tree;
    const auto directory = *tree.InsertNode ("Docs", {});
    tree.InsertNode ("Letter", {}, directory);
    tree.InsertNode ("Readme", {});
    TestExplorer explorer (0);
    const CwSValue columns = tableOf (",Name,1");
    // Filling again keeps the directory that the user chose. The second call stays at the top,
    // since having the focus is no choice; after Choose, the third one lists the content of Docs
    // at once.
    const auto open = [&] { explorer.Fill (tree, &columns.Get<CwSTable> (), {.key = "HKCU\\Software\\Explorer"}); };
    open ();
    EXPECT_EQ (explorer.Listed (), "Docs Readme ");
    explorer.Part (0)->setFocus ();
    open ();
    EXPECT_EQ (explorer.Listed (), "Docs Readme ") << "nobody chose the directory that has the keyboard";

    explorer.Choose ("Docs");
    open ();
    EXPECT_EQ (explorer.Listed (), "Letter ");
    explorer.Key (1, Qt::Key_Backspace);
    EXPECT_EQ (explorer.Listed (), "Docs Readme ");
}

TEST (CmScriptExplorerCtrl, marksFilesOnADriveByTheirPaths)
{
    const UiDriver user;
    CwSTree tree;
    // This name already ends with a backslash, so no second one may be put before the file. The
    // two files differ in case alone and each path has to mark its own, so an exact match counts
    // here, although X found the Id x in goesThroughDirectories.
    const auto drive = *tree.InsertNode ("C:\\", {});
    for (const char* const name : {"Makefile", "makefile"})
        tree.InsertNode (name, {}, drive);
    TestExplorer explorer (0);
    explorer.Fill (tree, nullptr, {.options = Explorer::FilesInTree | Explorer::SelectInTree});
    for (const char* const path : {"C:\\Makefile", "C:\\makefile"})
    {
        explorer.SetMarked (tableOf (std::string (path) + ",1").Get<CwSTable> ());
        EXPECT_EQ (explorer.Marked (), std::string (path) + ":1 ");
    }
}

TEST (CmScriptExplorerCtrl, listsWhatHasNoNumberBehindTheOthers)
{
    const UiDriver user;
    CwSTree tree;
    // By number 9 comes before 10, and none has no number. The click on the header turns the order
    // round to 10, 9, but none stays at the end both times.
    for (const char* const name : {"none", "10", "9"})
        tree.InsertNode (name, {});
    TestExplorer explorer (0);
    const CwSValue columns = tableOf (",Number,2");
    explorer.Fill (tree, &columns.Get<CwSTable> (), {});
    EXPECT_EQ (explorer.Listed (), "9 10 none ");
    static_cast<UiReportList*> (explorer.Part (1))->headerClicked (0);
    EXPECT_EQ (explorer.Listed (), "10 9 none ");
}

TEST (CmScriptExplorerCtrl, holdsMoreThanAnybodyReads)
{
    const UiDriver user;
    CwSTree tree;
    for (int i = 0; i < 50; ++i)
    {
        const auto directory = *tree.InsertNode ("Directory " + std::to_string (i), {});
        // 7919 and 1000 share no factor, so each directory gets the names from 0 to 999 once, in
        // mixed order: 1 gives 919 and 2 gives 838. Size counts up with j and so follows another
        // order than the names.
        for (int j = 0; j < 1000; ++j)
            tree.SetAttr (*tree.InsertNode ("Entry " + std::to_string (j * 7919 % 1000), {}, directory), "Size",
                          std::to_string (j));
    }
    TestExplorer explorer (0);
    const CwSValue columns = tableOf (",Name,1;Size,Size,2");
    // Painting waits until events are processed, so processEvents is part of the measured work
    // here and below.
    EXPECT_TRUE (worksWithin (1000,
                              [&]
                              {
                                  explorer.Fill (tree, &columns.Get<CwSTable> (),
                                                 {.options = Explorer::FilesInTree | Explorer::SelectInTree |
                                                             Explorer::SelectInList | Explorer::Sorted |
                                                             Explorer::OpenAll});
                                  QApplication::processEvents ();
                              }));
    EXPECT_TRUE (worksWithin (300,
                              [&]
                              {
                                  explorer.Key (0, Qt::Key_End);
                                  explorer.Key (0, Qt::Key_Space);
                                  explorer.Key (0, Qt::Key_Up, Qt::AltModifier);
                                  // Each of the 50 directories has an Entry 999; the search has to
                                  // reach one and make it current in the list.
                                  explorer.FindText (2, "entry 999");
                                  QApplication::processEvents ();
                              }));
    EXPECT_EQ (explorer.Part (1)->current ()->text (), "Entry 999");

    // All in one directory.
    CwSTree wide;
    const auto directory = *wide.InsertNode ("Directory", {});
    // 7919 is divisible by neither 2 nor 5, so it shares no factor with 100,000 and the names are
    // all different again.
    for (int i = 0; i < 100'000; ++i)
        wide.SetAttr (*wide.InsertNode ("Entry " + std::to_string (i * 7919ll % 100'000), {}, directory), "Size",
                      std::to_string (i));
    EXPECT_TRUE (worksWithin (1000,
                              [&]
                              {
                                  // The control still holds the 50,000 entries from before, so
                                  // getting rid of them is part of the time.
                                  explorer.Fill (wide, &columns.Get<CwSTable> (),
                                                 {.options = Explorer::SelectInList});
                                  QApplication::processEvents ();
                              }));
    EXPECT_EQ (explorer.Part (1)->topLevelItemCount (), 100'000);
    // Gives each step the limit for itself, so a slow one cannot hide behind quick ones.
    const auto isQuick = [] (const auto& work)
    {
        return worksWithin (300,
                            [&]
                            {
                                work ();
                                QApplication::processEvents ();
                            });
    };
    EXPECT_TRUE (isQuick ([&] { static_cast<UiReportList*> (explorer.Part (1))->headerClicked (1); }));
    EXPECT_TRUE (isQuick ([&] { explorer.Key (1, Qt::Key_End); }));
    EXPECT_TRUE (isQuick ([&] { explorer.Key (1, Qt::Key_Space); }));
    EXPECT_TRUE (isQuick ([&] { explorer.FindText (3, "entry 5"); }));
}
