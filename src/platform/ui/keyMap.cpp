// From the program's key numbers to the keys of the display server.
#include "platform/desktop/desktop.h"
#include "platform/ui/x11.h"

#include <xkbcommon/xkbcommon-keysyms.h>
#include <xkbcommon/xkbcommon-x11.h>
#include <xkbcommon/xkbcommon.h>

#include <algorithm>
#include <memory>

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
    {95, XKB_KEY_XF86Sleep},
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
    {166, XKB_KEY_XF86Back},
    {167, XKB_KEY_XF86Forward},
    {168, XKB_KEY_XF86Refresh},
    {168, XKB_KEY_XF86Reload},
    {169, XKB_KEY_Cancel},
    {169, XKB_KEY_XF86Stop},
    {170, XKB_KEY_XF86Search},
    {171, XKB_KEY_XF86Favorites},
    {172, XKB_KEY_XF86HomePage},
    {173, XKB_KEY_XF86AudioMute},
    {174, XKB_KEY_XF86AudioLowerVolume},
    {175, XKB_KEY_XF86AudioRaiseVolume},
    {176, XKB_KEY_XF86AudioNext},
    {177, XKB_KEY_XF86AudioPrev},
    {178, XKB_KEY_XF86AudioStop},
    {179, XKB_KEY_XF86AudioPlay},
    {180, XKB_KEY_XF86Mail},
    {181, XKB_KEY_XF86AudioMedia},
    {182, XKB_KEY_XF86MyComputer},
    {182, XKB_KEY_XF86Explorer},
    {183, XKB_KEY_XF86Calculator},
};

// Keys whose signs differ from country to country are known by their place, and so are F13 to F24, which have signs of
// their own here. French keyboards have the comma in the place of M.
struct KeyPlace
{
    std::uint8_t key, code;
};
constexpr KeyPlace keyPlaces[] = {
    {48, 19},   {49, 10},   {50, 11},   {51, 12},   {52, 13},   {53, 14},   {54, 15},   {55, 16},
    {56, 17},   {57, 18},   {186, 47},  {187, 21},  {188, 59},  {189, 20},  {190, 60},  {191, 61},
    {192, 49},  {219, 34},  {220, 51},  {221, 35},  {222, 48},  {226, 94},  {124, 191}, {125, 192},
    {126, 193}, {127, 194}, {128, 195}, {129, 196}, {130, 197}, {131, 198}, {132, 199}, {133, 200},
    {134, 201}, {135, 202}, {110, 91},  {194, 129}, {223, 58},
};

// Four of these keys are named after their signs, and are where a keyboard has those. Above stand the American places.
constexpr KeySymbol keySigns[] = {
    {187, XKB_KEY_plus}, {188, XKB_KEY_comma}, {189, XKB_KEY_minus}, {190, XKB_KEY_period}};
constexpr unsigned firstSign = 186;

constexpr unsigned firstLetter = 'A', lastLetter = 'Z', firstFunction = 112, lastFunction = 135, keypadDecimal = 110;

// Letters are where the layout has them; one without Latin letters has their keys here.
constexpr std::uint8_t letterPlaces[] = {38, 56, 54, 40, 26, 41, 42, 43, 31, 44, 45, 46, 58,
                                         57, 32, 33, 24, 27, 39, 28, 30, 55, 25, 53, 29, 52};

// What has to be held for the signs of a level.
constexpr unsigned held[] = {0, key::withShift, key::withControl | key::withAlt,
                             key::withShift | key::withControl | key::withAlt};

// Signs that some keyboards have only on a key which waits for the letter below them.
struct Accent
{
    char16_t character;
    xkb_keysym_t symbol;
};
constexpr Accent accents[] = {{u'^', XKB_KEY_dead_circumflex},
                              {u'`', XKB_KEY_dead_grave},
                              {u'\u00B4', XKB_KEY_dead_acute},
                              {u'~', XKB_KEY_dead_tilde},
                              {u'\u00A8', XKB_KEY_dead_diaeresis}};

template <class Object>
auto own (Object* object, void (*release) (Object*))
{
    return std::unique_ptr<Object, void (*) (Object*)> (object, release);
}

bool isKeypad (std::uint32_t symbol)
{
    return symbol >= XKB_KEY_KP_Space && symbol <= XKB_KEY_KP_Equal;
}
}

// The connection is its own: the display server treats those differently that have asked for layouts.
KeyMap::KeyMap ()
{
    for (const KeyPlace& known : keyPlaces)
        places_[known.key] = known.code;
    const X11 display;
    if (!display ||
        !xkb_x11_setup_xkb_extension (display.get (), XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
                                      XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, nullptr, nullptr))
        return;
    const auto context = own (xkb_context_new (XKB_CONTEXT_NO_FLAGS), xkb_context_unref);
    const int keyboard = xkb_x11_get_core_keyboard_device_id (display.get ());
    const auto map =
        own (xkb_x11_keymap_new_from_device (context.get (), display.get (), keyboard, XKB_KEYMAP_COMPILE_NO_FLAGS),
             xkb_keymap_unref);
    const auto state =
        own (map ? xkb_x11_state_new_from_device (map.get (), display.get (), keyboard) : nullptr, xkb_state_unref);
    if (!state)
        return;
    for (unsigned code = xkb_keymap_min_keycode (map.get ()); code < keys_.size (); ++code)
        for (unsigned level = 0; level < levels; ++level)
        {
            const xkb_keysym_t* symbols = nullptr;
            const xkb_layout_index_t layout = xkb_state_key_get_layout (state.get (), code);
            if (xkb_keymap_key_get_syms_by_level (map.get (), code, layout, level, &symbols) == 1)
                symbols_[code * levels + level] = symbols[0];
        }

    // Digits keep their keys: French keyboards have the minus with the 6. Nothing moves where there are no Latin
    // letters, since people change between such a layout and an American one.
    const bool isLatin = codeOfSymbol (XKB_KEY_a) != 0;
    for (const KeySymbol& known : keySigns)
        if (const auto own = std::find_if (places_.begin () + firstSign, places_.end (),
                                           [&] (Code code) { return symbols_[code * levels] == known.symbol; });
            isLatin && own != places_.end ())
            std::swap (places_[known.key], *own);

    for (unsigned key = 255; key > 0; --key) // the general ones win over those for one side
        for (const Code code : codesOf (key))
            keys_[code] = static_cast<std::uint8_t> (key);
    keys_[codesOf (keypadDecimal).front ()] = 0; // Num Lock decides what it writes
}

KeyMap::Code KeyMap::codeOfSymbol (std::uint32_t symbol) const
{
    const auto found = std::ranges::find (symbols_, symbol);
    return found == symbols_.end () ? 0 : static_cast<Code> ((found - symbols_.begin ()) / levels);
}

std::vector<KeyMap::Code> KeyMap::codesOf (unsigned key) const
{
    std::vector<Code> codes;
    if (key >= firstLetter && key <= lastLetter)
    {
        const Code code = codeOfSymbol (key - firstLetter + XKB_KEY_a);
        codes.push_back (code != 0 ? code : letterPlaces[key - firstLetter]);
    }
    if (key >= firstFunction && key <= lastFunction)
        codes.push_back (codeOfSymbol (key - firstFunction + XKB_KEY_F1));
    for (const KeySymbol& known : keySymbols)
        if (known.key == key)
            codes.push_back (codeOfSymbol (known.symbol));
    if (key < places_.size ())
        codes.push_back (places_[key]);
    std::erase (codes, 0);
    return codes;
}

std::optional<unsigned> KeyMap::keyFor (char32_t character) const
{
    const std::uint32_t wanted = character == U'\n' ? U'\r' : character;
    const auto find = [this] (const auto& fits) -> std::optional<unsigned>
    {
        for (unsigned level = 0; level < levels; ++level)
            for (unsigned code = 0; code < keys_.size (); ++code)
                if (keys_[code] != 0 && fits (symbols_[code * levels + level]))
                    return keys_[code] | held[level];
        return std::nullopt;
    };
    if (const auto known =
            find ([wanted] (std::uint32_t symbol)
                  { return symbol != 0 && !isKeypad (symbol) && xkb_keysym_to_utf32 (symbol) == wanted; }))
        return known;
    const auto accent = std::ranges::find (accents, wanted, &Accent::character);
    const auto waiting = accent == std::end (accents)
                             ? std::nullopt
                             : find ([accent] (std::uint32_t symbol) { return symbol == accent->symbol; });
    return waiting ? std::optional (*waiting | key::isAccent) : std::nullopt;
}
}
