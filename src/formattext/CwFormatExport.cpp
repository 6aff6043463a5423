// Formatted text as plain text: columns stay side by side, as far as blanks can do it.
#include "formattext/CwFormatText.h"

#include "base/CuFail.h"

#include <algorithm>

std::optional<std::string> CwFormatText::ExportText (const Export& how) const
{
    constexpr int smallFont = 8;
    CwFormatText text (engine_);
    Source source = source_;
    source.options = IgnoreFonts | (how.hasNoLineBreaks ? NoLineBreaks : 0u);
    source.pointsAdded = 0;
    if (how.hasFixedFont)
    {
        source.face = "Courier New";
        source.points = smallFont;
    }
    if (!text.Parse (source))
        return std::nullopt;

    const bool countsCharacters = how.hasFixedFont && how.pixels == 0 && how.characters > 0;
    const bool isGiven = !how.hasNoLineBreaks && (how.pixels > 0 || countsCharacters);
    const int blank = std::max (text.blankWidth_, 1), lineHeight = std::max (text.lineHeight_, 1);
    const int width = !isGiven ? width_ : countsCharacters ? how.characters * blank : how.pixels;
    const int needed = text.Layout (width).width ();
    if (isGiven && needed > width)
    {
        if (countsCharacters)
            CuFail (
                17812,
                {"Der angezeigte Text erfordert eine Mindestbreite von [*] Zeichen; die vorgegebene Breite von [*] "
                 "Zeichen reicht nicht aus.",
                 "The text requires a minimum width of [*] characters, the available width of [*] characters is not "
                 "sufficient."},
                (needed + blank - 1) / blank, how.characters);
        else
            CuFail (
                17812,
                {"Der angezeigte Text erfordert eine Mindestbreite von [*] Pixeln; die vorgegebene Breite von [*] "
                 "Pixeln reicht nicht aus.",
                 "The text requires a minimum width of [*] pixel, the available width of [*] pixel is not "
                 "sufficient."},
                needed, width);
        return std::nullopt;
    }

    std::ranges::stable_sort (text.elements_, CwIsBefore);
    std::string result;
    int x = 0, y = 0;
    for (const CwFormatElement& element : text.elements_)
    {
        if (element.text.empty ())
            continue;
        if (y < element.place.y ())
        {
            result.append (static_cast<std::size_t> ((element.place.y () - y + 1) / lineHeight), '\n');
            y = element.place.y ();
            x = 0;
        }
        if (x < element.place.x ())
        {
            const int blanks = (element.place.x () - x + 1) / blank;
            result.append (static_cast<std::size_t> (blanks), ' ');
            x += blanks * blank;
        }
        result += element.text;
        x += element.place.width ();
    }
    return result;
}
