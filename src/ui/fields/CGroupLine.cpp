/*
 * Draws a heading with a thin line beside it, in place of the label's own painting. SetText hands
 * the text to the label; sizeHint and paintEvent read it back and measure it with the current
 * font, so no measurements are kept that could grow stale.
 */
#include "ui/fields/CGroupLine.h"

#include "base/CuText.h"

#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QPainter>

#include <algorithm>

using platform::systemColor;
using platform::SystemColor;

CGroupLine::CGroupLine (QWidget* parent, std::string_view text, Qt::Alignment alignment)
    : QLabel ((platform::startScreen (), parent)), alignment_ (alignment)
{
    SetText (text);
}

void CGroupLine::SetText (std::string_view text)
{
    setText (platform::toQt (text));
    // Screen readers get the heading without the mark for the underlined letter.
    setAccessibleName (platform::toQt (CuWithoutMnemonic (text)));
}

QSize CGroupLine::sizeHint () const
{
    const QSize size = fontMetrics ().size (Qt::TextSingleLine | Qt::TextShowMnemonic, text ());
    return {size.width () + 60, fontMetrics ().height ()};
}

void CGroupLine::paintEvent (QPaintEvent*)
{
    constexpr int flags = Qt::TextSingleLine | Qt::TextShowMnemonic, start = 20;
    const QString heading = text ();
    const int lineHeight = fontMetrics ().height (), gap = lineHeight / 2;
    const int textWidth = fontMetrics ().size (flags, heading).width ();
    const int top = alignment_ & Qt::AlignVCenter ? height () / 2 - gap : 0;
    // With a height of 1 and a gap of 8, the line would lie outside at 8; it is drawn at 0
    // instead.
    const int lineTop = std::min (top + gap, height () - 1); // also in a control that is only as high as its line

    QPainter painter (this);
    const auto line = [&] (int from, int to)
    { painter.fillRect (from, lineTop, to - from, 1, systemColor (SystemColor::GroupLine)); };
    if (heading.isEmpty ())
        return line (0, width ());

    // With a font 16 high, gap is 8: a heading on the left starts at 28, behind a line from 0 to
    // 20.
    int textStart = start + gap;
    if (alignment_ & Qt::AlignRight)
        textStart = width () - textWidth;
    else if (alignment_ & Qt::AlignHCenter)
        textStart = (width () - textWidth) / 2;
    line (0, textStart - gap);
    if (!(alignment_ & Qt::AlignRight))
        line (textStart + textWidth + gap, width ());
    painter.setPen (palette ().color (QPalette::WindowText));
    painter.drawText (QRect (textStart, top, textWidth, lineHeight), flags, heading);
}
