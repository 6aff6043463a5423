// A wizard that other programs control, and what the second one of its kind finds.
#include "driver/UiDriver.h"
#include "messages.h"
#include "places.h"
#include "platform/desktop/guiThread.h"
#include "platform/desktop/screenPart.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "programs/CuPipe.h"
#include "settings/CuSettings.h"
#include "wizard/CDlg.h"

#include <gtest/gtest.h>

#include <future>

namespace
{
// Puts requests to a running wizard over its named pipe and checks both the replies and what the
// window does. A test registers with UiDriver what to do when a window of a given title opens,
// then runs CDlg on its own thread, which stays in run () until something ends the wizard.
// Requests come from other threads through ask (), or from a second process of the program, while
// the test's thread goes on handling window events. Values in CDataExt::Globals () steer the
// scripts and outlast a wizard, so the tests that set them empty them again.
std::string configFile (const char* name = "control.cfg")
{
    return platform::programPath (std::string (VELANTIS_TESTS "/wizard/definitions/") + name);
}

// Sends a request from another thread, as another program would, and gives the answer: "Res 0 text | data".
std::string ask (std::uint16_t command, std::initializer_list<const char*> texts = {}, std::uint32_t timeout = 0,
                 const std::string& wizard = "Velantis.Tests.Control")
{
    // The lambda captures by reference, which holds because the answer is fetched before this
    // function returns. The calling thread must stay free to handle events, since the wizard may
    // need it to carry out the command.
    auto answer = std::async (
        std::launch::async,
        [&] () -> std::string
        {
            CuPipeClient client (wizard);
            CuMemFmt request, reply;
            request.BeginChunk ("Cmd");
            request.PutU32 (timeout);
            request.PutU16 (command);
            // Command 6 takes pairs of name and value, so the count written is half the number of
            // texts: {"Name", "Anna"} gives 1.
            if (command == 6)
                request.PutU32 (static_cast<std::uint32_t> (texts.size () / 2));
            for (auto text = texts.begin (); text != texts.end (); ++text)
            {
                request.PutStr (*text);
                // For command 6 the texts at odd places are values, and a flag and one more string
                // complete the entry after them. "Name" at 0 goes on to the next text, "Anna" at 1
                // is followed by both.
                if (command != 6 || (text - texts.begin ()) % 2 == 0)
                    continue;
                request.PutBool (false);
                request.PutStr ("");
            }
            const std::string key = CuBuiltinKey (CuKey::Remote);
            std::string name, text, data;
            std::uint32_t version = 0, count = 0;
            std::uint16_t code = 0;
            // The order is the protocol: connect, write 1, send the request, read 1 back, then
            // receive and open the reply. The first step that fails ends the chain, and the caller
            // gets the collected messages in place of a reply, so a failed comparison shows them.
            if (client.Connect (1000) != CuPipeClient::Status::Connected || !client.WriteU32 (1) ||
                !client.SendFrame (0, key, request) || client.ReadU32 () != 1u ||
                !client.ReceiveFrame (0, key, reply, name, version) || !reply.OpenChunk (0, name, 1, 1, version) ||
                !reply.GetU16 (0, code) || !reply.GetStr (0, text))
                return takeMessages ();
            // The name of the reply's chunk comes first and tells success from error: "Res" or
            // "Err", then the code and the text.
            std::string all = CuFormat ("[*] [*] [*]", name, code, text);
            if (command == 7 && reply.GetStr (0, data))
                all += data;
            // An entry has four fields: name, value, flag and another string. The last two are
            // read and dropped, because the next entry can't be reached otherwise. An entry with
            // Name and Anna adds "Name=Anna ", an empty value leaves "Secret= ".
            if (command == 8 && reply.GetU32 (0, count))
                for (bool isNull; count > 0; --count)
                    for (int i = 0; i < 4; ++i)
                        if (i == 2 ? reply.GetBool (0, isNull) : reply.GetStr (0, data))
                            all += i < 2 ? data + (i == 0 ? "=" : " ") : "";
            return all;
        });
    // Looks at the future without waiting and handles events in between. A plain get () here would
    // block the thread that the wizard runs on when a test asks from inside a window's handler.
    platform::pumpUntil ([&] { return answer.wait_for (std::chrono::seconds (0)) == std::future_status::ready; });
    return answer.get ();
}

// Commands are carried out when the wizard is idle, so they come from a timer and not from the test's own action.
TEST (RemoteControl, doesWhatTheUserCouldDo)
{
    const UiDriver user;
    std::vector<std::string> answers;
    // Holds the other thread back until the window is there, so that the first request finds a
    // wizard to talk to.
    std::promise<void> isOpen;
    auto other =
        std::async (std::launch::async,
                    [&]
                    {
                        isOpen.get_future ().wait ();
                        // The order matters, as a command's answer depends on the page that the
                        // earlier ones led to. Command 3 succeeds on the action page and is
                        // refused later on Person; the first of the two 5 in a row reaches
                        // (Extro), the second finds no way on.
                        const struct
                        {
                            std::uint16_t command;
                            std::initializer_list<const char*> texts;
                        } steps[] {{7, {}}, {3, {"Greet"}}, {2, {"T"}}, {5, {}}, {7, {}}, {6, {"Name", "Anna"}},
                                   {8, {}}, {3, {"Leave"}}, {99, {}},   {5, {}}, {5, {}}, {7, {}},
                                   {4, {}}};
                        for (const auto& [command, texts] : steps)
                            answers.push_back (ask (command, texts));
                        // run () returns when the wizard ends, and the window may be touched only
                        // on the GUI thread, hence the detour through callGui.
                        platform::callGui ([] { CDlg::Current ()->end (0); });
                    });
    user.expect ("Control", [&] (UiWindow&) { isOpen.set_value (); });
    CDlg (configFile ()).run ();
    // Waits until the other thread has stored its last answer; the vector has no lock of its own.
    other.get ();
    EXPECT_EQ (answers,
               (std::vector<std::string> {
                   "Res 0 (Action)", "Res 0 ", "Res 0 ", "Res 0 ", "Res 0 Person", "Res 0 ",
                   "Res 0 Name=Anna Secret= ", "Err 133 This command requires the action page to be visible.",
                   "Err 133 The external command with code 99 is not supported by this program (Velantis "
                   "1.3.20).",
                   "Res 0 ",
                   "Res 6 The command could not be executed as the program's current state did not allow "
                   "execution.",
                   "Res 0 (Extro)", "Res 0 "}));
}

// Two kinds of refusal: code 10 when the current page keeps its values from being read, code 9
// when the wizard as a whole takes no commands, not even the question for the current page.
TEST (RemoteControl, givesNothingThatTheWizardKeepsToItself)
{
    const UiDriver user;
    const auto run = [&user] (const char* title, const char* config, const std::function<std::string ()>& other)
    {
        // Lives outside the handler on purpose. The future of std::async waits in its destructor,
        // so as a local of the handler it would block the GUI thread while the other thread needs
        // that thread for callGui.
        std::future<std::string> answer;
        user.expect (title,
                     [&] (UiWindow&)
                     {
                         answer = std::async (std::launch::async,
                                              [&]
                                              {
                                                  // The answer has to be complete before the wizard is
                                                  // ended, or the request would be cut off by the
                                                  // closing.
                                                  std::string text = other ();
                                                  platform::callGui ([] { CDlg::Current ()->end (0); });
                                                  return text;
                                              });
                     });
        CDlg (configFile (config)).run ();
        return answer.get ();
    };
    CDataExt::Globals ().Set ("Private", "yes");
    EXPECT_EQ (run ("Control", "control.cfg",
                    []
                    {
                        // Chooses an action and goes one page on, to the page whose values command
                        // 8 then asks for.
                        ask (3, {"Greet"});
                        ask (5);
                        return ask (8);
                    }),
               "Res 10 The command could not be executed as the current page does not allow remote read access.");
    CDataExt::Globals ().Set ("Private", "");
    // The first element is written out as a tuple because the type of the whole list is deduced
    // from it; the braces after it are converted to that type. The third member is the pipe name
    // under which the wizard is called.
    for (const auto& [title, config, name] :
         {std::tuple ("Steps", "steps.cfg", "Velantis " + platform::displayName ()),
          {"Bare", "bare.cfg", "Velantis.Bare"}})
        EXPECT_EQ (run (title, config, [&] { return ask (7, {}, 0, name); }),
                   "Res 9 The command could not be executed as the called wizard does not allow remote control.");
}

// What the user has entered, or has yet to read, does not go without a question.
TEST (RemoteControl, asksBeforeItStartsOver)
{
    const UiDriver user;
    // Starts empty and is filled when the window opens, because the other thread goes on using it
    // after that handler has returned.
    UiWindow wizard (nullptr);
    std::promise<void> isOpen;
    user.expect ("Control",
                 [&] (UiWindow& window)
                 {
                     wizard = window;
                     isOpen.set_value ();
                 });
    // The four questions are expected in this order, and a reset that asks nothing uses none of
    // them up. The handlers copy text and button, since they run long after the loop is over.
    for (const auto& [text, button] :
         std::initializer_list<std::pair<const char*, const char*>> {{"All data you entered", "No"},
                                                                     {"All data you entered", "Yes"},
                                                                     {"The currently visible pages", "No"},
                                                                     {"The currently visible pages", "Yes"}})
        user.expect ("Velantis",
                     [=] (UiWindow& question)
                     {
                         EXPECT_TRUE (question.shows (text));
                         question.press (button);
                     });
    std::string answers;
    auto other = std::async (std::launch::async,
                             [&]
                             {
                                 const auto finish = [&] (const char* answer)
                                 {
                                     // The script's answer has to be in place before Finish is
                                     // pressed, as the press is what makes the script run.
                                     CDataExt::Globals ().Set ("Greeted", answer);
                                     platform::callGui ([&] { wizard.press ("Finish"); });
                                 };
                                 const auto reset = [&]
                                 {
                                     // Takes the code's digit out of the reply, then the page name
                                     // behind "Res 0 ". A reset that is declined on Person thus
                                     // adds "7Person ".
                                     answers += ask (1).substr (4, 1);
                                     answers += ask (7).substr (6) + " ";
                                 };
                                 isOpen.get_future ().wait ();
                                 ask (3, {"Greet"});
                                 reset ();
                                 ask (5);
                                 reset ();
                                 reset ();
                                 finish ("(Reset)");
                                 reset ();
                                 reset ();
                                 finish ("(Close)");
                                 reset ();
                                 platform::callGui ([&] { wizard.end (); });
                             });
    CDlg (configFile ()).run ();
    other.get ();
    CDataExt::Globals ().Set ("Greeted", "");
    // Five resets: from the action page without a question; on Person declined (7), then allowed
    // (0); on the log after "(Reset)" declined, then allowed; and on the log after "(Close)"
    // refused with 6 without a question.
    EXPECT_EQ (answers, "0(Action) 7Person 0(Action) 7(Log) 0(Action) 6(Log) ");
}

// While a question is open, a request with a timeout of 60 comes back with code 5 instead of
// hanging, but command 0 is still answered.
TEST (RemoteControl, waitsForTheUser)
{
    const UiDriver user;
    user.expect ("Control",
                 [&] (UiWindow& wizard)
                 {
                     // Registered before Quit is pressed, because the press opens the question and
                     // its handler runs within it.
                     user.expect ("Velantis",
                                  [] (UiWindow& question)
                                  {
                                      EXPECT_EQ (ask (7, {}, 60).substr (0, 5), "Res 5");
                                      EXPECT_EQ (ask (0), "Res 0 ") << "the window comes to the front all the same";
                                      question.press ("No");
                                  });
                     wizard.press ("Quit");
                     // The question was answered with "No", so the wizard is still open and has to
                     // be ended here for run () to return.
                     wizard.end ();
                 });
    CDlg (configFile ()).run ();
}

// A request that arrives while a script runs gives up with code 5 if it has a short timeout; one
// with timeout 0 waits and gets the page that the script led to.
TEST (RemoteControl, waitsForTheScript)
{
    const UiDriver user;
    std::future<std::string> answers;
    user.expect ("Control",
                 [&] (UiWindow& wizard)
                 {
                     CDataExt::Globals ().Set ("Work", "long");
                     answers = std::async (std::launch::async,
                                           []
                                           {
                                               // Gives the handler time to press both buttons, so
                                               // that the script is already at work when the first
                                               // request comes.
                                               std::this_thread::sleep_for (std::chrono::milliseconds (150));
                                               const std::string early = ask (7, {}, 60).substr (0, 5);
                                               std::string late = early + ask (7);
                                               platform::callGui ([] { CDlg::Current ()->end (0); });
                                               return late;
                                           });
                     wizard.press ("Leave");
                     wizard.press ("> Next"); // its script works on
                 });
    CDlg (configFile ()).run ();
    CDataExt::Globals ().Set ("Work", "");
    EXPECT_EQ (answers.get (), "Res 5Res 0 (Extro)");
}

// Whoever waits for the wizard gets an answer when it closes, and so does the thread that has a warning open.
TEST (RemoteControl, endsWithTheWizard)
{
    const UiDriver user;
    std::future<std::string> waiting;
    user.expect ("Control",
                 [&] (UiWindow& wizard)
                 {
                     user.expect ("Velantis",
                                  [&] (UiWindow& question)
                                  {
                                      // This request has no timeout and waits behind the open
                                      // question. The future is declared outside both handlers, as
                                      // its destructor would otherwise wait for an answer that
                                      // comes with the closing.
                                      waiting = std::async (std::launch::async, [] { return ask (7); });
                                      // Lets the request reach the wizard before "Yes" closes it;
                                      // one that came later would find nobody to connect to.
                                      question.wait (200);
                                      question.press ("Yes");
                                  });
                     wizard.press ("Quit");
                 });
    CDlg (configFile ()).run ();
    EXPECT_EQ (waiting.get ().substr (0, 5), "Res 6");

    user.expect ("Control",
                 [&] (UiWindow& wizard)
                 {
                     user.expect ("Velantis",
                                  [&] (UiWindow& warning)
                                  {
                                      EXPECT_TRUE (
                                          warning.shows ("An error occurred in the remote control interface."));
                                      // Ends the wizard from within the warning's handler, with
                                      // the warning still open: the thread that showed it must
                                      // come back all the same.
                                      wizard.end ();
                                  });
                     // Writes 2 where ask () writes 1 after connecting, which is enough to bring
                     // up the warning.
                     auto other = std::async (std::launch::async,
                                              []
                                              {
                                                  CuPipeClient client ("Velantis.Tests.Control");
                                                  return client.Connect (1000) == CuPipeClient::Status::Connected &&
                                                         client.WriteU32 (2);
                                              });
                     // Stays in the handler until the wizard has closed. The warning's handler
                     // refers to this wizard by reference and runs from the events handled here.
                     platform::pumpUntil ([&] { return !wizard.isOpen (); });
                     EXPECT_TRUE (other.get ());
                 });
    CDlg (configFile ()).run ();
}

// Starts the real program with the script of a wizard that is already open. The second process has
// to end with 0, and the first wizard has to come to the front.
TEST (RemoteControl, findsTheWizardThatIsOpen)
{
    const UiDriver user;
    const struct
    {
        const char *title, *config, *script;
    } wizards[] {{"Control", "control.cfg", "control.qtz"},
                 {"Steps", "steps.cfg", "steps.qtz"},
                 {"Journey", "journey.cfg", "journey.qtz"}}; // asks for a login
    for (const auto& [title, config, script] : wizards)
    {
        user.expect (title,
                     [&] (UiWindow& wizard)
                     {
                         const std::string command = CuFormat ("'[*]' '[*]/wizard/definitions/[*]' </dev/null 2>&1",
                                                               VELANTIS_PROGRAM, VELANTIS_TESTS, script);
                         // Another window takes the focus first, so that an active wizard
                         // afterwards is the work of the second process and not simply how it was
                         // before.
                         QWidget above;
                         above.show ();
                         above.activateWindow ();
                         // std::system blocks until the process ends, and that process needs an
                         // answer from this one, so it waits on a thread of its own while events
                         // are handled here.
                         auto second =
                             std::async (std::launch::async, [&] { return std::system (command.c_str ()); });
                         platform::pumpUntil (
                             [&] { return second.wait_for (std::chrono::seconds (0)) == std::future_status::ready; });
                         EXPECT_EQ (second.get (), 0) << "it ends without a word";
                         EXPECT_TRUE (wizard.isOpen ());
                         EXPECT_TRUE (wizard.widget ()->isActiveWindow ());
                         wizard.end ();
                     });
        CDlg (configFile (config)).run ();
    }
}

TEST (RemoteControl, findsNoWizardAtAnotherDisplay)
{
    const UiDriver user;
    platform::replaceFile ({"C:\\w.cfg"}, "[Config]\nQtzFile=w.qtz\nProgramId=W\nWindowsTitle=W\nProgramName=W\n"
                                          "ProgramDescription=W\n");
    // VxepInitAuth leaves a trace of the display its process ran at and then returns False. The
    // file shows which of the processes got as far as starting a wizard of its own.
    platform::replaceFile ({"C:\\w.qtz"}, R"(FUNCTION Main ()
  VxShowWizard ("C:\w.cfg")
ENDFUNCTION
FUNCTION VxepInitAuth () AS BOOL
  WriteTextFile ("C:\opened", { GetEnv ("DISPLAY") })
  RETURN (False)
ENDFUNCTION)");
    // Set before the wizard runs, so that it counts as open at display 7. The commands below give
    // their processes a DISPLAY of their own.
    setenv ("DISPLAY", ":7.0", 1);
    user.expect ("Steps",
                 [] (UiWindow& wizard)
                 {
                     // The first display is a different one, so its process finds no wizard and
                     // runs the script. ":7" means the same display as ":7.0", as screen 0 is the
                     // default, so that process finds the open wizard and stops before the script
                     // writes.
                     for (const char* const display : {"localhost:10.0", ":7"})
                         EXPECT_EQ (std::system (CuFormat ("DISPLAY=[*] '[*]' 'C:\\w.qtz' </dev/null", display,
                                                           VELANTIS_PROGRAM)
                                                     .c_str ()),
                                    0);
                     wizard.end ();
                 });
    CDlg (configFile ("steps.cfg")).run ();
    // One line from the first process; had the second reached the script too, its ":7" would show
    // here.
    EXPECT_EQ (platform::readFile ({"C:\\opened"}).value_or (""), "localhost:10.0\r\n");
}
}
