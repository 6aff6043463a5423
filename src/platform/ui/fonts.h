// Fonts, and how wide texts are in them.
//
// Formatted text is laid out in whole pixels, character by character. A TextMeasure measures like that and draws each
// word at the very place that it has measured; texts drawn as a whole are never wider.
#pragma once

#include <QFont>
#include <QRawFont>

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class QPainter;
class QPoint;
class QWidget;

namespace platform
{
struct FontSpec
{
    std::string face;
    int height = 0; // pixels
    bool bold = false, italic = false, underline = false;

    bool operator== (const FontSpec&) const = default;
};

// A face that this machine lacks is replaced by one like it.
QFont fontFrom (const FontSpec& spec);
FontSpec specOf (const QFont& font);

// The font of dialogs, and that of a window or, without one, of dialogs.
QFont messageFont ();
QFont fontOf (const QWidget* window);

// Pixels at 96 dpi and printer's points.
int pointsToPixels (int points) noexcept;
int pixelsToPoints (int pixels) noexcept;

class TextMeasure
{
public:
    explicit TextMeasure (const QFont& font);

    const QFont& font () const noexcept { return font_; }
    int lineHeight () const noexcept { return height_; }
    int ascent () const noexcept { return ascent_; }

    // Of each character where it stands: what they round away does not add up in long words. One that takes several
    // bytes (see names.h) has its width at the first, so that no line breaks within.
    std::vector<unsigned> widths (std::string_view text) const;
    unsigned width (std::string_view text) const;

    // From the top left corner of the line. A part of a longer text stands where it was measured there, with those
    // widths.
    void draw (QPainter& painter, QPoint place, std::string_view text, std::span<const unsigned> widths = {}) const;

private:
    void drawWord (QPainter& painter, QPointF place, std::string_view word) const;

    QFont font_;
    QRawFont letters_;
    int height_ = 0, ascent_ = 0;
    std::array<float, 256> widths_ {};
    std::array<unsigned, 256> glyphs_ {}; // 0: the font has no such letter
};
}
