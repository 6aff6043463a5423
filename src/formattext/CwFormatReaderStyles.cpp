// The attributes that say how elements look and where they stand.
#include "formattext/CwFormatReader.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/ui/fonts.h"

#include <algorithm>
#include <array>
#include <charconv>

using namespace CwFormatMarkup;

namespace
{
// The message number that all attribute errors here share.
constexpr int id = 17811;

struct NamedColor
{
    std::string_view name;
    QRgb color;
};
// Names are compared without regard to case. All values are opaque, as are those that ReadColor
// makes from digits.
constexpr NamedColor colors[] = {{"Red", 0xFFFF0000},     {"Green", 0xFF00FF00}, {"Blue", 0xFF0000FF},
                                 {"White", 0xFFFFFFFF},   {"Black", 0xFF000000}, {"Yellow", 0xFFFFFF00},
                                 {"Magenta", 0xFFFF00FF}, {"Cyan", 0xFF00FFFF}};

// By which the columns of a page are told apart that is still being written.
constexpr std::array<QRgb, 7> columnColors = {0xFF770000, 0xFF777700, 0xFF770077, 0xFF007700,
                                              0xFF007777, 0xFF000077, 0xFF000000};

constexpr QRgb white = 0xFFFFFFFF;

// Shows a wrong character by its code too, since it may be invisible: a tab appears as 09.
constexpr CuSpec twoDigits {2, CuSpec::Hexadecimal | CuSpec::ZeroFill};

// Rounds as the system does that the sizes were made for.
int pixelsOf (int points, double scale)
{
    // The cast cuts off, so adding 0.5 rounds to the nearest pixel. At a scale of 1, 10 points are
    // 13.33 and give 13, while 11 points are 14.67 and give 15.
    constexpr int dotsPerInch = 96, pointsPerInch = 72;
    return static_cast<int> (points * dotsPerInch * scale / pointsPerInch + 0.5);
}
}

// Gets a font from the resources, filling gaps from the document: an empty face or a size of 0
// means the document's own. Styles keep the address of the result, so the resources must hold the
// font as long as the styles are used.
const platform::TextMeasure& CwFormatReader::FontOf (std::string_view face, int points, std::string_view letters)
{
    constexpr int smallest = 1, largest = 1000, usual = 10;
    const std::string& usualFace = source_.face;
    // The addition applies to sizes named in the markup as well: 8 points with 2 added are 10. The
    // sum may fall below 1 and is clamped below.
    const int size = (points > 0 ? points : source_.points > 0 ? source_.points : usual) + source_.pointsAdded;
    CwFormatResources::Font font;
    font.face = !face.empty () ? face : usualFace.empty () ? "MS Shell Dlg" : std::string_view (usualFace);
    font.height = std::max (pixelsOf (std::clamp (size, smallest, largest), source_.scale.y), 1);
    // Only small letters are recognised, so callers must pass them in lower case, as ReadFont
    // does.
    font.isBold = letters.find ('b') != letters.npos;
    font.isItalic = letters.find ('i') != letters.npos;
    font.isUnderlined = letters.find ('u') != letters.npos;
    return resources_.GetFont (std::move (font));
}

// Changes only what the attributes name, so the caller presets `style` with what is to be
// inherited. `hover` is given for links and `place` for elements that can be aligned. After a
// failure the style may be partly changed.
bool CwFormatReader::ReadStyle (const CwXmlNode& element, Attributes kind, CwFormatStyle& style, Place* place,
                                CwFormatStyle* hover)
{
    // When fonts are ignored, their attributes aren't checked either, so wrong values in them give
    // no message.
    if (!(source_.options & CwFormatText::IgnoreFonts) && !ReadFont (element, style))
        return false;
    // While columns are shown, the colours in the markup are not read. Each call for a column
    // takes the next colour, and the eighth starts again with the first. Paragraphs don't take
    // one, or they would no longer match their column.
    if (showsColumns_)
    {
        if (kind == Attributes::Column)
            style.background = columnColors[nextColor_++ % columnColors.size ()];
        // Links are included because they come with a colour of their own instead of the column's
        // white.
        if (kind == Attributes::Column || hover)
            style.color = white;
    }
    else if (!(source_.options & CwFormatText::BlackAndWhite) &&
             (!ReadColor (element, "fg", style.color) || !ReadColor (element, "bg", style.background) ||
              (hover &&
               (!ReadColor (element, "hfg", hover->color) || !ReadColor (element, "hbg", hover->background)))))
        return false;
    return !place || ReadPlace (element, *place);
}

// An element that says anything about its font says everything: what it leaves out is that of the document.
bool CwFormatReader::ReadFont (const CwXmlNode& element, CwFormatStyle& style)
{
    const auto find = [&] (const char* name)
    {
        const std::string* const value = element.GetAttribute (name);
        return value && !value->empty () ? value : nullptr;
    };
    // Read without `find`, so an empty font attribute does count: it takes the element back to the
    // document's font.
    const std::string* const face = element.GetAttribute ("font");
    const std::string* const size = find ("fontsize");
    const std::string* const offset = find ("fontsizeoffset");
    const std::string* const letters = find ("style");
    if (!face && !size && !offset && !letters)
        return true;
    if (size && offset)
        return FailTwice (id, element, "fontsize", "fontsizeoffset");

    // 0 stays for an element without a size and lets FontOf choose the document's.
    int points = 0, added = 0;
    if (!ReadNumber (id, element, "fontsize", 1, points, true) ||
        !ReadNumber (id, element, "fontsizeoffset", -mostPixels, added, true))
        return false;
    // The offset counts from the document's size, not from that of the surrounding element. With
    // 10 points, -2 gives 8 and -20 gives 1; a result of 0 would mean "unsaid" to FontOf. Without
    // a size in the source, the default font must already be set.
    if (offset)
        points = std::max (
            (source_.points > 0 ? source_.points : platform::pixelsToPoints (default_.font->font ().pixelSize ())) +
                added,
            1);

    // The letters may come in any order and case, and repeated ones do no harm. A wrong one can
    // only be found if `letters` isn't null, so the message may use it.
    std::string wanted = letters ? CuStrLowerCopy (*letters) : std::string ();
    if (const std::size_t wrong = wanted.find_first_not_of ("bui"); wrong != wanted.npos)
    {
        CuFail (0,
                {"Ungültiger Wert \"[*]\" ([*]) im Stilwert \"[*]\".",
                 "Invalid value \"[*]\" ([*]) in the style value \"[*]\"."},
                wanted[wrong], twoDigits, static_cast<std::uint8_t> (wanted[wrong]), *letters);
        return FailValue (id, element, "style");
    }
    style.font = &FontOf (face ? std::string_view (*face) : "", points, wanted);
    return true;
}

// Takes a name or hex digits. A missing or empty attribute leaves the preset colour.
bool CwFormatReader::ReadColor (const CwXmlNode& element, const char* name, QRgb& color) const
{
    const std::string* const text = element.GetAttribute (name);
    if (!text || text->empty ())
        return true;
    const auto known =
        std::ranges::find_if (colors, [&] (const NamedColor& one) { return CuStrIEqual (one.name, *text); });
    if (known != std::end (colors))
    {
        color = known->color;
        return true;
    }
    const std::size_t wrong = text->find_first_not_of ("0123456789abcdefABCDEF");
    if (wrong != text->npos)
    {
        CuFail (0,
                {"Ungültige Hexziffer \"[*]\" ([*]) oder ungültige Farbkonstante im Farbwert \"[*]\".",
                 "Invalid hex digit \"[*]\" ([*]) or invalid color constant in the color value \"[*]\"."},
                (*text)[wrong], twoDigits, static_cast<std::uint8_t> ((*text)[wrong]), *text);
        return FailValue (id, element, name);
    }
    constexpr std::size_t digits = 6; // the others say nothing
    // "80FF0000" is cut to "FF0000", while the shorter "FF" is taken whole and gives blue,
    // 0x0000FF. The inner minimum keeps the subtraction from wrapping around on short values.
    const std::string_view last = std::string_view (*text).substr (text->size () - std::min (text->size (), digits));
    std::from_chars (last.data (), last.data () + last.size (), color, 16);
    // Six digits carry no alpha, and without it the colour would be fully transparent.
    color |= 0xFF000000;
    return true;
}

// Overrides only what the element says, so a paragraph keeps the rest of its column's place.
bool CwFormatReader::ReadPlace (const CwXmlNode& element, Place& place) const
{
    if (const std::string* const align = element.GetAttribute ("align"); align && !align->empty ())
    {
        if (CuStrIEqual (*align, "left"))
            place.align = CwFormatAlign::Left;
        else if (CuStrIEqual (*align, "center"))
            place.align = CwFormatAlign::Center;
        else if (CuStrIEqual (*align, "right"))
            place.align = CwFormatAlign::Right;
        else
        {
            CuFail (0, "\"[*]\"", *align);
            return FailValue (id, element, "align");
        }
    }
    // -1 can't come from the markup, as the minimum is 0. It tells a missing indent from an
    // explicit 0, which does replace the column's.
    int indent = -1, indentFirst = -1;
    if (!ReadNumber (id, element, "indent", 0, indent) || !ReadNumber (id, element, "indentfirst", 0, indentFirst))
        return false;
    if (indent >= 0)
        place.indent = source_.scale.X (indent);
    if (indentFirst >= 0)
        place.indentFirst = source_.scale.X (indentFirst);
    return true;
}
