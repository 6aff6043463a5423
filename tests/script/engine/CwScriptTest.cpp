#include "script/engine/CwScript.h"

#include "messages.h"
#include "script/engine/CwScriptMappingCB.h"
#include "script/loading/CwSProgram.h"
#include "script/value/CwSDynStruct.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

namespace
{
// A script that a host keeps loaded, to call its functions one by one.
class LoadedScript
{
public:
    explicit LoadedScript (const std::string& text, CwScriptAdd* host = nullptr)
        : engine (CwScript::Globals::Lasting, host)
    {
        const std::filesystem::path path = std::filesystem::path (std::getenv ("VELANTIS_HOME")) / "test.qtz";
        std::ofstream (path) << text;
        std::string name = "Z:" + path.string ();
        std::ranges::replace (name, '/', '\\');
        EXPECT_TRUE (engine.LoadScriptFile (name, program) && engine.PrepareProgram (program)) << takeMessages ();
    }

    std::string Call (const std::string& text)
    {
        CwSValue result;
        const CwSExpr* const expression = engine.ParseExpr (text);
        if (!expression || !engine.EvalCall (*expression, &result))
            return "failed: " + takeMessages ();
        return result.GetType () != CwSType::Void && CwSValue::ConvertToType (0, result, CwSType::String)
                   ? std::string (result.GetString ())
                   : "";
    }

    CwScript engine;
    CwSProgram program;
};
}

TEST (CwScript, keepsGlobalsBetweenCalls)
{
    LoadedScript script ("DIM gi AS INTEGER = 1\n"
                         "FUNCTION Add (i AS INTEGER) AS INTEGER gi += i RETURN (gi) ENDFUNCTION");
    EXPECT_EQ (script.Call ("Add (2)"), "3");
    EXPECT_EQ (script.Call ("Add (i := 4) & \"!\""), "7!");
    EXPECT_EQ (script.Call ("gi"), "7");
    EXPECT_EQ (script.Call ("Add ()"), "failed: Error at \"Add ()\": The function \"Add\" expects one parameter.");
    EXPECT_TRUE (script.engine.FinishRun (true));
    EXPECT_TRUE (script.engine.PrepareProgram (script.program)) << takeMessages ();
    EXPECT_EQ (script.Call ("Add (1)"), "8");
}

// An event that arrives while a function returns or leaves a loop changes neither.
TEST (CwScript, deliversEventsBetweenStatements)
{
    LoadedScript script ("DIM gs AS STRING\n"
                         "FUNCTION OnEvent (e AS STRUCT ccEvent)\n"
                         "  FOR i AS INTEGER = 1 TO 1 gs &= e.iId NEXT\n"
                         "ENDFUNCTION\n"
                         "FUNCTION Count () AS INTEGER\n"
                         "  DIM i AS INTEGER\n"
                         "  DO i++ IF (i = 3) ENDLOOP ENDIF LOOP\n"
                         "  RETURN (i)\n"
                         "ENDFUNCTION\n"
                         "FUNCTION Wait () AS BOOL RETURN (WaitEvent ()) ENDFUNCTION\n"
                         "FUNCTION Find () AS STRING gs = gs & FindExe (\"none\") RETURN (gs) ENDFUNCTION\n"
                         "FUNCTION Waits () AS INTEGER\n"
                         "  DIM i AS INTEGER\n"
                         "  gs = \"\"\n"
                         "  DO i++ IF (NOT WaitEvent ()) ENDIF LOOP UNTIL (gs <> \"\" OR i = 9)\n"
                         "  RETURN (i)\n"
                         "ENDFUNCTION");
    script.engine.SetEventHandler (script.engine.FindFunction ("OnEvent"));
    script.engine.PostEvent ({1, 7, 0});
    script.engine.PostEvent ({1, 8, 0});
    EXPECT_EQ (script.Call ("Count ()"), "3");
    EXPECT_EQ (script.Call ("gs"), "78");

    // Who waits for an event and then looks at what its function has done would else wait for another one.
    script.engine.PostEvent ({1, 9, 0});
    EXPECT_EQ (script.Call ("Waits ()"), "1");
    script.engine.PostEvent ({1, 5, 0});
    EXPECT_EQ (script.Call ("Wait () & gs"), "False95");

    // Who looks at it behind a program that has taken its time would else start the next one.
    script.engine.PostEvent ({1, 4, 0});
    EXPECT_EQ (script.Call ("FindExe (\"none\") & gs"), "954");
    // An assignment comes first, or what the function has written would be lost.
    script.engine.PostEvent ({1, 3, 0});
    EXPECT_EQ (script.Call ("Find ()"), "9543");
}

TEST (CwScript, reportsItsErrorAlsoWithoutLog)
{
    LoadedScript script ("");
    script.engine.logFile = "C:\\missing\\log.txt";
    CuFail (14640, "Division by zero");
    EXPECT_FALSE (script.engine.FinishRun (false));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 14640);
    takeMessages ();
}

TEST (CwScript, endsOnlyOnce)
{
    for (const std::string function : {"F ()", "InFile ()"})
    {
        LoadedScript script ("FUNCTION F ENDALL ENDFUNCTION\nFUNCTION G AS INTEGER RETURN (1) ENDFUNCTION\n"
                             "FUNCTION InFile CALL F () IN GetQtzRelativePath (\"test.qtz\") ENDFUNCTION");
        EXPECT_EQ (script.Call (function), "");
        EXPECT_TRUE (script.engine.HasEnded ()) << function;
        EXPECT_EQ (script.Call ("G ()"), "");
    }
}

// The finish that a script asks for: BREAKONFINISH says when it ends by itself, and the host may refuse.
TEST (CwScript, endsWhenItNeedsToFinish)
{
    const std::string text = "FUNCTION Ask NEEDSFINISH = True ENDFUNCTION\n"
                             "FUNCTION Run (iBreak AS INTEGER) AS INTEGER\n"
                             "  BREAKONFINISH = iBreak\n"
                             "  Ask ()\n"
                             "  RETURN (NEEDSFINISH ? 1 : 2)\n"
                             "ENDFUNCTION";
    for (const int level : {0, 1, 2})
    {
        LoadedScript script (text);
        script.Call ("Run (" + std::to_string (level) + ")");
        EXPECT_EQ (script.engine.HasEnded (), level != 1) << level;
    }
    struct Refuses : CwScriptAdd
    {
        bool NeedsFinish (const CwSFinishParam&) override { return false; }
    } host;
    LoadedScript script (text, &host);
    EXPECT_EQ (script.Call ("Run (2)"), "2");
}

TEST (CwScript, hostWithoutWindowsSaysSo)
{
    CwScriptAdd host;
    EXPECT_EQ (host.Windows (), nullptr);
    EXPECT_EQ (takeMessages (), "This function is not supported by this program.");
    EXPECT_FALSE (host.SetSystemAccessDenied (true));
    EXPECT_TRUE (host.CheckSystemAccess (true, "Len"));
    EXPECT_FALSE (host.CheckSystemAccess (false, "Copy"));
    EXPECT_NE (takeMessages ().find ("\"Copy\""), std::string::npos);
}

TEST (CwScript, decidesAboutRegistryValues)
{
    LoadedScript script ("CALLBACK Change (u AS DYNSTRUCT, uSeen AS DYNSTRUCT)\n"
                         "  uSeen.iCount += 1\n"
                         "  SELECT (u.Entry)\n"
                         "    CASE (\"Number\") u.Value = 70000 + 1\n"
                         "    CASE (\"Text\") u.Entry = \"\"\n"
                         "    CASE (\"Wrong\") u.Value = 5\n"
                         "    CASE (\"\") u.Value = \"new\"\n"
                         "  ENDSELECT\n"
                         "ENDCALLBACK");
    CwSValue seen;
    const CwSMember member {"iCount", CwSType::Integer};
    seen.Create<CwSDynStruct> ().InitMembers ({&member, 1});
    CwScriptMappingCB callback (script.engine, seen);
    const CwRegMapCmd command;
    const auto ask = [&] (const std::string& entry, CwRegValue value)
    {
        CwRegMapRequest request {"HKCU\\Test", entry, std::move (value), command, "change"};
        callback (request);
        return request;
    };
    const CwRegMapRequest number = ask ("Number", CwRegValue::FromNumber (1, CwReg::DWordBigEndian));
    EXPECT_TRUE (number.ok) << takeMessages ();
    EXPECT_EQ (number.value, CwRegValue::FromNumber (70001, CwReg::DWordBigEndian));
    const CwRegMapRequest text = ask ("Text", CwRegValue::FromText ("x"));
    EXPECT_TRUE (text.ok && text.entry->empty ());
    EXPECT_EQ (text.value.Text (), "x");
    EXPECT_EQ (ask ("", CwRegValue::FromText ("x")).value.Text (), "new"); // the default value of a key
    EXPECT_FALSE (ask ("Wrong", CwRegValue::FromText ("x")).ok);
    EXPECT_NE (takeMessages ().find ("unexpected Registry type 1."), std::string::npos);
    EXPECT_EQ (seen.Get<CwSDynStruct> ().Values ()[0].GetInteger (), 4);
}
