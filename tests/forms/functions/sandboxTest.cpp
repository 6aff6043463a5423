// What handlers may do. A definition comes from anywhere: until somebody has approved it, its handlers keep to the
// form.
#include "../FormDialog.h"
#include "../stamped.h"
#include "base/CuListText.h"
#include "dialogs/CmScriptAdd.h"
#include "files/CuFile.h"
#include "script/builtins/common.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSSignature.h"
#include "script/value/CwSTable.h"
#include "ui/windows/CuDataDialog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
// The body becomes DataOnInit_V and runs with RunStartEvents, without any action of the user. As
// the function is closed behind it, further sections can be appended to the result.
std::string withHandler (std::string_view body)
{
    std::string text = R"([Data]
Required=N
V
[Data|V]
Type=Text
Config=V
[Handler|All@]
Function Log (sText As String)
  DataInternalMagic ("Log", sText)
EndFunction
Function DataOnInit_V ()
)";
    return text.append (body).append ("\nEndFunction\n");
}

// A call with as many arguments as it must have.
std::string callOf (const CwSFuncDef& function, int number)
{
    const CwSSignature& signature = CwSSignature::Of (function);
    std::string text, arguments;
    // Appends the declaration to the text and returns the name for use in the call. All
    // declarations thus stand before the Try that is appended last.
    const auto declare = [&text, number] (CwSTypeDesc type, int place)
    {
        std::string name = CuFormat ("v[*]_[*]", number, place);
        CuAppendFormat (text, "Dim [*] As [*]\n", name, type.GetName ());
        return name;
    };
    // Optional parameters are left out, and `place` moves on only for mandatory ones, so the names
    // have no gaps.
    for (int place = 1; const CwSParam& parameter : signature.params)
        if (parameter.isMandatory)
            arguments += (arguments.empty () ? "" : ", ") + declare (parameter.type, place++);
    const std::string object =
        signature.receiver.Type () == CwSType::Void ? "" : declare (signature.receiver, 0) + ".";
    // Error 14752 is the refusal that the test wants and stays silent. A call that runs, or that
    // fails for another reason, leaves a line in the log, and the Try lets the calls after it go
    // on.
    CuAppendFormat (
        text,
        "Try [*][*] ([*]) Log (\"[*] ran\") CatchAll If (LASTERRORNUM <> 14752) Log (LASTERRORTEXT) EndIf EndTry\n",
        object, function.name, arguments, function.name);
    return text;
}

// Takes the functions from the catalogue, so a new builtin without the flag Unrestricted is
// covered without a change here. An empty log means that each call was refused.
TEST (Sandbox, refusesWhatReachesBeyondTheForm)
{
    const UiDriver user;
    std::string calls;
    int count = 0;
    for (const auto& functions : {BuiltinFunctions (), BuiltinMethods ()})
        for (const CwSFuncDef& function : functions)
            if (!(function.flags & CwSFuncDef::Unrestricted))
                calls += callOf (function, ++count);
    FormDialog dialog (withHandler (calls));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    dialog.form.RunStartEvents ();
    EXPECT_EQ (dialog.takeLog (), "");
    // Without this the test would also pass if the catalogue were empty or nearly all functions
    // were flagged as unrestricted.
    EXPECT_GT (count, 250);
}

// With the stamp of somebody who has looked at it. It counts for nothing where another text in the sandbox names the
// form.
TEST (Sandbox, isLeftByApprovedDefinitions)
{
    const UiDriver user;
    // Uses two things outside the form: a file name from the system and a function from a native
    // library. "True|native" appears only if both calls went through.
    const std::string definition =
        withHandler ("Log (GetTempFileName () <> \"\") SampleNothing () Log (\"native\")") +
        "[Handler|Library@]\nEXTENSIONDLL (\"sample.so\")\n";
    struct Case
    {
        std::string text;
        bool isSealed;
        const char* log;
    };
    for (const auto& [text, isSealed, log] : {Case {stamped (definition), false, "True|native"},
                                              {stamped (definition), true, "error: "},
                                              {definition, false, "error: "}})
    {
        // Lasts for one round and is set before the dialog exists, so it applies from the reading
        // of the definition on.
        const CuSealedForms sealed (isSealed);
        FormDialog dialog (text);
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        dialog.form.RunStartEvents ();
        EXPECT_THAT (dialog.takeLog (), testing::StartsWith (log));
    }
}

// A form that shows whether its handlers are free.
constexpr char rows[] = R"([Row]
Title=Row
Col1
[Data|Col1]
Type=Text
Config=Col1
[Handler|Row@]
Function DataOnInit_Col1 ()
  Try
    If (GetTempFileName () <> "") DataSetValue ("Col1", "free") EndIf
  CatchAll
    DataSetValue ("Col1", "held")
  EndTry
EndFunction
)";

// The form of a table's rows is approved with its definition, although the table adds a handler for its keys.
TEST (Sandbox, isLeftByTheRowsOfApprovedTables)
{
    const UiDriver user;
    // The two files differ only in the stamp, so a different result can come only from the
    // approval.
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\rows.cfg", stamped (rows)));
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\unknown.cfg", rows));
    // The file "." means the definition itself, in which case the rows have to be appended to this
    // text.
    const auto tableOf = [] (std::string_view file)
    {
        return CuFormat ("[Data]\nT\n[Data|T]\nType=TableInput\nConfig=T\nLayout=A\nUniqueKeyCol=1\nDataSec=Row\n"
                         "DataFile=[*]\n",
                         file);
    };
    struct Case
    {
        std::string definition;
        bool isSealed;
        const char* shown;
    };
    // What counts is the approval of the text that contains the form of the rows. An unstamped
    // table may use the stamped rows.cfg and gets "free", while a stamped table with unknown.cfg
    // gets "held". Sealing turns the result for rows.cfg from "free" to "held".
    for (const auto& [definition, isSealed, shown] : {Case {stamped (tableOf (".") + rows), false, "free"},
                                                      {tableOf (".") + rows, false, "held"},
                                                      {tableOf ("C:\\rows.cfg"), false, "free"},
                                                      {tableOf ("C:\\rows.cfg"), true, "held"},
                                                      {stamped (tableOf ("C:\\unknown.cfg")), false, "held"}})
    {
        const CuSealedForms sealed (isSealed);
        FormDialog dialog (definition);
        dialog.values.Set ("T", {"1|A||a"});
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        // The menu and the row's window are both announced before "Action" is pressed, since that
        // press leads through the one into the other.
        user.expectMenu ("Add...");
        user.expect ("Row",
                     [text = shown] (UiWindow& row)
                     {
                         row.key (Qt::Key_Home); // handlers start at once
                         EXPECT_TRUE (row.shows (text));
                         row.press ("Cancel");
                     });
        UiWindow (&dialog).press ("Action");
    }

    // Nor does an approved form vouch for another one that it opens.
    user.expect ("Row",
                 [] (UiWindow& row)
                 {
                     row.key (Qt::Key_Home);
                     EXPECT_TRUE (row.shows ("held"));
                     row.press ("Cancel");
                 });
    FormDialog dialog (stamped (withHandler ("DataDlg (\"C:\\unknown.cfg\", \"Row\")")));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    dialog.form.RunStartEvents ();
    // Opening the other form is allowed and causes no error. The refusal happens inside that form,
    // where its handler catches it and shows "held".
    EXPECT_EQ (dialog.takeLog (), "");
}

// Whoever has approved them, and whatever the form may do that has evaluated the text.
TEST (Sandbox, holdsTheDialogsOfATextFromOutside)
{
    const UiDriver user;
    CwCfgFile definition;
    // The table dialogs get the stamped definition, DataDlg the plain file. Neither may become
    // free, as the host itself is denied access.
    ASSERT_TRUE (definition.OpenText (stamped (rows)) && CuFile::WriteAllText ("C:\\rows.cfg", rows));
    // No script runs in this test: the dialog functions of the host are called directly, with
    // arguments built by hand.
    CmScriptAdd host ({});
    host.entryDepth = 1;
    host.SetSystemAccessDenied (true);

    const CwSTable table (CwSTypeDesc::InitTable (CwSType::String, 1));
    CwSValue result;
    CwSTableInputDlgArgs input {
        .result = result, .table = table, .definition = definition, .section = "Row", .title = "Rows"};
    CwSList menu;
    // Display text, internal name and flags of an additional command, which the second round of
    // the loop below chooses.
    menu.Add (
        CwSMakeStruct ("ccMenuLine", {CwSValue::String ("All..."), CwSValue::String (""), CwSValue::Integer (5)}));
    CwSTableStateDlgArgs state {input, menu};
    CwSDataDlgArgs form {.file = "C:\\rows.cfg", .section = "Row"};

    // Announces one row window and closes it again, so it has to be called anew before each
    // opening.
    const auto expectRow = [&]
    {
        user.expect ("Row",
                     [] (UiWindow& row)
                     {
                         row.wait (20); // handlers start a moment later
                         // Asks for the absence of "free", which would also hold before the
                         // handler has run; hence the wait in front of it.
                         EXPECT_FALSE (row.shows ("free"));
                         row.press ("Cancel");
                     });
    };
    for (const char* const command : {"Add...", "All..."})
    {
        // The windows are nested: "Action" opens the menu, the menu the row, and only after the
        // row is cancelled does the press return and the outer window get its own "Cancel".
        user.expect ("Rows",
                     [&] (UiWindow& window)
                     {
                         user.expectMenu (command);
                         expectRow ();
                         window.press ("Action");
                         window.press ("Cancel");
                     });
        // Both return true although their window was left with "Cancel", unlike DataDlg below,
        // which returns false then.
        EXPECT_TRUE (command == std::string_view ("Add...") ? host.TableInputDlg (input)
                                                            : host.TableStateDlg (state));
    }
    expectRow ();
    EXPECT_EQ (host.DataDlg (form), false);
}
}
