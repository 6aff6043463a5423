/*
 * Lists and controls the windows on the user's desktop, the program's own and those of others, and
 * plays keys and beeps through the display server. A WindowId below firstForeign is looked up
 * among the program's own widgets on the GUI thread; a larger one is the window's number on the
 * server. Own widgets are reached by askSoon(), which waits a limited time for an answer, or by
 * postToOwn(), which queues the work. Other windows are read from their properties over display_.
 * The methods for keys share keys_, layout_ and isBlocked_ under mutex_.
 */
#include "platform/ui/displayDesktop.h"

#include "platform/error.h"
#include "platform/names.h"
#include "platform/ui/controls.h"
#include "platform/ui/hotkeys.h"
#include "platform/ui/instances.h"
#include "platform/ui/screen.h"
#include "platform/ui/spokenControls.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "platform/ui/x11.h"

#include <QApplication>
#include <QSysInfo>
#include <QWidget>
#include <QWindow>

#include <xcb/xcb.h>
#include <xcb/xtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <utility>

namespace platform
{
namespace
{
constexpr std::uint32_t longestAnswer = 500; // of a window that is asked for its text
constexpr auto longestActivation = std::chrono::milliseconds (1000);
constexpr std::uint32_t firstForeign = 0x200000; // the display server numbers its clients' windows from here on

// Asks the GUI thread, but waits only so long: it may be busy with a script.
template <class Work>
auto askSoon (Work work) -> std::optional<decltype (work ())>
{
    // Nothing means that there is no GUI yet or that it did not answer in time; callers turn both
    // into an empty list, 0 or false.
    if (!isScreenStarted ())
        return std::nullopt;
    // Here the posted work could not run while this thread waits for it, so it is done directly.
    if (isGuiThread ())
        return work ();
    // Shared by the caller and the posted work: after a timeout the work still runs and writes its
    // value here, when the caller has long returned. For the same reason the work is copied, and
    // must not refer to the caller's locals.
    struct Answer
    {
        Event isThere;
        decltype (work ()) value;
    };
    const auto answer = std::make_shared<Answer> ();
    postGui (
        [answer, work]
        {
            answer->value = work ();
            answer->isThere.set ();
        });
    if (!answer->isThere.wait (longestAnswer))
        return std::nullopt;
    return std::move (answer->value);
}

DesktopWindow describe (QWidget& window)
{
    // A widget has no window handle until its native window is made; it is then described without
    // an owner.
    const QWindow* const host = window.windowHandle ();
    const QWindow* const owner = host && window.isWindow () ? host->transientParent () : nullptr;
    // The transient parent is a QWindow, while ids belong to widgets, so the way back goes through
    // the native number.
    QWidget* const above = owner ? QWidget::find (owner->winId ()) : nullptr;
    return {.id = idOf (&window),
            .owner = above ? idOf (above) : 0,
            .className = classNameOf (window),
            .text = textOf (idOf (&window)),
            .process = static_cast<std::uint32_t> (QCoreApplication::applicationPid ())};
}

// The program's own windows, with the numbers that they have on the display server.
struct OwnWindow
{
    std::uint32_t host = 0;
    DesktopWindow window;
};

std::vector<OwnWindow> ownWindows ()
{
    std::vector<OwnWindow> windows;
    for (QWidget* const window : QApplication::topLevelWidgets ())
        if (window->isVisible () && window->windowType () != Qt::ToolTip && window->windowType () != Qt::Popup)
            windows.push_back ({static_cast<std::uint32_t> (window->winId ()), describe (*window)});
    // Where nobody else knows the order, the one that is used stands in front.
    const WindowId active = idOf (QApplication::activeWindow ());
    // The active window moves to the front and the others keep their order among themselves.
    // windows() depends on this when there is no display, and foreground() takes the first of that
    // list.
    std::ranges::stable_partition (windows, [active] (const OwnWindow& own) { return own.window.id == active; });
    return windows;
}

// True means that the window was there and the work is queued, not that it is done. That way a
// close or a press that opens a dialog does not hold up the caller. A GUI thread that is too busy
// to answer the first question counts as an invalid window.
template <class Work>
bool postToOwn (WindowId id, Work work)
{
    const auto isKnown = askSoon ([id] { return windowOf (id) != nullptr; });
    if (!isKnown.value_or (false))
        return fail (error::invalidWindow);
    postGui (
        [id, work]
        {
            // Looked up again, since the window may have gone between the question and this work.
            if (QWidget* const window = windowOf (id))
                work (*window);
        });
    return true;
}

class DisplayDesktop : public Desktop
{
public:
    std::optional<ScreenSaver> screenSaver () override
    {
        const std::lock_guard lock (mutex_);
        return display_ ? display_.screenSaver () : std::nullopt;
    }

    std::optional<unsigned> keyFor (char32_t character) override
    {
        const std::lock_guard lock (mutex_);
        return display_ ? keys ().keyFor (character) : std::nullopt;
    }

    void sendKey (unsigned key, bool isDown) override
    {
        const std::lock_guard lock (mutex_);
        if (!display_)
            return;
        // Has to come before the codes are looked up, because it may put another key in place of
        // this one.
        key = withoutKeypad (key);
        std::vector<KeyMap::Code> codes = keys ().codesOf (key);
        if (codes.empty ())
            return;
        // A key can sit in several places, as Shift does on the left and on the right. Pressing
        // takes the first of them; releasing takes those that the server reports as held, which
        // may be none. With a single code the release is sent without asking.
        if (isDown)
            codes.resize (1);
        else if (codes.size () > 1) // whichever of the two is held
            std::erase_if (codes, [this, down = downKeys ()] (KeyMap::Code code) { return !isIn (down, code); });
        if (isBlocked_) // or the key would come back to this program; the server does all this in one go
            xcb_ungrab_keyboard (display_.get (), XCB_CURRENT_TIME);
        for (const KeyMap::Code code : codes)
            xcb_test_fake_input (display_.get (), isDown ? XCB_KEY_PRESS : XCB_KEY_RELEASE, code, XCB_CURRENT_TIME, 0,
                                 0, 0, 0);
        // Nobody waits for this grab, and without the discard its reply would stay stored in the
        // connection.
        if (isBlocked_)
            xcb_discard_reply (display_.get (), grabKeyboard ().sequence);
        display_.flush ();
    }

    bool isKeyDown (unsigned key) override
    {
        const std::lock_guard lock (mutex_);
        if (!display_)
            return false;
        const auto down = downKeys ();
        // One held place is enough, so either Shift key counts as Shift.
        return std::ranges::any_of (keys ().codesOf (key), [&] (KeyMap::Code code) { return isIn (down, code); });
    }

    void beep (unsigned frequency, unsigned milliseconds) override
    {
        constexpr std::uint32_t loudness = 50, byDefault = static_cast<std::uint32_t> (-1);
        const auto sound = [this] (std::uint32_t pitch, std::uint32_t duration)
        {
            // xcb reads the values in the order of their mask bits, pitch before duration.
            const std::uint32_t values[] = {pitch, duration};
            xcb_change_keyboard_control (display_.get (), XCB_KB_BELL_PITCH | XCB_KB_BELL_DURATION, values);
        };
        if (!display_)
            return;
        if (frequency == 0 && milliseconds == 0)
        {
            xcb_bell (display_.get (), 0);
            display_.flush ();
            return;
        }
        // The protocol holds both in signed 16 bits, so 40000 becomes 32767 instead of turning
        // negative.
        sound (std::min (frequency, 0x7FFFu), std::min (milliseconds, 0x7FFFu));
        xcb_bell (display_.get (), loudness);
        // Pitch and duration are settings of the whole server, not of one ring; -1 puts each back
        // to the server's default.
        sound (byDefault, byDefault);
        display_.flush ();
        // The server rings without keeping the caller, so this makes the call last as long as the
        // tone.
        std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds));
    }

    // A display server that is itself a guest on the desktop has no say over the user's keyboard.
    bool blockInput (bool isBlocked) override
    {
        const std::lock_guard lock (mutex_);
        if (!display_ || qEnvironmentVariableIsSet ("WAYLAND_DISPLAY"))
            return fail (error::notSupported);
        if (isBlocked)
        {
            const Owned<xcb_grab_keyboard_reply_t> keyboard (
                xcb_grab_keyboard_reply (display_.get (), grabKeyboard (), nullptr), std::free);
            const Owned<xcb_grab_pointer_reply_t> pointer (
                xcb_grab_pointer_reply (display_.get (),
                                        xcb_grab_pointer (display_.get (), false, display_.root (), 0,
                                                          XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC, XCB_NONE,
                                                          XCB_NONE, XCB_CURRENT_TIME),
                                        nullptr),
                std::free);
            // Half a block does not count: if one grab fails, the code below releases the other
            // one and reports that access was denied.
            isBlocked_ = keyboard && keyboard->status == XCB_GRAB_STATUS_SUCCESS && pointer &&
                         pointer->status == XCB_GRAB_STATUS_SUCCESS;
            if (isBlocked_)
                return true;
        }
        // Reached both for unblocking and after a failed attempt. Releasing a grab that is not
        // held does no harm, and unblocking succeeds even if nothing was blocked.
        isBlocked_ = false;
        xcb_ungrab_keyboard (display_.get (), XCB_CURRENT_TIME);
        xcb_ungrab_pointer (display_.get (), XCB_CURRENT_TIME);
        display_.flush ();
        return !isBlocked || fail (error::accessDenied);
    }

    // Panels stand in front of all windows, so that the order alone does not tell.
    std::optional<DesktopWindow> foreground () override
    {
        const auto active =
            display_ ? display_.numbers (display_.root (), "_NET_ACTIVE_WINDOW") : std::vector<std::uint32_t> ();
        // Without a display, or with a window manager that does not name the active window, the
        // front one of the list has to do.
        if (active.empty ())
        {
            const std::vector<DesktopWindow> all = windows ();
            return all.empty () ? std::nullopt : std::optional (all.front ());
        }
        for (const OwnWindow& own : askSoon (ownWindows).value_or (std::vector<OwnWindow> ()))
            if (own.host == active.front ())
                return own.window;
        // 0 is the window manager's word for no active window. One of the program's own gets here
        // if the GUI thread did not describe it in time, and is left out rather than shown as
        // foreign.
        return active.front () == 0 || isOwn (active.front ()) ? std::nullopt : foreignWindow (active.front ());
    }

    std::vector<DesktopWindow> windows () override
    {
        std::vector<OwnWindow> own = askSoon (ownWindows).value_or (std::vector<OwnWindow> ());
        std::vector<DesktopWindow> windows;
        // The server's list gives the order. Own windows are put in at their place with the
        // description from the GUI thread, and each is taken out of the list once it is used.
        for (const std::uint32_t host : hostWindows ())
        {
            const auto found = std::ranges::find (own, host, &OwnWindow::host);
            if (found == own.end ())
            {
                if (auto foreign = isOwn (host) ? std::nullopt : foreignWindow (host))
                    windows.push_back (std::move (*foreign));
                continue;
            }
            windows.push_back (std::move (found->window));
            own.erase (found);
        }
        // What is left over is not in the server's list, and is dropped if there is a display.
        // Without one, hostWindows() is empty and these are all the windows there are.
        if (!display_)
            for (OwnWindow& window : own)
                windows.push_back (std::move (window.window));
        return windows;
    }

    std::optional<DesktopWindow> window (WindowId id) override
    {
        // A server number that belongs to this program goes on to windowOf() like a small id, so
        // it is not described as foreign.
        if (id >= firstForeign && display_ && !isOwn (id))
            return foreignWindow (id);
        return askSoon (
                   [id] () -> std::optional<DesktopWindow>
                   {
                       QWidget* const window = windowOf (id);
                       return window ? std::optional (describe (*window)) : std::nullopt;
                   })
            .value_or (std::nullopt);
    }

    std::vector<DesktopWindow> controls (WindowId id) override
    {
        if (id >= firstForeign && display_)
        {
            // A window that announces its controls itself is believed first; for others the
            // controls come from spokenControls(), which gets an empty description if the window
            // has gone.
            std::vector<DesktopWindow> announced = announcedBy (display_, id);
            if (announced.empty ())
                return spokenControls (display_, foreignWindow (id).value_or (DesktopWindow ()));
            // The first entry is the window itself, whose class name foreignWindow() takes from
            // there.
            announced.erase (announced.begin ());
            return announced;
        }
        return askSoon (
                   [id]
                   {
                       const QWidget* const window = windowOf (id);
                       return window ? controlsIn (*window) : std::vector<DesktopWindow> ();
                   })
            .value_or (std::vector<DesktopWindow> ());
    }

    bool activate (WindowId id) override
    {
        // An id of another program is the server number already. An own one is raised on the GUI
        // thread first and then exchanged for the number of its top-level window; 0 means that it
        // has gone or that the thread gave no answer.
        std::uint32_t host = id;
        if (id < firstForeign)
            host = askSoon (
                       [id]
                       {
                           QWidget* const window = windowOf (id);
                           if (!window)
                               return 0u;
                           if (window->window ()->isMinimized ())
                               window->window ()->showNormal ();
                           window->window ()->raise ();
                           window->window ()->activateWindow ();
                           return static_cast<std::uint32_t> (window->window ()->winId ());
                       })
                       .value_or (0);
        if (host == 0)
            return fail (error::invalidWindow);
        // Without a display, the toolkit's own raising and activating above is all that can be
        // done.
        return !display_ || bringToFront (host);
    }

    bool close (WindowId id) override
    {
        if (id < firstForeign)
            return postToOwn (id, [] (QWidget& window) { window.close (); });
        if (!display_)
            return fail (error::invalidWindow);
        // This is a request, as if the user had clicked the close button: the program may ask back
        // or refuse, and true says no more than that it was sent.
        display_.sendMessage (id, id, "WM_PROTOCOLS", {display_.atom ("WM_DELETE_WINDOW"), XCB_CURRENT_TIME});
        return true;
    }

    bool press (WindowId id, int command) override
    {
        if (id >= firstForeign)
        {
            if (!display_)
                return fail (error::notSupported);
            // The same choice as in controls(), so that a command number is looked up in the list
            // that the caller got from there.
            if (announcedBy (display_, id).empty ())
                return pressSpoken (display_, foreignWindow (id).value_or (DesktopWindow ()), command);
            pressInInstance (display_, id, command);
            return true;
        }
        return postToOwn (id, [command] (QWidget& window) { pressControl (window, command); });
    }

    std::unique_ptr<Hotkeys> makeHotkeys () override { return makeDisplayHotkeys (); }

private:
    using Down = std::array<std::uint8_t, 32>;

    // xcb allocates replies and events with malloc, so they have to go back through free.
    template <class Reply>
    using Owned = std::unique_ptr<Reply, decltype (&std::free)>;

    // Sends the request without waiting. Whoever calls it has to fetch the reply or discard it.
    xcb_grab_keyboard_cookie_t grabKeyboard () const
    {
        return xcb_grab_keyboard (display_.get (), false, display_.root (), XCB_CURRENT_TIME, XCB_GRAB_MODE_ASYNC,
                                  XCB_GRAB_MODE_ASYNC);
    }

    // Read anew after the user has changed his keyboard, or the layout that he writes with.
    const KeyMap& keys ()
    {
        // Empties the whole queue, so that several changes lead to one new map. The mask removes
        // the bit that marks events sent by other clients.
        while (const Owned<xcb_generic_event_t> event {xcb_poll_for_event (display_.get ()), std::free})
            if ((event->response_type & 0x7F) == XCB_MAPPING_NOTIFY)
                keys_.reset ();
        constexpr unsigned layoutBits = 0x6000;
        // The server keeps the number of the layout in these bits, above the modifiers: Num Lock
        // with the second layout is 0x2010, which leaves 0x2000.
        const unsigned layout = heldModifiers () & layoutBits;
        if (!keys_ || std::exchange (layout_, layout) != layout)
            keys_.emplace ();
        // The reference holds until the map is built anew, so callers keep mutex_ while they use
        // it.
        return *keys_;
    }

    unsigned heldModifiers () const
    {
        const Owned<xcb_query_pointer_reply_t> state (
            xcb_query_pointer_reply (display_.get (), xcb_query_pointer (display_.get (), display_.root ()), nullptr),
            std::free);
        // If the server does not answer, this reads as no modifier and the first layout.
        return state ? state->mask : 0;
    }

    Down downKeys () const
    {
        // One bit for each of the 256 key codes; without a reply all stay 0, and no key counts as
        // held.
        Down down {};
        const Owned<xcb_query_keymap_reply_t> reply (
            xcb_query_keymap_reply (display_.get (), xcb_query_keymap (display_.get ()), nullptr), std::free);
        if (reply)
            std::copy_n (reply->keys, down.size (), down.begin ());
        return down;
    }

    // Code 38 is bit 6 of byte 4.
    static bool isIn (const Down& down, KeyMap::Code code) { return down[code / 8] >> (code % 8) & 1; }

    // The keypad writes digits and the decimal sign only while Num Lock is on; other keys always do.
    unsigned withoutKeypad (unsigned key)
    {
        constexpr unsigned first = 96, last = 105, separator = 108, decimal = 110, point = 194;
        const bool isDigit = key >= first && key <= last;
        // The second modifier is the one that Num Lock usually sets; while it is on, the keypad
        // key already writes what is wanted.
        if ((!isDigit && key != decimal) || heldModifiers () & XCB_MOD_MASK_2)
            return key;
        // 103 becomes 103 - 96 + '0' = 55, the key of the digit 7.
        if (isDigit)
            return key - first + '0';
        // A layout with a separator key gets a comma as its decimal sign, others a point.
        const char sign = keys ().codesOf (separator).empty () ? '.' : ',';
        const unsigned written = keys ().keyFor (sign).value_or (point);
        // A result from withShift upwards needs a modifier as well, which a single key number
        // cannot press.
        return written < key::withShift ? written : point; // which all layouts have, on a key of its own
    }

    // The front one first. A window manager knows also those that are minimized; without one, those that can be seen
    // stand on the root.
    std::vector<std::uint32_t> hostWindows () const
    {
        if (!display_)
            return {};
        std::vector<std::uint32_t> windows = display_.numbers (display_.root (), "_NET_CLIENT_LIST_STACKING");
        if (windows.empty ())
        {
            const Owned<xcb_query_tree_reply_t> tree (
                xcb_query_tree_reply (display_.get (), xcb_query_tree (display_.get (), display_.root ()), nullptr),
                std::free);
            const xcb_window_t* const first = tree ? xcb_query_tree_children (tree.get ()) : nullptr;
            // The children come from the bottom to the top, as does the window manager's list, so
            // one reversal below serves both.
            for (int i = 0; tree && i < xcb_query_tree_children_length (tree.get ()); ++i)
                if (isShown (first[i]))
                    windows.push_back (first[i]);
        }
        std::ranges::reverse (windows);
        return windows;
    }

    bool isShown (std::uint32_t window) const
    {
        const Owned<xcb_get_window_attributes_reply_t> state (
            xcb_get_window_attributes_reply (display_.get (), xcb_get_window_attributes (display_.get (), window),
                                             nullptr),
            std::free);
        // Leaves out menus and tooltips, which bypass the window manager, and windows that take
        // input but cannot be drawn.
        return state && state->map_state == XCB_MAP_STATE_VIEWABLE && !state->override_redirect &&
               state->_class == XCB_WINDOW_CLASS_INPUT_OUTPUT;
    }

    // Toolkits name a window that nobody ever sees, or the root, as the owner of dialogs without one.
    bool isManaged (std::uint32_t window) const
    {
        // A window manager sets WM_STATE on the windows it looks after, minimized ones too. Being
        // shown is the test where there is none.
        return window != display_.root () && (!display_.numbers (window, "WM_STATE").empty () || isShown (window));
    }

    // By its process: while the GUI thread is busy, the program's own windows must not pass for those of others.
    bool isOwn (std::uint32_t window) const
    {
        // A window that does not tell its process counts as foreign.
        const auto process = display_.numbers (window, "_NET_WM_PID");
        return isScreenStarted () && !process.empty () &&
               process.front () == static_cast<std::uint32_t> (QCoreApplication::applicationPid ());
    }

    static const std::string& machineName ()
    {
        static const std::string name = QSysInfo::machineHostName ().toStdString ();
        return name;
    }

    // Nothing for a window that has neither a title nor a kind: it has just gone.
    std::optional<DesktopWindow> foreignWindow (std::uint32_t window) const
    {
        DesktopWindow result {window};
        // The newer property holds UTF-8; older programs set just WM_NAME.
        result.text = fromHostText (display_.bytes (window, "_NET_WM_NAME"));
        if (result.text.empty ())
            result.text = display_.bytes (window, "WM_NAME");
        // Two names, each with its NUL; the second one is that of the kind.
        const std::string names = display_.bytes (window, "WM_CLASS");
        // In "xterm\0XTerm\0" the first NUL is at 5 and the second at 11, so 11 - 5 - 1 = 5
        // characters from 6 on give "XTerm". If the second NUL is missing, the length becomes huge
        // and substr takes the rest.
        if (const std::size_t end = names.find ('\0'); end != std::string::npos)
            result.className = fromHostText (names.substr (end + 1, names.find ('\0', end + 1) - end - 1));
        // A class name that the window announces is more exact than that of its toolkit, and
        // replaces it.
        if (const auto announced = announcedBy (display_, window); !announced.empty ())
            result.className = announced.front ().className;
        if (const auto owner = display_.numbers (window, "WM_TRANSIENT_FOR");
            !owner.empty () && isManaged (owner.front ()))
            result.owner = owner.front ();
        const auto process = display_.numbers (window, "_NET_WM_PID");
        // A process number means something on its own machine only, and a window may be shown here
        // by a program that runs on another.
        if (!process.empty () && display_.bytes (window, "WM_CLIENT_MACHINE") == machineName ())
            result.process = process.front ();
        return result.className.empty () && result.text.empty () ? std::nullopt : std::optional (std::move (result));
    }

    bool bringToFront (std::uint32_t window)
    {
        display_.bringToFront (window);
        const auto end = std::chrono::steady_clock::now () + longestActivation;
        // The window manager acts on the request in its own time, and may refuse it, so the focus
        // is looked up every 5 ms until it has arrived or a second is over.
        while (!hasFocus (window))
        {
            if (std::chrono::steady_clock::now () > end)
                return fail (error::timeout);
            if (isGuiThread ())
                pumpWaiting (); // one of the program's own answers the window manager itself
            std::this_thread::sleep_for (std::chrono::milliseconds (5));
        }
        return true;
    }

    // Toolkits give the focus to a window inside their own.
    bool hasFocus (std::uint32_t window) const
    {
        const Owned<xcb_get_input_focus_reply_t> focus (
            xcb_get_input_focus_reply (display_.get (), xcb_get_input_focus (display_.get ()), nullptr), std::free);
        // Climbs from the focused window through its parents. The lowest numbers are modes such as
        // none or the root under the pointer, not windows, and end the search like the root does.
        for (std::uint32_t at = focus ? focus->focus : 0; at > XCB_INPUT_FOCUS_PARENT && at != display_.root ();)
        {
            if (at == window)
                return true;
            const Owned<xcb_query_tree_reply_t> tree (
                xcb_query_tree_reply (display_.get (), xcb_query_tree (display_.get (), at), nullptr), std::free);
            // A window that has gone in the meantime has no parent to ask for, and 0 ends the
            // loop.
            at = tree ? tree->parent : 0;
        }
        return false;
    }

    // Methods that deal with windows use it without mutex_, as xcb lets several threads share a
    // connection.
    const X11 display_;
    std::mutex mutex_; // of the keys
    std::optional<KeyMap> keys_;
    // The layout bits that keys_ is compared with; a change makes keys() build a new map.
    unsigned layout_ = 0;
    // True while both grabs are held. sendKey() then lets go of the keyboard around its own keys
    // and takes it again.
    bool isBlocked_ = false;
};
}

Desktop& displayDesktop ()
{
    // Made at the first call, by one thread even if several come at once; all share its connection
    // and its key map.
    static auto* const desktop = new DisplayDesktop; // other threads may use it until the very end
    return *desktop;
}
}
