#include "drawing/CuDrawing.h"

#include "drawing/CuButtonBitmaps.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"

#include <QApplication>
#include <QPainter>
#include <QStyle>
#include <QStyleOptionButton>
#include <QStyleOptionFocusRect>
#include <QWidget>

namespace
{
constexpr int iconSize = platform::metrics::smallIcon, iconMargin = 6;

void drawIcon (QPainter& painter, const QIcon& icon, const QIcon& disabled, bool isEnabled, int x, int y)
{
    const QIcon& shown = isEnabled || disabled.isNull () ? icon : disabled;
    const bool isPale = !isEnabled && disabled.isNull ();
    shown.paint (&painter, x, y, iconSize, iconSize, Qt::AlignCenter, isPale ? QIcon::Disabled : QIcon::Normal);
}
}

QColor CuStuff::ColorFrom (std::uint32_t color)
{
    return {static_cast<int> (color & 0xFF), static_cast<int> (color >> 8 & 0xFF),
            static_cast<int> (color >> 16 & 0xFF)};
}

std::uint32_t CuStuff::ColorNumber (const QColor& color)
{
    return static_cast<std::uint32_t> (color.red () | color.green () << 8 | color.blue () << 16);
}

void CuStuff::DrawButtonItem (QPainter& painter, const QRect& place, unsigned state, const ButtonItem& item,
                              const QFont& font)
{
    const bool isEnabled = !(state & ButtonDisabled), hasText = !item.text.empty ();
    const bool hasLeft = !item.left.isNull (), hasRight = !item.right.isNull ();
    QStyleOptionButton option;
    option.rect = place;
    option.palette = QApplication::palette ();
    option.state.setFlag (QStyle::State_Enabled, isEnabled);
    option.state.setFlag (QStyle::State_MouseOver, state & ButtonHot);
    option.state.setFlag (QStyle::State_Sunken, state & ButtonPressed);
    option.state.setFlag (QStyle::State_Raised, !(state & ButtonPressed));
    option.features.setFlag (QStyleOptionButton::DefaultButton, state & ButtonDefault);

    painter.save ();
    if (!(state & ButtonWithoutFace))
        QApplication::style ()->drawControl (QStyle::CE_PushButtonBevel, &option, &painter);

    const int top = place.top () + (place.height () - iconSize) / 2;
    const int middle = place.left () + (place.width () - iconSize) / 2;
    if (hasLeft)
        drawIcon (painter, item.left, item.disabledLeft, isEnabled,
                  hasText ? place.left () + iconMargin : middle - (hasRight ? iconSize / 2 : 0), top);
    if (hasRight)
        drawIcon (painter, item.right, item.disabledRight, isEnabled,
                  hasText ? place.right () + 1 - iconSize - iconMargin : middle + (hasLeft ? iconSize / 2 : 0), top);
    const bool isFilled = state & ButtonDefault && isEnabled && !(state & ButtonWithoutFace);
    if (hasText)
    {
        const QRect text = place.adjusted (hasLeft ? iconSize : 0, 0, hasRight ? -iconSize : 0, 0);
        painter.setFont (font);
        painter.setPen (isFilled ? QColor (Qt::white)
                                 : platform::systemColor (isEnabled ? platform::SystemColor::ButtonText
                                                                    : platform::SystemColor::GrayText));
        painter.drawText (text, Qt::AlignCenter | Qt::TextSingleLine | Qt::TextShowMnemonic,
                          platform::toQt (item.text));
    }
    if (state & ButtonFocused)
    {
        QStyleOptionFocusRect focus;
        focus.rect = place;
        if (isFilled)
            focus.backgroundColor = platform::systemColor (platform::SystemColor::Accent);
        QApplication::style ()->drawPrimitive (QStyle::PE_FrameFocusRect, &focus, &painter);
    }
    painter.restore ();
}

void CuStuff::DrawBitmap (QPainter& painter, const QImage& picture, QPoint place, QSize target, QSize source)
{
    const QRect part (QPoint (), source.isEmpty () ? picture.size () : source);
    const bool isStretched = source.isEmpty () && !target.isEmpty ();
    painter.drawImage (QRect (place, isStretched ? target : part.size ()), picture, part);
}
