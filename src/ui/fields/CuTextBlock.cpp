/*
 * Draws plain text on as many whole lines as the label's height allows. Painting, measuring and
 * the choice of tool tip share one line breaker, so they agree on where lines end. The label's own
 * text stays complete, and only the lines that are drawn get shortened.
 */
#include "ui/fields/CuTextBlock.h"

#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QPainter>
#include <QTextLayout>

#include <algorithm>

// The comma makes startScreen run before the QLabel is constructed, as Qt needs its application
// object before the first widget.
CuTextBlock::CuTextBlock (QWidget* parent, Qt::Alignment alignment) : QLabel ((platform::startScreen (), parent))
{
    setTextFormat (Qt::PlainText);
    setAlignment (alignment);
}

void CuTextBlock::SetText (std::string_view text)
{
    setText (platform::toQt (platform::readable (text)));
    // The tool tip depends on the text as well as the size. The handler does not look at its
    // event, so null will do.
    resizeEvent (nullptr);
}

CuTextBlock::Lines CuTextBlock::Break (int width, int maxLines) const
{
    Lines lines;
    qsizetype paragraphStart = 0, lastStart = 0;
    for (const QString& paragraph : text ().split (u'\n'))
    {
        QTextLayout layout (paragraph, font ());
        layout.beginLayout ();
        for (QTextLine line = layout.createLine (); line.isValid () && lines.isWhole; line = layout.createLine ())
        {
            line.setLineWidth (width);
            // Tested before the line is stored: with maxLines 2, the third line clears the flag
            // and two remain.
            lines.isWhole = lines.texts.size () < maxLines;
            if (!lines.isWhole)
                break;
            lines.texts.push_back (paragraph.mid (line.textStart (), line.textLength ()));
            lastStart = paragraphStart + line.textStart ();
        }
        layout.endLayout ();
        // Counts the line break that split took away, so that positions fit the whole text.
        paragraphStart += paragraph.size () + 1;
    }
    // The last line is made anew from all that follows its start, which shows the dots even where
    // the next paragraph was cut off. maxLines must be at least 1, or there is no last line.
    if (!lines.isWhole)
        lines.texts.back () =
            fontMetrics ().elidedText (text ().mid (lastStart).replace (u'\n', u' '), Qt::ElideRight, width);
    return lines;
}

int CuTextBlock::HeightFor (int width) const
{
    return static_cast<int> (Break (width, 1000).texts.size ()) * fontMetrics ().height ();
}

int CuTextBlock::RoomForLines () const
{
    return std::max (height () / fontMetrics ().height (), 1);
}

void CuTextBlock::resizeEvent (QResizeEvent*)
{
    setToolTip (Break (width (), RoomForLines ()).isWhole ? QString () : text ());
}

void CuTextBlock::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    painter.setPen (palette ().color (isEnabled () ? QPalette::Active : QPalette::Disabled, QPalette::WindowText));
    const QStringList lines = Break (width (), RoomForLines ()).texts;
    const int lineHeight = fontMetrics ().height ();
    int y = alignment () & Qt::AlignVCenter ? (height () - static_cast<int> (lines.size ()) * lineHeight) / 2 : 0;
    for (const QString& line : lines)
    {
        painter.drawText (QRect (0, y, width (), lineHeight),
                          static_cast<int> (alignment () & Qt::AlignHorizontal_Mask), line);
        y += lineHeight;
    }
}
