#include "platform/ui/hotkeys.h"

#include "platform/error.h"
#include "platform/ui/x11.h"

#include <xcb/xcb.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>

namespace platform
{
namespace
{
// The display server reports keys with the locks that are on; they make no difference here.
constexpr std::uint16_t capsLock = XCB_MOD_MASK_LOCK, numLock = XCB_MOD_MASK_2;
constexpr std::uint16_t locks[] = {0, capsLock, numLock, capsLock | numLock};

struct Modifier
{
    unsigned flag;
    std::uint16_t mask;
};
constexpr Modifier modifiers[] = {
    {1, XCB_MOD_MASK_1}, {2, XCB_MOD_MASK_CONTROL}, {4, XCB_MOD_MASK_SHIFT}, {8, XCB_MOD_MASK_4}};

struct Keys
{
    std::uint8_t code = 0;
    std::uint16_t held = 0;

    bool operator== (const Keys&) const = default;
};

class DisplayHotkeys : public Hotkeys
{
public:
    bool set (int id, unsigned key, unsigned modifierFlags) override
    {
        const std::lock_guard lock (mutex_);
        if (!display_)
            return fail (error::notSupported);
        Keys keys;
        if (const auto codes = KeyMap ().codesOf (key); !codes.empty ())
            keys.code = codes.front ();
        else
            return fail (error::invalidParameter);
        for (const Modifier& modifier : modifiers)
            if (modifierFlags & modifier.flag)
                keys.held |= modifier.mask;

        const auto known = keys_.find (id);
        if (known != keys_.end () && known->second == keys)
            return true;
        if (std::ranges::any_of (keys_, [&] (const auto& other) { return other.second == keys; }) || !take (keys))
            return fail (error::hotkeyTaken);
        if (known != keys_.end ())
            release (known->second);
        keys_[id] = keys;
        return true;
    }

    bool remove (int id) override
    {
        const std::lock_guard lock (mutex_);
        const auto known = keys_.find (id);
        if (known == keys_.end ())
            return fail (error::hotkeyUnknown);
        release (known->second);
        keys_.erase (known);
        return true;
    }

    std::vector<int> wait (const Event& stop) override
    {
        while (!stop.isSet ())
        {
            woken_.reset ();
            if (std::vector<int> pressed = takePressed (); !pressed.empty ())
                return pressed;
            const int descriptors[] = {display_ ? xcb_get_file_descriptor (display_.get ()) : -1, stop.descriptor (),
                                       woken_.descriptor ()};
            if (display_ && xcb_connection_has_error (display_.get ()))
                stop.wait (); // the display has gone, and its keys with it
            else
                waitForDescriptors (descriptors);
        }
        return {};
    }

private:
    // Only the answer of the display server tells whether somebody has the keys. An event that it brings along is not
    // seen by whoever waits for the next one.
    bool take (const Keys& keys)
    {
        bool isTaken = true;
        for (const std::uint16_t lock : locks)
        {
            const std::unique_ptr<xcb_generic_error_t, decltype (&std::free)> error (
                xcb_request_check (display_.get (),
                                   xcb_grab_key_checked (display_.get (), 0, display_.root (), keys.held | lock,
                                                         keys.code, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC)),
                std::free);
            isTaken &= !error;
        }
        if (!isTaken)
            release (keys);
        woken_.set ();
        return isTaken;
    }

    void release (const Keys& keys)
    {
        for (const std::uint16_t lock : locks)
            xcb_ungrab_key (display_.get (), keys.code, display_.root (), keys.held | lock);
        xcb_flush (display_.get ());
    }

    std::vector<int> takePressed ()
    {
        const std::lock_guard lock (mutex_);
        std::vector<int> pressed;
        while (display_)
        {
            const std::unique_ptr<xcb_generic_event_t, decltype (&std::free)> event (
                xcb_poll_for_event (display_.get ()), std::free);
            if (!event)
                break;
            if ((event->response_type & 0x7F) != XCB_KEY_PRESS)
                continue;
            // Until the user lets go of it, all keys would come here, also those that the script sends to a window now.
            xcb_ungrab_keyboard (display_.get (), XCB_CURRENT_TIME);
            xcb_flush (display_.get ());
            const auto& press = reinterpret_cast<const xcb_key_press_event_t&> (*event);
            constexpr std::uint16_t known =
                XCB_MOD_MASK_1 | XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_SHIFT | XCB_MOD_MASK_4;
            const Keys keys {press.detail, static_cast<std::uint16_t> (press.state & known)};
            for (const auto& [id, own] : keys_)
                if (own == keys)
                    pressed.push_back (id);
        }
        return pressed;
    }

    const X11 display_;
    std::mutex mutex_;
    std::map<int, Keys> keys_;
    Event woken_;
};
}

std::unique_ptr<Hotkeys> makeDisplayHotkeys ()
{
    return std::make_unique<DisplayHotkeys> ();
}
}
