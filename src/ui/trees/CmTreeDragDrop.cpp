#include "ui/trees/CmTreeDragDrop.h"

#include "ui/state/CuTreeView.h"

#include <QGuiApplication>
#include <QScrollBar>

#include <algorithm>

namespace
{
constexpr int expandTimer = 1, patience = 750;
}

CmTreeDragDrop::CmTreeDragDrop (bool positional)
    : isPositional_ (positional), timers_ ([this] (int) { OnExpandTimer (); })
{
}

void CmTreeDragDrop::Init (const Setup& setup)
{
    EndDrag (std::nullopt);
    setup_ = setup;
    hovered_ = QModelIndex ();
}

UiTreeItem* CmTreeDragDrop::itemOf (const UiTree* tree, const QPersistentModelIndex& index)
{
    return tree && index.isValid () ? static_cast<UiTreeItem*> (tree->itemFromIndex (index)) : nullptr;
}

void CmTreeDragDrop::BeginDrag (UiTreeItem* item)
{
    EndDrag (std::nullopt);
    drop_ = hovered_ = QModelIndex ();
    position_ = Position::None;
    dragged_ = item ? setup_.source->indexFromItem (item) : QModelIndex ();
    if (item && (!CanDrag (item) || !dragged_.isValid ())) // the answer may have come from somebody who removed it
    {
        dragged_ = QModelIndex ();
        return;
    }
    isDragging_ = true;
    zone_ = Zone::Unknown;
    if (item)
    {
        item->isCut = true;
        setup_.source->setCurrentItem (item); // whoever hears of it may remove it
        setup_.source->viewport ()->update ();
    }
    ShowCursor (DragCursor ());
}

UiTreeItem* CmTreeDragDrop::HitTestDrop (QPoint place, Position& position)
{
    position = Position::None;
    if (!setup_.target)
        return nullptr;
    UiTree& tree = *setup_.target;
    const QPoint inside = tree.viewport ()->mapFrom (setup_.owner, place);
    UiTreeItem* const item = tree.viewport ()->rect ().contains (inside) ? tree.hit (inside).item : nullptr;
    if (item)
    {
        const QRect row = tree.visualItemRect (item);
        const int quarter = std::max (row.height () / 4, 1);
        position = !isPositional_                           ? Position::Onto
                   : inside.y () <= row.top () + quarter    ? Position::Before
                   : inside.y () >= row.bottom () - quarter ? Position::After
                                                            : Position::Onto;
    }
    if (setup_.opensItems && item != itemOf (&tree, hovered_))
    {
        timers_.stop (expandTimer);
        if (item && item->childCount () > 0)
            timers_.startOnce (expandTimer, patience);
        hovered_ = item ? tree.indexFromItem (item) : QModelIndex ();
    }
    return item;
}

void CmTreeDragDrop::DragMove (QPoint place)
{
    if (!isDragging_)
        return;
    Position position {};
    if (UiTreeItem* item = HitTestDrop (place, position))
    {
        item = CanDropOn (item, position);
        if (!isDragging_) // whoever was asked has opened a dialog
            return;
        ShowDropTarget (item, position);
        ShowCursor (item ? DragCursor () : QCursor (Qt::ForbiddenCursor));
    }
    else
    {
        ShowDropTarget (nullptr, Position::None);
        ShowCursor (IsOutsideDropAllowed (place) ? setup_.outsideCursor : QCursor (Qt::ForbiddenCursor));
    }
    Scroll (place);
}

// At the edges by an item with each move, but only once the mouse has been in the middle: a drag that begins at an edge
// would else run away.
void CmTreeDragDrop::Scroll (QPoint place)
{
    if (!setup_.target)
        return;
    const QWidget& view = *setup_.target->viewport ();
    const int y = view.mapFrom (setup_.owner, place).y (), edge = setup_.target->rowHeight ();
    if (!view.rect ().contains (view.mapFrom (setup_.owner, place)))
        return;
    const Zone zone = y < edge ? Zone::Top : y > view.height () - edge ? Zone::Bottom : Zone::Middle;
    if (zone_ == Zone::Unknown || zone == Zone::Middle)
        zone_ = zone;
    else if (zone != zone_)
        setup_.target->verticalScrollBar ()->triggerAction (zone == Zone::Top ? QAbstractSlider::SliderSingleStepSub
                                                                              : QAbstractSlider::SliderSingleStepAdd);
}

void CmTreeDragDrop::DragMoveAtCursor ()
{
    if (isDragging_ && (setup_.shiftCursor || setup_.controlCursor))
        DragMove (setup_.owner->mapFromGlobal (QCursor::pos ()));
}

bool CmTreeDragDrop::EndDrag (std::optional<QPoint> place)
{
    if (!isDragging_)
        return false;
    isDragging_ = false;
    if (UiTreeItem* const item = GetDraggedItem ())
        item->isCut = false;

    bool isDropped = false;
    if (place)
    {
        Position position {};
        UiTreeItem* const item = HitTestDrop (*place, position);
        UiTreeItem* const target = item ? CanDropOn (item, position) : nullptr;
        isDropped = target || (!item && IsOutsideDropAllowed (*place));
        if (isDropped)
        {
            drop_ = target ? setup_.target->indexFromItem (target) : QModelIndex ();
            position_ = target ? position : Position::None;
        }
    }
    timers_.stop (expandTimer);
    ShowDropTarget (nullptr, Position::None);
    setup_.source->viewport ()->update ();
    setup_.source->viewport ()->unsetCursor ();
    return isDropped;
}

bool CmTreeDragDrop::IsOutsideDropAllowed (QPoint place) const
{
    const QWidget& tree = setup_.target ? *setup_.target : *setup_.source;
    const QRect area (tree.mapTo (setup_.owner, QPoint ()), tree.size ());
    return (place.x () < area.left () && setup_.outsideSides & Left) ||
           (place.x () > area.right () && setup_.outsideSides & Right) ||
           (place.y () < area.top () && setup_.outsideSides & Above) ||
           (place.y () > area.bottom () && setup_.outsideSides & Below);
}

void CmTreeDragDrop::ShowDropTarget (UiTreeItem* item, Position position)
{
    if (!setup_.target)
        return;
    setup_.target->setDropTarget (item);
    if (isPositional_)
        setup_.target->setInsertMark (position == Position::Before || position == Position::After ? item : nullptr,
                                      position == Position::After);
}

const QCursor& CmTreeDragDrop::DragCursor () const
{
    const Qt::KeyboardModifiers keys = QGuiApplication::queryKeyboardModifiers ();
    const auto isShown = [&] (const std::optional<QCursor>& cursor, CursorMode mode, Qt::KeyboardModifier key)
    { return cursor && (mode == CursorMode::Always || (mode == CursorMode::WhileHeld && keys & key)); };
    return isShown (setup_.shiftCursor, setup_.shiftMode, Qt::ShiftModifier)         ? *setup_.shiftCursor
           : isShown (setup_.controlCursor, setup_.controlMode, Qt::ControlModifier) ? *setup_.controlCursor
                                                                                     : setup_.cursor;
}

// The mouse belongs to the source as long as the button is pressed.
void CmTreeDragDrop::ShowCursor (const QCursor& cursor)
{
    setup_.source->viewport ()->setCursor (cursor);
}

void CmTreeDragDrop::OnExpandTimer ()
{
    UiTreeItem* const item = isDragging_ ? itemOf (setup_.target, hovered_) : nullptr;
    if (item)
        CuStuff::TreeExpandNode (*setup_.target, *item, CuStuff::TreeAction::Expand);
}
