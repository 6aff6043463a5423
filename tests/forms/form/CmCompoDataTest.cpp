/*
 * Builds forms from definitions written as text, works them as a user would, and checks their
 * values, focus, pages and layout as well as the calls of their handlers. A FormDialog takes the
 * definition and often first values, build creates the controls, and present shows them where keys
 * or the mouse are needed. Handlers in the definitions write to a log through DataInternalMagic,
 * and takeLog returns its entries joined by bars and empties it, so each check sees what came
 * since the last one. Messages for the user are read with takeMessages. A window or menu that an
 * action opens has to be expected before that action.
 */
#include "forms/form/CmCompoData.h"

#include "../FormDialog.h"
#include "forms/form/CmCompoDataButton.h"
#include "forms/form/CmCompoDataConn.h"
#include "forms/form/CmCompoDataMenuButton.h"
#include "messages.h"
#include "settings/CwReg.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QSlider>
#include <QTabBar>
#include <QTest>
#include <QTextEdit>
#include <QTimer>
#include <QWheelEvent>

#include <filesystem>
#include <fstream>

using testing::HasSubstr;

namespace
{
// Every handler tells that it was called, and what it was given.
constexpr char events[] = R"([Data]
Required=N
Name
Port
Note

[Data|Name]
Type=Text
Config=Name
Title=&Name:
Nullable=Y

[Data|Port]
Type=Number
Config=Port
Title=&Port:

[Data|Note]
Type=Text
Config=Note
Title=N&ote:

[Handler|All@]
Function Log (sText As String)
  DataInternalMagic ("Log", sText)
EndFunction

Function DataOnInit_Name ()
  Log ("init Name")
EndFunction
Function dataoninit_port ()
  Log ("init Port")
EndFunction
Function DataOnChange_Name (uData As Struct DataChange)
  Log ("change Name " & uData.iFlags)
  Dim uName As Struct ccDataVar = DataGetValue ()
  DataSetValue ("Note", uName.sValue & "!")
EndFunction
Function DataOnChange_Note (uData As Struct DataChange)
  Log ("change Note " & uData.iFlags)
EndFunction
Function DataOnValidate_Port (uData As Struct DataValidate) As String
  Log ("validate Port " & uData.iFlags)
  Dim uPort As Struct ccDataVar = DataGetValue ()
  If (uPort.sValue = "13")
    Return ("Not this one.")
  EndIf
  Return ("")
EndFunction
Function DataOnValidate_Note (uData As Struct DataValidate) As String
  Log ("validate Note " & uData.iFlags)
  Return ("")
EndFunction
Function DataOnFinish () As Bool
  Log ("finish")
  Return (True)
EndFunction
Function DataOnCancel () As Bool
  Log ("cancel")
  Return (False)
EndFunction
)";

// Gives the main control of a field. The field must exist in the form, as the result of the search
// is used without a check.
CmCompoDataConn& control (FormDialog& dialog, std::string_view variable)
{
    return *dialog.form.FindField (variable)->Main ();
}
}

TEST (CmCompoData, callsHandlersInTheirOrder)
{
    const UiDriver user;
    CuDataVarList values;
    // Only Name gets a first value; Port and Note start empty.
    values.Set ("Name", {.value = "srv", .extended = {}});
    FormDialog dialog (events, values);
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    // Building alone runs no handler; that is left to RunStartEvents.
    EXPECT_EQ (dialog.takeLog (), "");

    // All init handlers run before the first change handler, each group in the order of [Data].
    // dataoninit_port is found although it is written small, and Port is missing among the changes
    // because it has no handler for them. The handler of Name writes to Note, yet Note is told
    // only once.
    EXPECT_FALSE (dialog.form.RunStartEvents ());
    EXPECT_EQ (dialog.takeLog (), "init Name|init Port|change Name 4|change Note 4");
    EXPECT_EQ (control (dialog, "Note").GetWndText (), "srv!");

    // What a handler changes calls no other one.
    ASSERT_TRUE (dialog.present ());
    UiWindow window (&dialog);
    dialog.form.FocusField ({}, "Name");
    // The letter replaces the text that FocusField leads to: srv becomes x, not srvx, and the
    // handler makes x! of it for Note.
    window.type ("x");
    EXPECT_EQ (dialog.takeLog (), "change Name 2");
    EXPECT_EQ (control (dialog, "Note").GetWndText (), "x!");

    // The flag tells the handler what happened: 4 came at the start and 2 from typing, 1 comes
    // from the box for null. Typing into the field afterwards has to tick the box again, else the
    // new text would not count.
    QTest::mouseClick (dialog.form.FindField ("Name")->nullBox->Window (), Qt::LeftButton);
    EXPECT_EQ (dialog.takeLog (), "change Name 1");
    dialog.form.FocusField ({}, "Name");
    window.type ("y");
    EXPECT_TRUE (dialog.form.FindField ("Name")->nullBox->GetCheck ());
    dialog.takeLog ();

    // Clearing and resetting tell each changed field once, with flags of their own, 8 and 16. Note
    // is not told a second time when the handler of Name writes to it.
    dialog.form.ClearFields (CmCompoData::AllPages);
    EXPECT_EQ (dialog.takeLog (), "change Name 8|change Note 8");
    dialog.form.ResetFields (CmCompoData::AllPages);
    EXPECT_EQ (dialog.takeLog (), "change Name 16|change Note 16");
    EXPECT_EQ (control (dialog, "Name").GetWndText (), "srv");

    // The first wrong field ends it, and nothing is handed over.
    control (dialog, "Port").SetWndText ("13");
    // Drops whatever setting the text has logged, so that only the calls of the check remain.
    dialog.takeLog ();
    std::string title;
    // Port refuses 13, so neither the check of Note nor DataOnFinish may run. The title comes back
    // without its mark and colon: "&Port:" gives "Port".
    EXPECT_FALSE (dialog.form.ValidateAll ({}, &title));
    EXPECT_EQ (title, "Port");
    EXPECT_EQ (dialog.takeLog (), "validate Port 2");
    EXPECT_EQ (takeMessages (), "Not this one.");
    // Values are handed over together at the end or not at all; the wrong field gets the focus
    // instead.
    EXPECT_EQ (dialog.entries.Count (), 0u);
    EXPECT_TRUE (control (dialog, "Port").Window ()->hasFocus ());

    control (dialog, "Port").SetWndText ("14");
    // With 14 every check passes, in the order of the fields, and DataOnFinish comes last. Name
    // has no check of its own and leaves no trace in the log.
    ASSERT_TRUE (dialog.form.ValidateAll ({}));
    EXPECT_EQ (dialog.takeLog (), "validate Port 2|validate Note 2|finish");
    EXPECT_EQ (dialog.entries.Find ("Port")->value, "14");

    // DataOnCancel returns False, which keeps the form open.
    EXPECT_FALSE (dialog.form.QueryCancel ());
    EXPECT_EQ (dialog.takeLog (), "cancel");
}

// Whatever the user does to a field reaches the handler for it, once and in the order in which it happens.
TEST (CmCompoData, tellsOfEverythingThatHappens)
{
    const UiDriver user;
    CuDataVarList values;
    values.Set ("Nodes", {R"({N"one"{}{}N"two"{}{}})"});
    values.Set ("Rows", {"1|Key||a"});
    // Rows is edited in a form of its own, whose fields come from the section [Row]. The two
    // broker handlers stand between the table and that form, and each changes the text it passes
    // on, so that the result shows whether both have run.
    FormDialog dialog (R"([Data]
Required=N
Name
Hint
Nodes
Rows

[Data|Name]
Type=Text
Config=Name
Title=&Name:
CustomMenu=&Plain|plain|&Bold|bold

[Data|Hint]
Type=FormatText
Config=Hint
Extended=Y
ConstantValue=<text><block><column><p><link id="first">Read this</link></p></column></block></text>

[Data|Nodes]
Type=ColumnTree
Config=Nodes
Columns=Name
Menu=&Add|7

[Data|Rows]
Type=TableInput
Config=Rows
Layout=Key
DataFile=.
DataSec=Row

[Row]
Title=Row
Col1

[Data|Col1]
Type=Text
Config=Col1

[Handler|All@]
Function Log (sText As String)
  DataInternalMagic ("Log", sText)
EndFunction
Function DataOnCustomAction_Name (u As Struct DataCustomAction)
  Log ("action " & u.sAction)
  DataSetTimer (1)
EndFunction
Function DataOnTimer ()
  Log ("timer")
  DataSetTimer (0)
EndFunction
Function DataOnFormatTextLink_Hint (u As Struct DataFormatTextLink)
  Log ("link " & u.sId)
EndFunction
Function DataOnColumnTreeEvent_Nodes (u As Struct DataColumnTreeEvent) As String
  Log ("tree " & u.iEvent & " " & u.iId)
  Return ("")
EndFunction
Function DataOnChange_Rows (u As Struct DataChange)
  Log ("rows " & u.iFlags)
EndFunction
Function DataOnTableInputBrokerToDlg_Rows (mss As Map String To String) As Map String To Struct ccDataVar
  Map String To Struct ccDataVar m
  Struct ccDataVar u
  u.sValue = mss["Col1"] & "!"
  m["Col1"] = u
  Log ("to " & mss["Col1"])
  Return (m)
EndFunction
Function DataOnTableInputBrokerFromDlg_Rows (m As Map String To Struct ccDataVar) As Map String To String
  Map String To String mss
  Struct ccDataVar u = m["Col1"]
  mss["Col1"] = "<" & u.sValue & ">"
  Log ("from " & u.sValue)
  Return (mss)
EndFunction
)",
                       values);
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    dialog.form.RunStartEvents ();
    // The log has not been emptied since the form was built, so it also holds what building and
    // presenting have told.
    EXPECT_EQ (dialog.takeLog (), "tree 8 0|rows 4|tree 7 0");
    UiWindow window (&dialog);

    // Opens the menu of a field by a click and picks an entry. Menu and dialog are expected before
    // the click, because they open while it is being handled.
    const auto openMenu = [&] (const char* field, const char* choice, const UiDriver::Action& inDialog = nullptr)
    {
        user.expectMenu (choice);
        if (inDialog)
            user.expect ("Row", inDialog);
        const CmCompoDataField& of = *dialog.form.FindField (field);
        // A field with CustomMenu has a menu button beside its control. For the others the button
        // is looked for inside the control itself.
        QWidget* const button =
            of.menuButton ? of.menuButton->Window () : of.Main ()->Window ()->findChild<QAbstractButton*> ();
        QTest::mouseClick (button, Qt::LeftButton);
    };

    openMenu ("Name", "Bold");
    // The timer fires only while events are handled, so the test waits for two entries.
    // DataOnTimer sets the timer to 0, which stops it; otherwise later checks would find more of
    // its entries.
    EXPECT_TRUE (QTest::qWaitFor ([&dialog] { return dialog.log.size () == 2; }));
    EXPECT_EQ (dialog.takeLog (), "action bold|timer");

    CmCompoDataMenuButton& button = *dialog.form.FindField ("Name")->menuButton;
    // Takes Plain out of the menu at the moment it opens. The action must therefore be known from
    // the entry itself and not be looked up again by its place, where Bold stands now.
    QObject::connect (button.Window ()->findChild<QMenu*> (), &QMenu::aboutToShow,
                      [&button] { button.SetMenuText ("&Bold|bold"); });
    openMenu ("Name", "Plain");
    EXPECT_TRUE (QTest::qWaitFor ([&dialog] { return dialog.log.size () == 2; }));
    EXPECT_EQ (dialog.takeLog (), "action plain|timer") << "what was chosen, whatever a handler makes of the menu";

    dialog.form.FocusField ({}, "Hint");
    window.key (Qt::Key_Tab); // to its link
    window.key (Qt::Key_Return);
    // The id in the markup of ConstantValue is what the handler gets, not the text of the link.
    EXPECT_EQ (dialog.takeLog (), "link first");

    dialog.form.FocusField ({}, "Nodes");
    window.key (Qt::Key_Down);
    openMenu ("Nodes", "Add");
    // The 7 at the end is the number after the bar in Menu=&Add|7; it reaches the handler as iId.
    EXPECT_EQ (dialog.takeLog (), "tree 7 0|tree 1 0|tree 2 7");

    dialog.form.FocusField ({}, "Rows");
    window.key (Qt::Key_Down);
    // The cell holds a. The handler on the way in makes a! of it, which the dialog shows, and OK
    // sends that through the handler on the way out, which makes <a!> of it.
    openMenu ("Rows", "Edit...",
              [] (UiWindow& row)
              {
                  EXPECT_TRUE (row.shows ("a!"));
                  row.press ("OK");
              });
    EXPECT_EQ (dialog.takeLog (), "to a|from a!|rows 2");
    // Only the last part of the row has changed; its key and the part between must come back as
    // they were.
    EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("Rows")).value, "1|Key||<a!>");
}

// Each control shows a value and gives it back; what the user does to it is told once.
TEST (CmCompoData, fieldsKeepTheirValues)
{
    const UiDriver user;
    using Touch = std::function<void (UiWindow & window, CmCompoDataConn & control)>;
    // The focus selects what is there, so one letter replaces the whole value, and each case that
    // types ends with 7.
    const Touch types = [] (UiWindow& window, CmCompoDataConn&) { window.type ("7"); };
    const Touch down = [] (UiWindow& window, CmCompoDataConn&) { window.key (Qt::Key_Down); };
    const Touch check = [] (UiWindow& window, CmCompoDataConn&) { window.key (Qt::Key_Space); };
    // End goes to the last entry, and the click lands in the free space below it. This must
    // neither take the choice away nor be told as a second change.
    const Touch missesLast = [] (UiWindow& window, CmCompoDataConn& control)
    {
        window.key (Qt::Key_End);
        QWidget& list = *control.Window ();
        window.click (list.mapTo (window.widget (), list.rect ().bottomLeft () + QPoint (9, -9)));
    };
    // The value is set first and must be read back unchanged. After the touch the field must hold
    // touched, and after clearing cleared.
    const struct
    {
        const char *type, *value;
        Touch touch;
        // Not everything is empty when cleared: Bool falls back to N and Slider to its minimum, 2.
        // A range of dates keeps the bars between its six parts. In the sorted list 3|1 keeps the
        // order it was given in until somebody changes it.
        const char *touched, *cleared;
    } cases[] = {
        {"Text", "a b", types, "7", ""},
        {"Number\nAllowNegative=Y", "-12", types, "7", ""},
        {"Float", "1.5", types, "7", ""},
        {"IP", "10.0.0.1", types, "7", ""},
        {"Version", "1.2", types, "7", ""},
        {"UserName", "me", types, "7", ""},
        {"MultiText\nQtzNewline=Y", "one\ntwo", types, "7", ""},
        {"Password\nCryptKey=-", "secret", types, "7", ""},
        {"Bool", "Y", check, "N", "N"},
        {"Combo\nDisplay=One|Two\nValues=1|2", "1", down, "2", ""},
        {"EditCombo\nDisplay=One|Two", "Three", types, "7", ""},
        {"EditCombo\nDisplay=One|Two", "one", types, "7", ""},
        {"Radio\nDisplay=One|Two\nValues=1|2", "2", check, "1", ""},
        {"List\nDisplay=One|Two\nValues=1|2\nSingleSelect=Y", "1", missesLast, "2", ""},
        {"List\nDisplay=One|Two|Three\nValues=1|2|3", "1|3", check, "3", ""},
        {"List\nSort=Y\nDisplay=Two|One\nValues=2|1\nSingleSelect=Y", "1", missesLast, "2", ""},
        {"List\nSort=Y\nDisplay=Two|Three|One\nValues=2|3|1", "3|1", check, "3", ""},
        {"DateTime\nDateTimeType=Date\nQtzFormat=Y", "5.3.2024", down, "5.2.2024", ""},
        {"DateTime\nDateTimeType=Time\nQtzFormat=Y", "08:05:00", down, "07:05:00", ""},
        {"SimpleDate\nShowControl=7\nRange=Y", "5|3|1999|6|4|2001", down, "6|3|1999|6|4|2001", "|||||"},
        {"Slider\nMin=2\nMax=9", "5", [] (UiWindow& window, CmCompoDataConn&) { window.key (Qt::Key_Right); }, "6",
         "2"},
    };
    for (const auto& [type, value, touch, touched, cleared] : cases)
    {
        // Names the case in each failure, as all of them share the lines below.
        SCOPED_TRACE (type);
        CuDataVarList values;
        // The extended part is something the controls do not show, yet it must come back together
        // with the value.
        values.Set ("V", {.value = value, .extended = "more"});
        // The type comes last in its section, so the further keys that follow it in the table,
        // after a line break, belong to V as well.
        FormDialog dialog (std::string ("[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\nTitle=&Value:\nType=") + type +
                               "\n[Handler|All@]\nFunction DataOnChange_V (uData As Struct DataChange)\n"
                               "  DataInternalMagic (\"Log\", \"changed\")\nEndFunction\n",
                           values);
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        ASSERT_TRUE (dialog.present ());
        CmCompoDataField& field = *dialog.form.FindField ("V");
        EXPECT_EQ (dialog.form.GetValue (field).value, value);
        EXPECT_EQ (dialog.form.GetValue (field).extended, "more");
        // Showing the first value is no change. RunStartEvents is not called here, so nothing else
        // could have written to the log.
        EXPECT_EQ (dialog.takeLog (), "");

        UiWindow window (&dialog);
        dialog.form.FocusControl (field.Main ());
        touch (window, *field.Main ());
        EXPECT_EQ (dialog.form.GetValue (field).value, touched);
        // Exactly one entry: a handler called twice for one touch would give changed|changed.
        EXPECT_EQ (dialog.takeLog (), "changed");

        dialog.form.ResetFields (0); // also while the user is in the field
        EXPECT_EQ (dialog.form.GetValue (field).value, value);
        // Comes after the reset, so clearing starts from the first value and not from what the
        // touch left.
        dialog.form.ClearFields (0);
        EXPECT_EQ (dialog.form.GetValue (field).value, cleared);
    }
}

// Both buttons can do it to the current page alone.
TEST (CmCompoData, clearsAndResetsPages)
{
    const UiDriver user;
    CuDataVarList values;
    // The text has six letters although Max=3 allows three; the limit is for typing and must not
    // cut what was given.
    values.Set ("A", {"longer", false, " text"});
    values.Set ("B", {"first"});
    FormDialog dialog ("[Data]\nNullable=Y\nA\nB\n[Data|A]\nType=Text\nConfig=A\nMax=3\nTabPage=One\n"
                       "[Data|B]\nType=Text\nConfig=B\nTabPage=Two\n",
                       values);
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    // Joins what matters into one text: none for null, else the value, then the extended part if
    // there is one.
    const auto valueOf = [&dialog] (const char* name)
    {
        const CwDataVar value = dialog.form.GetValue (*dialog.form.FindField (name));
        return (value.isNull ? "none" : value.value) + value.extended.value_or ("");
    };
    control (dialog, "B").SetWndText ("second");
    // The number is that of a page. A is on page 0 and becomes null, losing its extended part too,
    // while B on the other page keeps what was set.
    dialog.form.ClearFields (0);
    EXPECT_EQ (valueOf ("A") + " " + valueOf ("B"), "none second");
    // A gets back all of its first value, uncut and with the extended part. B must not return to
    // first, since its page was not reset.
    dialog.form.ResetFields (0);
    EXPECT_EQ (valueOf ("A") + " " + valueOf ("B"), "longer text second");
}

TEST (CmCompoData, keepsRememberedTextsWhenItIsCleared)
{
    constexpr std::string_view store = "HKCU\\Software\\Test\\Store";
    // The store has to be filled before the form is built, so that there are old texts which
    // clearing could lose.
    ASSERT_TRUE (CuRegSetStr (store, "old|older"));
    FormDialog dialog (CuFormat ("[Data]\nV\n[Data|V]\nType=TextStore\nConfig=V\nStore=[*]\n", store));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    // Clearing is meant for the text in the field alone. The check then puts the new text before
    // the remembered ones, and both of these must still be there.
    dialog.form.ClearFields (0);
    control (dialog, "V").SetWndText ("new");
    EXPECT_TRUE (dialog.form.ValidateAll ({}));
    EXPECT_EQ (CuRegGetStr (store), "new|old|older");
}

// As people write them, in a field that was empty; the language of the form is that of its tests.
TEST (CmCompoData, takesDatesAsTheyAreTyped)
{
    const UiDriver user;
    // Dates are typed with the month first and kept with the day first, so 5/3/2026 becomes
    // 3.5.2026. Separators may differ or be missing, a year of two digits is completed, and
    // missing seconds become 00.
    const struct
    {
        const char *kind, *typed, *value;
    } cases[] = {
        {"Date", "12/24/2026", "24.12.2026"}, {"Date", "5/3/2026", "3.5.2026"},   {"Date", "2-29-2028", "29.2.2028"},
        {"Date", "12.24.26", "24.12.2026"},   {"Date", "12242026", "24.12.2026"}, {"Time", "8:15:30", "08:15:30"},
        {"Time", "12:34:00", "12:34:00"},     {"Time", "1:2:3", "01:02:03"},      {"Time", "8:15", "08:15:00"}};
    for (const auto& [kind, typed, value] : cases)
    {
        SCOPED_TRACE (typed);
        FormDialog dialog (std::string ("[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\nTitle=&Value:\nType=DateTime\n"
                                        "QtzFormat=Y\nDateTimeType=") +
                           kind +
                           "\n[Handler|All@]\nFunction DataOnChange_V (uData As Struct DataChange)\n"
                           "  Struct ccDataVar uValue = DataGetValue (\"V\")\n"
                           "  DataInternalMagic (\"Log\", uValue.sValue)\nEndFunction\n");
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        ASSERT_TRUE (dialog.present ());
        CmCompoDataField& field = *dialog.form.FindField ("V");
        UiWindow window (&dialog);
        dialog.form.FocusControl (field.Main ());
        // The letters go in one by one, as from a keyboard, because the field may move the focus
        // between two of them.
        for (const char letter : std::string_view (typed)) // the first one takes the focus on to the date
            window.type ({&letter, 1});
        EXPECT_EQ (dialog.form.GetValue (field).value, value);
        // Return takes over what was typed; the value must be the same before and after it.
        window.key (Qt::Key_Return);
        EXPECT_EQ (dialog.form.GetValue (field).value, value);
        // Handlers may hear of unfinished dates on the way, so only the last entry is compared.
        EXPECT_THAT (dialog.takeLog (), testing::EndsWith (value)) << "what handlers hear";

        // Leaves an entry half typed. Taking the controls away also takes the focus away, which
        // must not lead to a late call of the handler.
        window.type ("1");
        dialog.takeLog ();
        dialog.form.DestroyControls ();
        EXPECT_EQ (dialog.takeLog (), "") << "there is no field any more";
    }
}

// The letter of a button leaves the focus where it is, and some fields take what was typed when they lose it.
TEST (CmCompoData, takesWhatWasTypedLast)
{
    const UiDriver user;
    // carl finds Carl although the case differs, and gives its value 2. The date is typed with the
    // month first. In both cases the text is not yet taken over when the typing ends.
    const struct
    {
        const char *keys, *typed, *value;
    } cases[] = {{"Type=Combo\nSearchMode=ListAny\nDisplay=Anna|Carl\nValues=1|2\n", "carl", "2"},
                 {"Type=DateTime\nDateTimeType=Date\nQtzFormat=Y\nRequired=Y\n", "5/3/21", "3.5.2021"}};
    for (const auto& [keys, typed, value] : cases)
    {
        SCOPED_TRACE (typed);
        FormDialog dialog (std::string ("[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\nTitle=&Value:\n") + keys +
                           "[Handler|All@]\nFunction DataOnChange_V (uData As Struct DataChange)\n"
                           "  Struct ccDataVar uValue = DataGetValue (\"V\")\n"
                           "  DataInternalMagic (\"Log\", uValue.sValue)\nEndFunction\n");
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
        UiWindow (&dialog).type (typed);
        // ValidateAll is called while the focus is still in the field, so it must fetch the typed
        // text itself.
        ASSERT_TRUE (dialog.form.ValidateAll ({})) << takeMessages ();
        EXPECT_EQ (dialog.entries.Find ("V")->value, value);
        // The handler must hear of the change as well, else it would work with an older value than
        // the one handed over.
        EXPECT_THAT (dialog.takeLog (), testing::EndsWith (value)) << "what handlers hear";
    }
}

// Else nobody could end the form.
TEST (CmCompoData, asksOnlyForWhatPeopleCanEnter)
{
    const UiDriver user;
    // V is empty and has no Required=N. Disabled or hidden it is not checked at all, and
    // DataEnable does not bring a hidden field back. A null is checked with flag 1, an empty
    // read-only field with 2, and neither keeps the form from ending.
    const struct
    {
        const char *keys, *start, *asked;
    } cases[] = {{"", "DataEnable (, False)", ""},
                 {"", "DataShow (, False) DataEnable ()", ""},
                 {"Nullable=Y", "DataSetValue (, \"\", True)", "1"},
                 {"ReadOnly=Y", "", "2"}};
    for (const auto& [keys, start, asked] : cases)
    {
        SCOPED_TRACE (std::string (keys) + start);
        // Each [*] is replaced in turn, first by the keys and then by the body of DataOnInit_V. An
        // empty text just leaves an empty line.
        FormDialog dialog (
            CuFormat ("[Data]\nV\n[Data|V]\nType=Text\nConfig=V\n[*]\n[Handler|All@]\n"
                      "Function DataOnInit_V ()\n  [*]\nEndFunction\n"
                      "Function DataOnValidate_V (uData As Struct DataValidate) As String\n"
                      "  DataInternalMagic (\"Log\", \"\" & uData.iFlags)\n  Return (\"\")\nEndFunction\n",
                      keys, start));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        // The state under test is made by DataOnInit_V, so the start events have to run before the
        // check.
        dialog.form.RunStartEvents ();
        EXPECT_TRUE (dialog.form.ValidateAll ({})) << takeMessages ();
        EXPECT_EQ (dialog.takeLog (), asked);
    }
}

TEST (CmCompoData, acceptsNothingWhoseCheckFails)
{
    const UiDriver user;
    // Both kinds of checks are tried with three endings. Either the check throws, or it throws
    // after an End in DataOnInit_V, or it stops with End itself and so returns no answer.
    for (const std::string check :
         {"DataOnValidate_V (uData As Struct DataValidate) As String", "DataOnFinish () As Bool"})
        for (const auto& [start, body] : {std::pair<std::string, std::string> ("", "Throw (\"broken\", 1)"),
                                          {"End", "Throw (\"broken\", 1)"},
                                          {"", "End"}})
        {
            FormDialog dialog ("[Data]\nRequired=N\nV\n[Data|V]\nType=Text\nConfig=V\n[Handler|All@]\n"
                               "Function DataOnInit_V ()\n  " +
                               start + "\nEndFunction\nFunction " + check + "\n  " + body + "\nEndFunction\n");
            ASSERT_TRUE (dialog.build ()) << takeMessages ();
            dialog.form.RunStartEvents ();
            // An End at the start must not switch later checks off, and a check without an answer
            // must not count as agreement.
            EXPECT_FALSE (dialog.form.ValidateAll ({})) << check << start << body;
            // A check that throws leaves its own text in the log. One that stops with End throws
            // nothing, so there the name of a handler is looked for.
            EXPECT_THAT (dialog.takeLog (), HasSubstr (body == "End" ? "DataOn" : "broken"));
        }
}

TEST (CmCompoData, showsTheCalendarToTheKeyboard)
{
    const UiDriver user;
    const std::string title (80, 'w'); // leaves no more room than dates need
    CuDataVarList values;
    values.Set ("V", {.value = "29.12.2026|08:15:30", .extended = {}});
    FormDialog dialog ("[Data]\nV\n[Data|V]\nConfig=V\nType=DateTime\nDateTimeType=DateTime\nTitle=" + title + '\n',
                       values);
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    CmCompoDataField& field = *dialog.form.FindField ("V");
    // The long title must not squeeze the control until the date cannot be read.
    EXPECT_GE (field.Main ()->Window ()->width (), 100) << "room for the date";
    UiWindow window (&dialog);
    dialog.form.FocusControl (field.Main ());
    // Opens the calendar without the mouse. Right moves from the 29th to the 30th, and Return
    // takes that day and closes it.
    window.key (Qt::Key_Down, Qt::AltModifier);
    ASSERT_TRUE (QApplication::activePopupWidget ());
    window.key (Qt::Key_Right);
    window.key (Qt::Key_Return);
    EXPECT_FALSE (QApplication::activePopupWidget ());
    // Only the date has moved; the time behind the bar must stay as it was.
    EXPECT_EQ (dialog.form.GetValue (field).value, "30.12.2026|08:15:30");
}

// A form that is only measured knows where everything would be.
TEST (CmCompoData, measuresWithoutControls)
{
    const UiDriver user;
    QWidget window;
    window.resize (600, 500);
    // This form belongs to no dialog. SetMeasureOnly has to come before Create, so that no window
    // is made from the start.
    FormDialog::Form measured (nullptr);
    measured.SetMeasureOnly ();
    CmCompoDataDlg host;
    ASSERT_TRUE (measured.Create (&window, host, nullptr, CwSetVarButtons (1, 2, false, false, false),
                                  CwSetVarSource::FromText (events, "form.cfg"), "Data") &&
                 measured.CreateControls (true, 1, false))
        << takeMessages ();
    // The parent is there for its size alone and must get no children.
    EXPECT_TRUE (window.children ().isEmpty ());

    // Neutral answers keep those who ask from going wrong.
    CmCompoDataConn& name = *measured.FindField ("Name")->Main ();
    name.SetWndText ("lost");
    EXPECT_EQ (name.GetWndText (), "");
    EXPECT_EQ (name.CbFindStringExact ("lost"), -1);
    EXPECT_FALSE (measured.FocusControl (&name));
    // Nothing is compared here; these calls just have to pass without a window to work on.
    measured.ClearFields (CmCompoData::AllPages);
    measured.ShowPage (0);

    // The windows of a form with the same controls go where this one has them.
    FormDialog dialog (events);
    ASSERT_TRUE (dialog.build ());
    // Makes the control tiny first, so that a width above 50 can only come from the measured form.
    control (dialog, "Name").MoveWnd ({0, 0, 5, 5});
    ASSERT_TRUE (dialog.form.ApplyLayoutFrom (measured));
    EXPECT_GT (control (dialog, "Name").Window ()->width (), 50);
    // This form has one field instead of three, so the places do not match and must be refused.
    FormDialog other ("[Data]\nName\n[Data|Name]\nType=Text\nConfig=Name\n");
    ASSERT_TRUE (other.build ());
    EXPECT_FALSE (other.form.ApplyLayoutFrom (measured));
}

// The key that leads to the next field that must be filled in belongs to a text with styles while somebody writes
// there.
TEST (CmCompoData, leavesLineBreaksToTexts)
{
    const UiDriver user;
    // Both fields have to be filled in, so there is a next one, T, to which the key would lead if
    // the text did not keep it.
    FormDialog dialog ("[Data]\nR\nT\n[Data|R]\nType=RichEdit\nContentType=SimpleHtml\nConfig=R\n"
                       "[Data|T]\nType=Text\nConfig=T\n");
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    UiWindow window (&dialog);
    window.type ("a");
    window.key (Qt::Key_Return, Qt::ShiftModifier);
    window.type ("b");
    // Both letters in one text show that the focus has stayed; otherwise b would have gone to T.
    EXPECT_EQ (window.find<QTextEdit> ()->toPlainText (), QStringLiteral ("a\nb"));
}

// A program that checks a value may hang; the message about it leaves the field to be seen.
TEST (CmCompoData, letsPeopleCancelTheCheckOfAValue)
{
    const UiDriver user;
    // The environment variable has to be set, since no path can be made from a null pointer.
    const auto program = std::filesystem::path (std::getenv ("VELANTIS_HOME")) / "hang.sh";
    // The stream is a temporary and closes at the end of the statement, so the script is complete
    // before it runs. With exec, sleep takes the place of the shell, and ending the process ends
    // the sleep too.
    std::ofstream (program) << "#!/bin/sh\nexec sleep 60\n";
    std::filesystem::permissions (program, std::filesystem::perms::owner_all);
    FormDialog dialog ("[Data]\nV\n[Data|V]\nType=Text\nConfig=V\nCheckCmd32=" + program.string () + "\n");
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    UiWindow window (&dialog);
    window.type ("a");
    // ValidateAll waits for the program, so the key has to be arranged before. It arrives only if
    // events are still handled during the wait.
    QTimer::singleShot (50, &dialog, [&] { window.key (Qt::Key_Escape); });
    const auto start = std::chrono::steady_clock::now ();
    EXPECT_FALSE (dialog.form.ValidateAll ({}));
    // The program would run for 60 seconds, so less than 20 shows that it was given up and not
    // awaited.
    EXPECT_LT (std::chrono::steady_clock::now () - start, std::chrono::seconds (20));
    EXPECT_EQ (takeMessages (), "The check of the value has been cancelled.");
}

// A rich text can hold more than the editor knows.
TEST (CmCompoData, keepsRichTextsThatNobodyChanged)
{
    const UiDriver user;
    CuDataVarList values;
    // Holds a style sheet and spacing that might be lost if the editor wrote the text anew.
    values.Set ("R", {"{\\rtf1\\ansi{\\stylesheet{\\s1 Head;}}\\pard\\s1\\sb120 Title\\par}"});
    FormDialog dialog ("[Data]\nR\n[Data|R]\nType=RichEdit\nContentType=FullRtf\nConfig=R\n", values);
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    const std::string given = values.Get ("R")->value;
    const auto value = [&] { return dialog.form.GetValue (*dialog.form.FindField ("R")).value; };
    // Showing the text must not change a byte of it, so the given text itself is returned as long
    // as nobody has edited it.
    EXPECT_EQ (value (), given);
    UiWindow window (&dialog);
    window.type ("x");
    EXPECT_NE (value ().find ("xTitle"), std::string::npos);
    // Undoing the only change brings back the given text itself, not what the editor would write
    // for the same look.
    window.key (Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ (value (), given);
}

// With the keys alone, people reach every page, and whatever must be filled in. A page that is too high scrolls to
// where the focus goes.
TEST (CmCompoData, pagesAreTurnedWithKeys)
{
    const UiDriver user;
    std::string definition = "[Data]\nRequired=N\n", fields;
    // F0 to F29 are on the page High, which is too high for the window, and F30 to F39 are on Low.
    // F25, F27 and F35 must be filled in, but F27 is disabled.
    for (int i = 0; i < 40; ++i)
    {
        definition += CuFormat ("F[*]\n", i);
        fields += CuFormat ("[Data|F[*]]\nType=Text\nConfig=F[*]\nTitle=Field [*]\nTabPage=[*]\nRequired=[*]\n", i, i,
                            i, i < 30 ? "High" : "Low", i == 25 || i == 27 || i == 35 ? "Y" : "N");
        fields += i == 27 ? "InitialStatus=Disabled\n" : ""; // nobody can fill this in now
    }
    FormDialog dialog (definition + fields);
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    UiWindow window (&dialog);
    // A field that is scrolled out of sight still counts as visible for Qt, so the part that is
    // really shown must be as high as the field.
    const auto isSeen = [&dialog] (const char* name)
    {
        const QWidget& field = *control (dialog, name).Window ();
        return field.isVisible () && field.visibleRegion ().boundingRect ().height () == field.height ();
    };
    EXPECT_TRUE (control (dialog, "F0").Window ()->hasFocus ());
    EXPECT_FALSE (isSeen ("F29"));

    // Goes to the next field that must be filled in and scrolls to it, as F25 lies below the part
    // shown at first.
    window.key (Qt::Key_Down, Qt::ControlModifier);
    EXPECT_TRUE (control (dialog, "F25").Window ()->hasFocus () && isSeen ("F25"));
    FormDialog::Form measured (nullptr);
    measured.SetMeasureOnly ();
    CmCompoDataDlg host;
    // The measured form is made from the same definition, without which its places would be
    // refused. New places must not leave the field with the focus out of sight.
    ASSERT_TRUE (measured.Create (&dialog, host, nullptr, CwSetVarButtons (1, 2, false, false, false),
                                  CwSetVarSource::FromText (definition + fields, "form.cfg"), "Data") &&
                 measured.CreateControls (true, 1, false) && dialog.form.ApplyLayoutFrom (measured));
    EXPECT_TRUE (isSeen ("F25")) << "in a window of another size";
    // F27 is passed over because it is disabled, and F35 lies on the other page, so the page is
    // turned as well.
    window.key (Qt::Key_Down, Qt::ControlModifier);
    EXPECT_TRUE (control (dialog, "F35").Window ()->hasFocus () && isSeen ("F35"));
    // Shift and Return lead on in the same way, and after F35, the last one, it begins again with
    // F25.
    window.key (Qt::Key_Return, Qt::ShiftModifier);
    EXPECT_TRUE (control (dialog, "F25").Window ()->hasFocus ());
    // Backwards it goes round too: before F25 there is nothing to fill in, so it leads to F35 on
    // page 1.
    window.key (Qt::Key_Up, Qt::ControlModifier);
    EXPECT_EQ (dialog.form.CurrentPage (), 1);

    window.key (Qt::Key_Tab, Qt::ControlModifier); // where the focus was when the page was left
    EXPECT_EQ (dialog.form.CurrentPage (), 0);
    EXPECT_TRUE (control (dialog, "F25").Window ()->hasFocus ());
    // From the first page, going back leads to the last one.
    window.key (Qt::Key_Backtab, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ (dialog.form.CurrentPage (), 1);
    // Each round begins and ends on page 1. F25, where the focus was on page 0, is once only
    // disabled and once hidden too; in both cases the focus must go to the first field instead.
    for (const bool hides : {false, true})
    {
        dialog.form.EnableField (*dialog.form.FindField ("F25"), false, hides, false);
        window.key (Qt::Key_Tab, Qt::ControlModifier);
        EXPECT_TRUE (control (dialog, "F0").Window ()->hasFocus ()) << "where it was, nobody can type any more";
        // Puts F25 back and leaves the page from there, so that the next round finds the same
        // start.
        dialog.form.EnableField (*dialog.form.FindField ("F25"), true, hides, false);
        dialog.form.FocusField ({}, "F25");
        window.key (Qt::Key_Tab, Qt::ControlModifier);
    }

    // The arrow keys go from name to name, and never on into a field.
    auto& names = *window.find<QTabBar> ();
    names.setFocus ();
    // The page turns with the name, but the focus stays on the names, so that the next arrow key
    // works on them too.
    window.key (Qt::Key_Left);
    EXPECT_EQ (dialog.form.CurrentPage (), 0);
    EXPECT_TRUE (names.hasFocus ());

    // The next letters are for a field, and replace nothing there.
    control (dialog, "F1").SetWndText ("a");
    dialog.form.FocusField ({}, "F0");
    // F0 has the focus when it is disabled, so the focus moves on to F1. Its text must not be
    // selected there, as it would be after FocusField, or b would replace a instead of following
    // it.
    dialog.form.EnableField (*dialog.form.FindField ("F0"), false, false, false);
    window.type ("b");
    EXPECT_EQ (control (dialog, "F1").GetWndText (), "ab");
}

// Whoever scrolls through a form must not change the fields that pass below the mouse, nor the one that was used last.
TEST (CmCompoData, keepsItsValuesWhenTheWheelIsTurned)
{
    const UiDriver user;
    // With 90 lines the form is too high and scrolls, with 3 it fits. That decides what the wheel
    // may do.
    for (const bool isLong : {false, true})
    {
        CuDataVarList values;
        values.Set ("B", {"2"});
        FormDialog dialog ("[Data]\nRequired=N\nB\nA\n[Data|B]\nType=Combo\nConfig=B\nDisplay=a|b|c\nValues=1|2|3\n"
                           "[Data|A]\nType=MultiText\nConfig=A\nLines=" +
                               std::string (isLong ? "90\n" : "3\n"),
                           values);
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        ASSERT_TRUE (dialog.present ());
        const CmCompoDataField& field = *dialog.form.FindField ("B");
        const auto turnWheel = [&field]
        {
            QWidget& box = *field.Main ()->Window ();
            const QPointF place = box.rect ().center ();
            // One step of the wheel downwards. The event is sent straight to the box, so it does
            // not matter where the mouse really is.
            QWheelEvent event (place, box.mapToGlobal (place), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                               Qt::NoScrollPhase, false);
            QApplication::sendEvent (&box, &event);
        };
        dialog.form.FocusField ({}, "A");
        // The focus is in the other field, so the wheel changes nothing here, whether the form
        // scrolls or not.
        turnWheel ();
        EXPECT_EQ (dialog.form.GetValue (field).value, "2");
        dialog.form.FocusField ({}, "B");
        turnWheel ();
        // With the focus in the box the step leads from 2 to 3, but only where there is nothing to
        // scroll. In the long form the wheel belongs to the page.
        EXPECT_EQ (dialog.form.GetValue (field).value, isLong ? "2" : "3");
    }
}

TEST (CmCompoData, survivesPastingNothing)
{
    const UiDriver user;
    FormDialog dialog ("[Data]\nRequired=N\nA\n[Data|A]\nType=MultiText\nConfig=A\n");
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    // Leaves the clipboard without any text, so the paste below has nothing to insert and must
    // leave the field as it is.
    QGuiApplication::clipboard ()->clear ();
    UiWindow window (&dialog);
    window.type ("kept");
    window.key (Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("A")).value, "kept");
}
