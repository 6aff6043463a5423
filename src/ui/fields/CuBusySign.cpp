/*
 * Draws a ring and on it an arc of 100 degrees, which a timer moves on. The timer runs from
 * showEvent to hideEvent, so a hidden sign causes no repainting, and the angle is kept for the
 * next time.
 */
#include "ui/fields/CuBusySign.h"

#include "platform/ui/metrics.h"

#include <QPainter>

namespace
{
constexpr int length = platform::metrics::icon, step = 24, interval = 50; // degrees, milliseconds
constexpr int turn = 1;
}

CuBusySign::CuBusySign (QWidget* parent)
    : QWidget (parent),
      timer_ (
          [this] (int)
          {
              // After 336 comes 0 again: 15 steps, or 750 milliseconds, make a full turn.
              angle_ = (angle_ + step) % 360;
              update ();
          })
{
    setFixedSize (length, length);
}

void CuBusySign::showEvent (QShowEvent*)
{
    timer_.start (turn, interval);
}

void CuBusySign::hideEvent (QHideEvent*)
{
    timer_.stop (turn);
}

void CuBusySign::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    painter.setRenderHint (QPainter::Antialiasing);
    const QRectF ring = QRectF (rect ()).adjusted (4, 4, -4, -4);
    painter.setPen (QPen (platform::systemColor (platform::SystemColor::GroupLine), 3));
    painter.drawEllipse (ring);
    painter.setPen (QPen (platform::systemColor (platform::SystemColor::Accent), 3, Qt::SolidLine, Qt::RoundCap));
    // The minus sign makes the arc run clockwise.
    painter.drawArc (ring, -angle_ * 16, 100 * 16); // the toolkit counts sixteenths, against the clock
}
