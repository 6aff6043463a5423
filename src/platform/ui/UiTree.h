// Trees as the program's dialogs use them: items with pictures, a mark such as a box in front, an overlay and data.
//
// Pictures come from lists that belong to the control; an item names them by their place. The mark in front is a
// picture of a second list, 0 being none.
#pragma once

#include <QIcon>
#include <QPersistentModelIndex>
#include <QTreeWidget>

#include <any>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Tells screen readers what the mark in front of an item says.
class UiMarkedItem : public QTreeWidgetItem
{
public:
    QVariant data (int column, int role) const override;

    int mark = 0; // in front of the picture; 0: none
};

class UiTreeItem : public UiMarkedItem
{
public:
    std::string text (int column = 0) const;
    void setText (int column, std::string_view text);
    void setText (std::string_view text) { setText (0, text); }

    // Of all columns, with tabs between them; empty ones at the end do not count.
    std::string texts () const;
    void setTexts (std::string_view texts);

    std::any data;      // what the item stands for
    int image = 0;      // in the list of pictures
    int openImage = -1; // while selected; -1: the same
    int overlay = 0;    // drawn over the picture; 0: none
    bool isCut = false; // drawn pale
    bool isBold = false;
    QColor color, background; // invalid: those of the tree

    UiTreeItem* parentItem () const { return static_cast<UiTreeItem*> (parent ()); }
    UiTreeItem* item (int place) const { return static_cast<UiTreeItem*> (child (place)); }

    bool operator<(const QTreeWidgetItem& other) const override
    {
        return order_ < static_cast<const UiTreeItem&> (other).order_;
    }

private:
    friend class UiTree;

    int order_ = 0;         // while it is sorted
    mutable int place_ = 0; // where it stood among its siblings when somebody last asked
};

class UiTree : public QTreeWidget
{
public:
    enum class Part
    {
        Nowhere,
        Button,
        Mark,
        Icon,
        Label,
        RightOfLabel
    };
    struct Hit
    {
        UiTreeItem* item = nullptr;
        Part part = Part::Nowhere;
        int column = 0;
    };

    explicit UiTree (QWidget* parent = nullptr);

    std::vector<QIcon> images, marks, overlays;
    std::vector<int> markStates; // what each of the marks says: a Qt::CheckState, or -1 for nothing
    QString partlyChecked;       // said of items whose box is: the toolkit calls them unchecked
    QString note;                // stands in the place of items where there are none

    // Behind the last item, or at the place among the children. No parent: a root.
    UiTreeItem* insert (UiTreeItem* parent, std::string_view text, int image = 0, int place = -1);
    UiTreeItem* insert (UiTreeItem* parent, std::unique_ptr<UiTreeItem> item, int place = -1);
    UiTreeItem* root (int place = 0) const { return static_cast<UiTreeItem*> (topLevelItem (place)); }

    // No parent: the roots.
    int countBelow (const UiTreeItem* parent) const { return parent ? parent->childCount () : topLevelItemCount (); }
    UiTreeItem* itemBelow (const UiTreeItem* parent, int place) const
    {
        return parent ? parent->item (place) : root (place);
    }

    UiTreeItem* current () const { return static_cast<UiTreeItem*> (currentItem ()); }
    using QTreeWidget::setCurrentItem;
    void setCurrentItem (QTreeWidgetItem* item);

    // Among its siblings. Asking for one after the other takes no search.
    int placeOf (const UiTreeItem& item) const;

    UiTreeItem* firstVisible () const;
    void setFirstVisible (UiTreeItem* item);

    // The items in the order in which they stand on the screen when all are open; nothing behind the last one.
    UiTreeItem* next (const UiTreeItem* item) const;
    UiTreeItem* previous (const UiTreeItem* item) const;
    UiTreeItem* lastBelow (UiTreeItem* item) const;

    void sortChildren (UiTreeItem* parent, const std::function<bool (const UiTreeItem&, const UiTreeItem&)>& before);
    void setChildOrder (UiTreeItem* parent, std::span<UiTreeItem* const> children); // all of them
    Hit hit (QPoint place) const;

    // Changes what stands in front of an item. Screen readers hear of it when it is the current one.
    void setMark (UiTreeItem& item, int mark);

    // Whether the titles of the columns can be clicked, with the mouse and with the keys.
    void setHeaderClickable (bool on);

    int rowHeight () const;

    // What the column needs so that no text in it is cut, in closed items neither.
    int widthOfTexts (int column) const;

    void setDropTarget (UiTreeItem* item);
    void setInsertMark (UiTreeItem* item, bool behind);

    // For items that are read as they open, such as directories: no key opens more than one.
    bool isEndless = false;

    // Whether a click beside the items, or with Ctrl on the chosen one, leaves none chosen.
    bool canUnselect = false;

    // Called for the user's clicks and for the program's own calls alike. `expanding` may refuse.
    std::function<bool (UiTreeItem& item, bool open)> expanding;
    std::function<void (UiTreeItem& item, bool open)> expanded;
    std::function<void (UiTreeItem* item)> selected;
    std::function<void (UiTreeItem& item)> markClicked;

    void setOpen (UiTreeItem& item, bool open);

protected:
    // Does what may change the current item, and tells of that afterwards: whoever hears of it may remove items, which
    // the toolkit does not bear meanwhile.
    void tellAfter (const std::function<void ()>& work);

    // The colours of an item's texts and of what is behind them, which come as the tree would have them.
    virtual void chooseColors (const UiTreeItem& item, bool isSelected, QColor& text, QColor& background) const;

    // Whether a selected item is marked in this column too.
    virtual bool showsSelection (int) const { return true; }

    QItemSelectionModel::SelectionFlags selectionCommand (const QModelIndex& index,
                                                          const QEvent* event = nullptr) const override;
    void mousePressEvent (QMouseEvent* event) override;
    void mouseReleaseEvent (QMouseEvent* event) override;
    void keyPressEvent (QKeyEvent* event) override;
    void paintEvent (QPaintEvent* event) override;
    void drawRow (QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    friend class UiTreeDelegate;

    void tellOpen (QTreeWidgetItem& item, bool open);
    void tellCurrent ();

    QPersistentModelIndex dropTarget_, insertItem_; // which may go at any time
    bool insertBehind_ = false, isTelling_ = false, isToldLater_ = false, isPressedBeside_ = false;
};
