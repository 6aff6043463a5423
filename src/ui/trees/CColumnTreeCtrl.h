// A tree with columns. The text of an item holds those of all columns, with tabs between them.
//
// Columns can be dragged to a new width, fitted to their texts by a double click, and clicked to ask for another order.
// The tree never sorts by itself: it shows the mark, and tells whoever derives from it. That is how it reports all that
// happens, through operations that do nothing here.
#pragma once

#include "platform/ui/UiTree.h"

#include <QPoint>

#include <span>
#include <string_view>

class CColumnTreeCtrl : public UiTree
{
public:
    explicit CColumnTreeCtrl (QWidget* parent = nullptr, bool hasGrid = true, bool isSortable = false);

    void InsertColumn (int place, std::string_view title, Qt::Alignment alignment = Qt::AlignLeft, int width = 100);
    int CountColumns () const;

    // With `onlyEnlarge`, columns that are wider stay.
    void SetColumnWidths (std::span<const int> widths, bool onlyEnlarge = false);
    void AutoSizeColumn (int column);

    bool IsSortable () const { return isSortable_; }
    int GetSortColumn () const { return sortColumn_; } // counted from 1; negative: descending

    // When off, only the text of the first column is marked, and takes clicks.
    void SetFullRowSelect (bool on);

    // Without them, items open and close by a double click and by the keys.
    void SetExpandButtons (bool on);

    struct Place
    {
        UiTreeItem* item = nullptr;
        Part part = Part::Nowhere;
        int column = 0;
    };
    Place HitTest (QPoint place) const;

    // Widths, sort column, and what TreeSaveState keeps.
    bool SaveState (std::string_view key) const;
    struct Loaded
    {
        bool isTreeFound = false, areColumnsFound = false;
    };
    Loaded LoadState (std::string_view key);

    // Lets the columns be laid out anew, unless that is just being done.
    void UpdateGuarded ();

protected:
    virtual void OnChildSetFocus () {}
    virtual void OnStateIconClick (UiTreeItem&) {}
    virtual bool OnItemDoubleClick (UiTreeItem&) { return true; } // true: the item opens or closes
    virtual void OnSelectionChanged () {}
    virtual void OnSortRequested () {}
    virtual void OnBeginDrag (UiTreeItem&, QPoint) {}
    virtual void OnDragMove (QPoint) {} // as long as the button stays pressed, also outside the tree
    virtual void OnDragEnd (QPoint) {}
    virtual void OnDragLost () {} // the button was released elsewhere, perhaps in a dialog that came up
    virtual void OnItemExpanded (UiTreeItem&, bool) {}
    virtual void OnKeyPressed (int, Qt::KeyboardModifiers) {}
    virtual void GetItemTextColor (const UiTreeItem&, bool, QColor&) const {}
    virtual void GetItemBkColor (const UiTreeItem&, bool, QColor&) const {}
    virtual void OnUpdateLayout () {}

    void chooseColors (const UiTreeItem& item, bool isSelected, QColor& text, QColor& background) const override;
    bool showsSelection (int column) const override { return isFullRow_ || column == 0; }
    void drawBranches (QPainter* painter, const QRect& place, const QModelIndex& index) const override;
    void drawRow (QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

    void focusInEvent (QFocusEvent* event) override;
    void keyPressEvent (QKeyEvent* event) override;
    void mousePressEvent (QMouseEvent* event) override;
    void mouseDoubleClickEvent (QMouseEvent* event) override;
    void mouseMoveEvent (QMouseEvent* event) override;
    void mouseReleaseEvent (QMouseEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;

private:
    void SortBy (int column);
    void UpdateSortIndicator ();
    void KeepFirstColumn (int column, int oldWidth, int newWidth);
    UiTreeItem* LabelAt (QPoint place, Part* part = nullptr) const;

    const bool hasGrid_, isSortable_;
    bool isFullRow_ = false, hasButtons_ = true, isUpdating_ = false;
    int sortColumn_ = 1;
    QPersistentModelIndex pressed_;
    QPoint pressPlace_;
};
