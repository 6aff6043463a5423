/*
 * Draws one placed element of a laid out text with a painter, on the screen or on paper. Draw
 * chooses by kind: it fills rectangles itself or hands them to drawDots, gives text and links to
 * drawText, and lets CuStuff draw buttons and pictures. On paper a button first gets its face from
 * drawFaceOnPaper, then its text is drawn over that without a face.
 */
#include "formattext/CwFormatElement.h"

#include "drawing/CuDrawing.h"

#include <QImage>
#include <QPainter>

#include <algorithm>

namespace
{
constexpr int largestIcon = 256;

void drawDots (QPainter& painter, const QRect& place, int size, const QColor& color)
{
    // A dot of 1 is followed by a gap of 1; a dot of 3 begins at each 12th pixel, which leaves a
    // gap of 9. The last dot is cut off at the right edge.
    const int step = size == 1 ? 2 : 4 * size;
    const int end = place.x () + place.width ();
    for (int x = place.x (); x < end; x += step)
        painter.fillRect (x, place.y (), std::min (size, end - x), place.height (), color);
}

// A border of one dot would not be seen on paper.
void drawFaceOnPaper (QPainter& painter, const QRect& place)
{
    constexpr double screenDpi = 96;
    // At 600 dpi the scale is 6.25, so a border of one pixel becomes 6.25 dots thick.
    const double scale = painter.device ()->logicalDpiX () / screenDpi;
    painter.save ();
    painter.translate (place.topLeft ());
    painter.scale (scale, scale);
    const auto whole = [scale] (int dots)
    { return static_cast<int> (dots / scale); }; // the text beside it begins there
    CuStuff::DrawButtonItem (painter, {0, 0, whole (place.width ()), whole (place.height ())}, 0, {}, {});
    painter.restore ();
}

void drawText (QPainter& painter, const CwFormatElement& element, const CwFormatStyle& style)
{
    painter.fillRect (element.place, QColor (style.background));
    painter.setPen (QColor (style.color));
    // The widths belong to the element's own font. A hover style with another font goes without
    // them, as they would not suit its letters.
    const bool isAsMeasured = style.font == element.style.font;
    style.font->draw (painter, element.place.topLeft (), element.text,
                      isAsMeasured ? element.widths : std::span<const unsigned> ());
}
}

void CwFormatElement::Draw (QPainter& painter, bool isHot, bool onPaper) const
{
    switch (kind)
    {
    case Kind::Rectangle:
        if (dots > 0)
            drawDots (painter, place, dots, QColor (style.background));
        else
            painter.fillRect (place, QColor (style.background));
        break;
    case Kind::Text: drawText (painter, *this, isHot && control ? control->hover : style); break;
    case Kind::Button:
    {
        CuStuff::ButtonItem item {text};
        if (onPaper)
            drawFaceOnPaper (painter, place);
        if (control->leftIcon && !onPaper)
            item.left = *control->leftIcon;
        if (control->rightIcon && !onPaper)
            item.right = *control->rightIcon;
        CuStuff::DrawButtonItem (painter, place,
                                 (isHot ? CuStuff::ButtonHot : 0u) | (onPaper ? CuStuff::ButtonWithoutFace : 0u),
                                 item, style.font->font ());
        break;
    }
    case Kind::Icon:
        // Paper asks for a pixmap of 256 pixels and fits it into the place; an icon that has none
        // draws nothing.
        if (!onPaper)
            icon->paint (&painter, place);
        else if (const QPixmap picture = icon->pixmap (largestIcon); !picture.isNull ())
            painter.drawPixmap (place, picture); // icons are not made larger than they are
        break;
    case Kind::Picture: CuStuff::DrawBitmap (painter, *image, place.topLeft (), place.size ()); break;
    }
}
