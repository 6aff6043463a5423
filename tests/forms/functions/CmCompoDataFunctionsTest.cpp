/*
 * Drives the functions that handler scripts use on their form, mostly through real dialogs built
 * from definition texts. Most tests put a script body into a definition, build the dialog, fire
 * the custom action of the field Text and compare what the script has logged, or the state of the
 * windows, with what is expected. Scripts report through their own Log function, which ends in
 * DataInternalMagic, and takeLog fetches these lines joined by "|"; script errors arrive in the
 * same log. Where a test works with menus, focus or visible titles, the dialog has to be presented
 * after it was built.
 */
#include "../FormDialog.h"
#include "base/CuFormat.h"
#include "forms/form/CmCompoDataConn.h"
#include "forms/form/CmCompoDataControls.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>
#include <QTest>

using testing::HasSubstr;

namespace
{
// A form with one field of each kind that functions work on. `body` is what happens when the user asks for an action.
std::string withHandler (std::string_view body)
{
    // The text ends inside DataOnCustomAction_Text, so the body becomes the content of that
    // function. Log and Value are there to keep bodies short. The two empty timer functions matter
    // as well: a timer for a field needs an entry point of its name, which is why Pick can have
    // one and Text cannot.
    std::string text = R"([MessageText
MSG_DE (HELLO, "Hallo")
MSG_EN (HELLO, "Hello")
]
[Data]
Required=N
Text
Secret
Pick
Many
Rows
Level
Label
Free
[Data|Text]
Type=Text
Config=Text
Title=&Text:
CustomAction=Go
[Data|Secret]
Type=Password
Config=Secret
Title=Secret:
CryptKey=-
[Data|Pick]
Type=Combo
Config=Pick
Title=Pick:
Display=One|Two
Values=1|2
[Data|Many]
Type=List
Config=Many
Title=Many:
Display=Red|Green|Blue
Values=r|g|b
SingleSelect=Y
[Data|Rows]
Type=Table
Config=Rows
Title=Rows:
Table=2|||||Red|7|Green|9|Dark red|9
[Data|Level]
Type=Slider
Config=Level
Title=Level:
Min=1
Max=9
[Data|Label]
Type=Label
Config=Label
Description=Before
Lines=4
[Data|Free]
Type=EditCombo
Config=Free
Nullable=Y
[Handler|All@]
Function Log (sText As String)
  DataInternalMagic ("log", sText)
EndFunction
Function Value (sVar As String) As String
  Dim uValue As Struct ccDataVar = DataGetValue (sVar)
  Return (uValue.sValue)
EndFunction
Function DataOnTimer ()
EndFunction
Function DataOnTimer_Pick ()
EndFunction
Function DataOnCustomAction_Text (uData As Struct DataCustomAction)
)";
    // Closes the function that the text above has left open. A body must therefore not end it
    // itself, and cannot add functions or sections of its own.
    return text.append (body).append ("\nEndFunction\n");
}
}

// Positions in texts count from 1 and the end of a selection is exclusive. With "abcde", SetSel 2,
// 5 selects "bcd"; the insertion puts it where the @ is and adds a space before the "e", and the
// selection then starts at 8, right behind the "d". SetSel 4, 2 is the same as 2, 4 and gives
// "a<bc> de"; there 7, 0 reaches from the "d" to the end of the text, so that "!" replaces "de".
TEST (CmCompoDataFunctions, workOnFields)
{
    const UiDriver user;
    // Searches ignore case and go on from the current entry: "E" finds Green and then Blue in
    // Many. In Rows both columns must match, so "red" with "9" skips Red (7) and Green (9) and
    // takes row 3. A search without a hit leaves no row selected, hence the empty entry in "3||2".
    const struct
    {
        // The log is compared as a whole, unless it starts with "error: *". Then the rest needs to
        // occur somewhere in what was logged, since the place in the definition is told along with
        // it.
        const char *body, *log;
    } cases[] = {
        {"DataSetValue (, \"ab\") Log (Value (\"text\"))", "ab"},
        {"DataSetValue (\"Secret\", \"x1\") Log (Value (\"Secret\"))", "x1"},
        {"DataSetValue (\"Free\", \"a\", True, \"more\") Dim u As Struct ccDataVar = DataGetValue (\"Free\") "
         "Log (u.bNull & u.sExtended)",
         "Truemore"},
        {"DataSetValue (\"Pick\", \"2\") Log (Value (\"Pick\"))", "2"},
        {"Dim m As Map String To String m[\"Three\"] = \"3\" DataCombo_SetText (\"Pick\", m) DataSetValue (\"Pick\", "
         "\"3\") "
         "Log (Value (\"Pick\"))",
         "3"},
        {"Dim m As Map String To String m[\"Three\"] = \"3\" DataCombo_SetText (\"Free\", m) DataSetValue (\"Free\", "
         "\"Three\") Log (Value (\"Free\"))",
         "3"},
        {"DataFindInCtrl (\"Many\", \"E\") Log (Value (\"Many\")) DataFindInCtrl (\"Many\", \"E\") Log (Value "
         "(\"Many\"))",
         "g|b"},
        {"DataFindInCtrl (\"Rows\", luFindCol := { { \"red\", 1 }, { \"9\", 2 } }) Log (Value (\"Rows\")) "
         "DataFindInCtrl (\"Rows\", \"blue\") Log (Value (\"Rows\")) DataFindInCtrl (\"Rows\", \"green\") Log (Value "
         "(\"Rows\"))",
         "3||2"}, // from the top where no row is selected
        {"DataSetValue (\"Rows\", \"2\") DataSetValue (\"Rows\", \"\") Log (\"none\" & Value (\"Rows\"))", "none"},
        {"DataFindInCtrl (\"Gone\") DataFindInCtrl (\"Text\", \"\")", ""}, // nothing to look for
        {"DataSlider_Change (\"Level\", 5) Log (Value (\"Level\"))", "5"},
        {"DataSetValue (, \"abcde\") DataText_SetSel (, 2, 5) DataText_Insert (, \"<b>@</b>\") Log (Value "
         "(\"Text\")) "
         "Dim u As Struct DataTextSel = DataText_GetSel () Log (u.iStart)",
         "a<b>bcd</b> e|8"},
        {"DataSetValue (, \"abcde\") DataText_SetSel (, 4, 2) DataText_Insert (, \"<@>\") DataText_SetSel (, 7, 0) "
         "DataText_Insert (, \"!\") Log (Value (\"Text\"))",
         "a<bc> ! "}, // from either end, and up to that of the text
        {"DataSetValue (, \"\x8F"
         "0141ab\") DataText_SetSel (, 6, 7) DataText_Insert (, \"<@>\") Log (Value (\"Text\"))",
         "\x8F"
         "0141<a> b"}, // the first letter is five for scripts
        {"Log (DataLoadStr (\"HELLO\"))", "Hello"},
        {"Log (DataGetCfgFile ())", "form.cfg"},
        {"DataSetGlobal (\"g\", 5) Dim a As Any = DataGetGlobal (\"G\") Log (a)", "5"},
        {"Dim a As List Of Integer = { 1 } DataSetGlobal (\"g\", a) Dim b As List Of Integer = DataGetGlobal (\"g\") "
         "b[1] = 7 Dim c As List Of Integer = DataGetGlobal (\"g\") Log (c[1])",
         "1"},
        {"DataDialogAction (DataDialogActionOk)", ""},

        // What goes wrong is told once, with the place in the definition.
        {"DataSetValue (\"Gone\", \"\")", "error: *The handler references the unknown control \"Gone\"."},
        {"DataText_GetSel (\"Pick\")", "error: *The specified variable \"Pick\" is not of the expected type."},
        {"DataFindInCtrl (\"Text\", \"a\")", "error: *The function is not supported by this data type."},
        {"DataLoadStr (\"BYE\")", "error: *Unknown message text id \"BYE\"."},
        {"DataGetGlobal (\"none\")", "error: *tries to access the unknown global data variable \"none\"."},
        {"DataInternalMagic (\"other\")", "error: *Invalid internal extension function \"other\"."},
        {"DataSetMenuButton (\"Pick\", , { 1 })", "error: *\"Pick\" does not have an assigned menu button."},
        {"DataSetTimer (5, \"Text\")",
         "error: *since there is no entry point DataOnTimer_Text in this configuration."},
        {"DataSetTimer (5, \"Later\")", "error: *\nThe handler references the unknown control \"Later\"."},
        {"DataColumnTree_SelectNode (1)", "error: *within the following entry points:\n   DataOnColumnTreeEvent"},
        {"DataDialogAction (\"Dance\")",
         "error: *The unknown dialog action \"Dance\" cannot be executed by this program."},
    };
    for (const auto& [body, log] : cases)
    {
        // A new form for each body, so that no case sees the field values or selections that
        // another one has left.
        FormDialog dialog (withHandler (body));
        ASSERT_TRUE (dialog.build ()) << body << "\n" << takeMessages ();
        // Calls the handler directly. The dialog is only built here, not presented, so these
        // functions have to work before the window is on the screen.
        dialog.form.CallDataOnCustomAction (*dialog.form.FindField ("Text"), "");
        const std::string said = dialog.takeLog ();
        const std::string_view expected = log;
        // The prefix has 8 characters, and substr (8) cuts off just these: "error: *Unknown
        // message" looks for "Unknown message".
        if (expected.starts_with ("error: *"))
            EXPECT_THAT (said, HasSubstr (expected.substr (8))) << body;
        else
            EXPECT_EQ (said, expected) << body;
    }
}

// A password that a script sets is in the form, and in no window.
TEST (CmCompoDataFunctions, showNoPassword)
{
    const UiDriver user;
    FormDialog dialog (withHandler ("DataSetValue (\"Secret\", \"hidden\")"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    const CmCompoDataField& secret = *dialog.form.FindField ("Secret");
    dialog.form.CallDataOnCustomAction (*dialog.form.FindField ("Text"), "");
    // Goes through all line edits of the dialog, not only that of Secret. text () returns the
    // content even where the edit shows dots, so a password that is merely masked fails here too.
    for (const QLineEdit* const edit : dialog.findChildren<QLineEdit*> ())
        EXPECT_FALSE (edit->text ().contains (QStringLiteral ("hidden")));
    // The value has to come from the form itself, as the loop has just shown that no edit holds
    // it.
    EXPECT_EQ (dialog.form.GetValue (secret).value, "hidden");

    // Text that gets into the window later wins over the value that the script has set. If the
    // form kept preferring its hidden copy, a password typed afterwards would be lost.
    secret.Main ()->SetWndText ("other");
    EXPECT_EQ (dialog.form.GetValue (secret).value, "other");
}

// Wrapping depends on the length of the text together with its own line breaks. A long text
// without breaks is wrapped, and so is a short one with a break; only the long text with a break
// is expected unwrapped.
TEST (CmCompoDataFunctions, keepTheTextsOfLabelsInSight)
{
    const UiDriver user;
    const struct
    {
        // How often "word " is repeated: 999 makes 4995 characters, 20 makes 100. The label has
        // Lines=4 in the definition.
        int words;
        const char* more;
        bool isWrapped;
    } cases[] = {{999, "", true}, {20, " & ccNewLine & \"end\"", true}, {999, " & ccNewLine & \"end\"", false}};
    for (const auto& [words, more, isWrapped] : cases)
    {
        // The two placeholders are filled in order. The second case becomes Duplicate (20, "word
        // ") & ccNewLine & "end", so `more` has to be empty or start with an operator.
        FormDialog dialog (
            withHandler (CuFormat ("DataLabel_SetText (\"Label\", Duplicate ([*], \"word \")[*])", words, more)));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        dialog.form.CallDataOnCustomAction (*dialog.form.FindField ("Text"), "");
        // The cast is unchecked and holds only because Label has Type=Label in withHandler. With
        // another type there, this would be undefined behaviour instead of a failed test.
        const auto* const label = static_cast<CmCompoDataStatic*> (dialog.form.FindField ("Label")->Main ());
        EXPECT_EQ (label->GetControl ()->wordWrap (), isWrapped) << words << more;
    }
}

TEST (CmCompoDataFunctions, replacePathsByVariables)
{
    const UiDriver user;
    // Needs no handler: InsertVar gives the path field the button "Variables", whose menu has both
    // commands.
    FormDialog dialog ("[Data]\nFile\n[Data|File]\nType=Path\nConfig=File\nInsertVar=Environment\n");
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    CmCompoDataField& field = *dialog.form.FindField ("File");
    field.Main ()->SetWndText ("C:/Windows/a.ini"); // as people of this host write it
    // The rounds build on each other, as the second one starts from the result of the first:
    // C:/Windows/a.ini becomes %SystemRoot%\a.ini, and that becomes C:\Windows\a.ini. The slashes
    // of the input do not come back.
    for (const auto& [command, path] : {std::pair {"Replace path by variable", "%SystemRoot%\\a.ini"},
                                        {"Replace variable by path", "C:\\Windows\\a.ini"}})
    {
        // Has to be announced before the button is pressed, because the press is what opens the
        // menu.
        user.expectMenu (command);
        UiWindow (&dialog).press ("Variables");
        EXPECT_EQ (field.Main ()->GetWndText (), path);
    }
    field.Main ()->SetWndText ("~/none"); // no variable stands for it
    user.expectMenu ("Replace path by variable");
    UiWindow (&dialog).press ("Variables");
    // Without a matching variable the text stays as it was, down to its slashes.
    EXPECT_EQ (field.Main ()->GetWndText (), "~/none");
}

// Timers that were stopped make room for others, and none calls a handler while another one runs.
TEST (CmCompoDataFunctions, freeTheirTimers)
{
    const UiDriver user;
    FormDialog dialog (withHandler (""));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    // An interval of 0 stops the timer. Fifty rounds would run into any smaller limit on timers if
    // stopped ones kept their places, and SetTimer would then return false.
    for (int i = 0; i < 50; ++i)
    {
        EXPECT_TRUE (dialog.form.SetTimer ("Pick", 1000));
        EXPECT_TRUE (dialog.form.SetTimer ("Pick", 0));
    }
    // The empty name stands for the form as a whole, whose entry point is DataOnTimer without a
    // suffix.
    EXPECT_TRUE (dialog.form.SetTimer ("", 1000));
}

// Tells two errors apart. The tree function gets as far as complaining about the type of Text in
// DataOnCancel, so the place of the call was accepted; DataDialogAction in DataOnInit is refused
// because of the place.
TEST (CmCompoDataFunctions, areAllowedInSomeHandlersOnly)
{
    const UiDriver user;
    FormDialog dialog ("[Data]\nRequired=N\nText\n[Data|Text]\nType=Text\nConfig=Text\n[Handler|All@]\n"
                       "Function DataOnInit_Text ()\n  DataDialogAction (DataDialogActionOk)\nEndFunction\n"
                       "Function DataOnCancel () As Bool\n  DataExplorer_ExpandTreeNodes (\"Text\")\nEndFunction\n");
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    // Runs DataOnCancel, which fails before it returns anything. A handler that fails keeps the
    // dialog open.
    EXPECT_FALSE (dialog.form.QueryCancel ());
    EXPECT_THAT (dialog.takeLog (), HasSubstr ("\"Text\" is not of the expected type")) << "allowed everywhere";
    // Runs DataOnInit_Text. The log was emptied just before, so what follows comes from this
    // handler alone.
    dialog.form.RunStartEvents ();
    EXPECT_THAT (dialog.takeLog (),
                 HasSubstr ("This function may only be called from within the following entry points:\n"
                            "   DataOnChange\n   DataOnValidate\n   DataOnCustomAction\n"));
    // The refused call must not have reached the dialog either; an error that is told after the
    // action was done would not be enough.
    EXPECT_TRUE (dialog.actions.empty ());
}

// What happens in a column tree reaches its handler, which may work on the tree meanwhile.
TEST (CmCompoDataFunctions, workOnColumnTrees)
{
    const UiDriver user;
    CuDataVarList values;
    // Two nodes at the top, "one" and "three", with "two" below "one". The search further down
    // needs a node that lies deeper.
    values.Set ("V", {.value = R"({N"one"{}{N"two"{}{}}N"three"{}{}})", .extended = {}});
    FormDialog dialog (R"([Data]
Required=N
V
[Data|V]
Type=ColumnTree
Config=V
Columns=Name|Size
[Handler|All@]
Function Log (sText As String)
  DataInternalMagic ("Log", sText)
EndFunction
Function DataOnColumnTreeEvent_V (uData As Struct DataColumnTreeEvent) As String
  Dim trNodes As Tree
  Dim iNode As Integer
  trNodes = DataColumnTree_GetTree ()
  iNode = trNodes.GetRoot ()
  Select (uData.iEvent)
    Case (DataCTEInit)
      Log ("init " & DataColumnTree_GetNodeState (iNode))
      DataColumnTree_SetNodeState (iNode, DataCTSExpanded)
      Log ("open " & DataColumnTree_GetNodeState (iNode) & " " & DataColumnTree_GetNodeState (-1))
      DataColumnTree_SelectNode (iNode)
    Case (DataCTESelChanged)
      Log ("selected " & (DataColumnTree_GetActNode () = iNode))
    Case (DataCTEValidate)
      Return ("Not like this.")
  EndSelect
  Return ("")
EndFunction
Function DataOnValidate_V (uData As Struct DataValidate) As String
  Log ("validate")
  Return ("")
EndFunction
)",
                       values);
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    dialog.form.RunStartEvents ();
    // The root goes from state 2 to 1 when the script expands it, and -1, which is no node, has
    // state 0. Selecting the node inside the init event raises the next event, whose handler
    // already sees it as the active one.
    EXPECT_EQ (dialog.takeLog (), "init 2|open 1 0|selected True");
    // Searches without regard to case and reaches "two" inside its parent. Moving about in the
    // tree must not change the value, which is compared with the text it was loaded from.
    dialog.form.FindField ("V")->Main ()->Find ({.flags = 0, .text = "TWO", .columns = {}, .criteria = {}});
    EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, values.Find ("V")->value);
    // Drops what the selection handler may have logged during the search, as the log is compared
    // as a whole below.
    dialog.takeLog ();
    // DataOnValidate_V returns an empty text and so agrees. The tree's own validation event then
    // returns a text, which refuses the value and is shown as the message.
    EXPECT_FALSE (dialog.form.ValidateAll ({}));
    EXPECT_EQ (takeMessages (), "Not like this.");
    EXPECT_EQ (dialog.takeLog (), "validate") << "is asked before the tree";
}

// A field that is disabled takes its title along, and gives the focus to the one before it.
TEST (CmCompoDataFunctions, leaveTheFocusWhereItIsOfUse)
{
    const UiDriver user;
    FormDialog dialog (withHandler ("DataEnable (\"Pick\", False) DataShow (\"Many\", False)"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    UiWindow window (&dialog);
    const CmCompoDataField &pick = *dialog.form.FindField ("Pick"), &secret = *dialog.form.FindField ("Secret");
    // Pick must have the focus before the handler disables it, otherwise there would be nothing to
    // hand on. Secret is the field before it in the definition.
    dialog.form.FocusControl (pick.Main ());
    dialog.form.CallDataOnCustomAction (*dialog.form.FindField ("Text"), "");
    EXPECT_EQ (window.focus (), secret.controls.back ()->Window ());
    EXPECT_FALSE (pick.Main ()->Window ()->isEnabled ());
    // Hiding removes the title together with the field, whereas the title of a disabled field
    // stays visible.
    EXPECT_FALSE (window.shows ("Many:"));
    EXPECT_TRUE (window.shows ("Pick:"));
}

// A script can read one from a text that is older than its declaration, or not its own.
TEST (CmCompoDataFunctions, refuseStructuresWithOtherMembers)
{
    // The texts give the name of the structure and then type, name and value of each member. The
    // first two lack a member that the declaration has; the third has all three, but iFlags comes
    // as a string ("S") where an integer is required.
    const UiDriver user;
    const struct
    {
        const char *body, *said;
    } cases[] = {
        {R"(m["Col1"] = CnvS2Struct ("ccDataVar|S|sValue|a"))", "named \"bNull\""},
        {R"(DataFindInCtrl ("Rows", luFindCol := { CnvS2Struct ("DataFindCol|S|sFind|a") }))", "named \"iCol\""},
        {R"(Dim t As Table [1] Of String
  TableStateDlg (t, "a", "A", { CnvS2Struct ("ccMenuLine|S|sDisplay|a|S|sInternal|b|S|iFlags|c") }, 1))",
         "\"iFlags\" requires type INTEGER"},
    };
    for (const auto& [body, said] : cases)
    {
        CuDataVarList values;
        // One row has to exist, since the handler under test runs when a row is opened for
        // editing.
        values.Set ("Rows", {"1|Key||a"});
        // The body replaces the placeholder inside the handler, between the declaration of m and
        // its return. DataFile=. takes the form of the rows from this same definition, so one text
        // is enough for both forms.
        FormDialog dialog (CuFormat (R"([Data]
Rows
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
Function DataOnTableInputBrokerToDlg_Rows (mss As Map String To String) As Map String To Struct ccDataVar
  Dim m As Map String To Struct ccDataVar
  [*]
  Return (m)
EndFunction
)",
                                     body),
                           values);
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        dialog.form.FocusField ({}, "Rows");
        // Puts the selection on the row, which "Edit..." works on.
        UiWindow (&dialog).key (Qt::Key_Down);
        user.expectMenu ("Edit...");
        // The first button inside the table's window opens the menu, so the choice is announced
        // before the click. Opening the row calls the handler, and its error ends up in the log of
        // the outer dialog.
        QTest::mouseClick (dialog.form.FindField ("Rows")->Main ()->Window ()->findChild<QAbstractButton*> (),
                           Qt::LeftButton);
        EXPECT_THAT (dialog.takeLog (), HasSubstr (said)) << body;
    }
}
