// The display server of the user's desktop, for what the toolkit takes no part in: keys for other programs, and their
// windows. For this room only.
#pragma once

#include "platform/desktop/desktop.h"

#include <array>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct xcb_connection_t;

namespace platform
{
// For what the library hands over.
template <class Reply>
std::unique_ptr<Reply, decltype (&std::free)> own (Reply* reply)
{
    return {reply, std::free};
}

class X11
{
public:
    // A connection of its own. Without such a display there is none.
    X11 ();

    explicit operator bool () const noexcept { return connection_ != nullptr; }
    xcb_connection_t* get () const noexcept { return connection_.get (); }
    std::uint32_t root () const noexcept { return root_; }

    std::uint32_t atom (std::string_view name) const { return atom (get (), name); }
    static std::uint32_t atom (xcb_connection_t* connection, std::string_view name);

    // Numbers or bytes that hang on a window; empty without any.
    std::vector<std::uint32_t> numbers (std::uint32_t window, std::string_view property) const;
    std::string bytes (std::uint32_t window, std::string_view property) const;

    std::optional<ScreenSaver> screenSaver () const;

    // How long the user has touched neither keyboard nor mouse, in milliseconds.
    std::optional<std::uint32_t> idleTime () const;

    // Comes back when the server has read everything: it drops what a program has sent that ends at once.
    void flush () const;

    void sendMessage (std::uint32_t target, std::uint32_t window, std::string_view type,
                      std::array<std::uint32_t, 5> data) const;

    // Asks for a window to come to the front, with its workspace. It has the focus a little later.
    void bringToFront (std::uint32_t window) const;

private:
    // Whether the screen saver is there, and since when the user is not.
    struct Absence
    {
        std::uint8_t saver;
        std::uint32_t idleTime;
    };
    std::optional<Absence> absence () const;

    struct Close
    {
        void operator() (xcb_connection_t* connection) const noexcept;
    };

    std::unique_ptr<xcb_connection_t, Close> connection_;
    std::uint32_t root_ = 0;
};

// Whether the user's desktop is one of Wayland, which keeps its programs from each other. The toolkit may reach it by a
// display server that is a guest there; `xvfb-run` and remote desktops have others.
bool isOnWayland ();

// The keys of the user's keyboard, by the numbers that scripts know, with the layout that he has chosen just now.
class KeyMap
{
public:
    using Code = std::uint8_t; // 0 is none

    KeyMap ();

    // The first is the one to press; Shift, Ctrl and Alt are there twice.
    std::vector<Code> codesOf (unsigned key) const;

    // As Desktop::keyFor.
    std::optional<unsigned> keyFor (char32_t character) const;

private:
    static constexpr unsigned levels = 4; // alone, with Shift, with AltGr, with both

    Code codeOfSymbol (std::uint32_t symbol) const;

    std::array<Code, 256> places_ {};                    // of keys that are known by them
    std::array<std::uint32_t, 256 * levels> symbols_ {}; // by the codes of the keys
    std::array<std::uint8_t, 256> keys_ {};              // by their codes
};
}
