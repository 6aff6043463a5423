// The user's desktop, as far as other programs take part in it: keys pressed as if by hand, the windows of all
// programs, hotkeys, and the icons beside the clock.
//
// Keys have the numbers that scripts know (ccVk...). Windows have numbers too; one that has gone, or whose program does
// not answer, is like none. What stands in the windows of other programs is known where they tell it to screen readers.
// All this can be called from any thread.
#pragma once

#include "platform/error.h"
#include "platform/sync.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
using WindowId = std::uint32_t; // 0 is none

namespace error
{
inline constexpr ErrorCode invalidWindow = 1400;
inline constexpr ErrorCode hotkeyTaken = 1409;
inline constexpr ErrorCode hotkeyUnknown = 1419;
inline constexpr ErrorCode noDesktop = 1459;
}

namespace key
{
inline constexpr unsigned enter = 13, shift = 16, control = 17, alt = 18, leftWin = 91, altGr = 165;

// What has to be held while a key is pressed, above its number.
inline constexpr unsigned withShift = 0x100, withControl = 0x200, withAlt = 0x400;

// The key writes nothing by itself, but waits for a letter to put its accent on; pressed twice, it gives the accent
// alone.
inline constexpr unsigned isAccent = 0x10000;
}

struct DesktopWindow
{
    WindowId id = 0, owner = 0;
    std::string className, text;
    int controlId = 0;         // of a control in a window
    int depth = 0;             // of a control: 0 in the window itself, 1 in one of its controls ...
    std::uint32_t process = 0; // of a window: whose it is; 0 where that is unknown, or on another computer
};

// The hotkeys of one caller. They go with it.
class Hotkeys
{
public:
    virtual ~Hotkeys () = default;

    // Modifiers: 1 Alt, 2 Ctrl, 4 Shift, 8 Windows. Error 1409 where the keys belong to somebody already, 87 where the
    // keyboard has no such key. An id that has keys gives them up for the new ones.
    virtual bool set (int id, unsigned key, unsigned modifiers) = 0;
    virtual bool remove (int id) = 0; // error 1419 for an unknown id

    // The ids that were pressed since the last call; none once `stop` is signalled.
    virtual std::vector<int> wait (const Event& stop) = 0;
};

// An icon beside the clock.
class TrayIcon
{
public:
    enum class Action
    {
        LeftClick,
        LeftDoubleClick,
        RightClick,
        RightDoubleClick,
        MiddleClick,
        MiddleDoubleClick,
        Command // chosen from the menu
    };
    using Handler = std::function<void (Action action, int command)>; // called on the GUI thread

    struct MenuItem
    {
        std::string text; // empty: a line
        int command = 0;

        bool operator== (const MenuItem&) const = default;
    };

    virtual ~TrayIcon () = default;

    // False where the file holds no icon.
    virtual bool load (std::string_view iconFile) = 0;

    // The icon loaded last; a menu opens with the right button.
    virtual bool show (std::string_view tip, const std::vector<MenuItem>& menu) = 0;
};

// What the display does while nobody touches keyboard and mouse.
struct ScreenSaver
{
    bool isOn = false;         // it will come
    bool isRunning = false;    // it is there
    std::uint32_t seconds = 0; // until it comes
};

class Desktop
{
public:
    virtual ~Desktop () = default;

    // Nothing on a desktop that does not tell.
    virtual std::optional<ScreenSaver> screenSaver () = 0;

    // What to press for a character; nothing where the user's keyboard has no way to it.
    virtual std::optional<unsigned> keyFor (char32_t character) = 0;
    virtual void sendKey (unsigned key, bool isDown) = 0;
    virtual bool isKeyDown (unsigned key) = 0;
    virtual void beep (unsigned frequency, unsigned milliseconds) = 0; // 0, 0: the sound that the user has chosen

    // Takes keyboard and mouse from the user until they are given back, or the program ends. Keys that are sent arrive.
    virtual bool blockInput (bool isBlocked) = 0;

    // The visible windows that stand on the desktop, the front one first.
    virtual std::vector<DesktopWindow> windows () = 0;
    virtual std::optional<DesktopWindow> window (WindowId id) = 0;
    virtual std::optional<DesktopWindow> foreground () = 0; // the one that the user works with

    // What stands in a window: in order, each followed by what stands in it.
    virtual std::vector<DesktopWindow> controls (WindowId id) = 0;

    // Keys go to the window as soon as this returns true.
    virtual bool activate (WindowId id) = 0;

    // These two do not wait for the window.
    virtual bool close (WindowId id) = 0;
    virtual bool press (WindowId id, int command) = 0; // the button with this number

    virtual std::unique_ptr<Hotkeys> makeHotkeys () = 0;
};
}
