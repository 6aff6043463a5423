// Whole wizards, driven without their window.
#include "RecordingWindow.h"
#include "places.h"
#include "platform/files/files.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/engine/CwSCheckFile.h"

#include <gmock/gmock.h>

#include <chrono>
#include <fstream>
#include <sstream>

using testing::Contains;
using testing::HasSubstr;

namespace
{
class WizardScript : public testing::Test
{
protected:
    WizardScript () { takeMessages (); }

    // One of the definitions beside this file, in a directory of its own.
    CWizardScript::Started StartFile (const std::string& name, bool showActionAlways = false)
    {
        std::ostringstream text;
        // The temporary stream lives to the end of the statement, long enough for its buffer to be
        // copied. If the file can't be opened, nothing is copied and the wizard starts with an
        // empty script.
        text << std::ifstream (std::string (VELANTIS_TESTS) + "/plan/wizards/" + name).rdbuf ();
        return Start (text.str (), showActionAlways);
    }

    CWizardScript::Started Start (const std::string& text, bool showActionAlways = false)
    {
        platform::replaceFile ({"C:\\wizard.qtz"}, text);
        // Must come before Start, which already runs entry points and may ask for the login, and
        // the window takes part in both.
        window.script = &script;
        return script.Start ("C:\\wizard.qtz", showActionAlways);
    }

    // A wizard of plain pages and actions. What `parts` define takes the place of the functions that a script must
    // have.
    static std::string Make (const std::vector<std::string>& pages, const std::vector<std::string>& actions,
                             const std::string& parts = "")
    {
        // Functions in parts come first, and add skips each name already there. The search ignores
        // case and includes the blank behind the name, so VxepInitAuth in parts doesn't suppress
        // VxepInit. It looks at plain text, so a mention in a script comment is enough to leave a
        // function out, as one case in reportsWhatFails does.
        std::string text = parts;
        const auto add =
            [&] (const std::string& name, std::string_view parameters, std::string_view result, std::string_view body)
        {
            if (CuStrIStr (parts, "FUNCTION " + name + " ") == std::string::npos)
                CuAppendFormat (text, "FUNCTION [*] ([*])[*]\n[*]\nENDFUNCTION\n", name, parameters, result, body);
        };
        const std::string_view choice = "sAction AS STRING, sCombo AS STRING", answer = " AS STRING",
                               goOn = "RETURN (VxContinue)";
        add ("VxepInitAuth", "", " AS BOOL", "RETURN (True)");
        add ("VxepInit", "", " AS BOOL", "DIM u AS STRUCT VxPage\nVxSetActionPage (u)\nRETURN (True)");
        add ("VxepPrepareWizard", "", "", "");
        add ("VxepLeaveActionPage", choice, answer, goOn);
        add ("VxepFinish", "", "", "");
        // Collects the constants of the pages, such as VxPageA, VxPageB, for the generated actions
        // to list. An action thus has all pages unless parts defines it otherwise.
        std::string list;
        for (const std::string& id : pages)
        {
            (list += list.empty () ? "" : ", ") += "VxPage" + id;
            add ("VxepDefinePage_" + id, "", " AS STRUCT VxNewPage",
                 "DIM u AS STRUCT VxNewPage\nu.uPage.iButtonId = -1\nRETURN (u)");
            add ("VxepPreInitPage_" + id, choice, "", "");
            add ("VxepInitPage_" + id, "bBuild AS BOOL, bReload AS BOOL, " + std::string (choice), "", "");
            add ("VxepLeavePage_" + id, choice, answer, goOn);
            add ("VxepCustomAction_" + id, std::string (choice) + ", iId AS INTEGER", "", "");
            add ("VxepChangeEvent_" + id, "sEvent AS STRING", "", "");
        }
        for (const std::string& id : actions)
        {
            add ("VxepDefineAction_" + id, "", " AS STRUCT VxAction",
                 "DIM u AS STRUCT VxAction\nu.lsPages = { " + list + " }\nRETURN (u)");
            add ("VxepFinishAction_" + id, "sCombo AS STRING", answer, "RETURN (VxClose)");
        }
        return text;
    }

    // The script is given the host and the window, so it comes last of the three and is destroyed
    // first.
    CwScriptAdd host;
    RecordingWindow window;
    CWizardScript script {host, window};
};

using enum CWizardScript::Started;
}

TEST_F (WizardScript, callsEntryPointsInOrder)
{
    ASSERT_EQ (StartFile ("minimal.qtz", true), Ready) << takeMessages ();
    EXPECT_EQ (window.TakeCalls (), "VxepInitAuth ()\n"
                                    "VxepInit ()\n"
                                    "VxepDefinePage_Person ()\n"
                                    "VxepDefineAction_Greet ()\n"
                                    "VxepPrepareWizard ()\n");
    window.action = "Greet";
    script.ChangeAction (); // the script has no function for it
    EXPECT_EQ (script.LeaveActionPage (), "(Continue)");
    window.forms["Person"].Set ("Name", {.value = "Anna"});
    // One visit shows the page and leaves it again: the three calls for Person below, from
    // VxepPreInitPage_ to VxepLeavePage_, come from this line.
    EXPECT_EQ (window.Visit ("Person"), "(Continue)");
    EXPECT_EQ (script.FinishAction (), "(Close)");
    EXPECT_TRUE (script.Finish () && script.End ());
    EXPECT_EQ (window.TakeCalls (), "VxepLeaveActionPage (\"Greet\", \"\")\n"
                                    "VxepPreInitPage_Person (\"Greet\", \"\")\n"
                                    "VxepInitPage_Person (true, true, \"Greet\", \"\")\n"
                                    "VxepLeavePage_Person (\"Greet\", \"\")\n"
                                    "VxepFinishAction_Greet (\"\")\n"
                                    "VxepFinish ()\n");
    EXPECT_EQ (CDataExt::Globals ().Get ("Result"), "Name=Anna");
    EXPECT_EQ (window.reports, "");
}

TEST_F (WizardScript, servesTheClosingPages)
{
    CDataExt::Globals ().Set ("Greeting", "Hello");
    ASSERT_EQ (StartFile ("full.qtz"), Ready) << takeMessages ();
    const WizardModel& model = script.Model ();
    ASSERT_EQ (model.actions.size (), 2u);
    EXPECT_EQ (model.actions[1].id, "Greet") << "behind those that the script puts in order";
    EXPECT_EQ (model.combo->values.at (1), std::pair (std::string ("Friendly"), std::string ("I")));
    EXPECT_EQ (model.pages.at (0).customActions.at (0).id, 5);
    window.action = "Greet";
    window.combo = "F";

    // Ids and value names are found regardless of case: person finds Person here, name finds Name
    // below. What was entered when the page was left stays as its preset value.
    WizardPage& person = *script.Model ().FindPage ("person");
    EXPECT_TRUE (script.CustomAction (person, 5));
    EXPECT_EQ (window.wishes, (std::vector<std::string> {"refresh Person", "update Person"}));
    window.wishes.clear ();
    window.forms["Person"].Set ("Name", {.value = "Anna"});
    EXPECT_EQ (window.Visit ("Person"), "(Continue)");
    EXPECT_EQ (person.presetValues.Get ("name")->value, "Anna");
    window.forms["Target"].Set ("File", {.value = "Greeting.out"});
    EXPECT_EQ (window.Visit ("Target"), "(Continue)");
    EXPECT_EQ (script.GetExtroText (), "Press Finish to work on the file Greeting.out.");

    window.wishes.clear ();
    EXPECT_EQ (script.FinishAction (), "(Reset)");
    EXPECT_EQ (window.wishes, (std::vector<std::string> {
                                  "progress page 0 Greeting", "log page 0 1", "results page 0 1 This was written.",
                                  "progress 0 of 2: File: C:\\Greeting.out", "progress 1 of 2: Done"}));
    ASSERT_EQ (model.log.size (), 2u);
    EXPECT_EQ (model.log[1].level, WizardLogLevel::Warning);
    EXPECT_EQ (model.results.Count (), 1u);
    EXPECT_EQ (CDataExt::Globals ().Get ("Result"), "F=Hello Anna");

    window.action = "Check";
    // An action may answer with another action's id in place of a constant. The log and results of
    // the action before are emptied, so nothing of Greet remains here.
    EXPECT_EQ (script.FinishAction (), "Greet");
    EXPECT_EQ (model.log.size () + model.results.Count (), 0u) << "it has nothing to report";
    EXPECT_EQ (window.reports, "");
}

TEST_F (WizardScript, hidesPasswords)
{
    // The first login makes the check fail inside the script, by reading ls[7] from an empty list;
    // the wizard reports it and asks again. The second password has quotes of its own, which the
    // script text writes doubled, so """x""" is "x" with its quotes. Both must appear as *** in
    // the recorded calls, and the error report must not show the first.
    window.logins = {{.user = "anna", .password = "geheim"}, {.user = "bert", .password = "\"x\""}};
    ASSERT_EQ (Start (Make ({"A"}, {"Do"}, R"(
FUNCTION VxepInitAuth () AS BOOL
  VxSetAuthEx ("Login")
  RETURN (True)
ENDFUNCTION
FUNCTION VxepCheckAuth (sUser AS STRING, sPwd AS STRING) AS STRING
  DIM ls AS LIST OF STRING
  IF (sPwd = "geheim")
    RETURN (ls[7])
  ENDIF
  RETURN (sPwd = """x""" ? VxContinue : VxClose)
ENDFUNCTION
)")),
               Ready)
        << takeMessages ();
    EXPECT_EQ (window.wishes.front (), "login 1 ");
    EXPECT_EQ (window.wishes.at (1), "login 0 anna ***");
    const std::string calls = window.TakeCalls ();
    EXPECT_THAT (calls, HasSubstr ("VxepCheckAuth (\"anna\", \"***\")\nVxepCheckAuth (\"bert\", \"***\")\n"));
    EXPECT_THAT (window.reports, HasSubstr ("127 An error occurred in the function \"VxepCheckAuth\"."));
    EXPECT_EQ ((calls + window.reports).find ("geheim"), std::string::npos);
}

// Whoever has mistyped the password can try again.
TEST_F (WizardScript, keepsTheNameThatItsLoginDoesNotAskFor)
{
    window.logins = {{.user = "admin", .password = "wrong"},
                     {.user = "admin",
                      .password = "right",
                      .useProxy = true,
                      .proxyServer = "server",
                      .proxyPort = 8080,
                      .proxyUser = "anna",
                      .proxyPassword = "geheim"}};
    ASSERT_EQ (Start (Make ({"A"}, {"Do"}, R"(
FUNCTION VxepInitAuth () AS BOOL
  VxSetAuthEx ("Login", , VxAuthPwd, "admin")
  RETURN (True)
ENDFUNCTION
FUNCTION VxepCheckAuth (sUser AS STRING, sPwd AS STRING) AS STRING
  DIM u AS STRUCT VxAuthData = VxGetAuthData ()
  VxSetGlobal ("proxy", u.sProxyUser & ":" & u.sProxyPwd & "@" & u.sProxyServer & ":" & u.iProxyPort)
  RETURN (sPwd = "right" ? VxContinue : VxReset)
ENDFUNCTION
)")),
               Ready)
        << takeMessages ();
    // VxReset for the wrong password brings up the login again, with the name from VxSetAuthEx
    // still in it. The proxy text is written on both tries, so the final value belongs to the
    // second.
    EXPECT_EQ (window.wishes.at (1), "login 0 admin");
    EXPECT_EQ (CDataExt::Globals ().Get ("proxy"), "anna:geheim@server:8080");
}

TEST_F (WizardScript, worksWithWhatItsPagesAskForNow)
{
    ASSERT_EQ (Start (Make ({"A", "B", "C"}, {"Do", "Other"}, R"(
FUNCTION See (sMore AS STRING)
  DIM mss AS MAP STRING TO STRING = VxGetDataVal ()
  VxSetGlobal ("seen", VxGetGlobal ("seen") & mss.Get ("A", "") & mss.Get ("B", "") & mss.Get ("C", "") & sMore & " ")
ENDFUNCTION
FUNCTION VxepDefineAction_Do () AS STRUCT VxAction
  DIM u AS STRUCT VxAction
  u.lsPages = { VxPageA, VxPageB }
  RETURN (u)
ENDFUNCTION
FUNCTION VxepInitPage_A (bBuild AS BOOL, bReload AS BOOL, sAction AS STRING, sCombo AS STRING)
  VxSetDataVal ("A", "old")
ENDFUNCTION
FUNCTION VxepLeavePage_A (sAction AS STRING, sCombo AS STRING) AS STRING
  See (" was " & VxGetInitialDataVal ("A"))
  VxSetVisibility (VxPageB, False)
  VxSendChangeEvent ("")
  VxSetPageVar ("left", "1")
  VxSetActionVar ("left", "2")
  RETURN (VxContinue)
ENDFUNCTION
FUNCTION VxepChangeEvent_B (sEvent AS STRING)
  See (" hidden")
ENDFUNCTION
FUNCTION VxepFinishAction_Do (sCombo AS STRING) AS STRING
  See (VxGetPageVar ("left", VxPageA) & VxGetActionVar ("left"))
  VxResetAction ()
  RETURN (VxReset)
ENDFUNCTION
)")),
               Ready)
        << takeMessages ();
    window.action = "Do";
    for (const char* const page : {"A", "B", "C"}) // all have been filled in for some action
        window.forms[page].Set (page, {.value = page});
    window.Visit ("A");
    EXPECT_EQ (script.FinishAction (), "(Reset)") << window.reports;
    EXPECT_EQ (script.FinishAction (), "(Reset)");
    // Each See adds the values of the pages that count at that moment. On leaving A there is only
    // A, with old as its initial value. B's change event runs although B has just been hidden, and
    // it sees A and B. The first FinishAction leaves out the hidden B and reads the page and
    // action variables 1 and 2, giving A12. VxResetAction then drops both variables and shows B
    // again, so the second gives AB. C is filled in but is not a page of Do, so it never appears.
    EXPECT_EQ (CDataExt::Globals ().Get ("seen"), "A was old AB hidden A12 AB ");
}

TEST_F (WizardScript, sendsChangeEvents)
{
    ASSERT_EQ (Start (Make ({"A", "B", "C", "D"}, {"Do"}, R"(
FUNCTION VxepDefineAction_Do () AS STRUCT VxAction
  DIM u AS STRUCT VxAction
  u.lsPages = { VxPageA, VxPageB, VxPageD }
  RETURN (u)
ENDFUNCTION
FUNCTION VxepLeavePage_A (sAction AS STRING, sCombo AS STRING) AS STRING
  VxSetVisibility (VxPageB, False)
  VxSendChangeEvent ("a ""b""")
  VxSendChangeEvent ()
  RETURN (VxContinue)
ENDFUNCTION
FUNCTION VxepChangeEvent_B (sEvent AS STRING)
  VxSetPageVar ("event", sEvent, VxPageB)
  VxMarkRefresh ()
ENDFUNCTION
)")),
               Ready)
        << takeMessages ();
    window.action = "Do";
    // Start has recorded calls too; without them, indices 0 to 2 are the visit to A itself and the
    // events follow at 3 and 4. C gets none there, since Do does not list it.
    window.calls.clear ();
    EXPECT_EQ (window.Visit ("A"), "(Continue)") << window.reports;
    EXPECT_EQ (window.calls.at (3), "VxepChangeEvent_B (\"a \"\"b\"\"\")");
    EXPECT_EQ (window.calls.at (4), "VxepChangeEvent_D (\"a \"\"b\"\"\")");
    // B got the first event even though it was already hidden. The second one, sent without an
    // argument, must not overwrite the value.
    EXPECT_EQ (script.Model ().FindPage ("B")->variables.Get ("event"), "a \"b\"");
    EXPECT_FALSE (script.IsActive (*script.Model ().FindPage ("B")));
    // Only B's function calls VxMarkRefresh, but B is hidden; the refresh shows up at D, the next
    // page of the action.
    EXPECT_THAT (window.wishes, Contains ("refresh D"));
    EXPECT_TRUE (window.isEnabled);
}

TEST_F (WizardScript, reportsWhatFails)
{
    // Each case replaces, adds or drops a function in a wizard that would otherwise start. The
    // first ends without an error, and its empty message matches anything. The case beginning with
    // a semicolon only mentions VxepPrepareWizard, which is enough for Make to leave it out.
    // VxepDefineAction_Other lacks its partner because Make writes the functions for Do alone, and
    // "Do" with "do" counts as a repetition, as case is ignored.
    const struct
    {
        const char* parts;
        CWizardScript::Started started;
        const char* message;
    } cases[] {
        {"FUNCTION VxepInit () AS BOOL\nRETURN (False)\nENDFUNCTION\n", Ended, ""},
        {"FUNCTION VxepInit () AS BOOL\nEND\nRETURN (True)\nENDFUNCTION\n", Failed, "END"},
        {"FUNCTION VxepInit () AS BOOL\nRETURN (True)\nENDFUNCTION\n", Failed, "The action page was not defined."},
        {"FUNCTION VxepDefinePage_A () AS STRING\nRETURN (\"x\")\nENDFUNCTION\n", Failed,
         "The function \"VxepDefinePage_A\" returned invalid data:"},
        {"FUNCTION VxepDefinePage_ ()\nENDFUNCTION\n", Failed,
         "The following error was found at function \"VxepDefinePage_\" in file \"C:\\wizard.qtz\":\nMissing id "
         "after the function name's prefix \"VxepDefinePage_\"."},
        {"FUNCTION VxepDefineAction_Other () AS STRUCT VxAction\nENDFUNCTION\n", Failed,
         "Missing entry point \"VxepFinishAction_Other\" for the action with id \"Other\"."},
        {"; FUNCTION VxepPrepareWizard is missing\n", Failed,
         "Undefined function \"VxepPrepareWizard\".\nThe wizard calls it like this: VxepPrepareWizard ()"},
        {"FUNCTION VxepPrepareWizard ()\nVxSetActionOrder ({ \"Do\", \"do\" })\nENDFUNCTION\n", Failed,
         "action \"Do\" is repeated on list position 2."},
        {"FUNCTION VxepPrepareWizard ()\nVxSetActionLine (\"x\")\nENDFUNCTION\n", Failed,
         "please use one of the following constants:\n   VxActionDo"},
        {"FUNCTION VxepPrepareWizard ()\nVxGetActionVar (\"x\")\nENDFUNCTION\n", Failed,
         "Could not determine the current action"},
    };
    for (const auto& [parts, started, message] : cases)
    {
        CwScriptAdd ownHost;
        RecordingWindow ownWindow;
        CWizardScript own (ownHost, ownWindow);
        ownWindow.script = &own;
        platform::replaceFile ({"C:\\wizard.qtz"}, Make ({"A"}, {"Do"}, parts));
        EXPECT_EQ (own.Start ("C:\\wizard.qtz", false), started) << parts;
        EXPECT_THAT (takeMessages (), HasSubstr (message)) << parts;
    }
}

TEST_F (WizardScript, knowsItsIdsAsConstants)
{
    // A function that has run before the constants were there sees them later.
    ASSERT_EQ (Start (Make ({"A"}, {"Do", "Gone", "Kept"}, R"(
FUNCTION Ids (iWhich AS INTEGER) AS STRING
  IF (iWhich = 1)
    RETURN (VxPageA & VxActionDo & VxActionKept)
  ELSEIF (iWhich = 2)
    RETURN (VxActionGone)
  ENDIF
  RETURN ("")
ENDFUNCTION
FUNCTION VxepInitAuth () AS BOOL
  RETURN (Ids (0) = "")
ENDFUNCTION
FUNCTION VxepPrepareWizard ()
  VxSetGlobal ("ids", Ids (1) & Ids (2))
  VxDisableAction (VxActionGone)
  VxDisableAction (VxActionKept, True)
ENDFUNCTION
FUNCTION VxepLeaveActionPage (sAction AS STRING, sCombo AS STRING) AS STRING
  VxSetGlobal ("ids", Ids (1))
  RETURN (Ids (2))
ENDFUNCTION
)")),
               Ready)
        << takeMessages ();
    // Ids (1) gives A, Do and Kept, Ids (2) gives Gone. Both are evaluated before VxDisableAction
    // takes the constant of Gone away; Kept is disabled with True and keeps its constant.
    EXPECT_EQ (CDataExt::Globals ().Get ("ids"), "ADoKeptGone");
    // Ids (1) is stored before Ids (2) fails on the vanished constant, so the global has its new
    // value although the entry point gives no result.
    EXPECT_EQ (script.LeaveActionPage (), std::nullopt);
    EXPECT_EQ (CDataExt::Globals ().Get ("ids"), "ADoKept");
    EXPECT_THAT (window.reports, HasSubstr ("Undefined variable \"VxActionGone\""));
}

// Each function names the entry points that allow it, and refuses the others.
TEST_F (WizardScript, allowsFunctionsWhereTheyMakeSense)
{
    CDataExt extension (&window);
    window.script = &script;
    ASSERT_TRUE (host.extensions.Attach (extension));
    CwScript engine (CwScript::Globals::Lasting, &host);
    // Calls a function with eight arguments marked as not given and returns the message if it
    // fails, or an empty text. While no entry point is marked as running, the message names the
    // ones that allow the function.
    const auto refusal = [&] (const CwSFuncDef& function)
    {
        std::vector<CwSValue> arguments (8, CwSValue::NotGiven ());
        CwSValue result;
        CwSCall call {&engine, nullptr, arguments.data (), arguments.size (), false, result};
        return CallBuiltin (function, call) ? "" : takeMessages ();
    };
    const std::string only = "This function may only be called from the following entry points:";
    const std::map<std::string, std::string> expected {
        {"VxShowWizard", "\n   Main"},
        {"VxActivateAction", "\n   VxepFinishAction_\n   VxepPrepareWizard"},
        {"VxSetDataVal", "\n   VxepInitPage_"},
        {"VxSetVisibility", "\n   VxepCustomAction_\n   VxepLeavePage_\n   VxepLeaveActionPage\n   VxepChangeAction"},
        {"VxGetInitialDataVal", "\n   VxepLeavePage_\n   VxepLeaveActionPage\n   VxepInitPage_"},
    };
    const std::vector<std::string> anywhere {"VxGetQvkFile", "VxGetGlobal", "VxSetCustomMenu", "VxSetGlobal",
                                             "VxShowDebugDlg"};
    EXPECT_GE (extension.Functions ().size (), 42u);
    for (const CwSFuncDef& function : extension.Functions ())
    {
        if (std::ranges::find (anywhere, function.name) != anywhere.end ())
            continue;
        const std::string names = refusal (function);
        EXPECT_TRUE (names.starts_with (only)) << function.name << ": " << names;
        const auto known = expected.find (function.name);
        EXPECT_TRUE (known == expected.end () || names == only + known->second) << names;
        for (std::size_t entry = 0; entry < WizardEntryCount; ++entry)
        {
            // Whole lines are compared, with a line break at both ends. Otherwise VxepInit would
            // be found in a list that only has VxepInitPage_, and its refusal would go untested.
            const std::string line = "\n   " + std::string (WizardEntryName (WizardEntry (entry)));
            if ((names + "\n").find (line + "\n") != std::string::npos)
                continue; // its work is tested elsewhere
            // Pretends that just this entry point is running; the reset below is needed so that
            // the next one is tried alone.
            extension.running.set (entry);
            EXPECT_EQ (refusal (function), names) << function.name;
            extension.running.reset ();
        }
    }
    // The extension is local and is destroyed before the fixture's host, so it has to be detached
    // while both exist.
    host.extensions.Detach (extension);
}

TEST_F (WizardScript, startsLargeWizardsAtOnce)
{
    std::vector<std::string> pages, actions;
    for (int i = 1; i <= 50; ++i)
        pages.push_back ("P" + std::to_string (i));
    for (int i = 1; i <= 40; ++i)
        actions.push_back ("A" + std::to_string (i));
    // Six functions for each of 50 pages, two for each of 40 actions and five common ones make
    // 385, and every action lists all 50 pages. The text is built before the clock starts, so only
    // Start is timed.
    const std::string text = Make (pages, actions);
    const auto begin = std::chrono::steady_clock::now ();
    EXPECT_EQ (Start (text), Ready) << takeMessages ();
    EXPECT_LT (std::chrono::steady_clock::now () - begin, std::chrono::seconds (1));
}

// The constants with the ids come up while a wizard runs; a check knows them all the same.
TEST_F (WizardScript, canBeChecked)
{
    CDataExt main;
    ASSERT_TRUE (host.extensions.Attach (main));
    platform::replaceFile ({"C:\\wizard.qtz"},
                           Make ({"A"}, {"Do"}) + "FUNCTION F () AS STRING\nRETURN (VxPageB)\nENDFUNCTION\n");
    std::vector<CwSMsg> messages;
    // The check itself succeeds, while errors in the script go to messages. A single line break in
    // their text means a single error: VxPageA, which the action Do lists, was known, and VxPageB,
    // which has no definition, was not.
    EXPECT_TRUE (CheckScriptFile (host, "C:\\wizard.qtz", messages));
    const std::string errors = FormatMessageList (messages, CwSMsg::Severity::Error);
    EXPECT_THAT (errors, HasSubstr ("Undefined variable \"VxPageB\""));
    EXPECT_EQ (std::ranges::count (errors, '\n'), 1) << errors;
    // What the check knew of the ids must not stay behind in the host.
    EXPECT_FALSE (host.extensions.FindConstant ("VxPageA"));
    host.extensions.Detach (main);
}
