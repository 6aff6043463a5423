/*
 * Paints one row of the bar: the picture for its state and, where that leaves room, the title, a
 * strip for the current page and a tick for a finished one. Show takes over the row and sets the
 * texts for screen readers; paintEvent works from these and from the state of the widget. Return
 * and the mouse both end in the clicked signal, to which the bar is connected, while Up and Down
 * are left to the bar.
 */
#include "wizard/frame/CWizardButton.h"

#include "base/CuText.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "wizard/frame/CuWizardPictures.h"

#include <QKeyEvent>
#include <QPainter>

using platform::systemColor;
using platform::SystemColor;
using Place = CWizardBar::Row::Place;

namespace
{
constexpr int tickSize = 14, tickMargin = 11, titleMargin = 28, stripWidth = 3, ringInset = 2;

void drawTick (QPainter& painter, QPointF start, const QColor& color)
{
    // The points lie in a square of 14 and grow with tickSize: at 21 the unit would be 1.5, and
    // the first point (3.9, 11.25).
    constexpr qreal unit = tickSize / 14.0;
    painter.setPen (QPen (color, 1.6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    const QPointF points[] = {start + QPointF (2.6, 7.5) * unit, start + QPointF (5.6, 10.4) * unit,
                              start + QPointF (11.4, 4) * unit};
    painter.drawPolyline (points, 3);
}
}

CWizardButton::CWizardButton (CWizardBar& bar, const CuWizardPictures& pictures)
    : QAbstractButton (&bar), pictures_ (pictures)
{
    // Makes Qt repaint when the mouse comes and goes; the picture for UnderMouse depends on it.
    setAttribute (Qt::WA_Hover);
    // The bar gives the focus policy to one button at a time.
    setFocusPolicy (Qt::NoFocus);
}

void CWizardButton::Show (const CWizardBar::Row& row)
{
    // The bar hands over all rows whenever one has changed; the equal ones need no repaint and no
    // new texts.
    if (row == row_)
        return;
    row_ = row;
    const QString title = platform::toQt (row.title);
    const CuText said = row.place == Place::Done      ? CuText {"erledigt", "done"}
                        : row.place == Place::Current ? CuText {"aktuell", "current"}
                                                      : CuText {"noch offen", "to come"}; // else it is the tool tip
    setText (platform::toQt (CuAsLabel (row.title))); // or the letter behind a "&" would lead here
    // The title as it is, without the treatment of "&". paintEvent draws this one, not text ().
    setAccessibleName (title);
    setAccessibleDescription (platform::toQt (CuPickText (said)));
    setToolTip (title);
    update ();
}

int CWizardButton::RowHeight () const
{
    // The usual picture sets the height for every state, so a row does not jump under the mouse.
    // Without a picture the row takes no room.
    const CuWizardPicture* const picture = pictures_.FindButton (row_.button, CuWizardPictures::Usual);
    return picture ? picture->Size ().height () : 0;
}

void CWizardButton::paintEvent (QPaintEvent*)
{
    const bool isCurrent = row_.place == Place::Current, isHot = underMouse () || isDown ();
    // The order decides: the current page keeps its picture even when pressed or under the mouse,
    // and a disabled button shows neither of these.
    const auto state = isCurrent       ? CuWizardPictures::Current
                       : !isEnabled () ? CuWizardPictures::NotToBeChosen
                       : isDown ()     ? CuWizardPictures::Pressed
                       : underMouse () ? CuWizardPictures::UnderMouse
                                       : CuWizardPictures::Usual;
    const CuWizardPicture* const picture = pictures_.FindButton (row_.button, state);
    if (!picture)
        return;
    const QColor ground =
        picture->background.isValid () ? picture->background : systemColor (SystemColor::ButtonFace);
    QPainter painter (this);
    painter.setRenderHints (QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.fillRect (rect (), ground);
    painter.drawPixmap (0, 0, picture->pixels);

    if (const int start = picture->Size ().width (); width () - start >= CuWizardPictures::RoomForText)
    {
        const bool isDark = picture->IsDark ();
        const QColor tick = isDark ? QColor (Qt::white) : systemColor (SystemColor::SecondText);
        // A page to come turns from pale to full colour under the mouse. White on a dark picture
        // and the accent of the current page go before this.
        const bool isPale = !isEnabled () || (row_.place == Place::ToCome && !isHot);
        QFont letters = font ();
        letters.setBold (isCurrent);
        painter.setFont (letters);
        painter.setPen (isDark      ? QColor (Qt::white)
                        : isCurrent ? systemColor (SystemColor::AccentText)
                                    : systemColor (isPale ? SystemColor::SecondText : SystemColor::WindowText));
        // titleMargin keeps the tick free: at a width of 200 and a picture of 48, the title ends
        // at 172 and the tick goes from 175 to 189.
        const QRect place (start, 0, width () - start - titleMargin, height ());
        painter.drawText (place, Qt::AlignVCenter | Qt::TextSingleLine,
                          QFontMetrics (letters).elidedText (accessibleName (), Qt::ElideRight, place.width ()));
        if (isCurrent)
            painter.fillRect (0, 0, stripWidth, height (), systemColor (SystemColor::Accent));
        if (row_.place == Place::Done)
            drawTick (painter, QPointF (width () - tickMargin - tickSize, (height () - tickSize) / 2.0), tick);
    }
    if (hasFocus ())
    {
        // The pen is 2 wide and centred on its path, hence the 1 added to the inset: the ring's
        // outer edge lies ringInset from the border.
        painter.setPen (QPen (systemColor (SystemColor::Accent), 2));
        painter.drawRoundedRect (
            QRectF (rect ()).adjusted (ringInset + 1, ringInset + 1, -ringInset - 1, -ringInset - 1), 3, 3);
    }
}

void CWizardButton::keyPressEvent (QKeyEvent* event)
{
    switch (event->key ())
    {
    case Qt::Key_Up:
    // An ignored key goes to the parent, whose keyPressEvent moves the focus. QAbstractButton
    // would use the arrows itself.
    case Qt::Key_Down: return event->ignore (); // the bar's
    case Qt::Key_Return:
    case Qt::Key_Enter: return click ();
    default: QAbstractButton::keyPressEvent (event);
    }
}
