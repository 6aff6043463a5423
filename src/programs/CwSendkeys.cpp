/*
 * Turns a text into key presses on the desktop, in a notation where signs stand for modifiers and
 * braces enclose commands. Send activates the window, lifts the keys that the user holds and lets
 * a Typist read the text from left to right. Plain characters go through TypeCharacter, commands
 * through TypeBrace, and both mostly end in Press, which adds the modifiers that the keyboard
 * layout needs. Modifiers given by signs stay down until the next key or the end of a group, so
 * their state runs through the whole Typist.
 */
#include "programs/CwSendkeys.h"

#include "base/CuChars.h"
#include "base/CuInteger.h"
#include "base/CuStr.h"
#include "platform/names.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <thread>

namespace key = platform::key;

namespace
{
// Counts the characters between the braces.
constexpr std::size_t longestBrace = 299;

struct NamedKey
{
    std::string_view name;
    unsigned key;
    char character = '\0'; // in place of the key: what the keyboard needs for it
};

// In the order of their names.
constexpr NamedKey namedKeys[] = {{"ADD", 107},
                                  {"APPS", 93},
                                  {"AT", 0, '@'},
                                  {"BACKSPACE", 8},
                                  {"BKSP", 8},
                                  {"BREAK", 3},
                                  {"BS", 8},
                                  {"CAPSLOCK", 20},
                                  {"CARET", 0, '^'},
                                  {"CLEAR", 12},
                                  {"DECIMAL", 110},
                                  {"DEL", 46},
                                  {"DELETE", 46},
                                  {"DIVIDE", 111},
                                  {"DOWN", 40},
                                  {"END", 35},
                                  {"ENTER", 13},
                                  {"ESC", 27},
                                  {"ESCAPE", 27},
                                  {"F1", 112},
                                  {"F10", 121},
                                  {"F11", 122},
                                  {"F12", 123},
                                  {"F13", 124},
                                  {"F14", 125},
                                  {"F15", 126},
                                  {"F16", 127},
                                  {"F2", 113},
                                  {"F3", 114},
                                  {"F4", 115},
                                  {"F5", 116},
                                  {"F6", 117},
                                  {"F7", 118},
                                  {"F8", 119},
                                  {"F9", 120},
                                  {"HELP", 47},
                                  {"HOME", 36},
                                  {"INS", 45},
                                  {"LEFT", 37},
                                  {"LEFTBRACE", 0, '{'},
                                  {"LEFTPAREN", 0, '('},
                                  {"LWIN", 91},
                                  {"MULTIPLY", 106},
                                  {"NUMLOCK", 144},
                                  {"NUMPAD0", 96},
                                  {"NUMPAD1", 97},
                                  {"NUMPAD2", 98},
                                  {"NUMPAD3", 99},
                                  {"NUMPAD4", 100},
                                  {"NUMPAD5", 101},
                                  {"NUMPAD6", 102},
                                  {"NUMPAD7", 103},
                                  {"NUMPAD8", 104},
                                  {"NUMPAD9", 105},
                                  {"PERCENT", 0, '%'},
                                  {"PGDN", 34},
                                  {"PGUP", 33},
                                  {"PLUS", 0, '+'},
                                  {"PRTSC", 42},
                                  {"RIGHT", 39},
                                  {"RIGHTBRACE", 0, '}'},
                                  {"RIGHTPAREN", 0, ')'},
                                  {"RWIN", 92},
                                  {"SCROLL", 145},
                                  {"SEPARATOR", 108},
                                  {"SNAPSHOT", 44},
                                  {"SUBTRACT", 109},
                                  {"TAB", 9},
                                  {"TILDE", 0, '~'},
                                  {"UP", 38},
                                  {"WIN", 91}};

const NamedKey* findKey (std::string_view name)
{
    // The binary search needs the table sorted as CuNameLess sorts. It yields the first name not
    // below the one sought, so "ENTE" lands on ENTER and the comparison must reject it.
    const auto found = std::ranges::lower_bound (namedKeys, name, CuNameLess (), &NamedKey::name);
    return found != std::end (namedKeys) && CuStrIEqual (found->name, name) ? found : nullptr;
}

// The text behind a command's word and one separator.
std::string_view behind (std::string_view command, std::size_t word)
{
    // "BEEP 440 200" with a word of 4 gives "440 200". The limit keeps a command that ends with
    // its word from reaching beyond the text; it gives an empty rest.
    return command.substr (std::min (word + 1, command.size ()));
}

void sleepFor (std::uint32_t milliseconds)
{
    std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds));
}

// What the user holds down. It is released while the text is typed, which would come out wrong.
class HeldKeys
{
public:
    explicit HeldKeys (platform::Desktop& desktop) : desktop_ (desktop)
    {
        for (const unsigned key : {key::shift, key::control, key::alt, key::leftWin})
            if (desktop.isKeyDown (key))
            {
                // Only keys found down are noted, so that the destructor presses no others.
                keys_.push_back (key);
                desktop.sendKey (key, false);
            }
    }
    ~HeldKeys ()
    {
        for (const unsigned key : keys_)
            desktop_.sendKey (key, true);
    }
    // A copy would press the keys a second time at its end.
    HeldKeys (const HeldKeys&) = delete;
    HeldKeys& operator= (const HeldKeys&) = delete;

private:
    platform::Desktop& desktop_;
    std::vector<unsigned> keys_;
};
}

// Reads the text and presses the keys.
class CwSendkeys::Typist
{
public:
    Typist (CwSendkeys& owner, platform::Desktop& desktop) : owner_ (owner), desktop_ (desktop) {}

    // Releases the modifiers, also where the text breaks off.
    ~Typist ()
    {
        // An unclosed group would otherwise keep ReleaseModifiers from doing anything.
        isGroupOpen_ = false;
        ReleaseModifiers ();
    }

    void Type (std::string_view text)
    {
        while (!text.empty ())
        {
            const auto encoded = platform::readEncodedUnit (text); // a letter that code page 1252 lacks
            const char32_t c = encoded.value_or (platform::unicodeOf (text.front ()));
            // Removes the character before it is looked at, so the search for the closing brace
            // begins behind the opening one.
            text.remove_prefix (encoded ? platform::encodedLength : 1);
            if (c != '{')
            {
                TypeCharacter (c);
                continue;
            }
            // A brace that is never closed takes the rest of the text as its command.
            const std::size_t end = std::min (text.find ('}'), text.size ());
            // Gives up the rest of the text, not just the command.
            if (end > longestBrace)
                return;
            TypeBrace (text.substr (0, end));
            text.remove_prefix (std::min (end + 1, text.size ()));
        }
    }

private:
    struct Modifier
    {
        char32_t sign;
        unsigned key;
        bool isDown = false;
    };

    void TypeCharacter (char32_t c)
    {
        if (const auto modifier = std::ranges::find (modifiers_, c, &Modifier::sign); modifier != modifiers_.end ())
        {
            modifier->isDown = true;
            // The key goes down at once and stays down; nothing is released here, so signs add up:
            // "^+a" presses a with Ctrl and Shift.
            return desktop_.sendKey (modifier->key, true);
        }
        switch (c)
        {
        // Keeps the modifiers down over several keys: "^(ac)" holds Ctrl for both a and c, while
        // "^ac" holds it for a alone. The closing parenthesis types nothing but falls to the
        // release below.
        case '(': isGroupOpen_ = true; return;
        case ')': isGroupOpen_ = false; break;
        case '~': Tap (key::enter); break;
        default:
            if (const auto key = desktop_.keyFor (c))
                Press (*key, 1);
            else
                return;
        }
        ReleaseModifiers ();
    }

    void TypeBrace (std::string_view command)
    {
        constexpr std::string_view vkey = "VKEY", beep = "BEEP", activate = "APPACTIVATE", delay = "DELAY";
        // Beeps, window changes and delays return before the release at the end, so a modifier
        // sign in front of them still applies to the next key.
        if (CuStartsWith (command, beep))
            return Beep (behind (command, beep.size ()));
        if (CuStartsWith (command, activate))
        {
            owner_.AppActivate (behind (command, activate.size ()));
            return;
        }
        if (CuStartsWith (command, delay))
        {
            // "DELAY=50" sets the wait before every key from now on, "DELAY 50" only the one
            // before the next key.
            const bool isForAll = command.substr (delay.size ()).starts_with ('=');
            (isForAll ? delay_ : nextDelay_) = Number (behind (command, delay.size ()));
            return;
        }
        if (CuStartsWith (command, vkey))
            Press (Number (command.substr (vkey.size ())), 1);
        else
            PressNamed (command);
        // Also reached after a name that is unknown, so its modifiers do not carry over to what
        // follows.
        ReleaseModifiers ();
    }

    void PressNamed (std::string_view command)
    {
        const std::size_t end = std::min (command.find (' '), command.size ());
        const NamedKey* const named = findKey (command.substr (0, end));
        if (!named)
            return;
        const std::string_view count = CuSkipWhite (command.substr (end));
        // Names with a character stand for signs that the notation uses itself, such as LEFTBRACE
        // for "{". Their key depends on the keyboard layout and may not exist, in which case
        // nothing is pressed.
        const auto key = named->character ? desktop_.keyFor (named->character) : std::optional (named->key);
        // "TAB 3" presses the key three times, "TAB" once, and "TAB 0" not at all.
        if (key)
            Press (*key, count.empty () ? 1 : Number (count));
    }

    void Beep (std::string_view numbers)
    {
        // Without a blank between two numbers there is no sound.
        if (const std::size_t blank = numbers.find (' '); blank != std::string_view::npos)
            desktop_.beep (Number (numbers), Number (numbers.substr (blank)));
    }

    static std::uint32_t Number (std::string_view text)
    {
        // Negative numbers become 0. The upper limit lets Press double a count without overflow:
        // twice 0x7FFFFFFF still fits into 32 bits.
        return static_cast<std::uint32_t> (std::clamp<std::int64_t> (CuStrToSInt64 (text), 0, 0x7FFFFFFF));
    }

    // With what the key needs to be held. Ctrl and Alt together are a key of their own on keyboards that type with
    // them.
    void Press (unsigned key, std::uint32_t count)
    {
        // An accent key waits for the letter to come; pressed twice, it gives the accent itself.
        // The flag is taken off, so the call does not repeat itself.
        if (key & key::isAccent)
            return Press (key & ~key::isAccent, 2 * count);
        std::vector<unsigned> held;
        if (key & key::withShift)
            held.push_back (key::shift);
        if ((key & key::withControl) && (key & key::withAlt))
            held.push_back (key::altGr);
        else if (key & key::withControl)
            held.push_back (key::control);
        else if (key & key::withAlt)
            held.push_back (key::alt);

        // What a sign already holds down must not be pressed here, since the release below would
        // lift it too early: in "+(Ab)" Shift has to last until the parenthesis closes.
        std::erase_if (held, [this] (unsigned key) { return IsHeld (key); }); // for the whole group
        for (const unsigned modifier : held)
            desktop_.sendKey (modifier, true);
        for (std::uint32_t i = 0; i < count; ++i)
        {
            // A delay for the next key takes precedence over the general one and is used up by the
            // first press; repeats fall back to the general one. A delay of 0 for the next key
            // leaves the general one in force.
            if (const std::uint32_t wait = nextDelay_ ? nextDelay_ : delay_)
                sleepFor (wait);
            nextDelay_ = 0;
            // The upper bits hold the flags evaluated above; the key itself is in the lowest byte.
            Tap (key & 0xFF);
        }
        for (const unsigned modifier : held)
            desktop_.sendKey (modifier, false);
    }

    bool IsHeld (unsigned key) const
    {
        return std::ranges::any_of (modifiers_, [key] (const Modifier& modifier)
                                    { return modifier.isDown && modifier.key == key; });
    }

    void Tap (unsigned key)
    {
        desktop_.sendKey (key, true);
        desktop_.sendKey (key, false);
    }

    void ReleaseModifiers ()
    {
        if (isGroupOpen_)
            return;
        // The exchange clears the mark while testing it, so a second call, as from the destructor,
        // sends no further release.
        for (Modifier& modifier : modifiers_)
            if (std::exchange (modifier.isDown, false))
                desktop_.sendKey (modifier.key, false);
    }

    CwSendkeys& owner_;
    platform::Desktop& desktop_;
    // The signs are looked up before any other character, so none of these four can be typed
    // directly; AT, CARET, PERCENT and PLUS are the names for them.
    std::array<Modifier, 4> modifiers_ {
        {{U'+', key::shift}, {U'^', key::control}, {U'%', key::alt}, {U'@', key::leftWin}}};
    bool isGroupOpen_ = false;
    std::uint32_t delay_ = 0, nextDelay_ = 0;
};

void CwSendkeys::Send (WindowId window, std::string_view keys)
{
    if (!desktop_)
        return;
    // The result is not used: with a window of 0, or one that cannot be activated, the keys go to
    // whatever has the focus.
    ActivateWindow (window);
    const HeldKeys held (*desktop_);
    // The Typist is a temporary and ends with this statement, before held does. Its own modifiers
    // are thus released before those of the user are pressed again.
    Typist (*this, *desktop_).Type (keys);
}

bool CwSendkeys::ActivateWindow (WindowId window)
{
    return desktop_ && window != 0 && desktop_->activate (window);
}

bool CwSendkeys::AppActivate (std::string_view title, std::string_view className)
{
    if (!desktop_ || (title.empty () && className.empty ()))
        return false;
    const std::vector<platform::DesktopWindow> windows = desktop_->windows ();
    const auto isMeant = [&] (const platform::DesktopWindow& window)
    {
        // Here all that is given must agree in full, without regard to case.
        return (title.empty () || CuStrIEqual (window.text, title)) &&
               (className.empty () || CuStrIEqual (window.className, className));
    };
    const auto isLike = [&] (const platform::DesktopWindow& window)
    {
        // Here a part of either the title or the class is enough, but case counts. Empty names are
        // left out because they are contained in every text.
        return (!className.empty () && window.className.find (className) != std::string::npos) ||
               (!title.empty () && window.text.find (title) != std::string::npos);
    };
    // All windows are tried for an exact match before any partial one, so "Editor" finds a window
    // of that title even if "Editor - Help" comes earlier in the list.
    auto found = std::ranges::find_if (windows, isMeant);
    if (found == windows.end ())
        found = std::ranges::find_if (windows, isLike);
    return found != windows.end () && ActivateWindow (found->id);
}
