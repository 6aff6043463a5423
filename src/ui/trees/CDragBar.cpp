#include "ui/trees/CDragBar.h"

#include <QKeyEvent>
#include <QMouseEvent>

CDragBar::CDragBar (QWidget* parent, Qt::Orientation moves, int id, int minimum, int minimumFar, bool escapeCancels)
    : QWidget (parent),
      moves_ (moves),
      id_ (id),
      minimum_ (minimum),
      minimumFar_ (minimumFar),
      escapeCancels_ (escapeCancels),
      bar_ (QRubberBand::Line, parent)
{
    setCursor (moves == Qt::Vertical ? Qt::SplitVCursor : Qt::SplitHCursor);
}

// Limited by both ends; a window that is too small for that leaves the bar where it is.
int CDragBar::Tracked (const QMouseEvent& event) const
{
    const int wanted = Along (parentWidget ()->mapFromGlobal (event.globalPosition ().toPoint ())) + grab_;
    const QSize room = parentWidget ()->size ();
    const int maximum = (moves_ == Qt::Vertical ? room.height () : room.width ()) - minimumFar_;
    if (wanted < minimum_)
        return maximum < wanted ? wanted : minimum_;
    return std::min (wanted, maximum);
}

void CDragBar::ShowBar ()
{
    bar_.setGeometry (QRect (moves_ == Qt::Vertical ? QPoint (x (), position_) : QPoint (position_, y ()), size ()));
    bar_.show ();
    bar_.raise ();
}

void CDragBar::Stop ()
{
    if (!std::exchange (isDragging_, false))
        return;
    bar_.hide ();
    if (escapeCancels_)
        releaseKeyboard ();
}

void CDragBar::mousePressEvent (QMouseEvent* event)
{
    if (event->button () != Qt::LeftButton)
        return;
    grab_ = Along (pos ()) - Along (parentWidget ()->mapFromGlobal (event->globalPosition ().toPoint ()));
    position_ = Tracked (*event);
    isDragging_ = true;
    if (escapeCancels_)
        grabKeyboard (); // else Escape would end the dialog
    ShowBar ();
}

void CDragBar::mouseMoveEvent (QMouseEvent* event)
{
    if (!isDragging_)
        return;
    position_ = Tracked (*event);
    ShowBar ();
}

void CDragBar::mouseReleaseEvent (QMouseEvent* event)
{
    if (event->button () != Qt::LeftButton || !isDragging_)
        return;
    Stop ();
    OnDragged (id_, position_);
}

void CDragBar::keyPressEvent (QKeyEvent* event)
{
    if (isDragging_ && event->key () == Qt::Key_Escape)
        return Stop ();
    QWidget::keyPressEvent (event);
}

void CDragBar::hideEvent (QHideEvent* event)
{
    Stop ();
    QWidget::hideEvent (event);
}
