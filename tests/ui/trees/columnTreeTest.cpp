/*
 * Drives a tree with columns and tick boxes the way a user and a script would, then compares short
 * strings. TestTree receives the control's events: all but changes of selection go into a log,
 * which Takes reads and empties, and each logged event gets the text in answer as its reply. Nodes
 * go in through Add, and the handles it returns also serve to find the place for a click. marksOf
 * turns the boxes of a whole tree into one character per node. In each test the UiDriver is made
 * before the controls, so it also outlives them.
 */
#include "driver/UiDriver.h"
#include "messages.h"
#include "patience.h"
#include "platform/files/drives.h"
#include "platform/ui/text.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "settings/CwReg.h"
#include "ui/trees/CmScriptQtzColTreeCtrl.h"

#include <gtest/gtest.h>

#include <QAccessible>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QTest>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace
{
using Options = CmScriptColTreeCtrl;
using Handle = CwSTree::Handle;
// Two controls in looksAsItWasLeft share this place one after the other, and the same test also
// writes values to it directly.
constexpr char key[] = "HKCU\\Software\\Morvane\\ColumnTreeTest";

// The owner: notes what happens, and answers as it is told.
class TestTree : public CmScriptQtzColTreeCtrl
{
public:
    // The menu is a flat list of pairs, a text and then the number that is reported when the entry
    // is chosen: "&Open||Enter" with "7" makes Open report 7. The three titles give each tree
    // three columns, which sort requests count from 1 and calls on the inner tree from 0.
    explicit TestTree (std::uint64_t options, std::vector<std::string> menu = {}, const char* stateKey = "")
        : CmScriptQtzColTreeCtrl (nullptr,
                                  {.key = stateKey, .options = options, .titles = {"A", "B", "C"}, .menu = menu})
    {
        resize (500, 300);
        GetTree ().setAccessibleName (QStringLiteral ("Nodes"));
    }

    // Parent 0 means the top level. The result is 0 as well if no node was inserted, so passing it
    // on as a parent would put the next node at the top without any error here.
    Handle Add (std::string_view name, Handle parent = 0)
    {
        return GetNodes ().InsertNode (name, std::nullopt, parent).value_or (0);
    }
    void ClickAt (Handle node, int x, Qt::KeyboardModifiers keys = Qt::NoModifier)
    {
        QTest::mouseClick (GetTree ().viewport (), Qt::LeftButton, keys, PlaceOf (node, x));
    }
    // Gives a point in the viewport, x pixels from the left edge of the item and halfway down its
    // row. As x starts at the item, 8 meets the box of both leaf and other in
    // tellsWhatTheUserDoes, although their depths differ. The node must exist and its parents must
    // be open, since a hidden item has no rectangle.
    QPoint PlaceOf (Handle node, int x) const
    {
        const QRect row = GetTree ().visualItemRect (GetNodes ().FindNode (node));
        return {row.left () + x, row.center ().y ()};
    }
    // Empties the log as it reads, so each comparison covers just the events since the previous
    // one.
    std::string Takes () { return std::exchange (events, ""); }

    std::string events, answer = "1";
    bool isAnswering = true;
    std::function<void ()> onSelected;

protected:
    void OnContentChanged () override {}
    std::optional<std::string> OnTreeEvent (const TreeEvent& event) override
    {
        // Changes of selection stay out of the log, which keeps the expected strings free of those
        // that clicks and arrow keys bring along. onSelected runs inside the event, so it can
        // change the tree while the control is still at work.
        if (event.event == Event::SelectionChanged)
        {
            if (onSelected)
                onSelected ();
            return std::nullopt;
        }
        const auto nameOf = [&] (Handle node) { return node ? GetNodes ().GetNodeName (node).value_or ("") : "-"; };
        // An entry reads like "2 other 7;": the number of the event, the name of the node and the
        // id. A dash in place of the name means that the event concerns no node.
        events += std::to_string (static_cast<int> (event.event)) + " " + nameOf (event.node) + " " +
                  std::to_string (event.id) + (event.isCopy ? " copy" : "") + ";";
        return isAnswering ? std::optional (answer) : std::nullopt;
    }
};

// Walks the nodes from top to bottom, children right behind their parent and also those inside
// closed folders.
std::string marksOf (const TestTree& tree)
{
    std::string marks;
    // The value of mark picks the character: 0 is a blank for no box, 1 is c for ticked, 2 is u
    // for unticked, 3 is p for partly ticked, 4 and 5 are a radio button that is on or off.
    // Another order of these values would change every expected string.
    for (const UiTreeItem* item = tree.GetTree ().root (); item; item = tree.GetTree ().next (item))
        marks += " cup10"[item->mark];
    return marks;
}
}

TEST (CmScriptQtzTree, marksWhatBelongsTogether)
{
    // The tree is top with a and b below it, and a1 and a2 below a. One toggle of the node in
    // click must lead to marks: "ppcuu" after a1 means that a1 is ticked, a and top are partly
    // ticked, and a2 and b are left alone.
    struct Case
    {
        std::uint64_t options;
        const char *click, *marks; // top, a, a1, a2, b
    };
    const Case cases[] = {
        {Options::SelectAllNodes, "a", "pcccu"},
        {Options::SelectAllNodes, "a1", "ppcuu"},
        {Options::SelectAllNodes, "top", "ccccc"},
        {Options::SelectAllNodes | Options::FlatSelection, "a", "ucuuu"},
        {Options::SelectAllNodes | Options::OneNodeOnly, "a1", "00100"},
        {Options::SelectAllNodes | Options::OneNodePerParent, "b", "00101"},
        {Options::SelectNodes, "a", "     "},
    };
    const UiDriver user;
    for (const Case& test : cases)
    {
        TestTree tree (test.options);
        const Handle top = tree.Add ("top"), a = tree.Add ("a", top), a1 = tree.Add ("a1", a);
        tree.Add ("a2", a);
        const Handle b = tree.Add ("b", top);
        // Radio buttons need an earlier choice that can be lost. With OneNodeOnly b starts as
        // chosen and loses it to a1, hence 00100. With OneNodePerParent a1 starts as chosen and
        // keeps it when b is toggled, since the two have different parents, hence 00101.
        if (test.options & Options::AnyRadio)
            tree.GetNodes ().SetAttr (test.options & Options::OneNodeOnly ? b : a1, "Selected", "Y");
        // The texts are unique, so exactly one node is toggled. In the case with SelectNodes no
        // node has the attribute Selectable, so there are no boxes and the toggle leaves five
        // blanks.
        for (UiTreeItem* item = tree.GetTree ().root (); item; item = tree.GetTree ().next (item))
            if (item->text () == test.click)
                tree.GetNodes ().SetNodeSelected (static_cast<CmNodeItem&> (*item),
                                                  CmScriptQtzTree::Selection::Toggle);
        EXPECT_EQ (marksOf (tree), test.marks) << test.click;
    }
}

TEST (CmScriptQtzTree, ticksWhatComesAndGoes)
{
    const UiDriver user;
    TestTree tree (Options::SelectAllNodes);
    CmScriptQtzTree& nodes = tree.GetNodes ();
    const Handle top = tree.Add ("top");
    nodes.SetAttr (top, "Selected", "y");
    // The tick at top was set before it had children, and a first child without a tick does not
    // take it away.
    const Handle one = tree.Add ("one", top);
    EXPECT_EQ (marksOf (tree), "cu"); // the script's own word
    nodes.SetAttr (one, "Selected", "y");
    // Now one child is ticked and the other is not, so top becomes partly ticked, which a script
    // reads as "/".
    const Handle two = tree.Add ("two", top);
    EXPECT_EQ (marksOf (tree), "pcu");
    EXPECT_EQ (nodes.GetAttr (top, "Selected"), "/");
    // With the unticked child gone, all that is left below top is ticked, and so top is ticked
    // again.
    nodes.DeleteNode (two);
    EXPECT_EQ (marksOf (tree), "cc");

    // The same one level deeper: three is ticked and four is not, so both one and top are partly
    // ticked.
    nodes.SetAttr (tree.Add ("three", one), "Selected", "y");
    tree.Add ("four", one);
    EXPECT_EQ (marksOf (tree), "ppcu");
    // Takes three and four along and with them the last tick below top, which therefore ends
    // unticked.
    nodes.DeleteNode (one);
    EXPECT_EQ (marksOf (tree), "u");
}

TEST (CmScriptQtzTree, keepsTicksAboveNodesWithoutBoxes)
{
    // Only server and disk get Selectable and a tick. The node detail has no box and shows as the
    // blank in "c c".
    CwSTree stored;
    const Handle server = stored.InsertNode ("server", std::nullopt).value_or (0);
    stored.InsertNode ("detail", std::nullopt, server);
    const Handle disk = stored.InsertNode ("disk", std::nullopt, server).value_or (0);
    for (const Handle node : {server, disk})
        for (const char* const attribute : {"Selectable", "Selected"})
            stored.SetAttr (node, attribute, "y");

    const UiDriver user;
    TestTree tree (Options::SelectNodes);
    tree.SetContent (&stored);
    EXPECT_EQ (marksOf (tree), "c c") << "as the user left it";
    CmScriptQtzTree& nodes = tree.GetNodes ();
    // A node without a box has no say in the mark of its parent, so neither adding this one nor
    // deleting detail changes the c in front.
    const Handle top = nodes.GetRoot (), added = tree.Add ("added", top);
    EXPECT_EQ (marksOf (tree), "c c ");
    nodes.DeleteNode (nodes.GetFirstChild (top).value_or (0));
    EXPECT_EQ (marksOf (tree), "cc ");
    // With a box, added counts as an unticked child, and server drops from c to p.
    nodes.SetAttr (added, "Selectable", "y");
    EXPECT_EQ (marksOf (tree), "pcu");

    // Where the disk alone was ticked, it does not take the server along when both are read again.
    nodes.SetAttr (added, "Selectable", "");
    stored.CopyFrom (nodes);
    tree.SetContent (&stored);
    EXPECT_EQ (marksOf (tree), "pc ");
}

TEST (CmScriptQtzTree, showsWhatAScriptChanges)
{
    const UiDriver user;
    TestTree tree (Options::SortColumns);
    CmScriptQtzTree& nodes = tree.GetNodes ();
    // The nodes come in as b, then a at the start, then c right behind a, so the rows read a, c,
    // b: index 1 below is c and index 2 is b.
    const Handle last = tree.Add ("b\tx\t9");
    const Handle first = nodes.InsertNode ("a", std::nullopt, 0, CwSTree::atStart).value_or (0);
    nodes.InsertNode ("c\ty\t10", std::nullopt, 0, first);
    const Handle child = tree.Add ("child", first);
    EXPECT_EQ (tree.GetTree ().root (1)->text (2), "10");
    EXPECT_EQ (tree.GetTree ().root (1)->texts (), "c\ty\t10");

    // The new name has no tabs, so the cells x and 9 have to go with the old one.
    nodes.SetNodeName (last, "d");
    EXPECT_EQ (tree.GetTree ().root (2)->texts (), "d");
    nodes.SetAttr (first, "Type", "1");
    nodes.SetAttr (first, "Icon", "2350");
    EXPECT_TRUE (nodes.FindNode (first)->closedFolder > 0);

    // The selection falls on child, the node inserted last. Deleting first afterwards therefore
    // removes the selected node too, along with its parent.
    nodes.SelectPending ();
    EXPECT_EQ (tree.GetActNode (), child);
    EXPECT_TRUE (nodes.DeleteNode (first));
    EXPECT_EQ (nodes.FindNode (child), nullptr);
    EXPECT_EQ (tree.GetTree ().topLevelItemCount (), 2);

    // While the control exists, both calls are turned down with a message. The same Sort succeeds
    // at the end, on nodes whose control is gone.
    EXPECT_FALSE (nodes.Sort (0, 0));
    EXPECT_FALSE (nodes.Replace (0, "a", "b", 0));
    EXPECT_NE (takeMessages ().find ("is not supported by this control."), std::string::npos);

    // A script may keep the tree for longer than there is a control.
    CwSRef<CmScriptQtzTree> kept;
    {
        TestTree other (0);
        // kept is declared outside the block, so it still refers to the nodes after other has been
        // destroyed together with its inner tree. The two calls below must then work on the nodes
        // alone.
        kept = &other.GetNodes ();
        other.Add ("x");
    }
    EXPECT_TRUE (kept->InsertNode ("y", std::nullopt));
    EXPECT_TRUE (kept->Sort (0, 0));
}

TEST (CmScriptQtzColTreeCtrl, sortsByColumnsAndTypes)
{
    struct Case
    {
        CmScriptQtzColTreeCtrl::SortRequest request;
        const char* order;
    };
    // Column 2 holds 10 for b, x for a and 9 for c. As texts these give b, c, a. As integers the
    // values are 9, 10 and the 11 that a gets below, so the order is c, b, a, and descending it is
    // the reverse. types starts with the first column, so Integer belongs to column 2.
    const Case cases[] = {
        {{}, "abc"},
        {{.isExtended = true, .column = 2}, "bca"}, // 10, 9, x as texts
        {{.isExtended = true, .column = 2, .types = {CwSType::String, CwSType::Integer}}, "cba"},
        {{.isExtended = true, .isDescending = true, .column = 2, .types = {CwSType::String, CwSType::Integer}},
         "abc"},
    };
    const UiDriver user;
    for (const Case& test : cases)
    {
        TestTree tree (0);
        // SortColumn2 is the value for a typed sort: a shows x but counts as 11. name + 2 skips
        // the letter and the tab, so b and c repeat their cells. A sort by texts goes by the cells
        // instead, for with 11 it would give b, a, c.
        for (const char* const name : {"b\t10", "a\tx", "c\t9"})
            tree.GetNodes ().SetAttr (tree.Add (name), "SortColumn2", *name == 'a' ? "11" : name + 2);
        EXPECT_TRUE (tree.SortNodes (nullptr, "", 0, test.request));
        std::string order;
        for (const UiTreeItem* item = tree.GetTree ().root (); item; item = tree.GetTree ().next (item))
            order += item->text ()[0];
        EXPECT_EQ (order, test.order);
        // Scripts see the nodes and not the rows, so the first node has to follow the new order as
        // well.
        EXPECT_EQ (tree.GetNodes ().GetNodeName (tree.GetNodes ().GetRoot ()).value_or ("")[0], test.order[0]);
    }
    TestTree tree (0);
    EXPECT_FALSE (tree.SortNodes (nullptr, "Missing", 0, {}));
    EXPECT_EQ (takeMessages (), "Undefined function \"Missing\"");
}

// The script may even remove nodes while it is asked.
TEST (CmScriptQtzColTreeCtrl, sortsAsAScriptSays)
{
    const UiDriver user;
    const std::filesystem::path path = std::filesystem::path (std::getenv ("VELANTIS_HOME")) / "sort.qtz";
    // The stream is a temporary that ends with this statement, so the file is written and closed
    // before the engine loads it.
    std::ofstream (path)
        << "STRUCT DataColumnTreeSortEx\n"
           "  TREE trColumnTree INTEGER iNode1 INTEGER iNode2 INTEGER iColumn\n"
           "ENDSTRUCT\n"
           "FUNCTION Backwards (iA AS INTEGER, iB AS INTEGER) AS INTEGER RETURN (iB - iA) ENDFUNCTION\n"
           "FUNCTION Remove (u AS STRUCT DataColumnTreeSortEx) AS INTEGER\n"
           "  IF (u.trColumnTree.GetName (u.trColumnTree.GetRoot ()) = \"c\")\n"
           "    u.trColumnTree.DeleteNode (u.trColumnTree.GetRoot ())\n"
           "  ENDIF\n"
           "  RETURN (u.iNode1 - u.iNode2)\n"
           "ENDFUNCTION\n";
    CwScript engine;
    CwSProgram program;
    ASSERT_TRUE (engine.LoadScriptFile (platform::programPath (path.string ()), program) &&
                 engine.PrepareProgram (program))
        << takeMessages ();
    TestTree tree (0);
    for (const char* const name : {"a", "b", "c"})
        tree.Add (name);
    // Backwards returns iB - iA, which puts the larger handle first. c was added last and has the
    // largest, so it comes to the top.
    EXPECT_TRUE (tree.SortNodes (&engine, "Backwards", 0, {})) << takeMessages ();
    EXPECT_EQ (tree.GetTree ().root ()->text (), "c");
    // An extended request hands over a struct in place of two handles. The sort before left c in
    // front, so Remove deletes it in the middle of the work; after that another node is first, and
    // later calls delete nothing. iNode1 - iNode2 puts smaller handles first, which leaves a, b.
    EXPECT_TRUE (tree.SortNodes (&engine, "Remove", 0, {.isExtended = true, .column = 1})) << takeMessages ();
    EXPECT_EQ (tree.GetTree ().topLevelItemCount (), 2);
    EXPECT_EQ (tree.GetTree ().root ()->text (), "a");
    engine.FinishRun (true);
}

TEST (CmScriptQtzColTreeCtrl, tellsWhatTheUserDoes)
{
    const UiDriver user;
    TestTree tree (Options::SelectAllNodes | Options::ReportKeys | Options::WantReturn | Options::SortColumns,
                   {"&Open||Enter", "7", "", "0", "&Close", "8"});
    const Handle folder = tree.Add ("folder"), leaf = tree.Add ("leaf", folder), other = tree.Add ("other");
    tree.show ();
    QApplication::processEvents ();
    tree.SelectNode (folder);
    tree.GetNodes ().SelectPending ();
    CColumnTreeCtrl& inner = tree.GetTree ();

    // A double click on a folder opens it and reports nothing, while one on a node without
    // children is event 3. The order matters, since leaf has no place to click until its folder is
    // open.
    QTest::mouseDClick (inner.viewport (), Qt::LeftButton, {}, tree.PlaceOf (folder, 60));
    EXPECT_EQ (tree.GetNodeState (folder), TestTree::NodeState::Expanded);
    QTest::mouseDClick (inner.viewport (), Qt::LeftButton, {}, tree.PlaceOf (leaf, 60));
    EXPECT_EQ (tree.Takes (), "3 leaf 0;");
    // At x 8 the click meets the box and event 13 tells of the tick; x 60 above met the text.
    tree.ClickAt (leaf, 8);
    EXPECT_EQ (tree.Takes (), "13 leaf 0;");
    // Space takes the tick from leaf again, which the step with Alt and Up relies on. Return and
    // F5 come as event 9 with the code of the key, 13 and 116.
    QTest::keyClick (&inner, Qt::Key_Space);
    QTest::keyClick (&inner, Qt::Key_Return);
    QTest::keyClick (&inner, Qt::Key_F5);
    EXPECT_EQ (tree.Takes (), "13 leaf 0;9 leaf 13;9 leaf 116;");

    tree.ClickAt (other, 8);
    QTest::keyClick (&inner, Qt::Key_Alt); // says nothing by itself
    // Goes to the previous ticked node. As leaf has lost its tick, there is none besides other,
    // and the selection stays.
    QTest::keyClick (&inner, Qt::Key_Up, Qt::AltModifier);
    EXPECT_EQ (tree.GetActNode (), other); // no other one is marked
    // x 100 lies in the second column. A second click on the same header turns the order round,
    // which shows as a negative column, and each click sends event 12 with the selected node.
    QTest::mouseClick (inner.header ()->viewport (), Qt::LeftButton, {}, QPoint (100, 8));
    EXPECT_EQ (tree.GetSortColumn (), 2);
    QTest::mouseClick (inner.header ()->viewport (), Qt::LeftButton, {}, QPoint (100, 8));
    EXPECT_EQ (tree.GetSortColumn (), -2);
    EXPECT_EQ (tree.Takes (), "13 other 0;12 other 0;12 other 0;");

    // The keyboard starts at the first column, so two steps lead to the third, and Space sorts by
    // it as a click would.
    QTest::keyClick (inner.header (), Qt::Key_Right);
    QTest::keyClick (inner.header (), Qt::Key_Right);
    QTest::keyClick (inner.header (), Qt::Key_Space);
    EXPECT_EQ (tree.GetSortColumn (), 3);
    EXPECT_EQ (tree.Takes (), "12 other 0;");

    tree.answer = "8";
    // The choice has to be prepared before the press that opens the menu. Event 1 comes first,
    // then event 2 with the number of the chosen entry. In the text || has become a tab and the &
    // is gone.
    user.expectMenu ("Open\tEnter");
    UiWindow (&tree).press ("Action");
    EXPECT_EQ (tree.Takes (), "1 other 0;2 other 7;");

    // The right button chooses the node that it is about.
    user.expectMenu ("Open\tEnter");
    const QPoint place = tree.PlaceOf (folder, 40);
    QContextMenuEvent event (QContextMenuEvent::Mouse, place, inner.viewport ()->mapToGlobal (place));
    QApplication::sendEvent (inner.viewport (), &event);
    EXPECT_EQ (tree.Takes (), "1 folder 0;2 folder 7;");
}

// As a script does with a node that stands for more of them.
TEST (CmScriptQtzColTreeCtrl, losesTheNodeThatIsChosen)
{
    const UiDriver user;
    TestTree tree (0);
    std::vector<std::string> garbage;
    const Handle more = tree.Add ("more");
    // Runs while the control is still handling the click. Deleting the node can change the
    // selection once more and lead back here, where the check keeps it from being deleted twice.
    tree.onSelected = [&]
    {
        if (!tree.GetNodes ().IsValidNode (more))
            return;
        tree.GetNodes ().DeleteNode (more);
        // Each string takes as many bytes as a node item, its closing zero included, so one of the
        // ten is likely to get the memory just freed. If the control kept a pointer to the old
        // item, it would read 0xFF bytes and not pass by luck.
        garbage.assign (10, std::string (sizeof (CmNodeItem) - 1, '\xFF')); // where the node was
    };
    tree.Add ("other");
    tree.show ();
    tree.ClickAt (more, 40);
    tree.Add ("new");
    EXPECT_EQ (tree.GetTree ().topLevelItemCount (), 2);
}

TEST (CmScriptQtzColTreeCtrl, dragsNodes)
{
    const UiDriver user;
    TestTree tree (Options::DragAndDrop | Options::DropInBetween | Options::DragToDelete);
    const Handle one = tree.Add ("one"), two = tree.Add ("two"), three = tree.Add ("three");
    tree.show ();
    QWidget* const view = tree.GetTree ().viewport ();
    // Grabs one and passes two on the way. The goal gets two moves a pixel apart, yet the log
    // names it once: a target is asked about when the drag reaches it, not at each move.
    const auto drag = [&] (QPoint to)
    {
        QTest::mousePress (view, Qt::LeftButton, {}, tree.PlaceOf (one, 40));
        QTest::mouseMove (view, tree.PlaceOf (two, 40));
        QTest::mouseMove (view, to);
        QTest::mouseMove (view, to + QPoint (1, 0));
        QTest::mouseRelease (view, Qt::LeftButton, {}, to);
    };
    tree.answer = std::to_string (three) + "|3"; // read as a number, this allows no drag
    // Event 4 asks whether the node may be dragged. After a refusal the moves across two and three
    // say nothing.
    drag (tree.PlaceOf (three, 40));
    EXPECT_EQ (tree.Takes (), "4 one 0;");

    tree.answer = "1";
    drag (tree.PlaceOf (three, 40));
    EXPECT_EQ (tree.Takes (), "4 one 0;5 two 2;5 three 2;");
    // y 2000 is far below a window of 300 pixels, so the node is let go outside. With DragToDelete
    // this is event 6, which names no node.
    drag ({20, 2000});
    EXPECT_EQ (tree.Takes (), "4 one 0;5 two 2;6 - 0;");

    // Written out without drag, because the node has to vanish between two moves. Neither three
    // nor the release outside may then cause an event.
    QTest::mousePress (view, Qt::LeftButton, {}, tree.PlaceOf (one, 40));
    QTest::mouseMove (view, tree.PlaceOf (two, 40));
    tree.GetNodes ().DeleteNode (one);
    QTest::mouseMove (view, tree.PlaceOf (three, 40));
    QTest::mouseRelease (view, Qt::LeftButton, {}, {20, 2000});
    EXPECT_EQ (tree.Takes (), "4 one 0;5 two 2;") << "it has gone meanwhile";
}

TEST (CmScriptColTreeCtrl, readsItsMenu)
{
    const UiDriver user;
    // 100 texts, which are 50 pairs, are still accepted. 102 makes full pairs but is too long, and
    // 7 leaves a text without its number. A refused menu makes the control unusable and leaves a
    // message.
    for (const std::size_t count : {std::size_t (100), std::size_t (102), std::size_t (7)})
    {
        const TestTree tree (0, std::vector<std::string> (count, "1"));
        EXPECT_EQ (tree.IsUsable (), count == 100);
        EXPECT_EQ (takeMessages ().empty (), count == 100);
    }
}

TEST (CmScriptColTreeCtrl, looksAsItWasLeft)
{
    const UiDriver user;
    // The first pass opens same and destroys its control at the end. Nothing in the second pass
    // opens it, so Expanded can only come from the stored state there.
    for (const bool isSecond : {false, true})
    {
        TestTree tree (Options::SortColumns, {}, key);
        // The two differ in the second column alone, so the state has to tell them apart by more
        // than the first text.
        const Handle folder = tree.Add ("folder\t1"), same = tree.Add ("folder\t2");
        tree.Add ("x", folder);
        tree.Add ("x", same);
        const int widths[] = {150, 70, 90};
        if (isSecond)
            tree.LoadStateQuiet ();
        else
            tree.SetNodeState (same, TestTree::NodeState::Expanded, false);
        tree.SetHeader (widths, !isSecond, false);
        EXPECT_EQ (tree.GetTree ().header ()->sectionSize (1), 70);
        EXPECT_EQ (tree.GetNodeState (folder), TestTree::NodeState::Collapsed);
        EXPECT_EQ (tree.GetNodeState (same), TestTree::NodeState::Expanded);
    }
    // Stored values may not fit the control: there is no column 7, so sorting falls back to column
    // 1, and a single width sets the first column. Both must be written before the control is
    // made, as nothing but its constructor reads them here.
    CuRegSetStr (key, "SortColumn", "7");
    CuRegSetStr (key, "Columns", "120");
    const TestTree tree (Options::SortColumns, {}, key);
    EXPECT_EQ (tree.GetSortColumn (), 1);
    EXPECT_EQ (tree.GetTree ().header ()->sectionSize (0), 120);
}

TEST (CColumnTreeCtrl, takesAnyNumberOfColumns)
{
    const UiDriver user;
    CColumnTreeCtrl tree;
    std::string texts = "0";
    for (int column = 0; column < 40; ++column)
        tree.InsertColumn (column, std::to_string (column));
    for (int column = 1; column < 40; ++column)
        texts += "\t" + std::to_string (column);
    tree.insert (nullptr, "")->setTexts (texts);
    EXPECT_EQ (tree.root ()->text (39), "39");
    // Pushes the column titled 1 to index 2, where its title must be found.
    tree.InsertColumn (1, "new", Qt::AlignRight, 60);
    EXPECT_EQ (platform::fromQt (tree.headerItem ()->text (2)), "1");
    EXPECT_EQ (tree.header ()->sectionSize (1), 60);
}

TEST (CmScriptQtzColTreeCtrl, speaksToScreenReaders)
{
    const UiDriver user;
    TestTree tree (Options::SelectAllNodes);
    tree.GetNodes ().SetAttr (tree.Add ("name\tplace"), "Selected", "y");
    tree.show ();
    QAccessibleInterface* const reader = QAccessible::queryAccessibleInterface (&tree.GetTree ());
    ASSERT_TRUE (reader && reader->tableInterface ());
    EXPECT_EQ (reader->role (), QAccessible::Tree);
    EXPECT_EQ (QAccessible::queryAccessibleInterface (tree.GetTree ().header ())->role (), QAccessible::ColumnHeader);
    EXPECT_EQ (reader->tableInterface ()->columnDescription (1), QStringLiteral ("B"));
    // The first column carries the box, so this cell has to report the tick. Rows and columns
    // count from 0 here, which makes column 1 above B.
    const QAccessibleInterface* const cell = reader->tableInterface ()->cellAt (0, 0);
    EXPECT_EQ (cell->text (QAccessible::Name), QStringLiteral ("name"));
    EXPECT_TRUE (cell->state ().checked);
    EXPECT_EQ (reader->tableInterface ()->cellAt (0, 1)->text (QAccessible::Name), QStringLiteral ("place"));
}

TEST (CmScriptQtzColTreeCtrl, copesWithAHundredThousandNodes)
{
    const UiDriver user;
    CwSTree source;
    CwSPair attributes;
    attributes.SetString ("Selected", "y");
    Handle folder = 0;
    // Each 1000th node is a folder at the top and takes the next 999, which gives 100 folders.
    // 100'003 is a prime above the number of nodes, so the names are all different but in mixed
    // order: 12 gives 95028 and 13 gives 2944. The largest product stays below 792 million and
    // fits an int.
    for (int i = 0; i < 100'000; ++i)
    {
        const std::string name =
            "Entry " + std::to_string (i * 7919 % 100'003) + "\tsome place\t" + std::to_string (i);
        const auto node = source.InsertNode (name, std::nullopt, i % 1000 ? folder : 0);
        if (i % 1000 == 0)
            folder = *node;
        else if (i % 2)
            source.SetAttrs (*node, attributes);
    }
    TestTree tree (Options::SelectAllNodes);
    tree.show ();

    // Qt puts off painting until events are processed, so processEvents belongs to the measured
    // time.
    const auto within = [&] (int limit, auto work)
    {
        return worksWithin (limit,
                            [&]
                            {
                                work ();
                                QApplication::processEvents ();
                            });
    };
    EXPECT_TRUE (within (1000, [&] { tree.SetContent (&source); }));
    // Comes before the sort and the keys, so that these are measured on an opened tree.
    EXPECT_TRUE (within (300, [&] { tree.SetNodeState (0, TestTree::NodeState::Expanded, true); }));
    EXPECT_TRUE (within (500, [&] { tree.SortNodes (nullptr, "", 0, {.isRecursive = true}); }));
    EXPECT_TRUE (within (300, [&] { tree.GetTree ().AutoSizeColumn (0); }));
    EXPECT_TRUE (within (100, [&] { QTest::keyClick (&tree.GetTree (), Qt::Key_End); }));
    EXPECT_TRUE (within (200, [&] { QTest::keyClick (&tree.GetTree (), Qt::Key_Down, Qt::AltModifier); }));
    EXPECT_TRUE (within (500, [&] { tree.SetContent (nullptr); }));
}
