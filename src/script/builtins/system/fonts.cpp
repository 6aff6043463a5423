// The fonts of the user's desktop. It has one for titles and one for all other texts, where scripts know six kinds.
#include "platform/desktop/messageFont.h"
#include "platform/machine/host.h"
#include "script/builtins/common.h"

#include <algorithm>
#include <cmath>

namespace
{
using platform::DesktopFontUse;

constexpr double pixelsOfPoint = 96.0 / 72;
constexpr std::size_t longestFace = 31;

// The members of the structure, as far as they say something here.
enum Member
{
    Height, // below 0 that of the letters, in pixels
    Weight = 4,
    Italic,
    Face = 13
};

DesktopFontUse useOf (std::int64_t type)
{
    constexpr std::int64_t caption = 1, smallCaption = 5;
    return type == caption || type == smallCaption ? DesktopFontUse::titles : DesktopFontUse::texts;
}
}

// Where the desktop tells nothing, it is the font of the program's own windows.
bool Func_GetSystemFont (CwSCall& call)
{
    const auto type = call.Int32 (0);
    if (!type || call.checkOnly)
        return type.has_value ();
    const platform::DesktopFont font =
        platform::desktopFont (useOf (*type))
            .value_or (platform::DesktopFont {.face = std::string (platform::messageFace),
                                              .points = platform::messageHeight / pixelsOfPoint});
    constexpr std::int64_t anyCharacters = 1;
    const CwSValue none = CwSValue::Integer (0);
    call.result = CwSMakeStruct (
        "ccSystemFont", {CwSValue::Integer (-std::lround (font.points * pixelsOfPoint)), none, none, none,
                         CwSValue::Integer (font.weight), CwSValue::Integer (font.isItalic), none, none,
                         CwSValue::Integer (anyCharacters), none, none, none, none, CwSValue::String (font.face)});
    return true;
}

// Nobody is told when the desktop refuses: it is a matter of taste, and no part of the work.
bool Func_SetSystemFont (CwSCall& call)
{
    const auto type = call.Int32 (0);
    if (!type || call.checkOnly)
        return type.has_value ();
    const auto members = CwSReadStruct (call[1], "ccSystemFont");
    if (!members)
        return false;
    const auto number = [&] (Member member) { return (*members)[member].GetInteger (); };
    platform::DesktopFont font {.face = std::string ((*members)[Face].GetString ().substr (0, longestFace)),
                                .points = std::abs (static_cast<double> (number (Height))) / pixelsOfPoint,
                                .isItalic = number (Italic) != 0};
    if (const std::int64_t weight = number (Weight); weight != 0)
        font.weight = static_cast<int> (std::clamp<std::int64_t> (weight, 100, 900));
    if (font.points > 0 && !font.face.empty ())
        platform::host ().setDesktopFont (useOf (*type), font);
    return true;
}
