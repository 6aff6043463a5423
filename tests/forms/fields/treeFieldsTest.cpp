/*
 * Plays user and script on tree and table fields, and compares the value of such a field, as text,
 * with what it should be. A test writes a form definition with its handlers, mostly puts a start
 * value under V into a CuDataVarList, and gives both to a FormDialog. A UiWindow then finds the
 * widget and sends keys and choices; form.GetValue gives the value, takeLog what handlers have
 * logged through DataInternalMagic. The order is build, present, input, and windows that a click
 * opens are announced to the UiDriver before that click. Tests that only load, refuse or clear
 * values do without present.
 */
#include "../FormDialog.h"
#include "base/CuFormat.h"
#include "platform/ui/UiReportList.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QTest>

namespace
{
// CuFormat puts the keys in place of [*], so they land in the section of V and must be whole lines
// of it. The handler logs the value it reads at each change, which lets a test compare what
// scripts see with what the form returns.
std::string oneField (std::string_view keys)
{
    return CuFormat ("[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\nTitle=&Value:\n[*]\n"
                     "[Handler|All@]\nFunction DataOnChange_V (uData As Struct DataChange)\n"
                     "  Struct ccDataVar uValue = DataGetValue ()\n"
                     "  DataInternalMagic (\"Log\", uValue.sValue)\nEndFunction\n",
                     keys);
}

// A macro, so that it joins the string literals beside it. A table is its number of columns, as
// many names, as many further parts, then the cells: after the 4 come eight empty parts, then rows
// of four cells such as Printers, Laser A and two empty ones. A value counts these rows, not the
// directories: Laser A is 1, Laser B 2, Scan 1 3.
#define CATALOGUE "Table=4|||||||||Printers|Laser A|||Printers|Laser B|||Scanners|Scan 1||\n"
}

// What is in the field comes out again, and is changed by whoever marks something.
TEST (TreeFields, holdTheirValues)
{
    // Declared before the dialogs, and so destroyed after them.
    const UiDriver user;
    const struct
    {
        // The second case marks several: 1|2 without Laser A leaves 2. In the Explorer case a node
        // is N, its text, a brace with attributes and one with children; the value has three cells
        // for each marked file, beginning with its Id, so use.txt adds m2, 1 and an empty cell.
        const char *keys, *before, *chosen, *after;
    } cases[] = {
        {"Type=Tree\nFlags=ccTreeOpenAll\n" CATALOGUE, "2", "Scan 1", "3"},
        {"Type=Tree\nFlags=1+ccTreeOpenAll\n" CATALOGUE, "1|2", "Laser A", "2"},
        {"Type=Table\nTable=1|||Red|Green\n", "", "Red", "1"},
        {"Type=Table\nTable=1|||Red|Green\n", "1", "Green", "2"},
        {"Type=Explorer\nFlags=ccExplorerFilesInTree+ccExplorerSelectInTree+ccTreeOpenAll\n"
         "Tree={N\"Manuals\"{}{N\"setup.txt\"{\"Id\"\"m1\"}{}N\"use.txt\"{\"Id\"\"m2\"}{}}}\n",
         "3|||||||m1|1|", "use.txt", "3|||||||m1|1||m2|1|"},
    };
    for (const auto& [keys, before, chosen, after] : cases)
    {
        CuDataVarList values;
        values.Set ("V", {before});
        FormDialog dialog (oneField (keys), std::move (values));
        // ASSERT leaves the whole test, since the lines below need a dialog that was built; the
        // messages tell why it was not.
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        ASSERT_TRUE (dialog.present ());
        const CmCompoDataField& field = *dialog.form.FindField ("V");
        EXPECT_EQ (dialog.form.GetValue (field).value, before);
        UiWindow window (&dialog);
        // The title is &Value: in the definition; the mark of the shortcut and the colon must not
        // reach a screen reader.
        EXPECT_EQ (window.find<UiTree> ()->accessibleName (), QStringLiteral ("Value"));
        window.choose (chosen);
        // Where several can be marked, choosing a row does not change its mark yet; the space bar
        // does.
        window.key (Qt::Key_Space);
        EXPECT_EQ (dialog.form.GetValue (field).value, after);
        // The log joins its entries with bars, so this also fails if the handler is called twice
        // for one choice.
        EXPECT_EQ (dialog.takeLog (), after) << "what handlers hear";
        const UiTreeItem& item = *window.find<UiTree> ()->current ();
        // A copy, because item is a reference and shows the image as it is after the next key. The
        // chosen row is no directory, so the key has nothing to open and must not give it another
        // image.
        const int image = item.image;
        window.key (Qt::Key_Plus); // opens a directory
        EXPECT_EQ (item.image, image) << keys;
    }
}

// The mouse moves a little while its button is pressed.
TEST (TreeFields, keepWhatAHandlerChooses)
{
    const UiDriver user;
    for (const char* const keys : {"Type=Tree\nFlags=ccTreeOpenAll\n" CATALOGUE, "Type=Table\nTable=1|||Red|Green\n"})
        for (const char* const choice : {"1", ""})
        {
            // The first [*] takes the keys, the second the value that the handler sets at each
            // change, whatever the user has chosen.
            FormDialog dialog (CuFormat ("[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\n[*]\n[Handler|All@]\n"
                                         "Function DataOnChange_V (uData As Struct DataChange)\n"
                                         "  DataSetValue (\"V\", \"[*]\")\nEndFunction\n",
                                         keys, choice));
            ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
            const CmCompoDataField& field = *dialog.form.FindField ("V");
            UiWindow window (&dialog);
            const UiTree& tree = *window.find<UiTree> ();
            // The last row would give 3 in the tree and 2 in the table. Neither is a value the
            // handler sets, so a choice that gets past it shows.
            UiTreeItem* const last = tree.lastBelow (tree.root (tree.topLevelItemCount () - 1));
            const QPoint place = tree.visualItemRect (last).center ();
            QTest::mousePress (tree.viewport (), Qt::LeftButton, {}, place);
            QTest::mouseMove (tree.viewport (), place + QPoint (1, 0));
            QTest::mouseRelease (tree.viewport (), Qt::LeftButton, {}, place);
            EXPECT_EQ (dialog.form.GetValue (field).value, choice) << keys;
            // The second End finds the last row current already, Up then leaves it; neither may
            // bring back a value that the handler has replaced.
            for (const Qt::Key key : {Qt::Key_End, Qt::Key_End, Qt::Key_Up})
            {
                window.key (key);
                EXPECT_EQ (dialog.form.GetValue (field).value, choice) << keys << key;
            }
        }
}

// Whoever does not let people choose nothing is asked once, and his choice stays. A click is one that ends there, too.
TEST (TreeFields, tellOnceOfAClickBesideTheRows)
{
    const UiDriver user;
    CuDataVarList values;
    values.Set ("V", {"1"});
    // The handler logs a fixed word, so the log counts its calls. It also sets V itself, which
    // must not call it once more.
    FormDialog dialog (
        "[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\nType=Table\nTable=1|||Red|Green\n[Handler|All@]\n"
        "Function DataOnChange_V (uData As Struct DataChange)\n  DataInternalMagic (\"Log\", \"none\")\n"
        "  DataSetValue (\"V\", \"2\")\nEndFunction\n",
        std::move (values));
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    const UiTree& table = *UiWindow (&dialog).find<UiTree> ();
    QWidget& rows = *table.viewport ();
    // Nine pixels inside the lower left corner, which is free only as long as the two rows do not
    // fill the height of the table.
    const QPoint beside = rows.rect ().bottomLeft () + QPoint (9, -9);
    // Pressed beside the rows but released on one: this does not count as choosing nothing, and
    // the handler is not called.
    QTest::mousePress (&rows, Qt::LeftButton, {}, beside);
    QTest::mouseRelease (&rows, Qt::LeftButton, {}, table.visualItemRect (table.root ()).center ());
    EXPECT_EQ (dialog.takeLog (), "");
    QTest::mouseClick (&rows, Qt::LeftButton, {}, beside);
    EXPECT_EQ (dialog.takeLog (), "none");
    // The handler's 2 stays; the click that emptied the field does not empty it again afterwards.
    EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, "2");
    // A release without a press before it must not be taken for a click.
    QTest::mouseRelease (&rows, Qt::LeftButton, {}, beside);
    EXPECT_EQ (dialog.takeLog (), "") << "a double click that has closed a menu";
}

// A timer's handler does not wait until the form of a row is closed.
TEST (TreeFields, areFilledWhileARowIsOpen)
{
    const UiDriver user;
    const struct
    {
        // The order of the members matters: filled takes its default from value, which must be
        // initialized before it. With that default the timer sets what is there already, and the
        // edited row keeps its 7.
        const char *keys, *value, *title, *after;
        const char* filled = value; // by the timer
        // In the third case the timer turns the 8 into 5 while the row is open; the 7 typed for
        // the old row is then dropped. In the last one, object 2 is added although the field has
        // it, and the timer moves it to second place meanwhile: it must end up there once, with 7
        // instead of 8.
        bool isAdded = false;       // an object of the catalogue; else the first row is edited
    } cases[] = {{"Type=TreeList\nFlags=ccTreeAddCount\n" CATALOGUE, "8\\|2\\||9\\|1\\|a\\\\09b", "Edit Properties",
                  "7\\|2\\||9\\|1\\|a\\\\09b"},
                 {"Type=TableInput\nLayout=Name\nDataFile=.\nDataSec=Row\n", "1|Name||8|9", "Row", "1|Name||7|9"},
                 {"Type=TableInput\nLayout=Name\nDataFile=.\nDataSec=Row\n", "1|Name||8|9", "Row", "1|Name||5|9",
                  "1|Name||5|9"},
                 {"Type=TreeList\nFlags=ccTreeAddCount+ccTreeOpenAll\n" CATALOGUE, "8\\|2\\|", "Edit Properties",
                  "7\\|2\\||9\\|1\\|", "9\\|1\\||8\\|2\\|", true}};
    for (const auto& [keys, value, title, after, filled, isAdded] : cases)
    {
        CuDataVarList values;
        values.Set ("V", {value});
        FormDialog dialog (CuFormat ("[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\n[*]\n"
                                     "[Row]\nTitle=Row\nName\n[Data|Name]\nType=Text\nConfig=Col1\n"
                                     "[Handler|All@]\nFunction DataOnInit_V ()\n  DataSetTimer (1)\nEndFunction\n"
                                     "Function DataOnTimer ()\n  DataSetValue (\"V\", \"[*]\")\n"
                                     "  DataInternalMagic (\"Log\", \"filled\")\nEndFunction\n",
                                     keys, filled),
                           values);
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        // The timer is set in DataOnInit_V, which belongs to the start events.
        dialog.form.RunStartEvents ();
        // Announced before the double click, because that returns only after the row's form is
        // closed.
        user.expect (title,
                     [&] (UiWindow& row)
                     {
                         // Throws away what the timer has logged before the row was open, so that
                         // the wait below ends with a call made while it is. The wait handles
                         // events, without which no timer would fire.
                         dialog.takeLog ();
                         EXPECT_TRUE (QTest::qWaitFor ([&] { return !dialog.log.empty (); }));
                         row.type ("7");
                         row.press ("OK");
                     });
        const UiTree& list =
            isAdded ? *UiWindow (&dialog).find<UiTree> () : *UiWindow (&dialog).find<UiReportList> ();
        // The second object in the first directory is Laser B, number 2. It has a place on the
        // screen only because ccTreeOpenAll opens the directory.
        const UiTreeItem* const item = isAdded ? list.root ()->item (1) : list.root ();
        const QPoint place = list.visualItemRect (item).topLeft () + QPoint (5, 5);
        QTest::mouseClick (list.viewport (), Qt::LeftButton, {}, place);
        QTest::mouseDClick (list.viewport (), Qt::LeftButton, {}, place);
        EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, after);
    }
}

// What is compared is what the rows hold: nothing, for a field that has no value but still shows one.
TEST (TreeFields, refuseAKeyTwice)
{
    const struct
    {
        // 1|Name|| is a table with one empty row, while 1|Name| has none. So in the second case a
        // new row without a value meets an equal one and is refused; in the first it differs from
        // a and is added in front.
        const char *type, *before, *added, *after;
        bool hasValue;
    } cases[] = {{"Text\nNullable=Y", "1|Name||a", "a", "1|Name|||a", false},
                 {"Text\nNullable=Y", "1|Name||", "a", "1|Name||", false},
                 {"MultiText\nQtzNewline=Y", "1|Name||a\\0ab", "a\\0ab", "1|Name||a\\0ab", true}};
    for (const auto& [type, before, added, after, hasValue] : cases)
    {
        const UiDriver user;
        CuDataVarList values;
        values.Set ("V", {before});
        // The first [*] is the key a new row starts with, the second the type of its field. The
        // type brings a line break and a further key with it.
        FormDialog dialog (CuFormat ("[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\nType=TableInput\nLayout=Name\n"
                                     "UniqueKeyCol=1\nDefVal=[*]\nDataFile=.\nDataSec=Row\n"
                                     "[Row]\nTitle=Row\nRequired=N\nName\n[Data|Name]\nConfig=Col1\nType=[*]\n",
                                     added, type),
                           values);
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        user.expectMenu ("Add...");
        user.expect ("Row",
                     [&] (UiWindow& row)
                     {
                         // Takes the value away, though the field goes on showing the default a.
                         if (!hasValue)
                             row.find<QCheckBox> ()->click ();
                         // Compares the characters, not the pointers. Equal texts mean that the
                         // row is refused, and the box saying so must be announced before OK is
                         // pressed.
                         if (std::string_view (before) == after)
                             user.expect ("Velantis", [] (UiWindow& box) { box.press ("Ok"); });
                         row.press ("OK");
                         // A refused row stays open; without Cancel the press that opened it would
                         // not come back.
                         if (row.isOpen ())
                             row.press ("Cancel");
                     });
        UiWindow (&dialog).press ("Action");
        EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, after);
    }
}

TEST (TreeFields, keepWhatWasChosenTwice)
{
    // Object 2 is there twice, with the texts a and b. Without ccTreeAllowCopies only the first
    // stays, and that already when the value is loaded.
    for (const auto& [flags, after] :
         {std::pair {"ccTreeAddText+ccTreeAllowCopies", "1\\|2\\|a|1\\|2\\|b"}, {"ccTreeAddText", "1\\|2\\|a"}})
    {
        CuDataVarList values;
        values.Set ("V", {"1\\|2\\|a|1\\|2\\|b"});
        FormDialog dialog (oneField (CuFormat ("Type=TreeList\nFlags=[*]\n" CATALOGUE, flags)), std::move (values));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, after);
    }
}

TEST (TreeFields, keepTheirRowsWhenColumnsComeOrGo)
{
    // Cells follow the names of their columns: a new Age is empty in each row, and without City
    // its Rome and Bonn go while 7 and 8 stay with Anna and Bob.
    for (const auto& [before, after] : {std::pair {"1|Name||Anna|Bob", "2|Name|Age|||Anna||Bob|"},
                                        {"3|Name|Age|City||||Anna|7|Rome|Bob|8|Bonn", "2|Name|Age|||Anna|7|Bob|8"}})
    {
        CuDataVarList values;
        values.Set ("V", {before});
        // DataSec names the section with the form of a row; Data will do, since no row is opened.
        FormDialog dialog (oneField ("Type=TableInput\nLayout=Name|Age\nDataFile=.\nDataSec=Data"), std::move (values));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, after);
    }
}

// Only who can add lines loses them.
TEST (TreeFields, areCleared)
{
    const struct
    {
        // The first two kinds keep their rows and lose only what the user sets in them: the mark
        // goes from 1 to 0, the state from y to nothing. The third ends without rows.
        const char *keys, *before, *after;
    } cases[] = {
        {"Type=TableEx\nLayout=Sel|Name\nSelectCol=1", "2|Sel|Name|||1|Anna|0|Bob", "2|Sel|Name|||0|Anna|0|Bob"},
        {"Type=TableState\nLayout=Name|State\nMenu=On|y|0\nMenuCol=2\nDataFile=.\nDataSec=Data",
         "2|Name|State|||Anna|y|Bob|", "2|Name|State|||Anna||Bob|"},
        {"Type=TableInput\nLayout=Name\nDataFile=.\nDataSec=Data", "1|Name||Anna", "1|Name|"}};
    for (const auto& [keys, before, after] : cases)
    {
        CuDataVarList values;
        values.Set ("V", {before});
        FormDialog dialog (oneField (keys), std::move (values));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        const CmCompoDataField& field = *dialog.form.FindField ("V");
        EXPECT_EQ (dialog.form.GetValue (field).value, before);
        dialog.form.ClearFields (CmCompoData::AllPages);
        EXPECT_EQ (dialog.form.GetValue (field).value, after);
        // Clearing tells the handler too, once, and with the value as it is afterwards.
        EXPECT_EQ (dialog.takeLog (), after);
    }
}

// Scripts move nodes with keys that otherwise lead to the next field that must be filled in.
TEST (TreeFields, tellTheScriptOfKeys)
{
    const UiDriver user;
    // Required=N is missing here on purpose of the test: both fields are empty and must be filled
    // in, so the keys would have somewhere to go.
    FormDialog dialog ("[Data]\nV\nName\n[Data|Name]\nType=Text\nConfig=Name\n[Data|V]\nType=ColumnTree\nConfig=V\n"
                       "Columns=Node\nFlags=ccColumnTreeKeyDown+ccColumnTreeWantReturn\n[Handler|All@]\n"
                       "Function DataOnColumnTreeEvent_V (uData As Struct DataColumnTreeEvent) As String\n"
                       "  If (uData.iEvent = 9)\n"
                       "    DataInternalMagic (\"Log\", uData.iId & \" \" & uData.iStartNode)\n"
                       "  EndIf\n  Return (\"\")\nEndFunction\n");
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    UiWindow window (&dialog);
    window.find<UiTree> ()->setFocus ();
    window.key (Qt::Key_Up, Qt::ControlModifier);
    window.key (Qt::Key_Down, Qt::ControlModifier);
    window.key (Qt::Key_Return, Qt::ShiftModifier);
    // Each pair is a key and the modifiers held, in Windows codes. The modifier comes first as a
    // key of its own: Ctrl and Up give 17 1 and 38 1, Shift and Return 16 4 and 13 4.
    EXPECT_EQ (dialog.takeLog (), "17 1|38 1|17 1|40 1|16 4|13 4");
}

// A node that another field's handler has added does not push away what the user chooses then.
TEST (TreeFields, chooseWhatIsClicked)
{
    const UiDriver user;
    CuDataVarList values;
    values.Set ("V", {R"({N"first"{}{}N"second"{}{}})"});
    // DataOnChange_Name is not an event of V, so it has to name the field whose tree it wants.
    FormDialog dialog ("[Data]\nRequired=N\nV\nName\n[Data|Name]\nType=Text\nConfig=Name\n[Data|V]\n"
                       "Type=ColumnTree\nConfig=V\nColumns=Node\n[Handler|All@]\n"
                       "Function DataOnChange_Name (uData As Struct DataChange)\n"
                       "  Tree trNodes = DataColumnTree_GetTree (\"V\")\n  trNodes.InsertNode (\"third\")\n"
                       "EndFunction\n"
                       "Function DataOnColumnTreeEvent_V (uData As Struct DataColumnTreeEvent) As String\n"
                       "  Return (\"\")\nEndFunction\n",
                       values);
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    // Calls the handler as if Name had changed; third is in the tree before the user chooses.
    dialog.form.CallDataOnChange (*dialog.form.FindField ("Name"), 0);
    UiWindow window (&dialog);
    window.choose ("second");
    EXPECT_EQ (window.find<UiTree> ()->current ()->text (), "second");
}

// Nor does one that the script has added before it asks for what was chosen last time.
TEST (TreeFields, comeBackAsTheyWereLeft)
{
    const UiDriver user;
    // The passes build on each other. The first needs a Store without a state and shows last, the
    // node inserted last; it then chooses first, which the second pass must find again.
    for (const char* const shown : {"last", "first"})
    {
        // The nodes are inserted before DataColumnTree_LoadState, which can only return to a node
        // that is there.
        FormDialog dialog ("[Data]\nRequired=N\nV\n[Data|V]\nType=ColumnTree\nConfig=V\nColumns=Node\n"
                           "Store=HKCU\\Software\\Morvane\\TreeFieldsTest\n[Handler|All@]\n"
                           "Function DataOnColumnTreeEvent_V (uData As Struct DataColumnTreeEvent) As String\n"
                           "  Tree trNodes = DataColumnTree_GetTree ()\n"
                           "  If (uData.iEvent = DataCTEInit)\n"
                           "    trNodes.InsertNode (\"first\")\n    trNodes.InsertNode (\"last\")\n"
                           "    DataColumnTree_LoadState ()\n"
                           "  EndIf\n  Return (\"\")\nEndFunction\n");
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        dialog.form.RunStartEvents ();
        UiWindow window (&dialog);
        EXPECT_EQ (window.find<UiTree> ()->current ()->text (), shown);
        window.choose ("first");
    }
}

TEST (TreeFields, sayWhatIsWrongWithTheirDefinition)
{
    const UiDriver user;
    // One key is wrong in each definition; the table with 4 and eight empty parts is a valid one
    // without rows. The quotes belong to the name searched for, so that TreeList in a message does
    // not pass for Tree.
    for (const auto& [keys, name] : {std::pair {"Type=Tree\nTable=x|y\n", "\"Table\""},
                                     {"Type=TreeList\nTable=4||||||||\nTextMap=a\n", "\"TextMap\""},
                                     {"Type=Explorer\nTree={\n", "\"Tree\""}})
    {
        FormDialog dialog (oneField (keys));
        EXPECT_FALSE (dialog.build ()) << keys;
        EXPECT_NE (takeMessages ().find (name), std::string::npos) << keys;
    }
}
