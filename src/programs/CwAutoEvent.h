// What the user does outside of any window while a script runs: hotkeys, and the mouse on an icon beside the clock.
//
// The events wait in a queue until the script asks for them. Everything here can be called from any thread.
#pragma once

#include "base/CwThread.h"
#include "report/CuScreenPart.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>

class CwAutoEvent
{
public:
    enum Code : std::uint32_t
    {
        None,
        Hotkey, // with the id of the hotkey
        TrayLeftClick,
        TrayLeftDoubleClick,
        TrayRightClick,
        TrayRightDoubleClick,
        TrayMiddleClick,
        TrayMiddleDoubleClick,
        TrayMenu // with the command that was chosen
    };
    struct Event
    {
        std::uint32_t code = None, parameter = 0;
        std::int64_t time = 0; // seconds since 1970
    };
    using MenuItem = platform::TrayIcon::MenuItem;

    // Without a screen, the program's own is looked for when it is needed.
    explicit CwAutoEvent (const CuScreenPart* screen = nullptr) : screen_ (screen) {}
    ~CwAutoEvent ();
    CwAutoEvent (const CwAutoEvent&) = delete;
    CwAutoEvent& operator= (const CwAutoEvent&) = delete;

    // Modifiers: 1 Alt, 2 Ctrl, 4 Shift, 8 Windows.
    bool SetHotkey (std::uint32_t id, unsigned key, unsigned modifiers);
    bool RemHotkey (std::uint32_t id);
    void StopHotkeys ();

    // An empty file name takes the icon away.
    bool SetTrayIcon (std::string_view iconFile, std::string_view tip = {}, const std::vector<MenuItem>& menu = {});
    void RemoveTrayIcon ();

    void Stop ();

    // Only these are queued from now on; none: all.
    void SetAccepted (std::vector<std::uint32_t> codes);
    void AddEvent (std::uint32_t code, std::uint32_t parameter);
    std::optional<Event> GetEvent ();
    std::optional<Event> PeekEvent () const;

    // Gets each event, on any thread, in place of the queue, and first what is in there; none: the queue again.
    void SetReceiver (std::function<void (const Event& event)> receiver);

    // Signalled while there are events. Nothing while none can come.
    std::shared_ptr<const platform::Event> GetWaitHandle () const;

private:
    const CuScreenPart* Screen (int errorId);

    mutable std::recursive_mutex callers_;
    const CuScreenPart* screen_;
    std::unique_ptr<platform::Hotkeys> hotkeys_;
    std::unique_ptr<CwThread> listener_;
    std::unique_ptr<platform::TrayIcon> tray_;

    mutable std::mutex queue_;
    std::deque<Event> events_;
    std::vector<std::uint32_t> accepted_;
    std::function<void (const Event& event)> receiver_;
    const std::shared_ptr<platform::Event> signal_ = std::make_shared<platform::Event> ();
};
