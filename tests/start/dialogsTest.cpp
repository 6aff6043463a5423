// Dialogs of the running program: what ends them, and what happens without a display.
#include "runProgram.h"
#include "silentServer.h"
#include "testUser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>

namespace
{
using testing::HasSubstr;

constexpr char withoutDisplay[] = "env -u DISPLAY -u WAYLAND_DISPLAY -u QT_QPA_PLATFORM ";

// What only shows something does nothing; what asks somebody fails.
TEST (Dialogs, withoutDisplay)
{
    writeText (home () / "show.qtz", R"(
FUNCTION Main
  ProgressDlgShow ("Work", True, "Stop?")
  ProgressDlgText ("one")
  ProgressDlgBar (1, 0, 2)
  PrintLine (ProgressDlgCancel ())
  ProgressDlgHide ()
  ProgressDlgShowEx ("Log")
  ProgressDlgTextEx ("one", "two")
  ProgressDlgStreamFileEx ("C:\a.log")
  ProgressDlgWaitEx ()
  BackgroundDlgShow ()
  BackgroundDlgText ("one")
  BackgroundDlgHide ()
  Table [4] Of String t
  PrintLine (ProcessDlg (t))
  PrintLine (MsgBox ("All done"))
ENDFUNCTION
)");
    const Outcome shown = run (std::string (withoutDisplay) + "$V show.qtz");
    EXPECT_EQ (shown.output, "False\nTrue\n0\n");
    EXPECT_THAT (shown.errors, HasSubstr ("All done"));
    EXPECT_EQ (shown.exitCode, 0);

    for (const char* const call :
         {"MsgBox (\"?\", \"\", 4)", "ListDlg ({ \"a\" })", "TreeDlg (t)", "TreeMultiDlg (t)", "TreeListDlg (t)",
          "FileDlg (True)", "DirDlg ()", "DontshowDlg (m)", "SelectFontDlg ()", "RegDlg (1)", "OsLangDlg (1)",
          "DataDlg (\"a\", \"b\")", "ExplorerDlg (tr)"})
    {
        writeText (home () / "ask.qtz", "FUNCTION Main\nMap String To String m\nTree tr\nTable [4] Of String t\n" +
                                            std::string (call) + "\nENDFUNCTION\n");
        const Outcome asked = run (std::string (withoutDisplay) + "$V ask.qtz");
        EXPECT_EQ (asked.exitCode, 8) << call;
        EXPECT_THAT (asked.errors, HasSubstr ("14665")) << call;
    }
}

// A library that is missing is no matter of the display.
TEST (Dialogs, sayWhyTheyCannotBeShown)
{
    writeText (home () / "ask.qtz", "FUNCTION Main\nMsgBox (\"?\", \"\", 4)\nENDFUNCTION\n");
    const Outcome asked = run ("cp $V alone && QT_QPA_PLATFORM=offscreen ./alone ask.qtz");
    EXPECT_EQ (asked.exitCode, 8);
    EXPECT_THAT (asked.errors, HasSubstr ("cannot be shown: "));

    const SilentServer lost; // as of somebody who has left his `ssh -X`
    for (const std::string& display : {std::string (":7777"), "127.0.0.1:" + std::to_string (lost.port - 6000)})
        EXPECT_THAT (run ("env -u WAYLAND_DISPLAY -u QT_QPA_PLATFORM DISPLAY=" + display + " $V ask.qtz").errors,
                     HasSubstr ("does not answer"));
    const Outcome withoutHandles = run ("ulimit -n 12; QT_QPA_PLATFORM=offscreen $V ask.qtz");
    EXPECT_EQ (withoutHandles.exitCode, 8);
    EXPECT_THAT (withoutHandles.errors, HasSubstr ("cannot be shown: "));
}

// The toolkit refuses to begin for a program whose rights are not those of its user.
TEST (Dialogs, openWhileAScriptWorksAsSomebodyElse)
{
    const TestUser user ("secret");
    NEEDS_TEST_USER (user);
    writeText (home () / "ask.qtz",
               "FUNCTION Main\nImpersonateUser (\"\", \"" + user.name +
                   "\", \"secret\")\nProgressDlgShow (\"At work\")\nPrintLine (\"open\")\nENDFUNCTION\n");
    const Outcome shown = run ("QT_QPA_PLATFORM=offscreen $V ask.qtz");
    EXPECT_EQ (shown.output, "open\n") << shown.errors;
}

// Three dialogs, each opened by a handler of the one below. Nobody is asked any more, all go at once, and what must be
// done at the end is done.
TEST (Dialogs, endWithTheProgram)
{
    const auto writeForm = [] (const std::string& name, const std::string& opens)
    {
        writeText (home () / (name + ".cfg"), "[Data]\nTitle=" + name +
                                                  "\nName\n[Data|Name]\nConfig=Name\nType=Text\n[Handler|x@]\n"
                                                  "FUNCTION DataOnInit_Name\n" +
                                                  opens + "\nFINALLY\nMsgBox (\"One more?\")\nPrintLine (\"" + name +
                                                  "\")\nENDFINALLY\nENDFUNCTION\n");
    };
    writeForm ("first", "DataDlg (\"second.cfg\", \"Data\")");
    writeForm ("second", "MsgBox (\"third\")");
    writeText (home () / "ask.qtz", R"(
FUNCTION Main
  DataDlg ("first.cfg", "Data")
  PrintLine ("not here")
  FINALLY
    PrintLine ("end")
  ENDFINALLY
ENDFUNCTION
)");
    const auto start = std::chrono::steady_clock::now ();
    const Outcome stopped = run ("QT_QPA_PLATFORM=offscreen timeout --preserve-status -s TERM 4 $V ask.qtz");
    EXPECT_EQ (stopped.exitCode, 143) << stopped.errors;
    EXPECT_EQ (stopped.output, "second\nfirst\nend\n");
    EXPECT_EQ (stopped.errors, "");
    EXPECT_LT (std::chrono::steady_clock::now () - start, std::chrono::seconds (7));
}

// Also a wizard whose script is at work, so that its window takes no input: while it starts, and when it is open.
TEST (Dialogs, endWithTheProgramAroundAWizard)
{
    writeText (home () / "w.cfg", "[Config]\nQtzFile=w.qtz\nProgramId=W\nWindowsTitle=W\nProgramName=W\n"
                                  "ProgramDescription=W\n");
    const std::string wizard = R"qtz(
FUNCTION Main
  VxShowWizard (GetQtzRelativePath ("w.cfg"))
ENDFUNCTION
FUNCTION Ask (sPlace AS STRING)
  IF (sPlace = PLACE)
    PrintLine (sPlace)
    MsgBox ("Now?", "", ccMbYesNo)
    PrintLine ("not here")
  ENDIF
ENDFUNCTION
FUNCTION VxepInitAuth AS BOOL
  RETURN (True)
ENDFUNCTION
FUNCTION VxepInit AS BOOL
  STRUCT VxPage u
  VxSetActionPage (u)
  Ask ("Init")
  RETURN (True)
ENDFUNCTION
FUNCTION VxepDefinePage_P AS STRUCT VxNewPage
  STRUCT VxNewPage u
  u.uData.lsDataCfg = { "[Velantis]", "A", "[Data|A]", "Type=Text", "Config=A", "Required=N", "[Handler|x@]",
    "FUNCTION DataOnInit_A", "DataSetTimer (100)", "ENDFUNCTION",
    "FUNCTION DataOnTimer", "DataDialogAction (DataDialogActionFinish)", "ENDFUNCTION" }
  RETURN (u)
ENDFUNCTION
FUNCTION VxepPreInitPage_P (*s AS STRING, *c AS STRING)
ENDFUNCTION
FUNCTION VxepInitPage_P (*b AS BOOL, *r AS BOOL, *s AS STRING, *c AS STRING)
ENDFUNCTION
FUNCTION VxepLeavePage_P (*s AS STRING, *c AS STRING) AS STRING
  RETURN (VxContinue)
ENDFUNCTION
FUNCTION VxepCustomAction_P (*s AS STRING, *c AS STRING, *i AS INTEGER)
ENDFUNCTION
FUNCTION VxepChangeEvent_P (*s AS STRING)
ENDFUNCTION
FUNCTION VxepDefineAction_A AS STRUCT VxAction
  STRUCT VxAction u
  u.lsPages = { VxPageP }
  RETURN (u)
ENDFUNCTION
FUNCTION VxepPrepareWizard
ENDFUNCTION
FUNCTION VxepFinishAction_A (*c AS STRING) AS STRING
  Ask ("Finish")
  RETURN (VxClose)
ENDFUNCTION
FUNCTION VxepFinish
ENDFUNCTION
)qtz";
    for (const std::string place : {"Init", "Finish"})
    {
        writeText (home () / "w.qtz", "CONST PLACE AS STRING = \"" + place + "\"" + wizard);
        const Outcome stopped = run ("QT_QPA_PLATFORM=offscreen timeout --preserve-status -s TERM -k 4 4 $V w.qtz");
        EXPECT_EQ (stopped.exitCode, 143) << place;
        EXPECT_EQ (stopped.output, place + "\n");
        EXPECT_EQ (stopped.errors, "") << place;
    }
}

// The toolkit ends the program then, so all that is left is to say why.
TEST (Dialogs, endWithTheDisplay)
{
    writeText (home () / "ask.qtz", "FUNCTION Main\nMsgBox (\"?\")\nENDFUNCTION\n");
    const Outcome ended = run (R"(Xvfb -displayfd 3 3>display 2>/dev/null & X=$!
for i in $(seq 100); do [ -s display ] && break; sleep 0.1; done
export DISPLAY=:$(cat display)
env -u QT_QPA_PLATFORM $V ask.qtz & P=$!
timeout 60 xdotool search --sync --onlyvisible --name . >/dev/null 2>&1; kill -9 $X; wait $P)");
    EXPECT_EQ (ended.exitCode, 1);
    EXPECT_THAT (ended.errors, HasSubstr ("The display has gone."));
}

// A number that no other test's display gets meanwhile.
const std::string ownDisplay = "D=$((10000 + $$ % 40000)); ";

// A script that waits for its user: the job of a machine's start knows the display before it is there.
TEST (Dialogs, findADisplayThatComesLater)
{
    writeText (home () / "ask.qtz", R"(FUNCTION Main
  DIM iAnswer AS INTEGER
  DO UNTIL (iAnswer <> 0)
    iAnswer = MsgBox ("Good morning", iTimeout := 1)
    WriteTextFile ("asked", { "" })
    Sleep (100)
  LOOP
  PrintLine (iAnswer)
ENDFUNCTION
)");
    const Outcome seen = run (ownDisplay + R"(env -u QT_QPA_PLATFORM DISPLAY=:$D timeout 20 $V ask.qtz & P=$!
for i in $(seq 100); do [ -e asked ] && break; sleep 0.1; done
Xvfb :$D 2>/dev/null & X=$!
wait $P; kill $X)");
    EXPECT_EQ (seen.output, "-1\n");
    EXPECT_THAT (seen.errors, HasSubstr ("Good morning")) << "as long as there is none";
}

// A watchdog that has only looked for windows goes on when its user leaves.
TEST (Dialogs, leaveADisplayThatEndedBeforeThem)
{
    writeText (home () / "watch.qtz", R"(FUNCTION Main
  DIM tsWindow AS TABLE [3] OF STRING
  tsWindow.Add ("", "nothing", "")
  PrintLine (ExistsWindow (tsWindow))
  WriteTextFile ("looked", { "" })
  DO UNTIL (ExistsFile ("gone"))
    Sleep (50)
  LOOP
  PrintLine (MsgBox ("Nobody there"))
ENDFUNCTION
)");
    const Outcome seen = run (ownDisplay + R"(Xvfb :$D 2>/dev/null & X=$!
for i in $(seq 100); do [ -S /tmp/.X11-unix/X$D ] && break; sleep 0.1; done
env -u QT_QPA_PLATFORM DISPLAY=:$D timeout 20 $V watch.qtz & P=$!
for i in $(seq 100); do [ -e looked ] && break; sleep 0.1; done
kill -9 $X; wait $X; : >gone; wait $P; rm -f /tmp/.X$D-lock /tmp/.X11-unix/X$D)");
    EXPECT_EQ (seen.output, "False\n0\n");
    EXPECT_EQ (seen.exitCode, 0);
}
}
