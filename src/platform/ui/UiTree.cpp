/*
 * Shows a tree whose items carry pictures, a mark, colours and a cut or bold look, and tells its
 * owner of changes through callbacks. The delegate paints and measures the cells; placesOf gives
 * painting, measuring and hit testing one common layout. Opening and closing come back from the
 * toolkit's signals into tellOpen, where `expanding` may refuse, while setCurrentItem holds
 * `selected` back until the toolkit has finished. Items are cast to UiTreeItem without a check, so
 * nothing else may be put into the tree.
 */
#include "platform/ui/UiTree.h"

#include "platform/ui/UiChoiceAccess.h"
#include "platform/ui/UiHeader.h"
#include "platform/ui/fonts.h"
#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QHeaderView>
#include <QHelpEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QToolTip>

#include <algorithm>
#include <array>

namespace
{
// In pixels. A text has a whole gap on either side, a picture half a gap; hit also uses the indent
// to find the button of a branch.
constexpr int pictureSize = platform::metrics::smallIcon, gap = 4, indent = 20;

// Null for a number outside the list, so callers use it both as test and as access. The pointer
// goes into the vector and holds only until that list changes.
const QIcon* pictureOf (const std::vector<QIcon>& pictures, int number)
{
    return number >= 0 && number < static_cast<int> (pictures.size ()) ? &pictures[number] : nullptr;
}

// Where the parts of an item's first column lie.
struct Places
{
    QRect mark, icon, label;
};

// Each picture present cuts its share off the left of the cell, the mark first. With pictures of
// 16 pixels and a cell from 0, the mark lies at 2 to 17, the icon at 22 to 37 and the label begins
// at 44. A missing picture takes no room and leaves its rectangle invalid, which paint tests.
Places placesOf (const UiTree& tree, const UiTreeItem& item, QRect cell)
{
    Places places;
    const auto take = [&] (QRect& part)
    {
        // The 1 makes up for center () rounding down: in a row of 20 pixels the centre is 9, and a
        // picture of 16 gets 2 to 17, with two pixels free above and below.
        part = QRect (cell.left () + gap / 2, cell.center ().y () - pictureSize / 2 + 1, pictureSize, pictureSize);
        cell.setLeft (part.right () + 1 + gap / 2);
    };
    // Mark 0 means none even where the list has a picture at 0, whereas image 0 is the first
    // picture.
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
        // A drop target looks like a selected row, though the selection itself stays as it is. It
        // is compared by column 0 because only that index is kept.
        if (tree_.dropTarget_.isValid () && index.siblingAtColumn (0) == tree_.dropTarget_)
            cell.state |= QStyle::State_Selected;
        const bool isSelected = cell.state & QStyle::State_Selected && tree_.showsSelection (index.column ());
        // Written back because the style paints the panel by this state: a column that shows no
        // selection must not get the highlight either.
        cell.state.setFlag (QStyle::State_Selected, isSelected);
        const bool isEnabled = tree_.isEnabled () && item.flags () & Qt::ItemIsEnabled;
        // The group depends on what is enabled, not on the focus, so the colours chosen here stay
        // the same when the window is inactive.
        const QPalette::ColorGroup group = isEnabled ? QPalette::Active : QPalette::Disabled;
        QColor color = cell.palette.color (group, isSelected ? QPalette::HighlightedText : QPalette::Text);
        const QColor usual = cell.palette.color (group, isSelected ? QPalette::Highlight : QPalette::Base);
        QColor background = usual;
        tree_.chooseColors (item, isSelected, color, background);
        // An unchanged background is left to the style with its own look of hovered and selected
        // rows; only a colour that chooseColors has replaced is filled in flat.
        if (background == usual)
            tree_.style ()->drawPrimitive (QStyle::PE_PanelItemViewItem, &cell, painter, &tree_);
        else
            painter->fillRect (cell.rect, background);

        QRect label = cell.rect.adjusted (gap, 0, -gap, 0);
        if (index.column () == 0)
        {
            const Places places = placesOf (tree_, item, cell.rect);
            label = places.label;
            const QIcon::Mode mode = tree_.isEnabled () ? QIcon::Normal : QIcon::Disabled;
            if (const QIcon* const mark = places.mark.isValid () ? pictureOf (tree_.marks, item.mark) : nullptr)
                mark->paint (painter, places.mark, Qt::AlignCenter, mode);
            // The state was adjusted above, so a drop target shows its openImage as well.
            const bool isCurrent = cell.state & QStyle::State_Selected;
            const int image = isCurrent && item.openImage >= 0 ? item.openImage : item.image;
            // The room depends on item.image alone. An openImage therefore appears only if the
            // usual image exists too, and the label does not move when the item is selected.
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
        // sizeHint makes the font bold by the same rule; if the two differed, bold texts would be
        // measured too narrow and lose their ends.
        font.setBold (font.bold () || item.isBold);
        painter->setFont (font);
        if (item.isCut)
            color.setAlphaF (0.5F);
        painter->setPen (color);
        cell.text.replace (QChar::LineSeparator, u' '); // a row has one line
        const bool isPath = cell.text.contains (u'\\'); // the name of the file stands at its end
        const QString text =
            QFontMetrics (font).elidedText (cell.text, isPath ? Qt::ElideMiddle : Qt::ElideRight, label.width ());
        // An alignment set for the title of the column goes before that of the cell; 0 means that
        // none was set.
        const int title = tree_.headerItem ()->textAlignment (index.column ());
        painter->drawText (
            label, (title ? title : static_cast<int> (cell.displayAlignment)) | Qt::AlignVCenter | Qt::TextSingleLine,
            text);
    }

    QSize sizeHint (const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const auto& item = static_cast<const UiTreeItem&> (*tree_.itemFromIndex (index));
        QFont font = option.font;
        font.setBold (font.bold () || item.isBold);
        const QFontMetricsF metrics (font); // a text that lacks part of a pixel would be cut
        int width = qCeil (metrics.horizontalAdvance (index.data ().toString ())) + 2 * gap;
        // Places the pictures in a trial cell that begins at 0; its width and height do not affect
        // the result. The label's left edge includes one gap, which is taken off because the two
        // gaps above already count it: with two pictures of 16 pixels, 44 - 4 adds 40.
        if (index.column () == 0)
            width += placesOf (tree_, item, QRect (0, 0, 1000, 20)).label.left () - gap;
        return {width, tree_.rowHeight ()};
    }

    // A text that has been cut can be read in a tool tip.
    bool helpEvent (QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                    const QModelIndex& index) override
    {
        // Items with a tool tip of their own keep it.
        if (event->type () != QEvent::ToolTip || !index.isValid () || !index.data (Qt::ToolTipRole).isNull ())
            return QStyledItemDelegate::helpEvent (event, view, option, index);
        const QRect cell = tree_.visualRect (index);
        const bool isCut = sizeHint (option, index).width () > cell.width ();
        // An empty text hides a tool tip that is still open from another cell.
        QToolTip::showText (event->globalPos (), isCut ? index.data ().toString () : QString (), view, cell);
        return true;
    }

    // Marks are the tree's own business.
    bool editorEvent (QEvent*, QAbstractItemModel*, const QStyleOptionViewItem&, const QModelIndex&) override
    {
        return false;
    }

private:
    UiTree& tree_;
};

QVariant UiMarkedItem::data (int column, int role) const
{
    // The mark is only a picture to the toolkit, so its meaning is looked up in markStates. With
    // {-1, 0, 2}, mark 1 reads as unchecked and mark 2 as checked. Marks beyond the list, marks
    // with -1 and items outside a tree get the usual answer, as does the description of any state
    // but the partly checked one.
    if ((role == Qt::CheckStateRole || role == Qt::AccessibleDescriptionRole) && column == 0 && mark > 0)
        if (const auto* const tree = static_cast<const UiTree*> (treeWidget ());
            tree && mark < static_cast<int> (tree->markStates.size ()) && tree->markStates[mark] >= 0)
        {
            const int state = tree->markStates[mark];
            if (role == Qt::CheckStateRole)
                return state;
            if (state == Qt::PartiallyChecked)
                return tree->partlyChecked;
        }
    return QTreeWidgetItem::data (column, role);
}

std::string UiTreeItem::text (int column) const
{
    return platform::fromQt (QTreeWidgetItem::text (column));
}

void UiTreeItem::setText (int column, std::string_view text)
{
    QTreeWidgetItem::setText (column, platform::toQt (text));
}

// Tabs are counted and written only once a text follows them. The columns "a", "", "c", "" give
// "a", two tabs and "c"; the tab before the empty last column is dropped.
std::string UiTreeItem::texts () const
{
    std::string texts;
    int tabs = 0;
    for (int column = 0; column < columnCount (); ++column, ++tabs)
        if (const std::string part = text (column); !part.empty ())
        {
            texts.append (std::exchange (tabs, 0), '\t');
            texts += part;
        }
    return texts;
}

void UiTreeItem::setTexts (std::string_view texts)
{
    const QStringList parts = platform::toQt (texts).split (u'\t');
    // Runs to the larger of both counts, since value () gives an empty text behind the last part:
    // two parts set on an item of three columns clear the third. The old count is taken once,
    // before setText can raise it.
    for (int column = 0, old = columnCount (); column < std::max<int> (parts.size (), old); ++column)
        QTreeWidgetItem::setText (column, parts.value (column));
}

// The comma calls startScreen before the base class is built, drops its result and passes on the
// parent.
UiTree::UiTree (QWidget* parent) : QTreeWidget ((platform::startScreen (), parent))
{
    setItemDelegate (new UiTreeDelegate (*this));
    setHeader (new UiHeader (this));
    setHeaderHidden (true);
    // Lets the view measure one row for all, which holds because sizeHint gives rowHeight whatever
    // the item.
    setUniformRowHeights (true);
    setIndentation (indent);
    setAllColumnsShowFocus (true);
    setHorizontalScrollMode (ScrollPerPixel);
    setEditTriggers (NoEditTriggers);
    header ()->setStretchLastSection (true);
    header ()->setSectionResizeMode (QHeaderView::Interactive);

    connect (this, &QTreeWidget::itemExpanded, this, [this] (QTreeWidgetItem* item) { tellOpen (*item, true); });
    connect (this, &QTreeWidget::itemCollapsed, this, [this] (QTreeWidgetItem* item) { tellOpen (*item, false); });
    connect (this, &QTreeWidget::currentItemChanged, this, &UiTree::tellCurrent);
}

void UiTree::tellCurrent ()
{
    // tellAfter calls this directly and not by a signal, so blocked signals have to be respected
    // here.
    if (selected && !isToldLater_ && !signalsBlocked ())
        selected (current ());
}

// However often the work changes the current item, `selected` is called once at most, and not at
// all if the same item is current in the end. In nested calls the inner one restores the flag to
// true and stays silent, so the outermost one tells. The old pointer is only compared, as its item
// may be gone by then.
void UiTree::tellAfter (const std::function<void ()>& work)
{
    const QTreeWidgetItem* const old = currentItem ();
    {
        const QScopedValueRollback later (isToldLater_, true);
        work ();
    }
    if (currentItem () != old)
        tellCurrent ();
}

void UiTree::setCurrentItem (QTreeWidgetItem* item)
{
    tellAfter ([this, item] { QTreeWidget::setCurrentItem (item); });
}

// The item has changed already; where somebody minds, it changes back.
void UiTree::tellOpen (QTreeWidgetItem& changed, bool open)
{
    auto& item = static_cast<UiTreeItem&> (changed);
    // Changing the item back below raises the opposite signal and leads here again; without this,
    // `expanding` would be asked about its own refusal.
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
    auto item = std::make_unique<UiTreeItem> ();
    item->setText (text);
    item->image = image;
    return insert (parent, std::move (item), place);
}

// Any place outside the children means the end: with three children, both -1 and 7 become 3. The
// tree owns the item from here on, and the pointer returned is only for use. The place is noted as
// a first guess for placeOf.
UiTreeItem* UiTree::insert (UiTreeItem* parent, std::unique_ptr<UiTreeItem> item, int place)
{
    QTreeWidgetItem* const above = parent ? parent : invisibleRootItem ();
    const int count = above->childCount ();
    item->place_ = place < 0 || place > count ? count : place;
    above->insertChild (item->place_, item.get ());
    return item.release ();
}

// The noted place is a guess that is checked before it is used. If an item noted at 4 has got a
// new sibling in front, 4 and 3 fail, 5 fits and is noted. The item must belong to this tree.
int UiTree::placeOf (const UiTreeItem& item) const
{
    const auto* const parent = item.parentItem ();
    const int count = countBelow (parent);
    const auto standsAt = [&] (int place)
    { return place >= 0 && place < count && itemBelow (parent, place) == &item; };
    for (const int moved : {0, -1, 1}) // by what went or came in front
        if (standsAt (item.place_ + moved))
            return item.place_ += moved;
    // Numbers all siblings at once, so that asking for the others afterwards succeeds at the first
    // try.
    for (int i = 0; i < count; ++i)
        itemBelow (parent, i)->place_ = i;
    return item.place_;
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

// Goes to the first child, else climbs until an item on the way up has a sibling behind it. Closed
// items are entered too. The item must not be null.
UiTreeItem* UiTree::next (const UiTreeItem* item) const
{
    if (item->childCount () > 0)
        return item->item (0);
    for (const UiTreeItem* at = item; at; at = at->parentItem ())
        if (const int place = placeOf (*at) + 1; place < countBelow (at->parentItem ()))
            return itemBelow (at->parentItem (), place);
    return nullptr;
}

// The reverse of next: a first child leads to its parent, any other item to the deepest last item
// below the sibling in front. The first root gives null.
UiTreeItem* UiTree::previous (const UiTreeItem* item) const
{
    const int place = placeOf (*item);
    return place == 0 ? item->parentItem () : lastBelow (itemBelow (item->parentItem (), place - 1));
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
    std::vector<UiTreeItem*> items (countBelow (parent));
    for (int i = 0; i < countBelow (parent); ++i)
        items[i] = itemBelow (parent, i);
    // Stable, so items of which neither comes before the other keep their order.
    std::ranges::stable_sort (items, [&] (const UiTreeItem* a, const UiTreeItem* b) { return before (*a, *b); });
    setChildOrder (parent, items);
}

// The toolkit sorts by the numbers that the items get here, so that it keeps what is open and selected.
void UiTree::setChildOrder (UiTreeItem* parent, std::span<UiTreeItem* const> children)
{
    // operator< compares nothing but these numbers, so the column given to the toolkit does not
    // matter. A child left out of the list would keep 0 and tie with the first one.
    for (int i = 0; UiTreeItem* const item : children)
        item->order_ = i++;
    (parent ? parent : invisibleRootItem ())->sortChildren (0, Qt::AscendingOrder);
    for (UiTreeItem* const item : children)
        item->order_ = 0;
}

// Gives the item even where the part is Nowhere, as in the indentation; only a place beside all
// rows gives no item.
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
        // The same places that paint uses, so a click meets what is seen.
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

void UiTree::setMark (UiTreeItem& item, int mark)
{
    item.mark = mark;
    // The mark is a plain field whose change the toolkit does not notice, so the repaint must be
    // asked for.
    viewport ()->update ();
    if (&item == current ())
        UiChoiceAccess::tellMark (*this);
}

void UiTree::setHeaderClickable (bool on)
{
    header ()->setSectionsClickable (on);
    header ()->setFocusPolicy (on ? Qt::TabFocus : Qt::NoFocus);
}

// The higher of text and picture, and 8 pixels for air: a font of 19 and a picture of 16 give 27.
int UiTree::rowHeight () const
{
    return std::max (fontMetrics ().height (), pictureSize) + 8;
}

int UiTree::widthOfTexts (int column) const
{
    const platform::TextMeasure measure (font ());
    int widest = 0;
    for (const UiTreeItem* item = root (); item; item = next (item))
    {
        int width = static_cast<int> (measure.width (item->text (column))) + 2 * gap;
        if (column == 0)
        {
            // The share of the pictures, reckoned as in sizeHint.
            width += placesOf (*this, *item, QRect (0, 0, 1000, 20)).label.left () - gap;
            // Adds one indentation for each level, and one more where the roots have branches too.
            // At 20 pixels, an item two levels below a root needs 60 then, else 40.
            for (const UiTreeItem* at = rootIsDecorated () ? item : item->parentItem (); at; at = at->parentItem ())
                width += indentation ();
        }
        widest = std::max (widest, width);
    }
    return widest;
}

void UiTree::chooseColors (const UiTreeItem& item, bool isSelected, QColor& text, QColor& background) const
{
    // The item's own colours give way while it is selected, so the text stays readable on the
    // highlight. An invalid colour leaves the one that came in.
    if (!isSelected && item.color.isValid ())
        text = item.color;
    if (!isSelected && item.background.isValid ())
        background = item.background;
}

void UiTree::setDropTarget (UiTreeItem* item)
{
    // A null item gives an invalid index, which takes the highlight away. The same happens by
    // itself when the item is removed.
    dropTarget_ = indexFromItem (item);
    viewport ()->update ();
}

void UiTree::setInsertMark (UiTreeItem* item, bool behind)
{
    insertItem_ = indexFromItem (item);
    insertBehind_ = behind;
    viewport ()->update ();
}

void UiTree::setOpen (UiTreeItem& item, bool open)
{
    // The signal that follows leads to tellOpen, so the item may be back in its old state on
    // return if `expanding` refuses.
    item.setExpanded (open);
}

// Turns a command that would empty a single selection into none. That concerns events beside the
// items and those that deselect; calls without an event pass unchanged. Even with canUnselect, the
// release after a press beside the items does nothing here, because mouseReleaseEvent clears the
// selection itself.
QItemSelectionModel::SelectionFlags UiTree::selectionCommand (const QModelIndex& index, const QEvent* event) const
{
    const auto command = QTreeWidget::selectionCommand (index, event);
    const bool unselects = event && (!index.isValid () || command & QItemSelectionModel::Deselect);
    const bool isDone = isPressedBeside_ && event && event->type () == QEvent::MouseButtonRelease;
    const bool stays = unselects && (isDone || !canUnselect) && selectionMode () == SingleSelection;
    return stays ? QItemSelectionModel::NoUpdate : command;
}

void UiTree::mousePressEvent (QMouseEvent* event)
{
    const Hit place = hit (event->position ().toPoint ());
    isPressedBeside_ = !place.item;
    // The toolkit does not get this press, so clicking a mark starts neither a drag nor an edit.
    // Without a handler the mark acts like the rest of the row.
    if (event->button () == Qt::LeftButton && place.part == Part::Mark && markClicked)
    {
        setCurrentItem (place.item);
        return markClicked (*place.item);
    }
    QTreeWidget::mousePressEvent (event);
}

void UiTree::mouseReleaseEvent (QMouseEvent* event)
{
    const bool isBeside = isPressedBeside_ && !hit (event->position ().toPoint ()).item;
    // Has to come before the flag is reset, because selectionCommand reads it during this call.
    QTreeWidget::mouseReleaseEvent (event);
    isPressedBeside_ = false; // the next button may go up here that went down in a menu
    // Both press and release must lie beside the items. Only the selection goes; the current item
    // stays, so `selected` is not called.
    if (isBeside && canUnselect && selectionMode () == SingleSelection)
        clearSelection (); // older versions of the toolkit would do it, newer ones never
}

void UiTree::keyPressEvent (QKeyEvent* event)
{
    UiTreeItem* const item = current ();
    if (event->key () == Qt::Key_Space && !event->modifiers () && item && item->mark > 0 && markClicked)
        return markClicked (*item);
    if (event->key () == Qt::Key_Asterisk && item && isEndless) // else the toolkit opens all that lies below
        return setOpen (*item, true);
    QTreeWidget::keyPressEvent (event);

    // A key that leads no further still chooses the row: where there is only one, no arrow key would.
    constexpr std::array moves {Qt::Key_Up,  Qt::Key_Down,   Qt::Key_Home,
                                Qt::Key_End, Qt::Key_PageUp, Qt::Key_PageDown};
    // Compares the pointer before using it: if the key or a handler has made another item current,
    // nothing is done here.
    if (item && item == current () && selectionMode () != NoSelection && !event->modifiers () &&
        std::ranges::find (moves, event->key ()) != moves.end ())
        selectionModel ()->select (indexFromItem (item), // the item itself would ignore what a handler chooses instead
                                   QItemSelectionModel::Select | QItemSelectionModel::Rows);
}

// The pale colour of a selected row alone is lost on many screens.
void UiTree::drawRow (QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    constexpr int barWidth = 2, barMargin = 4;
    // The row comes first, else its background would cover the bar. The current row of a focused
    // tree goes without the bar.
    QTreeWidget::drawRow (painter, option, index);
    const bool hasRing = hasFocus () && index.siblingAtColumn (0) == currentIndex ().siblingAtColumn (0);
    if (!hasRing && selectionModel ()->isSelected (index) && showsSelection (0))
        painter->fillRect (0, option.rect.top () + barMargin, barWidth, option.rect.height () - 2 * barMargin,
                           platform::systemColor (platform::SystemColor::Accent));
}

void UiTree::paintEvent (QPaintEvent* event)
{
    // The note and the insert mark are painted afterwards, on top of the rows.
    QTreeWidget::paintEvent (event);
    QPainter painter (viewport ());
    if (topLevelItemCount () == 0)
    {
        constexpr int margin = 12;
        painter.setPen (platform::systemColor (platform::SystemColor::SecondText));
        painter.drawText (viewport ()->rect ().adjusted (margin, margin, -margin, -margin),
                          Qt::AlignHCenter | Qt::TextWordWrap, note);
    }
    if (!insertItem_.isValid ())
        return;
    const QRect place = visualItemRect (itemFromIndex (insertItem_));
    // Two pixels high. For a row from 27 to 53, the line behind it fills 52 and 53, the one in
    // front 26 and 27. In front of a row at the upper edge only one of the two is seen.
    painter.fillRect (place.left (), insertBehind_ ? place.bottom () - 1 : place.top () - 1, place.width (), 2,
                      platform::systemColor (platform::SystemColor::Accent));
}
