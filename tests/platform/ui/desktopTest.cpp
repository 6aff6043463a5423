// Keys, windows and hotkeys on a real display, shared with another program.
#include "base/CuSysError.h"
#include "driver/RealDisplay.h"
#include "messages.h"
#include "places.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "platform/ui/x11.h"
#include "programs/CuProcess.h"
#include "programs/CwAutoEvent.h"
#include "programs/CwIdentWin.h"
#include "programs/CwSendkeys.h"
#include "ui/dialogs/CwWorkingDlg.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuTrayIcon.h"
#include "ui/windows/CuWindow.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QTest>
#include <QTimer>

#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <array>
#include <cstdlib>
#include <future>

// Declared by hand, so it has to be kept in step with its definition: with C linkage the linker
// does not notice another return type. The tests hand the result to CwSendkeys, CwIdentWin and
// CwAutoEvent, and ask its desktop () directly.
extern "C" const CuScreenPart* velantisScreenPart ();

namespace
{
// A window of somebody else, who writes down the keys that arrive and closes when he is asked to.
class Stranger
{
public:
    // Has a connection of its own, so the display treats it as another client. The properties are
    // set before the window is mapped: whoever sees it appear can read its title and class at
    // once.
    Stranger ()
    {
        display_ = xcb_connect (nullptr, nullptr);
        const xcb_screen_t& screen = *xcb_setup_roots_iterator (xcb_get_setup (display_)).data;
        window = xcb_generate_id (display_);
        // Client messages need no bit here. Those sent without a mask go to the client that
        // created the window.
        const std::uint32_t events = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE;
        xcb_create_window (display_, XCB_COPY_FROM_PARENT, window, screen.root, 600, 300, 200, 100, 0,
                           XCB_WINDOW_CLASS_INPUT_OUTPUT, screen.root_visual, XCB_CW_EVENT_MASK, &events);
        Set (XCB_ATOM_WM_NAME, "Letter - Editor");
        // The property holds two strings, each with its own null. The length of 14 is given
        // because the constructor would otherwise stop at the first null.
        Set (XCB_ATOM_WM_CLASS, std::string ("editor\0Editor\0", 14));
        Set (XCB_ATOM_WM_CLIENT_MACHINE, "another");
        const std::uint32_t process = 1; // of that machine
        // The number means nothing on this machine, where process 1 is another one.
        // windowsAreFoundAndAnswered therefore expects 0 for this window.
        xcb_change_property (display_, XCB_PROP_MODE_REPLACE, window, Atom ("_NET_WM_PID"), XCB_ATOM_CARDINAL, 32, 1,
                             &process);
        xcb_map_window (display_, window);
        xcb_flush (display_);
    }
    // Closing the connection also destroys the window and gives up the selections that Become has
    // taken.
    ~Stranger () { xcb_disconnect (display_); }

    // "+38" for a key that went down, by its place on the keyboard.
    std::string Heard ()
    {
        // Collects until NextEvent has seen nothing for about half a second, so even an empty
        // answer takes that long. It also uses up the queue: tests call it and ignore the result
        // to get rid of events from earlier steps.
        std::string heard;
        while (xcb_generic_event_t* const event = NextEvent ())
        {
            const auto& message = reinterpret_cast<xcb_client_message_event_t&> (*event);
            // The top bit marks events that another client has sent. Without it they compare equal
            // to those of the display itself.
            const int type = event->response_type & 0x7F;
            const auto code = std::to_string (reinterpret_cast<xcb_key_press_event_t*> (event)->detail);
            // A client message of another type than the two that are named counts as "close",
            // whatever it asks for. Events that are neither keys nor messages add nothing.
            heard += type == XCB_KEY_PRESS        ? "+" + code
                     : type == XCB_KEY_RELEASE    ? "-" + code
                     : type == XCB_CLIENT_MESSAGE ? (message.type == Atom ("_NET_CURRENT_DESKTOP") ? "workspace "
                                                     : message.type == Atom ("_NET_ACTIVE_WINDOW") ? "window "
                                                                                                   : "close")
                                                  : "";
            std::free (event);
        }
        return heard;
    }

    // Becomes the window manager, who shows another workspace than that of a window.
    void Manage (std::uint32_t other)
    {
        const xcb_window_t root = xcb_setup_roots_iterator (xcb_get_setup (display_)).data->root;
        // Requests to a window manager are sent to the root window for those who listen to its
        // substructure. With this mask they arrive here, and Heard can report them. The other
        // window is put on workspace 2 while 0 is shown, so it is out of sight.
        const std::uint32_t events = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY, shown = 0, workspace = 2;
        xcb_change_window_attributes (display_, root, XCB_CW_EVENT_MASK, &events);
        const auto set = [this] (xcb_window_t on, const char* name, const std::uint32_t& value)
        { xcb_change_property (display_, XCB_PROP_MODE_REPLACE, on, Atom (name), XCB_ATOM_CARDINAL, 32, 1, &value); };
        set (root, "_NET_SUPPORTING_WM_CHECK", window);
        set (root, "_NET_CURRENT_DESKTOP", shown);
        set (other, "_NET_WM_DESKTOP", workspace);
        // The question itself does not matter. The display handles the requests of a connection in
        // their order, so once the reply is here, the properties above are set.
        std::free (xcb_get_input_focus_reply (display_, xcb_get_input_focus (display_), nullptr)); // done by now
    }

    // Becomes the one who shows the icons of others, or who keeps what they have copied.
    void Become (std::string_view manager)
    {
        xcb_set_selection_owner (display_, window, Atom (manager), XCB_CURRENT_TIME);
        std::free (xcb_get_input_focus_reply (display_, xcb_get_input_focus (display_), nullptr)); // done by now
    }

    // What the next one leaves to him.
    std::string Keep ()
    {
        // Plays the clipboard manager: the owner of the clipboard asks for SAVE_TARGETS, gets its
        // text fetched, and is then told that it may go. The very next event has to be that
        // request, so nothing else may wait in the queue.
        std::unique_ptr<xcb_generic_event_t, decltype (&std::free)> asked (NextEvent (), std::free);
        const auto* const request = reinterpret_cast<const xcb_selection_request_event_t*> (asked.get ());
        if (!asked || (asked->response_type & 0x7F) != XCB_SELECTION_REQUEST ||
            request->target != Atom ("SAVE_TARGETS"))
            return "not asked";
        // Comes before the answer, because the owner may end as soon as it has that, and its text
        // would be gone.
        const std::string copied = Fetch ();
        // The rest of an event's 32 bytes stays empty.
        const std::pair<xcb_selection_notify_event_t, std::uint64_t> answer (
            {.response_type = XCB_SELECTION_NOTIFY, .requestor = request->requestor}, 0);
        // Reads 32 bytes from this address: 24 of the notification and the 8 zero bytes that the
        // pair puts behind it.
        xcb_send_event (display_, 0, request->requestor, 0, reinterpret_cast<const char*> (&answer.first));
        // Nothing is read from the display after this, so the answer would otherwise stay in the
        // buffer while the owner waits.
        xcb_flush (display_);
        return copied;
    }

    // What somebody has copied, as soon as there is something.
    std::string Fetch ()
    {
        const xcb_atom_t text = Atom ("UTF8_STRING");
        for (int i = 0; i < 50; ++i, QTest::qSleep (10))
        {
            // Asks the owner to write its text into a property of this window. With no owner or no
            // text the property stays empty, and the loop asks again.
            xcb_convert_selection (display_, window, Atom ("CLIPBOARD"), text, text, XCB_CURRENT_TIME);
            // Waits for the notification that the text is there. Whatever event comes next is
            // thrown away, so Fetch must not run while other events are still wanted.
            std::free (NextEvent ());
            // The 1 deletes the property with the reading, so a later round does not take old text
            // for new. The 1000 counts units of four bytes, which leaves room for 4000 bytes.
            const std::unique_ptr<xcb_get_property_reply_t, decltype (&std::free)> reply (
                xcb_get_property_reply (display_, xcb_get_property (display_, 1, window, text, text, 0, 1000),
                                        nullptr),
                std::free);
            if (reply->value_len > 0)
                return {static_cast<const char*> (xcb_get_property_value (reply.get ())), reply->value_len};
        }
        return {};
    }

    // The nine numbers of the window's WM_HINTS, with the initial state at index 2. If the
    // property is missing, nothing is copied and they stay zero.
    std::array<std::uint32_t, 9> HintsOf (std::uint32_t other)
    {
        const std::unique_ptr<xcb_get_property_reply_t, decltype (&std::free)> reply (
            xcb_get_property_reply (
                display_, xcb_get_property (display_, 0, other, XCB_ATOM_WM_HINTS, XCB_ATOM_WM_HINTS, 0, 9), nullptr),
            std::free);
        std::array<std::uint32_t, 9> hints {};
        std::copy_n (static_cast<const std::uint32_t*> (xcb_get_property_value (reply.get ())), reply->value_len,
                     hints.begin ());
        return hints;
    }

    // Public because the tests send keys to this window and compare it with what a search has
    // found.
    std::uint32_t window = 0;

private:
    // The 0 lets the display create a name that nobody has used yet, so the order in which
    // programs start does not matter. Each call waits for a reply.
    xcb_atom_t Atom (std::string_view name)
    {
        const auto length = static_cast<std::uint16_t> (name.size ());
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype (&std::free)> reply (
            xcb_intern_atom_reply (display_, xcb_intern_atom (display_, 0, length, name.data ()), nullptr),
            std::free);
        return reply->atom;
    }

    // What others sent arrives when the display gets round to it; null when it has been quiet for a while.
    xcb_generic_event_t* NextEvent ()
    {
        // Polling sends nothing by itself: without this, requests could sit in the buffer while
        // the loop waits for their effect. The caller has to free the event that it gets.
        xcb_flush (display_);
        for (int i = 0; i < 50; ++i, QTest::qSleep (10))
            if (xcb_generic_event_t* const event = xcb_poll_for_event (display_))
                return event;
        return nullptr;
    }

    // Passes the length along, so nulls inside the text survive, as the class needs them.
    void Set (xcb_atom_t property, const std::string& text)
    {
        xcb_change_property (display_, XCB_PROP_MODE_REPLACE, window, property, XCB_ATOM_STRING, 8,
                             static_cast<std::uint32_t> (text.size ()), text.data ());
    }

    xcb_connection_t* display_ = nullptr;
};
}

// Text in a field of this program shows what the keys did, while the stranger shows which keys
// were pressed, by their codes. Codes depend on the layout, so after each setxkbmap the old events
// are cleared with Heard before the next keys are sent.
TEST (Desktop, keysArriveAndNothingStaysPressed)
{
    const RealDisplay display;
    CwSendkeys keys (velantisScreenPart ());
    platform::Desktop& desktop = velantisScreenPart ()->desktop ();

    QLineEdit edit;
    display.show (edit);
    // Leaves "Ac" with the cursor before the c, copies the c and writes x over it. Then it selects
    // "Ax", pastes the c over that, and adds 7 and the point: "c7.".
    keys.Send (0, "Abc{LEFT 2}{DEL}+({END})^cx+{HOME}^v{NUMPAD7}{DECIMAL}");
    QTest::qWait (100);
    EXPECT_EQ (edit.text ().toStdString (), "c7.");

    Stranger stranger;
    display.use ("keydown shift");
    ASSERT_TRUE (keys.AppActivate ("Letter"));
    stranger.Heard ();
    // The name in braces is no key, and the group of Ctrl is not closed. Control (37) must come up
    // again all the same, and Shift (50) is released for the a (38) and pressed again at the end.
    keys.Send (stranger.window, "a^({" + std::string (300, 'x') + "}");
    EXPECT_EQ (stranger.Heard (), "-50+38-38+37-37+50") << "without the user's Shift, which he gets back";
    // 16 asks for Shift, which the user still holds, and 17 for Control, which only the script had
    // pressed.
    EXPECT_TRUE (desktop.isKeyDown (16));
    EXPECT_FALSE (desktop.isKeyDown (17));
    display.use ("keyup shift");
    EXPECT_FALSE (desktop.isKeyDown (16));

    // The letters of a layout that the user has, but does not write with, are elsewhere.
    ASSERT_EQ (std::system ("setxkbmap us,de"), 0);
    stranger.Heard ();
    keys.Send (stranger.window, "yz");
    // The first layout is the one in use, which has y at 29 and z at 52. The German one has them
    // the other way round.
    EXPECT_EQ (stranger.Heard (), "+29-29+52-52");

    // The user's keys do not arrive while they are blocked, but those of the script do.
    ASSERT_TRUE (desktop.blockInput (true));
    display.use ("key a");
    EXPECT_EQ (stranger.Heard (), "");
    keys.Send (stranger.window, "b");
    EXPECT_EQ (stranger.Heard (), "+56-56");
    EXPECT_TRUE (desktop.blockInput (false));

    // German keypads have a comma.
    ASSERT_EQ (std::system ("setxkbmap de"), 0);
    stranger.Heard ();
    keys.Send (stranger.window, "{DECIMAL}{NUMLOCK}{DECIMAL}");
    // At first the comma comes from the main keys, at 59. After Num Lock (77) has been pressed,
    // the key on the keypad (91) gives it.
    EXPECT_EQ (stranger.Heard (), "+59-59+77-77+91-91");
    EXPECT_EQ (platform::KeyMap ().codesOf (187).front (), 35) << "the plus is there";

    // Other layouts have letters where the point and the comma are here.
    ASSERT_EQ (std::system ("setxkbmap ru"), 0);
    stranger.Heard ();
    keys.Send (stranger.window, "{NUMLOCK}{DECIMAL}");
    // Num Lock was turned on in the step before, so this press turns it off again. Neither 59 nor
    // 91 serves here, and the key at 129 is taken.
    EXPECT_EQ (stranger.Heard (), "+77-77+129-129");

    // And French ones a comma in the place of a letter.
    ASSERT_EQ (std::system ("setxkbmap fr"), 0);
    stranger.Heard ();
    keys.Send (stranger.window, ",?");
    // Both signs are on one key: 58 alone is the comma, and with Shift (50) it is the question
    // mark.
    EXPECT_EQ (stranger.Heard (), "+58-58+50+58-58-50");
}

TEST (Desktop, programsThatEndAtOnceAreHeard)
{
    const RealDisplay display;
    Stranger stranger;
    std::string all;
    // A message that is still under way when its sender ends could be lost, which would not happen
    // each time: hence fifty rounds. The loop header builds the expected text, one "close" for
    // each.
    for (int i = 0; i < 50; ++i, all += "close")
    {
        const pid_t program = fork ();
        if (program == 0)
        {
            platform::X11 ().sendMessage (stranger.window, stranger.window, "WM_PROTOCOLS", {});
            // Leaves without the cleanup of the test program, whose state and display connection
            // the child has only inherited.
            _exit (0);
        }
        waitpid (program, nullptr, 0);
    }
    EXPECT_EQ (stranger.Heard (), all);
}

// A message is copied, its box closed, and the text pasted into a letter when the program has long ended.
TEST (Desktop, keepsWhatAProgramHasCopied)
{
    const RealDisplay display;
    Stranger keeper;
    // Runs in another thread because the text is handed over while this one is inside
    // setClipboard. get () waits for it, so the two threads do not use the keeper's connection at
    // the same time.
    auto kept = std::async (std::launch::async, [&] { return keeper.Fetch (); }); // some do so unasked
    EXPECT_TRUE (platform::setClipboard ("zero"));
    EXPECT_EQ (kept.get (), "zero");
    keeper.Become ("CLIPBOARD_MANAGER");
    kept = std::async (std::launch::async, [&] { return keeper.Keep (); });
    EXPECT_TRUE (platform::setClipboard ("one\ntwo"));
    EXPECT_EQ (kept.get (), "one\ntwo");

    UiDialog window;
    QLineEdit field (QStringLiteral ("three"), &window);
    // Fires once run () handles events. The keeper starts to listen after the copying and before
    // the window ends, since it is the end of the window that has to hand the text over.
    QTimer::singleShot (0,
                        [&]
                        {
                            field.selectAll ();
                            field.copy ();
                            kept = std::async (std::launch::async, [&] { return keeper.Keep (); });
                            window.end (UiDialog::Ok);
                        });
    window.run ();
    EXPECT_EQ (kept.get (), "three");
}

TEST (Desktop, givesWhatIsCopiedToAProgramThatItWaitsFor)
{
    const RealDisplay display;
    constexpr std::uint32_t tooLong = 20000;
    ASSERT_TRUE (platform::replaceFile ({"C:\\paste.qtz"}, R"(FUNCTION Main
  GRAPHIC g
  g.Screenshot (ccScreenshotFull)
  SetExitCode (GetClipboardText () = "copied" ? 3 : 4)
ENDFUNCTION)"));
    ASSERT_TRUE (platform::setClipboard ("copied"));
    for (const char* const session : {"", "another"}) // terminals outlive theirs, and `xvfb-run` works beside one
    {
        setenv ("WAYLAND_DISPLAY", session, 1);
        // The script ends with 3 if it could read "copied" and with 4 if not. This program owns
        // the clipboard, so it has to go on answering the display while it waits for the other
        // one.
        EXPECT_EQ (CuStuff::StartProcess (platform::programPath (VELANTIS_PROGRAM), "C:\\paste.qtz",
                                          CuStuff::StartWait, {tooLong})
                       .exitCode,
                   3u)
            << session;
    }
    // The variable would otherwise reach the programs that later tests start.
    unsetenv ("WAYLAND_DISPLAY");
}

TEST (Desktop, pastesWhatAScriptHadCopiedWhenItPressedTheKeys)
{
    const RealDisplay display;
    ASSERT_TRUE (platform::replaceFile ({"C:\\snippets.qtz"}, R"(FUNCTION Main
  TABLE [3] OF STRING tsFocus
  SetClipboardText ("one")
  SendKeys (tsFocus, "^v")
  SetClipboardText ("two")
  SendKeys (tsFocus, "+{INS}")
ENDFUNCTION)"));
    QLineEdit edit;
    // Makes each paste slow, so the script is ready to copy "two" while the field is still busy
    // with the first keys. If the script did not wait for them, the wrong text could be pasted.
    QObject::connect (&edit, &QLineEdit::textEdited, [] { QTest::qSleep (250); }); // busy when the next keys come
    display.show (edit);
    CuStuff::StartProcess (platform::programPath (VELANTIS_PROGRAM), "C:\\snippets.qtz", CuStuff::StartWait, {20000});
    EXPECT_EQ (edit.text ().toStdString (), "onetwo");
}

TEST (Desktop, minimizedProgressNeverComesUp)
{
    const RealDisplay display;
    CwWorkingDlg progress;
    ASSERT_TRUE (progress.Create (nullptr, "", {.show = CwWorkingDlg::Show::Minimized}));
    const QWidget* const window = platform::windowOf (progress.GetWnd (-1));
    constexpr std::uint32_t minimized = 3; // what window managers read before they show a window
    // Asks the display through another connection, as a window manager would, and not the toolkit.
    EXPECT_EQ (Stranger ().HintsOf (static_cast<std::uint32_t> (window->internalWinId ()))[2], minimized);
}

// Who starts a wizard again gets the one that is open, wherever it is.
TEST (Desktop, windowsComeToTheFrontFromOtherWorkspaces)
{
    const RealDisplay display;
    UiDialog window;
    display.show (window);
    Stranger manager;
    manager.Manage (static_cast<std::uint32_t> (window.winId ()));
    CuStuff::AlertWindow (window, CuStuff::AlertForceForeground);
    // The order matters: the workspace of the window is shown first, and then the window is
    // activated.
    EXPECT_EQ (manager.Heard (), "workspace window ");
}

// Desktops may refuse that to dialogs.
TEST (Desktop, windowsThatStandAloneCanBeMinimized)
{
    const RealDisplay display;
    UiDialog main (nullptr, UiDialog::MinimizeBox), above (&main, UiDialog::MinimizeBox);
    ASSERT_TRUE (main.present () && above.present ());
    EXPECT_EQ (main.windowType (), Qt::Window);
    EXPECT_EQ (above.windowType (), Qt::Dialog);
}

TEST (Desktop, windowsAreFoundAndAnswered)
{
    const RealDisplay display;
    Stranger stranger;
    CwIdentWin watch (velantisScreenPart ());
    // Looks for a title alone. The pattern "letter*" finds "Letter - Editor", so capitals make no
    // difference.
    const auto request = [] (const char* text, CwWindowRequest::Action action, int command = 0)
    {
        CwWindowRequest request {{{std::nullopt, std::nullopt, text}}};
        request.action = action;
        request.command = command;
        request.interval = 0;
        return request;
    };
    const CwIdentWin::Id found = watch.AddRequest (request ("letter*", CwWindowRequest::Action::Remember));
    watch.WaitForScan ();
    EXPECT_EQ (watch.GetFoundWindow (found), stranger.window);
    const auto window = velantisScreenPart ()->desktop ().window (stranger.window);
    ASSERT_TRUE (window);
    EXPECT_EQ (window->className, "Editor");
    EXPECT_EQ (window->process, 0u) << "none of this machine";

    const CwIdentWin::Id closing = watch.AddRequest (request ("letter*", CwWindowRequest::Action::Close));
    watch.WaitForScan ();
    // The stranger only notes the wish and stays open, so the request could go on asking. For the
    // same reason the text may hold more than one "close".
    watch.RemoveRequest (closing);
    EXPECT_TRUE (stranger.Heard ().starts_with ("close"));

    // A question of this program, whose second button is the answer.
    CwWindowRequest answering = request ("Question", CwWindowRequest::Action::Command, CwMsgBox::AnswerNo);
    answering.criteria.front ().className = "#32770";
    // The box must also contain this button, so another window with the title "Question" does not
    // match.
    answering.criteria.push_back ({CwMsgBox::AnswerNo, "Button", "*No"});
    watch.AddRequest (answering);
    // Show returns only when the box is answered, so the watch has to work while this thread is
    // inside it.
    EXPECT_EQ (CwMsgBox::Show (nullptr, "Question", "Really?", CwMsgBox::YesNo), CwMsgBox::AnswerNo);
}

// The report of a script that cannot be read, in a box that another instance shows.
TEST (Desktop, otherInstancesAreAnsweredToo)
{
    const RealDisplay display;
    ASSERT_TRUE (platform::replaceFile ({"C:\\broken.qtz"}, "this is no script"));
    CwIdentWin watch (velantisScreenPart ());
    CwWindowRequest request;
    // All three must be found: a dialog, a line in it that names the script, and its button. Boxes
    // about something else are left alone.
    request.criteria = {{{}, "#32770", {}}, {{}, "Static", "*broken.qtz*"}, {CwMsgBox::AnswerOk, "Button", "*Ok"}};
    request.action = CwWindowRequest::Action::Command;
    request.command = CwMsgBox::AnswerOk;
    const CwIdentWin::Id id = watch.AddRequest (request);
    constexpr std::uint32_t tooLong = 20000;
    EXPECT_NE (CuStuff::StartProcess (platform::programPath (VELANTIS_PROGRAM), "C:\\broken.qtz", CuStuff::StartWait,
                                      {tooLong})
                   .exitCode,
               0u); // returns when the box was answered
    EXPECT_GE (watch.GetMatchCount (id), 1u);
}

TEST (Desktop, scriptsThatBeginWithTheSessionWaitForThePanel)
{
    const RealDisplay display;
    Stranger panel;
    // The timer belongs to this thread, so the panel can only appear if Set handles events while
    // it waits for it.
    QTimer::singleShot (300, [&panel] { panel.Become ("_NET_SYSTEM_TRAY_S0"); });
    EXPECT_TRUE (CuTrayIcon ().Set (platform::iconOf (platform::icon::program)));
}

TEST (Desktop, hotkeysBelongToTheFirst)
{
    constexpr unsigned control = 2, shift = 4;
    const RealDisplay display;
    CwAutoEvent events (velantisScreenPart ()), others (velantisScreenPart ());
    EXPECT_FALSE (events.RemHotkey (5));
    EXPECT_NE (takeMessages ().find ("5 is not a valid id"), std::string::npos);
    EXPECT_FALSE (events.SetHotkey (49152, 'K', control));
    EXPECT_NE (takeMessages ().find ("0 to 49151; 49152"), std::string::npos);
    // Neither refused call may leave anything behind, so there is still nothing to wait for.
    EXPECT_EQ (events.GetWaitHandle (), nullptr);

    ASSERT_TRUE (events.SetHotkey (5, 'K', control | shift));
    ASSERT_TRUE (events.SetHotkey (49151, 36, 0)); // Home; for F8, xdotool may hold Alt down
    EXPECT_TRUE (events.SetHotkey (7, 124, 0));    // F13
    EXPECT_TRUE (events.SetHotkey (8, 179, 0));    // the one that starts and stops music
    // The same keys are refused to another object, and below to the same object under another id.
    EXPECT_FALSE (others.SetHotkey (1, 'K', control | shift));
    EXPECT_EQ (CuSysErrorCodeOf (takeMessages ()), 1409u);
    EXPECT_FALSE (events.SetHotkey (6, 'K', control | shift));
    EXPECT_EQ (CuSysErrorCodeOf (takeMessages ()), 1409u);

    // The last combination lacks Shift and must not count, so two events are expected: ids 5 and
    // 49151.
    display.use ("key ctrl+shift+k Home ctrl+k");
    const auto wait = events.GetWaitHandle ();
    ASSERT_TRUE (wait->wait (2000));
    // The handle is set with the first event already. This gives the second one time to arrive.
    QTest::qWait (50);
    ASSERT_TRUE (events.PeekEvent ());
    EXPECT_EQ (events.PeekEvent ()->parameter, 5u);
    EXPECT_EQ (events.GetEvent ()->code, CwAutoEvent::Hotkey);
    EXPECT_EQ (events.GetEvent ()->parameter, 49151u);
    EXPECT_FALSE (events.GetEvent ());
    // The handle has to be reset with the last event, or the next wait would return at once.
    EXPECT_FALSE (wait->isSet ());

    // Who has called the script may still hold its keys.
    Stranger stranger;
    CwSendkeys keys (velantisScreenPart ());
    ASSERT_TRUE (keys.AppActivate ("Letter"));
    display.use ("keydown Home");
    EXPECT_TRUE (wait->wait (2000));
    keys.Send (stranger.window, "a");
    display.use ("keyup Home");
    // The press of Home went to the hotkey and is not heard here. Its release (110) comes from the
    // user after the a, so Send has not let go of the key for him.
    EXPECT_EQ (stranger.Heard (), "+38-38-110");

    // Setting id 5 again gives up its old keys, which is why the other object can take them now.
    // Stop then frees Ctrl+L too.
    ASSERT_TRUE (events.SetHotkey (5, 'L', control)); // other keys for the same id
    EXPECT_TRUE (others.SetHotkey (1, 'K', control | shift));
    events.Stop ();
    EXPECT_TRUE (others.SetHotkey (2, 'L', control));
}
