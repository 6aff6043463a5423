// Dragging an item of a tree with the mouse: shows what is dragged and where it would land, scrolls at the edges, opens
// what the mouse rests on, and tells in the end what was hit. Moving the item is up to the owner.
//
// Scripts answer while the mouse moves, so items may go at any time; they are held in a way that notices.
#pragma once

#include "platform/ui/UiTimers.h"
#include "platform/ui/UiTree.h"

#include <QCursor>
#include <QPersistentModelIndex>

#include <optional>

class CmTreeDragDrop
{
public:
    enum class Position
    {
        None, // or outside
        Before,
        Onto,
        After
    };
    enum Side : unsigned
    {
        Left = 1,
        Right = 2,
        Above = 4,
        Below = 8,
        AllSides = 15
    };
    enum class CursorMode
    {
        WhileHeld,
        Always,
        Never
    };

    // With `positional`, items can also be dropped before and behind others.
    explicit CmTreeDragDrop (bool positional);
    virtual ~CmTreeDragDrop () = default;
    CmTreeDragDrop (const CmTreeDragDrop&) = delete;
    CmTreeDragDrop& operator= (const CmTreeDragDrop&) = delete;

    struct Setup
    {
        UiTree* source = nullptr;
        UiTree* target = nullptr;
        QWidget* owner = nullptr; // all places are counted from its corner
        bool opensItems = false;
        QCursor cursor;
        QCursor outsideCursor {};
        unsigned outsideSides = 0; // where items may be dropped beside the tree
        std::optional<QCursor> shiftCursor {}, controlCursor {};
        CursorMode shiftMode = CursorMode::WhileHeld, controlMode = CursorMode::WhileHeld;
    };
    void Init (const Setup& setup);

    void BeginDrag (UiTreeItem* item); // none: something that is no item
    void DragMove (QPoint place);
    void DragMoveAtCursor (); // after a key that changes the cursor

    // Without a place: cancelled. True where something may be done now.
    bool EndDrag (std::optional<QPoint> place);

    bool IsDragging () const { return isDragging_; }
    UiTreeItem* GetDraggedItem () const { return itemOf (setup_.source, dragged_); }
    UiTreeItem* GetDropItem () const { return itemOf (setup_.target, drop_); } // none: outside
    Position GetDropPosition () const { return position_; }

protected:
    virtual bool CanDrag (UiTreeItem* item) { return item; }

    // Where the item would really land; none refuses.
    virtual UiTreeItem* CanDropOn (UiTreeItem* item, Position&) { return item == GetDraggedItem () ? nullptr : item; }

private:
    enum class Zone
    {
        Unknown,
        Top,
        Middle,
        Bottom
    };

    static UiTreeItem* itemOf (const UiTree* tree, const QPersistentModelIndex& index);
    UiTreeItem* HitTestDrop (QPoint place, Position& position);
    bool IsOutsideDropAllowed (QPoint place) const;
    void ShowDropTarget (UiTreeItem* item, Position position);
    const QCursor& DragCursor () const;
    void ShowCursor (const QCursor& cursor);
    void Scroll (QPoint place);
    void OnExpandTimer ();

    const bool isPositional_;
    Setup setup_;
    QPersistentModelIndex dragged_, drop_, hovered_;
    Position position_ = Position::None;
    bool isDragging_ = false;
    Zone zone_ = Zone::Unknown;
    UiTimers timers_;
};
