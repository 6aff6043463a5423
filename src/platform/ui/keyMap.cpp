#include "platform/desktop.h"
#include "platform/text.h"
#include "platform/ui/x11.h"

#include <xcb/xcb.h>
#include <xkbcommon/xkbcommon-keysyms.h>
#include <xkbcommon/xkbcommon.h>

#include <algorithm>
#include <cstdlib>

namespace platform
{
namespace
{
// Keys that are known by what they do.
struct KeySymbol
{
    std::uint8_t key;
    xkb_keysym_t symbol;
};
constexpr KeySymbol keySymbols[] = {
    {3, XKB_KEY_Break},
    {3, XKB_KEY_Pause},
    {8, XKB_KEY_BackSpace},
    {9, XKB_KEY_Tab},
    {12, XKB_KEY_Clear},
    {12, XKB_KEY_KP_Begin},
    {13, XKB_KEY_Return},
    {16, XKB_KEY_Shift_L},
    {16, XKB_KEY_Shift_R},
    {17, XKB_KEY_Control_L},
    {17, XKB_KEY_Control_R},
    {18, XKB_KEY_Alt_L},
    {18, XKB_KEY_Alt_R},
    {19, XKB_KEY_Pause},
    {20, XKB_KEY_Caps_Lock},
    {27, XKB_KEY_Escape},
    {32, XKB_KEY_space},
    {33, XKB_KEY_Prior},
    {34, XKB_KEY_Next},
    {35, XKB_KEY_End},
    {36, XKB_KEY_Home},
    {37, XKB_KEY_Left},
    {38, XKB_KEY_Up},
    {39, XKB_KEY_Right},
    {40, XKB_KEY_Down},
    {41, XKB_KEY_Select},
    {42, XKB_KEY_Print},
    {43, XKB_KEY_Execute},
    {44, XKB_KEY_Print},
    {45, XKB_KEY_Insert},
    {46, XKB_KEY_Delete},
    {47, XKB_KEY_Help},
    {91, XKB_KEY_Super_L},
    {92, XKB_KEY_Super_R},
    {93, XKB_KEY_Menu},
    {96, XKB_KEY_KP_0},
    {97, XKB_KEY_KP_1},
    {98, XKB_KEY_KP_2},
    {99, XKB_KEY_KP_3},
    {100, XKB_KEY_KP_4},
    {101, XKB_KEY_KP_5},
    {102, XKB_KEY_KP_6},
    {103, XKB_KEY_KP_7},
    {104, XKB_KEY_KP_8},
    {105, XKB_KEY_KP_9},
    {106, XKB_KEY_KP_Multiply},
    {107, XKB_KEY_KP_Add},
    {108, XKB_KEY_KP_Separator},
    {109, XKB_KEY_KP_Subtract},
    {110, XKB_KEY_KP_Decimal},
    {111, XKB_KEY_KP_Divide},
    {144, XKB_KEY_Num_Lock},
    {145, XKB_KEY_Scroll_Lock},
    {160, XKB_KEY_Shift_L},
    {161, XKB_KEY_Shift_R},
    {162, XKB_KEY_Control_L},
    {163, XKB_KEY_Control_R},
    {164, XKB_KEY_Alt_L},
    {165, XKB_KEY_ISO_Level3_Shift},
    {165, XKB_KEY_Alt_R},
};

// Keys whose signs differ from country to country are known by their place.
struct KeyPlace
{
    std::uint8_t key, code;
};
constexpr KeyPlace keyPlaces[] = {
    {48, 19},  {49, 10},  {50, 11},  {51, 12},  {52, 13},  {53, 14},  {54, 15},  {55, 16},
    {56, 17},  {57, 18},  {186, 47}, {187, 21}, {188, 59}, {189, 20}, {190, 60}, {191, 61},
    {192, 49}, {219, 34}, {220, 51}, {221, 35}, {222, 48}, {226, 94},
};

constexpr unsigned firstLetter = 'A', lastLetter = 'Z', firstFunction = 112, lastFunction = 135;

// Where a key has the signs that it types alone, with Shift, with AltGr, and with both.
struct Level
{
    unsigned column, held;
};
constexpr Level levels[] = {{0, 0},
                            {1, key::withShift},
                            {4, key::withControl | key::withAlt},
                            {5, key::withShift | key::withControl | key::withAlt}};

bool isKeypad (std::uint32_t symbol)
{
    return symbol >= XKB_KEY_KP_Space && symbol <= XKB_KEY_KP_Equal;
}
}

KeyMap::KeyMap (const X11& display)
{
    const xcb_setup_t* const setup = xcb_get_setup (display.get ());
    first_ = setup->min_keycode;
    const auto count = static_cast<std::uint8_t> (setup->max_keycode - setup->min_keycode + 1);
    const std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype (&std::free)> reply (
        xcb_get_keyboard_mapping_reply (
            display.get (), xcb_get_keyboard_mapping (display.get (), setup->min_keycode, count), nullptr),
        std::free);
    if (!reply)
        return;
    const xcb_keysym_t* const symbols = xcb_get_keyboard_mapping_keysyms (reply.get ());
    symbols_.assign (symbols, symbols + xcb_get_keyboard_mapping_keysyms_length (reply.get ()));
    perCode_ = reply->keysyms_per_keycode;

    for (unsigned key = 255; key > 0; --key) // the general ones win over those for one side
        for (const Code code : codesOf (key))
            keys_[code] = static_cast<std::uint8_t> (key);
}

std::uint32_t KeyMap::symbolAt (Code code, unsigned column) const
{
    const std::size_t place = (code - first_) * perCode_ + column;
    return column < perCode_ && code >= first_ && place < symbols_.size () ? symbols_[place] : 0;
}

KeyMap::Code KeyMap::codeOfSymbol (std::uint32_t symbol) const
{
    const auto found = std::ranges::find (symbols_, symbol);
    return found == symbols_.end ()
               ? 0
               : static_cast<Code> (first_ + (found - symbols_.begin ()) / static_cast<int> (perCode_));
}

std::vector<KeyMap::Code> KeyMap::codesOf (unsigned key) const
{
    std::vector<Code> codes;
    if (key >= firstLetter && key <= lastLetter)
        codes.push_back (codeOfSymbol (key - 'A' + XKB_KEY_a));
    if (key >= firstFunction && key <= lastFunction)
        codes.push_back (codeOfSymbol (key - firstFunction + XKB_KEY_F1));
    for (const KeySymbol& known : keySymbols)
        if (known.key == key)
            codes.push_back (codeOfSymbol (known.symbol));
    for (const KeyPlace& known : keyPlaces)
        if (known.key == key)
            codes.push_back (known.code);
    std::erase (codes, 0);
    return codes;
}

std::optional<unsigned> KeyMap::keyFor (char character) const
{
    const std::uint32_t wanted = character == '\n' ? U'\r' : unicodeOf (character);
    for (const Level& level : levels)
        for (unsigned code = first_; code < keys_.size (); ++code)
        {
            const std::uint32_t symbol = symbolAt (static_cast<Code> (code), level.column);
            if (symbol != 0 && keys_[code] != 0 && !isKeypad (symbol) && xkb_keysym_to_utf32 (symbol) == wanted)
                return keys_[code] | level.held;
        }
    return std::nullopt;
}
}
