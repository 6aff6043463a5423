#include "platform/ui/UiTree.h"

#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>

#include <algorithm>

namespace
{
constexpr int pictureSize = platform::metrics::smallIcon, gap = 4, indent = 20;

const QIcon* pictureOf (const std::vector<QIcon>& pictures, int number)
{
    return number >= 0 && number < static_cast<int> (pictures.size ()) ? &pictures[number] : nullptr;
}

// Where the parts of an item's first column lie.
struct Places
{
    QRect mark, icon, label;
};

Places placesOf (const UiTree& tree, const UiTreeItem& item, QRect cell)
{
    Places places;
    const auto take = [&] (QRect& part)
    {
        part = QRect (cell.left () + gap / 2, cell.center ().y () - pictureSize / 2 + 1, pictureSize, pictureSize);
        cell.setLeft (part.right () + 1 + gap / 2);
    };
    if (item.mark > 0 && pictureOf (tree.marks, item.mark))
        take (places.mark);
    if (pictureOf (tree.images, item.image))
        take (places.icon);
    places.label = cell.adjusted (gap, 0, -gap, 0);
    return places;
}
}

// Paints the pictures and the text of an item; the tree paints lines and branches.
class UiTreeDelegate : public QStyledItemDelegate
{
public:
    explicit UiTreeDelegate (UiTree& tree) : QStyledItemDelegate (&tree), tree_ (tree) {}

    void paint (QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const auto& item = static_cast<const UiTreeItem&> (*tree_.itemFromIndex (index));
        QStyleOptionViewItem cell = option;
        initStyleOption (&cell, index);
        const bool isTarget = &item == tree_.dropTarget_;
        if (isTarget)
            cell.state |= QStyle::State_Selected;
        if (item.background.isValid () && !(cell.state & QStyle::State_Selected))
            painter->fillRect (cell.rect, item.background);
        tree_.style ()->drawPrimitive (QStyle::PE_PanelItemViewItem, &cell, painter, &tree_);

        QRect label = cell.rect.adjusted (gap, 0, -gap, 0);
        if (index.column () == 0)
        {
            const Places places = placesOf (tree_, item, cell.rect);
            label = places.label;
            const QIcon::Mode mode = tree_.isEnabled () ? QIcon::Normal : QIcon::Disabled;
            if (const QIcon* const mark = places.mark.isValid () ? pictureOf (tree_.marks, item.mark) : nullptr)
                mark->paint (painter, places.mark, Qt::AlignCenter, mode);
            const bool isCurrent = cell.state & QStyle::State_Selected;
            const int image = isCurrent && item.openImage >= 0 ? item.openImage : item.image;
            if (const QIcon* const icon = places.icon.isValid () ? pictureOf (tree_.images, image) : nullptr)
            {
                painter->setOpacity (item.isCut ? 0.5 : 1);
                icon->paint (painter, places.icon, Qt::AlignCenter, mode);
                painter->setOpacity (1);
                if (const QIcon* const over = item.overlay > 0 ? pictureOf (tree_.overlays, item.overlay) : nullptr)
                    over->paint (painter, places.icon, Qt::AlignCenter, mode);
            }
        }

        QFont font = cell.font;
        font.setBold (font.bold () || item.isBold);
        painter->setFont (font);
        const QPalette::ColorGroup group = tree_.isEnabled () ? QPalette::Active : QPalette::Disabled;
        const bool isSelected = cell.state & QStyle::State_Selected;
        painter->setPen (item.color.isValid () && !isSelected
                             ? item.color
                             : cell.palette.color (group, isSelected ? QPalette::HighlightedText : QPalette::Text));
        const QString text = QFontMetrics (font).elidedText (cell.text, Qt::ElideRight, label.width ());
        painter->drawText (label, static_cast<int> (cell.displayAlignment | Qt::AlignVCenter) | Qt::TextSingleLine,
                           text);
    }

    QSize sizeHint (const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const auto& item = static_cast<const UiTreeItem&> (*tree_.itemFromIndex (index));
        QFont font = option.font;
        font.setBold (font.bold () || item.isBold);
        const QFontMetricsF metrics (font); // a text that lacks part of a pixel would be cut
        int width = qCeil (metrics.horizontalAdvance (index.data ().toString ())) + 2 * gap;
        if (index.column () == 0)
            width += placesOf (tree_, item, QRect (0, 0, 1000, 20)).label.left () - gap;
        return {width, tree_.rowHeight ()};
    }

private:
    UiTree& tree_;
};

std::string UiTreeItem::text (int column) const
{
    return platform::fromQt (QTreeWidgetItem::text (column));
}

void UiTreeItem::setText (int column, std::string_view text)
{
    QTreeWidgetItem::setText (column, platform::toQt (text));
}

UiTree::UiTree (QWidget* parent) : QTreeWidget ((platform::startScreen (), parent))
{
    setItemDelegate (new UiTreeDelegate (*this));
    setHeaderHidden (true);
    setUniformRowHeights (true);
    setIndentation (indent);
    setAllColumnsShowFocus (true);
    setHorizontalScrollMode (ScrollPerPixel);
    setEditTriggers (NoEditTriggers);
    header ()->setStretchLastSection (true);
    header ()->setSectionResizeMode (QHeaderView::Interactive);

    connect (model (), &QAbstractItemModel::rowsAboutToBeRemoved, this,
             [this] { dropTarget_ = insertItem_ = nullptr; });
    connect (this, &QTreeWidget::itemExpanded, this, [this] (QTreeWidgetItem* item) { tellOpen (*item, true); });
    connect (this, &QTreeWidget::itemCollapsed, this, [this] (QTreeWidgetItem* item) { tellOpen (*item, false); });
    connect (this, &QTreeWidget::currentItemChanged, this,
             [this] (QTreeWidgetItem* item)
             {
                 if (selected)
                     selected (static_cast<UiTreeItem*> (item));
             });
}

// The item has changed already; where somebody minds, it changes back.
void UiTree::tellOpen (QTreeWidgetItem& changed, bool open)
{
    auto& item = static_cast<UiTreeItem&> (changed);
    if (isTelling_)
        return;
    if (!expanding || expanding (item, open))
    {
        if (expanded)
            expanded (item, open);
        return;
    }
    isTelling_ = true;
    item.setExpanded (!open);
    isTelling_ = false;
}

UiTreeItem* UiTree::insert (UiTreeItem* parent, std::string_view text, int image, int place)
{
    auto* const item = new UiTreeItem;
    item->setText (text);
    item->image = image;
    QTreeWidgetItem* const above = parent ? parent : invisibleRootItem ();
    above->insertChild (place < 0 || place > above->childCount () ? above->childCount () : place, item);
    return item;
}

UiTreeItem* UiTree::firstVisible () const
{
    return static_cast<UiTreeItem*> (itemAt (0, 0));
}

void UiTree::setFirstVisible (UiTreeItem* item)
{
    if (item)
        scrollToItem (item, PositionAtTop);
}

UiTreeItem* UiTree::next (const UiTreeItem* item) const
{
    if (item->childCount () > 0)
        return item->item (0);
    for (const QTreeWidgetItem* at = item; at; at = at->parent ())
    {
        const QTreeWidgetItem* const parent = at->parent () ? at->parent () : invisibleRootItem ();
        const int place = parent->indexOfChild (const_cast<QTreeWidgetItem*> (at)) + 1;
        if (place < parent->childCount ())
            return static_cast<UiTreeItem*> (parent->child (place));
    }
    return nullptr;
}

UiTreeItem* UiTree::previous (const UiTreeItem* item) const
{
    const QTreeWidgetItem* const parent = item->parent () ? item->parent () : invisibleRootItem ();
    const int place = parent->indexOfChild (const_cast<UiTreeItem*> (item));
    return place == 0 ? item->parentItem () : lastBelow (static_cast<UiTreeItem*> (parent->child (place - 1)));
}

UiTreeItem* UiTree::lastBelow (UiTreeItem* item) const
{
    while (item->childCount () > 0)
        item = item->item (item->childCount () - 1);
    return item;
}

void UiTree::sortChildren (UiTreeItem* parent,
                           const std::function<bool (const UiTreeItem&, const UiTreeItem&)>& before)
{
    QTreeWidgetItem* const above = parent ? parent : invisibleRootItem ();
    UiTreeItem* const chosen = current ();
    const auto open = [&]
    {
        std::vector<QTreeWidgetItem*> items;
        for (int i = 0; i < above->childCount (); ++i)
            if (above->child (i)->isExpanded ())
                items.push_back (above->child (i));
        return items;
    }();

    isTelling_ = true; // the items go and come back; nobody needs to hear of it
    const bool wasBlocked = blockSignals (true);
    QList<QTreeWidgetItem*> children = above->takeChildren ();
    std::ranges::stable_sort (
        children, [&] (const QTreeWidgetItem* a, const QTreeWidgetItem* b)
        { return before (static_cast<const UiTreeItem&> (*a), static_cast<const UiTreeItem&> (*b)); });
    above->addChildren (children);
    for (QTreeWidgetItem* const item : open)
        item->setExpanded (true);
    if (chosen)
        setCurrentItem (chosen);
    blockSignals (wasBlocked);
    isTelling_ = false;
}

UiTree::Hit UiTree::hit (QPoint place) const
{
    const QModelIndex index = indexAt (place);
    if (!index.isValid ())
        return {};
    Hit hit {static_cast<UiTreeItem*> (itemFromIndex (index)), Part::RightOfLabel, index.column ()};
    const QRect cell = visualRect (index);
    if (index.column () > 0)
        hit.part = Part::Label;
    else if (place.x () < cell.left ())
        hit.part = place.x () >= cell.left () - indent && hit.item->childCount () > 0 ? Part::Button : Part::Nowhere;
    else
    {
        const Places places = placesOf (*this, *hit.item, cell);
        const int width = fontMetrics ().horizontalAdvance (hit.item->QTreeWidgetItem::text (0));
        if (places.mark.contains (place))
            hit.part = Part::Mark;
        else if (places.icon.contains (place))
            hit.part = Part::Icon;
        else if (place.x () < places.label.left () + width + gap)
            hit.part = Part::Label;
    }
    return hit;
}

int UiTree::rowHeight () const
{
    return std::max (fontMetrics ().height (), pictureSize) + 6;
}

void UiTree::setDropTarget (UiTreeItem* item)
{
    dropTarget_ = item;
    viewport ()->update ();
}

void UiTree::setInsertMark (UiTreeItem* item, bool behind)
{
    insertItem_ = item;
    insertBehind_ = behind;
    viewport ()->update ();
}

void UiTree::setOpen (UiTreeItem& item, bool open)
{
    item.setExpanded (open);
}

void UiTree::mousePressEvent (QMouseEvent* event)
{
    const Hit place = hit (event->position ().toPoint ());
    if (event->button () == Qt::LeftButton && place.part == Part::Mark && markClicked)
    {
        setCurrentItem (place.item);
        return markClicked (*place.item);
    }
    QTreeWidget::mousePressEvent (event);
}

void UiTree::keyPressEvent (QKeyEvent* event)
{
    UiTreeItem* const item = current ();
    if (event->key () == Qt::Key_Space && !event->modifiers () && item && item->mark > 0 && markClicked)
        return markClicked (*item);
    QTreeWidget::keyPressEvent (event);
}

void UiTree::paintEvent (QPaintEvent* event)
{
    QTreeWidget::paintEvent (event);
    if (!insertItem_)
        return;
    const QRect place = visualItemRect (insertItem_);
    QPainter painter (viewport ());
    painter.fillRect (place.left (), insertBehind_ ? place.bottom () - 1 : place.top () - 1, place.width (), 2,
                      platform::systemColor (platform::SystemColor::Accent));
}
