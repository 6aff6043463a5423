/*
 * Paints a clickable line of text without any button frame. The flag isHot_ carries the state
 * between events: entering sets it, leaving or a click clears it, and painting picks the colour by
 * it.
 */
#include "ui/buttons/CuLink.h"

#include "platform/ui/text.h"

#include <QPainter>
#include <QStyleOptionFocusRect>

namespace
{
const QColor plain (0, 0, 160), hot (255, 128, 0);
}

CuLink::CuLink (std::string_view text, QWidget* parent) : QAbstractButton (parent)
{
    setText (platform::toQt (text));
    setCursor (Qt::PointingHandCursor);
    // The font is copied, underlined and set again, because font() gives no access for changes;
    // sizeHint then measures with the underlined one.
    QFont underlined = font ();
    underlined.setUnderline (true);
    setFont (underlined);
}

QSize CuLink::sizeHint () const
{
    return fontMetrics ().size (Qt::TextSingleLine, text ());
}

void CuLink::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    painter.setPen (isHot_ ? hot : plain);
    painter.drawText (rect (), Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, text ());
    if (!hasFocus ())
        return;
    QStyleOptionFocusRect option;
    option.initFrom (this);
    style ()->drawPrimitive (QStyle::PE_FrameFocusRect, &option, &painter, this);
}

void CuLink::enterEvent (QEnterEvent*)
{
    isHot_ = true;
    update ();
}

void CuLink::leaveEvent (QEvent*)
{
    isHot_ = false;
    update ();
}

// After a click it looks as before, until the mouse comes again.
void CuLink::nextCheckState ()
{
    // QAbstractButton calls this before it emits clicked, so the flag is already cleared when a
    // handler opens something.
    isHot_ = false;
    update ();
}
