// Formatted text as plain text: columns stay side by side, as far as blanks can do it.
#include "formattext/CwFormatText.h"

#include "base/CuFail.h"

#include <algorithm>
#include <cmath>

namespace
{
// Letters of a fixed font can have a width between two pixels.
double widthOfBlank (const platform::TextMeasure& font)
{
    constexpr int many = 100;
    return std::max (font.width (std::string (many, ' ')), 1u) / double {many};
}

// Puts the texts where they stand in the document, as far as blanks and line feeds can do it.
std::string arrange (const std::vector<CwFormatElement>& elements, const platform::TextMeasure& font,
                     bool hasFixedFont)
{
    std::vector<const CwFormatElement*> texts;
    for (const CwFormatElement& element : elements)
        if (!element.text.empty ())
            texts.push_back (&element);
    const auto top = [] (const CwFormatElement* text) { return text->place.y (); };
    const auto left = [] (const CwFormatElement* text) { return text->place.x (); };
    std::ranges::stable_sort (texts, {}, top);

    const int lineHeight = std::max (font.lineHeight (), 1);
    const double blank = widthOfBlank (font);
    std::string result;
    int y = 0;
    for (auto row = texts.begin (); row != texts.end ();)
    {
        // An icon moves the text beside it a little down: that is still the same line.
        const auto end = std::find_if (row, texts.end (),
                                       [&] (const auto* text) { return top (text) > top (*row) + lineHeight / 2; });
        const int feeds = (top (*row) - y + 1) / lineHeight;
        result.append (static_cast<std::size_t> (row == texts.begin () ? feeds : std::max (feeds, 1)), '\n');
        y = top (*row);
        std::ranges::stable_sort (row, end, {}, left);
        for (double x = 0; row != end; ++row)
        {
            const double blanks =
                hasFixedFont ? std::round ((left (*row) - x) / blank) : (left (*row) - x + 1) / blank;
            if (blanks >= 1)
            {
                result.append (static_cast<std::size_t> (blanks), ' ');
                x += std::floor (blanks) * blank;
            }
            result += (*row)->text;
            const unsigned width = font.width ((*row)->text); // bullets and buttons take more room than their text
            x += hasFixedFont ? std::round (width / blank) * blank : width;
        }
    }
    return result;
}
}

std::optional<std::string> CwFormatText::ExportText (const Export& how) const
{
    constexpr int smallFont = 8;
    const int parts = how.hasFixedFont ? 16 : 1; // of a pixel: rounded widths would put columns beside each other
    CwFormatText text (engine_);
    Source source = source_;
    source.options = IgnoreFonts | (how.hasNoLineBreaks ? NoLineBreaks : 0u);
    source.pointsAdded = 0;
    if (how.hasFixedFont)
    {
        source.face = "Courier New";
        source.points = smallFont;
        source.scale = {double (parts), double (parts)};
    }
    if (!text.Parse (source))
        return std::nullopt;

    const bool countsCharacters = how.hasFixedFont && how.pixels == 0 && how.characters > 0;
    const bool isGiven = !how.hasNoLineBreaks && (how.pixels > 0 || countsCharacters);
    const double blank = widthOfBlank (*text.background_.font);
    const int slack = parts; // the rounded widths of many columns add up, but not to a letter
    const int width = countsCharacters && isGiven ? static_cast<int> (std::lround (how.characters * blank)) + slack
                                                  : parts * (isGiven ? how.pixels : width_);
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
                static_cast<int> (std::ceil ((needed - slack) / blank)), how.characters);
        else
            CuFail (
                17812,
                {"Der angezeigte Text erfordert eine Mindestbreite von [*] Pixeln; die vorgegebene Breite von [*] "
                 "Pixeln reicht nicht aus.",
                 "The text requires a minimum width of [*] pixel, the available width of [*] pixel is not "
                 "sufficient."},
                (needed + parts - 1) / parts, how.pixels);
        return std::nullopt;
    }

    return arrange (text.elements_, *text.background_.font, how.hasFixedFont);
}
