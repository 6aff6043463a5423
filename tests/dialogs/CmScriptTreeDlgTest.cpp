#include "dialogs/runDialog.h"
#include "driver/UiDriver.h"
#include "patience.h"
#include "platform/ui/UiReportList.h"
#include "script/value/CwSList.h"
#include "script/value/CwSTable.h"
#include "ui/trees/CmScriptTreeCtrl.h"

#include <gmock/gmock.h>

#include <QAccessible>
#include <QApplication>
#include <QTest>

namespace
{
constexpr char catalogue[] = R"("Printers\Laser", "Laser B", "First floor", "",
                                "printers\laser\", "Laser A", "Second floor", "",
                                "", "Telephone", "", "",
                                "Scanners", "Scan 1", "", "")";

std::string call (std::string_view function, std::string_view rest)
{
    return "TABLE [4] OF STRING t = { " + std::string (catalogue) + " }\nRETURN (\"\" & " + std::string (function) +
           " (t, \"Devices\"" + std::string (rest) + "))";
}

std::string itemsOf (const UiTree& tree)
{
    std::string all;
    for (const UiTreeItem* item = tree.root (); item; item = tree.next (item))
        all += (all.empty () ? "" : ",") + item->text ();
    return all;
}

UiTree& treeOf (UiWindow& window)
{
    return *window.find<UiTree> ();
}

void refuse (const UiDriver& user, std::string message)
{
    user.expect ("Velantis",
                 [message] (UiWindow& box)
                 {
                     EXPECT_TRUE (box.shows (message));
                     box.press ("Ok");
                 });
}
}

TEST (TreeDlg, givesTheNumberOfTheObject)
{
    const UiDriver user;
    user.expect ("Devices",
                 [&] (UiWindow& window)
                 {
                     EXPECT_EQ (itemsOf (treeOf (window)),
                                "Printers,Laser,Laser A,Laser B,Scanners,Scan 1,Telephone");
                     EXPECT_EQ (window.focus (), &treeOf (window));
                     refuse (user, "Please select one entry from the tree.");
                     window.press ("Ok");
                     window.choose ("Scanners");
                     refuse (user, "Please select one entry from the tree.");
                     window.press ("Ok");
                     window.key (Qt::Key_Right);
                     window.key (Qt::Key_Right);
                     // What would give up the choice in a list.
                     window.key (Qt::Key_Space, Qt::ControlModifier);
                     QWidget& area = *treeOf (window).viewport ();
                     QTest::mouseClick (&area, Qt::LeftButton, {}, area.rect ().bottomRight () - QPoint (9, 9));
                     window.key (Qt::Key_Return);
                 });
    EXPECT_EQ (runDialog (call ("TreeDlg", "")), "4");

    // What was open is open again.
    const auto expectOpen = [&] (bool isOpen)
    {
        user.expect ("Devices",
                     [isOpen] (UiWindow& window)
                     {
                         EXPECT_EQ (treeOf (window).root (0)->isExpanded (), isOpen);
                         EXPECT_TRUE (treeOf (window).selectedItems ().isEmpty ()) << "nobody has chosen any";
                         treeOf (window).root (0)->setExpanded (true);
                         window.key (Qt::Key_Escape);
                     });
        EXPECT_EQ (runDialog (call ("TreeDlg", ", \"\", 2, \"\", \"HKCU\\Software\\Devices\"")), "0");
    };
    expectOpen (false);
    expectOpen (true);

    // Without a need to choose.
    user.expect ("Devices", [] (UiWindow& window) { window.press ("Ok"); });
    EXPECT_EQ (runDialog (call ("TreeDlg", ", \"\", ccTreeNoSelection")), "-1");
    user.expect ("Devices", [] (UiWindow& window) { window.widget ()->close (); });
    EXPECT_EQ (runDialog (call ("TreeDlg", "")), "0");
}

TEST (TreeMultiDlg, givesWhatIsTicked)
{
    const UiDriver user;
    user.expect (
        "Devices",
        [&] (UiWindow& window)
        {
            UiTree& tree = treeOf (window);
            EXPECT_FALSE (tree.root ()->isExpanded () && tree.itemsExpandable ()) << "nobody can close them";
            window.choose ("Laser B");
            window.key (Qt::Key_Space);
            EXPECT_EQ (tree.currentIndex ().data (Qt::CheckStateRole), Qt::Checked) << "read to the blind";
            refuse (user, "Please select at least 2 entries from the tree.");
            window.press ("Ok");
            user.expectMenu ("Select all in directory");
            QContextMenuEvent menu (QContextMenuEvent::Keyboard, {10, 10}, tree.mapToGlobal (QPoint (10, 10)));
            QApplication::sendEvent (&tree, &menu);
            window.press ("Ok");
        });
    EXPECT_EQ (runDialog (call ("TreeMultiDlg", ", \"\", ccTreeKeepOpen, \"\", \"\", 3, 2")), "1|2");

    user.expect ("Devices",
                 [&] (UiWindow& window)
                 {
                     window.choose ("Telephone");
                     window.key (Qt::Key_Space);
                     refuse (user, "Please select at least 2 entries from the tree.");
                     window.press ("Ok");
                     window.press ("Cancel");
                 });
    EXPECT_EQ (runDialog (call ("TreeMultiDlg", ", \"\", 2, \"\", \"\", 3, 2")), "") << "nothing of a choice refused";
}

// Each command asks for the number and the text once.
TEST (TreeListDlg, collectsObjects)
{
    const UiDriver user;
    const auto rowsOf = [] (UiWindow& window)
    {
        std::string rows;
        const auto& list = *window.find<UiReportList> ();
        for (int i = 0; i < list.count (); ++i)
            rows += list.root (i)->text (0) + "," + list.root (i)->text (1) + "," + list.root (i)->text (2) + ";";
        return rows;
    };
    const auto enter = [&] (const char* object, const char* count, const char* text)
    {
        user.expect ("Edit Properties",
                     [=] (UiWindow& form)
                     {
                         EXPECT_TRUE (form.shows ("How many of " + std::string (object) + "?"));
                         form.key (Qt::Key_A, Qt::ControlModifier);
                         form.type (count);
                         form.key (Qt::Key_Tab);
                         form.type (text);
                         form.press ("OK");
                     });
    };
    user.expect ("Devices",
                 [&] (UiWindow& window)
                 {
                     EXPECT_EQ (rowsOf (window), "5,Laser A,o\tld;");
                     window.choose ("Telephone");
                     enter ("Telephone", "2", "new");
                     window.press ("Select object");
                     EXPECT_EQ (rowsOf (window), "2,Telephone,new;5,Laser A,o\tld;");

                     window.choose ("Laser");
                     user.expectMenu ("Select all in directory");
                     enter ("Laser A", "7", "");
                     QContextMenuEvent menu (QContextMenuEvent::Keyboard, {}, {});
                     window.find<UiTree> ()->setFocus ();
                     QApplication::sendEvent (window.find<UiTree> (), &menu);
                     EXPECT_EQ (rowsOf (window), "2,Telephone,new;7,Laser A,o\tld;7,Laser B,o\tld;");

                     window.choose ("Telephone");
                     window.find<UiReportList> ()->setFocus ();
                     window.key (Qt::Key_Home);
                     window.key (Qt::Key_Delete);
                     EXPECT_EQ (rowsOf (window), "7,Laser A,o\tld;7,Laser B,o\tld;");
                     window.press ("Ok");
                 });
    EXPECT_EQ (runDialog ("TABLE [4] OF STRING t = { " + std::string (catalogue) + R"( }
LIST OF STRUCT ccTreeResult l
STRUCT ccTreeResult u
u.iCount = 5
u.sText = "o" & ccTab & "ld"
u.iIndex = 2
l.Add (u)
l = TreeListDlg (t, "Devices", "", ccListSort + ccTreeAddCount + ccTreeAddText, "", "", 3, 1, "", "", "", "", "", "",
                 "How many of {*}?", "", "", { }, 0, l)
STRING s
FOR INTEGER i = 1 TO l.GetNum ()
  s = s & l [i].iCount & l [i].sText & l [i].iIndex & ";"
NEXT
RETURN (s)
)"),
               "7o\tld2;7o\tld1;");
}

TEST (CmScriptTreeCtrl, givesNothingHiddenToOtherObjects)
{
    const UiDriver user;
    CwSTable table (CwSTypeDesc::InitTable (CwSType::String, 4));
    for (const char* const name : {"Laser", "Telephone"})
        table.AddRow (std::array {CwSValue::String (""), CwSValue::String (name), CwSValue::String (""),
                                  CwSValue::String ("")});
    CmScriptTreeCtrl control (nullptr, CmScriptTreeCtrl::Mode::TreeAndList);
    control.SetData (table, {});
    CwSMultiSz values, result;
    values.AddString ("5|1|note");
    control.SetValues (&values);
    control.show ();
    control.setFocus ();
    user.expectMenu ("Select all");
    QContextMenuEvent menu (QContextMenuEvent::Keyboard, {}, {});
    QApplication::sendEvent (control.focusProxy (), &menu);
    EXPECT_EQ (control.GetResult (result), "");
    EXPECT_EQ (result.Format (0), "5\\|1\\|note|1\\|2\\|");
}

TEST (CmScriptTreeCtrl, holdsMoreThanAnybodyReads)
{
    const UiDriver user;
    constexpr int count = 100'000;
    CwSTable table (CwSTypeDesc::InitTable (CwSType::String, 4));
    for (int i = 0; i < count; ++i)
        table.AddRow (std::array {
            CwSValue::String ("Group " + std::to_string (i / 2000) + "\\Part " + std::to_string (i / 100 % 20)),
            CwSValue::String ("Object " + std::to_string (i * 7919ll % count)), CwSValue::String ("Text"),
            CwSValue::String ("2370")});
    for (const auto mode : {CmScriptTreeCtrl::Mode::Tree, CmScriptTreeCtrl::Mode::TreeAndList})
    {
        class Control : public CmScriptTreeCtrl
        {
        public:
            using CmScriptTreeCtrl::CmScriptTreeCtrl;
        } control (nullptr, mode);
        control.resize (700, 500);
        control.show ();
        const std::uint64_t options =
            CmScriptTreeCtrl::Sorted | CmScriptTreeCtrl::OpenAll | CmScriptTreeCtrl::Multiple;
        EXPECT_TRUE (worksWithin (1000, [&] { control.SetData (table, {.options = options}); }));
        EXPECT_TRUE (worksWithin (200,
                                  [&]
                                  {
                                      QTest::keyClick (control.focusProxy (), Qt::Key_End);
                                      QApplication::processEvents ();
                                  }));
        CwSMultiSz values;
        for (int i = 1; i <= count; ++i)
            values.AddString (mode == CmScriptTreeCtrl::Mode::Tree ? std::to_string (i)
                                                                   : "1|" + std::to_string (i) + "|");
        EXPECT_TRUE (worksWithin (1000, [&] { control.SetValues (&values); }));
        CwSMultiSz numbers;
        CwSList integers (CwSTypeDesc::InitList (CwSType::Integer));
        CwSList& result = mode == CmScriptTreeCtrl::Mode::Tree ? integers : numbers;
        EXPECT_TRUE (worksWithin (500, [&] { EXPECT_EQ (control.GetResult (result), ""); }));
        EXPECT_EQ (result.GetCount (), count);
    }
}
