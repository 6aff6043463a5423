/*
 * Turns font descriptions into Qt fonts and back, and measures and draws text in whole pixels. A
 * face goes through presentFace, which swaps one that the machine lacks for a similar one.
 * TextMeasure fills its tables of widths and glyphs for the 256 byte values once, in the
 * constructor; measuring and drawing then work from them. A caller may measure a line, cut it and
 * hand draw the matching slice of widths, so that a part stands where it was measured.
 */
#include "platform/ui/fonts.h"

#include "platform/desktop/messageFont.h"
#include "platform/names.h"
#include "platform/text.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QFontDatabase>
#include <QFontMetrics>
#include <QGlyphRun>
#include <QPaintEngine>
#include <QPainter>
#include <QWidget>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace platform
{
namespace
{
constexpr char encodedStart = '\x8F'; // of a letter that code page 1252 lacks, see names.h
constexpr int dotsPerInch = 96, pointsPerInch = 72;

// Rounds to the nearest, away from zero in the middle.
int scale (int value, int factor, int divisor) noexcept
{
    // Division cuts towards zero, so half the divisor goes in first, with the sign of the product.
    // For 10 points: 960 + 36 = 996, and 996 / 72 gives 13.
    const int product = value * factor;
    return (product + (product < 0 ? -divisor : divisor) / 2) / divisor;
}

bool isFromRight (QChar letter) noexcept
{
    return letter.direction () == QChar::DirR || letter.direction () == QChar::DirAL;
}

// Faces that definitions and stored texts name, and those that stand in for them here, the best one first.
struct Replacement
{
    const char* face;
    std::initializer_list<const char*> faces;
};
const Replacement replacements[] = {
    {"MS Shell Dlg", {"Inter", "Open Sans", "Noto Sans", "DejaVu Sans"}},
    {"MS Shell Dlg 2", {"Inter", "Open Sans", "Noto Sans", "DejaVu Sans"}},
    {"MS Sans Serif", {"Inter", "Open Sans", "Noto Sans", "DejaVu Sans"}},
    {"Segoe UI", {"Inter", "Open Sans", "Noto Sans", "DejaVu Sans"}},
    {"Tahoma", {"Inter", "Open Sans", "Noto Sans", "DejaVu Sans"}},
    {"Verdana", {"DejaVu Sans"}},
    {"Arial", {"Liberation Sans", "DejaVu Sans"}},
    {"Times New Roman", {"Liberation Serif", "DejaVu Serif"}},
    {"Courier", {"Liberation Mono", "DejaVu Sans Mono"}},
    {"Courier New", {"Liberation Mono", "DejaVu Sans Mono"}},
    {"Symbol", {"DejaVu Sans"}},
};

QString presentFace (const QString& face)
{
    // Qt's font database needs the application object, so this comes before the first question to
    // it.
    startScreen ();
    if (QFontDatabase::hasFamily (face))
        return face;
    // Reached only for a face that is missing. With Noto Sans and DejaVu Sans installed, "tahoma"
    // becomes Noto Sans, the first hit in its row. A face without a row, or with nothing of its
    // row installed, keeps its name, and Qt chooses.
    for (const Replacement& replacement : replacements)
        if (face.compare (QLatin1StringView (replacement.face), Qt::CaseInsensitive) == 0)
            for (const char* const other : replacement.faces)
                if (const QLatin1StringView name (other); QFontDatabase::hasFamily (name))
                    return name;
    return face;
}
}

QFont fontFrom (const FontSpec& spec)
{
    QFont font (presentFace (toQt (spec.face)));
    // The sign of the height does not matter: -13 and 13 give the same font. Qt refuses a pixel
    // size of 0, so that becomes 1.
    font.setPixelSize (std::max (std::abs (spec.height), 1));
    font.setBold (spec.bold);
    font.setItalic (spec.italic);
    font.setUnderline (spec.underline);
    return font;
}

// The face is the one the font has now: after a replacement in fontFrom, the name first asked for
// does not come back.
FontSpec specOf (const QFont& font)
{
    // Qt gives -1 as the pixel size of a font that was set in points.
    const int height = font.pixelSize () > 0 ? font.pixelSize () : pointsToPixels (font.pointSize ());
    return {fromQt (font.family ()), height, font.bold (), font.italic (), font.underline ()};
}

QFont messageFont ()
{
    startScreen (); // which asks for this font too, so it must not wait for it
    static const QFont font = fontFrom ({std::string (messageFace), messageHeight});
    return font;
}

QFont fontOf (const QWidget* window)
{
    return window ? window->font () : messageFont ();
}

int pointsToPixels (int points) noexcept
{
    return scale (points, dotsPerInch, pointsPerInch);
}

// Whole points survive the way to pixels and back, but pixels need not: 14 make 11 points, and
// those make 15.
int pixelsToPoints (int pixels) noexcept
{
    return scale (pixels, pointsPerInch, dotsPerInch);
}

TextMeasure::TextMeasure (const QFont& font) : font_ (font)
{
    // One width per byte is enough only if a letter's neighbours do not change it. Kerning must be
    // off before the metrics and the raw font are taken.
    font_.setKerning (false);
    const QFontMetrics metrics (font_);
    height_ = metrics.height ();
    ascent_ = metrics.ascent ();
    const QFontMetricsF exact (font_);
    letters_ = QRawFont::fromFont (font_);
    for (unsigned code = 0; code < widths_.size (); ++code)
    {
        const QChar letter (unicodeOf (static_cast<char> (code)));
        widths_[code] = static_cast<float> (exact.horizontalAdvance (letter));
        int count = 1;
        letters_.glyphIndexesForChars (&letter, 1, &glyphs_[code], &count);
    }
}

std::vector<unsigned> TextMeasure::widths (std::string_view text) const
{
    std::vector<unsigned> result (text.size ());
    // The exact end of the text so far is rounded, and a character gets the distance from the
    // rounded end before it. Three letters of 6.4 end at 6, 13 and 19, so they get 6, 7 and 6.
    double end = 0;
    unsigned place = 0;
    for (std::size_t i = 0, length = 0; i < text.size (); i += length)
    {
        length = nameCharLength (text.substr (i));
        end += length == 1 ? widths_[static_cast<unsigned char> (text[i])]
                           : QFontMetricsF (font_).horizontalAdvance (toQt (text.substr (i, length)));
        const unsigned next = static_cast<unsigned> (std::lround (end));
        result[i] = next - std::exchange (place, next);
    }
    return result;
}

unsigned TextMeasure::width (std::string_view text) const
{
    const std::vector<unsigned> all = widths (text);
    return std::accumulate (all.begin (), all.end (), 0u);
}

void TextMeasure::draw (QPainter& painter, QPoint place, std::string_view text,
                        std::span<const unsigned> measured) const
{
    QFont letters = font_;
    letters.setUnderline (false);
    painter.setFont (letters);
    // The painter sets letters on the baseline, while callers give the top.
    place.ry () += ascent_;
    // Widths that do not match the text byte for byte are ignored, and the text is measured
    // afresh.
    const std::vector<unsigned> own = measured.size () == text.size () ? std::vector<unsigned> () : widths (text);
    const std::span<const unsigned> all = own.empty () ? measured : own;
    if (font_.underline ()) // in one piece, whatever room a letter has
    {
        const QFontMetricsF metrics (letters);
        painter.fillRect (QRectF (place.x (), place.y () + metrics.underlinePos (),
                                  std::accumulate (all.begin (), all.end (), 0u), metrics.lineWidth ()),
                          painter.pen ().color ());
    }
    if (text.find (encodedStart) != text.npos)
        if (const QString whole = toQt (text); std::ranges::any_of (whole, isFromRight))
            return painter.drawText (place, whole); // the words stand in an order of their own
    // On paper letter by letter, so that documents know each of them when they are searched.
    const bool isPaper = painter.paintEngine ()->type () == QPaintEngine::Pdf;
    // On a screen, a part reaches up to the next space, which then leads the part after it: "ab
    // cd" is drawn as "ab" and " cd". The search begins at start + 1, or a leading space would end
    // its own part at once.
    for (std::size_t start = 0; start < text.size ();)
    {
        const std::size_t end = isPaper ? start + nameCharLength (text.substr (start))
                                        : std::min (text.find (' ', start + 1), text.size ());
        if (isPaper)
            painter.drawText (place, toQt (text.substr (start, end - start)));
        else
            drawWord (painter, place, text.substr (start, end - start));
        // The next part starts at a whole pixel again, so fractions within a word do not pass on.
        for (; start < end; ++start)
            place.rx () += static_cast<int> (all[start]);
    }
}

// Within a word, the letters keep the distances that the font gives them. They stay letters: some fonts would make a
// sign of those in "0x10" or "->".
void TextMeasure::drawWord (QPainter& painter, QPointF place, std::string_view word) const
{
    QList<quint32> glyphs;
    QList<QPointF> places;
    double x = 0;
    for (const char c : word)
    {
        const unsigned glyph = glyphs_[static_cast<unsigned char> (c)];
        // The raw font has only its own glyphs, while drawText can borrow from other fonts.
        // Nothing is drawn before this return, so no letter appears twice.
        if (glyph == 0 || c == encodedStart)
            return painter.drawText (place, toQt (word));
        glyphs.push_back (glyph);
        places.emplace_back (x, 0);
        x += widths_[static_cast<unsigned char> (c)];
    }
    QGlyphRun run;
    run.setRawFont (letters_);
    run.setGlyphIndexes (glyphs);
    run.setPositions (places);
    run.setStrikeOut (font_.strikeOut ());
    painter.drawGlyphRun (place, run);
}
}
