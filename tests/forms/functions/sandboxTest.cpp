// What handlers may do. A definition comes from anywhere: until somebody has approved it, its handlers keep to the
// form.
#include "../FormDialog.h"
#include "../stamped.h"
#include "base/CuListText.h"
#include "files/CuFile.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSSignature.h"
#include "ui/windows/CuDataDialog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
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
    const auto declare = [&text, number] (CwSTypeDesc type, int place)
    {
        std::string name = CuFormat ("v[*]_[*]", number, place);
        CuAppendFormat (text, "Dim [*] As [*]\n", name, type.GetName ());
        return name;
    };
    for (int place = 1; const CwSParam& parameter : signature.params)
        if (parameter.isMandatory)
            arguments += (arguments.empty () ? "" : ", ") + declare (parameter.type, place++);
    const std::string object =
        signature.receiver.Type () == CwSType::Void ? "" : declare (signature.receiver, 0) + ".";
    CuAppendFormat (
        text,
        "Try [*][*] ([*]) Log (\"[*] ran\") CatchAll If (LASTERRORNUM <> 14752) Log (LASTERRORTEXT) EndIf EndTry\n",
        object, function.name, arguments, function.name);
    return text;
}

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
    EXPECT_GT (count, 250);
}

// With the stamp of somebody who has looked at it. It counts for nothing where another text in the sandbox names the
// form.
TEST (Sandbox, isLeftByApprovedDefinitions)
{
    const UiDriver user;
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
        const CuSealedForms sealed (isSealed);
        FormDialog dialog (text);
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        dialog.form.RunStartEvents ();
        EXPECT_THAT (dialog.takeLog (), testing::StartsWith (log));
    }
}

// The form of a table's rows is approved with its definition, although the table adds a handler for its keys.
TEST (Sandbox, isLeftByTheRowsOfApprovedTables)
{
    const UiDriver user;
    const std::string rows = R"([Row]
Title=Row
Col1
[Data|Col1]
Type=Text
Config=Col1
[Handler|Row@]
Function DataOnInit_Col1 ()
  If (GetTempFileName () <> "") DataSetValue ("Col1", "free") EndIf
EndFunction
)";
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\rows.cfg", stamped (rows)));
    const auto tableOf = [] (std::string_view file)
    {
        return CuFormat ("[Data]\nT\n[Data|T]\nType=TableInput\nConfig=T\nLayout=A\nUniqueKeyCol=1\nDataSec=Row\n"
                         "DataFile=[*]\n",
                         file);
    };
    for (const std::string& definition : {stamped (tableOf (".") + rows), tableOf ("C:\\rows.cfg")})
    {
        FormDialog dialog (definition);
        dialog.values.Set ("T", {"1|A||a"});
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        user.expectMenu ("Add...");
        user.expect ("Row",
                     [] (UiWindow& row)
                     {
                         row.wait (20); // handlers start a moment later
                         EXPECT_TRUE (row.shows ("free"));
                         row.press ("Cancel");
                     });
        UiWindow (&dialog).press ("Action");
    }
}
}
