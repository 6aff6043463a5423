// A desktop that writes down what is done to it, with windows as a test needs them.
#pragma once

#include "report/CuScreenPart.h"

#include <map>
#include <mutex>
#include <set>

class FakeDesktop : public platform::Desktop
{
public:
    FakeDesktop () { current = this; }

    const CuScreenPart* Screen () const
    {
        static constexpr CuScreenPart part {nullptr, [] () -> platform::Desktop& { return *current; }, nullptr};
        return &part;
    }

    std::string done; // "+65 -65": a key that was pressed and released
    std::set<unsigned> down;
    std::vector<platform::DesktopWindow> all; // on the desktop
    std::map<platform::WindowId, std::vector<platform::DesktopWindow>> inside;

    std::string TakeDone () { return std::exchange (done, {}); }

    // Small letters, capital ones, an "@" as on a German keyboard, and a Polish one's "ł".
    std::optional<unsigned> keyFor (char32_t character) override
    {
        if (character == '@')
            return 'Q' | platform::key::withControl | platform::key::withAlt;
        if (character == 0x142)
            return 'L' | platform::key::withControl | platform::key::withAlt;
        if (character >= 'a' && character <= 'z')
            return character - 'a' + 'A';
        if (character >= 'A' && character <= 'Z')
            return character | platform::key::withShift;
        return character == '+' ? std::optional (187u) : std::nullopt;
    }
    std::optional<platform::ScreenSaver> screenSaver () override { return std::nullopt; }
    void sendKey (unsigned key, bool isDown) override
    {
        Note ((isDown ? "+" : "-") + std::to_string (key));
        if (isDown)
            down.insert (key);
        else
            down.erase (key);
    }
    bool isKeyDown (unsigned key) override { return down.contains (key); }
    void beep (unsigned frequency, unsigned milliseconds) override
    {
        Note ("beep " + std::to_string (frequency) + " " + std::to_string (milliseconds));
    }
    bool blockInput (bool isBlocked) override { return Note (isBlocked ? "block" : "unblock"); }
    std::vector<platform::DesktopWindow> windows () override { return all; }
    std::optional<platform::DesktopWindow> foreground () override
    {
        return all.empty () ? std::nullopt : std::optional (all.front ());
    }
    std::optional<platform::DesktopWindow> window (platform::WindowId id) override
    {
        for (const platform::DesktopWindow& window : all)
            if (window.id == id)
                return window;
        return std::nullopt;
    }
    std::vector<platform::DesktopWindow> controls (platform::WindowId id) override { return inside[id]; }
    bool activate (platform::WindowId id) override { return Note ("front " + std::to_string (id)); }
    bool close (platform::WindowId id) override { return Note ("close " + std::to_string (id)); }
    bool press (platform::WindowId id, int command) override
    {
        return Note ("press " + std::to_string (id) + " " + std::to_string (command));
    }
    std::unique_ptr<platform::Hotkeys> makeHotkeys () override { return nullptr; }

private:
    bool Note (const std::string& what)
    {
        done += (done.empty () ? "" : " ") + what;
        return true;
    }

    static inline FakeDesktop* current = nullptr;
};
