/*
 * Draws a list's column titles, lets the keyboard reach them and tells screen readers where it is.
 * An arrow key without Ctrl, or the focus coming in, leads to choose, which keeps the current
 * column in range, announces its title and asks for a repaint; paintSection then draws the ring.
 * The space bar and the second of two fast clicks both come out as sectionClicked.
 */
#include "platform/ui/UiHeader.h"

#include "platform/ui/metrics.h"

#include <QAccessibleWidget>
#include <QKeyEvent>
#include <QPainter>

#include <algorithm>

namespace
{
constexpr int ring = 2, widthStep = 10;

// For screen readers it is the title that the keys have reached.
QAccessibleInterface* speak (const QString&, QObject* object)
{
    auto* const header = dynamic_cast<UiHeader*> (object);
    return header ? new QAccessibleWidget (header, QAccessible::ColumnHeader) : nullptr;
}
}

UiHeader::UiHeader (QWidget* parent) : QHeaderView (Qt::Horizontal, parent)
{
    setDefaultAlignment (Qt::AlignLeft | Qt::AlignVCenter);
    setFocusPolicy (Qt::NoFocus);
    // Two fast clicks are two clicks: sorted, and sorted the other way round.
    connect (this, &QHeaderView::sectionDoubleClicked, this, &QHeaderView::sectionClicked);
    // A static, so that the factory is installed once for the program and not once per header.
    static const bool isSpoken = (QAccessible::installFactory (speak), true);
    static_cast<void> (isSpoken);
}

void UiHeader::paintSection (QPainter* painter, const QRect& place, int column) const
{
    painter->save (); // the toolkit leaves everything clipped
    QHeaderView::paintSection (painter, place, column);
    painter->restore ();
    if (!hasFocus () || column != current_)
        return;
    painter->save ();
    painter->setPen (QPen (platform::systemColor (platform::SystemColor::Accent), ring, Qt::SolidLine, Qt::SquareCap,
                           Qt::MiterJoin));
    // Half the pen's width inwards, so that the ring lies within its own section.
    painter->drawRect (place.adjusted (ring / 2, ring / 2, -ring / 2, -ring / 2));
    painter->restore ();
}

void UiHeader::choose (int column)
{
    // Without columns count () - 1 is -1; std::max makes it 0, since std::clamp needs an upper
    // bound that is not below the lower.
    current_ = std::clamp (column, 0, std::max (count () - 1, 0));
    setAccessibleName (model () ? model ()->headerData (current_, Qt::Horizontal).toString () : QString ());
    QAccessibleEvent told (this, QAccessible::Focus);
    QAccessible::updateAccessibility (&told);
    viewport ()->update ();
}

void UiHeader::keyPressEvent (QKeyEvent* event)
{
    // The sign serves both uses: one column on or back, or with Ctrl 10 pixels wider or narrower.
    const int step = event->key () == Qt::Key_Left ? -1 : event->key () == Qt::Key_Right ? 1 : 0;
    if (event->key () == Qt::Key_Space)
        Q_EMIT sectionClicked (current_);
    else if (step == 0)
        return event->ignore ();
    else if (event->modifiers () & Qt::ControlModifier)
        resizeSection (current_, std::max (sectionSize (current_) + step * widthStep, minimumSectionSize ()));
    else
        choose (current_ + step);
}

void UiHeader::focusInEvent (QFocusEvent* event)
{
    QHeaderView::focusInEvent (event);
    // The columns may have changed since the focus was last here: choosing again brings current_
    // back into range and announces the title.
    choose (current_);
}

void UiHeader::focusOutEvent (QFocusEvent* event)
{
    QHeaderView::focusOutEvent (event);
    viewport ()->update ();
}
