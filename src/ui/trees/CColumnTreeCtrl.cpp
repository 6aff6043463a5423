#include "ui/trees/CColumnTreeCtrl.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "platform/ui/UiKeys.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "settings/CwReg.h"
#include "ui/state/CuTreeView.h"
#include "ui/state/CuWindowState.h"

#include <QGuiApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace
{
constexpr int firstColumnMinimum = 100, usualWidth = 100;

std::string storedText (std::string_view key, const char* name)
{
    const CuMsgSuppress quiet;
    return CwReg::GetString (key, name).value_or ("");
}
}

CColumnTreeCtrl::CColumnTreeCtrl (QWidget* parent, bool hasGrid, bool isSortable)
    : UiTree (parent), hasGrid_ (hasGrid), isSortable_ (isSortable)
{
    setHeaderHidden (false);
    setExpandsOnDoubleClick (false);
    header ()->setStretchLastSection (false);
    setHeaderClickable (isSortable);
    header ()->setSectionsMovable (false);
    setColumnCount (0);

    selected = [this] (UiTreeItem*) { OnSelectionChanged (); };
    expanded = [this] (UiTreeItem& item, bool open) { OnItemExpanded (item, open); };
    connect (header (), &QHeaderView::sectionClicked, this, &CColumnTreeCtrl::SortBy);
    connect (header (), &QHeaderView::sectionResized, this, &CColumnTreeCtrl::KeepFirstColumn);
    disconnect (header (), &QHeaderView::sectionHandleDoubleClicked, this, nullptr); // which looks at open items only
    connect (header (), &QHeaderView::sectionHandleDoubleClicked, this, &CColumnTreeCtrl::AutoSizeColumn);
}

int CColumnTreeCtrl::CountColumns () const
{
    return header ()->count ();
}

void CColumnTreeCtrl::InsertColumn (int place, std::string_view title, Qt::Alignment alignment, int width)
{
    const int last = CountColumns ();
    setColumnCount (last + 1);
    QTreeWidgetItem& titles = *headerItem ();
    for (int column = last; column > place; --column)
    {
        titles.setText (column, titles.text (column - 1));
        titles.setTextAlignment (column, Qt::Alignment::fromInt (titles.textAlignment (column - 1)));
        header ()->resizeSection (column, header ()->sectionSize (column - 1));
    }
    titles.setText (place, platform::toQt (title));
    titles.setTextAlignment (place, alignment | Qt::AlignVCenter);
    header ()->resizeSection (place, width);
    UpdateSortIndicator ();
    UpdateGuarded ();
}

void CColumnTreeCtrl::SetColumnWidths (std::span<const int> widths, bool onlyEnlarge)
{
    const int count = std::min (CountColumns (), static_cast<int> (widths.size ()));
    for (int column = 0; column < count; ++column)
        if (!onlyEnlarge || widths[column] > header ()->sectionSize (column))
            header ()->resizeSection (column, widths[column]);
}

void CColumnTreeCtrl::AutoSizeColumn (int column)
{
    if (root ())
        header ()->resizeSection (column, std::max (widthOfTexts (column), header ()->sectionSizeHint (column)));
}

// Only the user's mouse is held back; a width that the program sets is meant so.
void CColumnTreeCtrl::KeepFirstColumn (int column, int oldWidth, int newWidth)
{
    if (column == 0 && newWidth < firstColumnMinimum && oldWidth >= firstColumnMinimum &&
        QGuiApplication::mouseButtons () & Qt::LeftButton)
        header ()->resizeSection (0, oldWidth);
}

void CColumnTreeCtrl::SortBy (int column)
{
    if (!isSortable_)
        return;
    sortColumn_ = column + 1 == std::abs (sortColumn_) ? -sortColumn_ : column + 1;
    UpdateSortIndicator ();
    OnSortRequested ();
}

void CColumnTreeCtrl::UpdateSortIndicator ()
{
    if (!isSortable_)
        return;
    header ()->setSortIndicatorShown (true);
    header ()->setSortIndicator (std::abs (sortColumn_) - 1,
                                 sortColumn_ < 0 ? Qt::DescendingOrder : Qt::AscendingOrder);
}

void CColumnTreeCtrl::SetFullRowSelect (bool on)
{
    isFullRow_ = on;
    viewport ()->update ();
}

void CColumnTreeCtrl::SetExpandButtons (bool on)
{
    hasButtons_ = on;
    viewport ()->update ();
}

void CColumnTreeCtrl::drawBranches (QPainter* painter, const QRect& place, const QModelIndex& index) const
{
    if (hasButtons_)
        UiTree::drawBranches (painter, place, index);
    else if (selectionModel ()->isSelected (index) && isFullRow_)
        painter->fillRect (place, palette ().highlight ());
}

CColumnTreeCtrl::Place CColumnTreeCtrl::HitTest (QPoint place) const
{
    const Hit found = hit (viewport ()->mapFrom (this, place));
    if (found.part != Part::Label && found.part != Part::RightOfLabel)
        return {found.item, found.part, 0};
    return {found.item, Part::Label, found.column};
}

bool CColumnTreeCtrl::SaveState (std::string_view key) const
{
    std::string widths;
    for (int column = 0; column < CountColumns (); ++column)
        widths += (column ? "|" : "") + std::to_string (header ()->sectionSize (column));
    const bool areColumnsSaved = CuRegSetStr (key, "Columns", widths);
    CuStuff::TreeSaveState (*this, nullptr, key,
                            CuStuff::SaveExpanded | CuStuff::SaveSelected | CuStuff::SaveFirstVisible |
                                CuStuff::SaveScrollPosition);
    return (!isSortable_ || CuRegSetStr (key, "SortColumn", std::to_string (sortColumn_))) && areColumnsSaved;
}

CColumnTreeCtrl::Loaded CColumnTreeCtrl::LoadState (std::string_view key)
{
    Loaded loaded {CuStuff::TreeRestoreState (*this, nullptr, key)};
    const std::string columns = storedText (key, "Columns");
    loaded.areColumnsFound = !columns.empty ();
    std::vector<int> widths (CountColumns (), usualWidth);
    if (loaded.areColumnsFound)
    {
        widths.clear ();
        for (const std::string& width : CuSplit (columns, '|'))
            widths.push_back (static_cast<int> (std::clamp<std::int64_t> (CuStrToSInt64 (width), 0, 10'000)));
    }
    SetColumnWidths (widths);
    if (isSortable_)
    {
        const std::int64_t column = CuStrToSInt64 (storedText (key, "SortColumn"));
        sortColumn_ = column == 0 || std::abs (column) > CountColumns () ? 1 : static_cast<int> (column);
        UpdateSortIndicator ();
    }
    UpdateGuarded ();
    return loaded;
}

void CColumnTreeCtrl::UpdateGuarded ()
{
    if (std::exchange (isUpdating_, true))
        return;
    OnUpdateLayout ();
    isUpdating_ = false;
}

void CColumnTreeCtrl::chooseColors (const UiTreeItem& item, bool isSelected, QColor& text, QColor& background) const
{
    UiTree::chooseColors (item, isSelected, text, background);
    GetItemTextColor (item, isSelected, text);
    GetItemBkColor (item, isSelected, background);
}

void CColumnTreeCtrl::drawRow (QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    UiTree::drawRow (painter, option, index);
    const bool hasRing = hasFocus () && index.siblingAtColumn (0) == currentIndex ().siblingAtColumn (0);
    if (!hasGrid_ || hasRing || CountColumns () == 0)
        return;
    const QColor line = platform::systemColor (platform::SystemColor::Grid);
    int right = 0;
    for (int column = 0; column < CountColumns (); ++column)
    {
        right = header ()->sectionViewportPosition (column) + header ()->sectionSize (column);
        painter->fillRect (right - 1, option.rect.top (), 1, option.rect.height (), line);
    }
    painter->fillRect (0, option.rect.bottom (), right, 1, line);
}

void CColumnTreeCtrl::focusInEvent (QFocusEvent* event)
{
    tellAfter ([this, event] { UiTree::focusInEvent (event); });
    if (current ()) // which the toolkit may have chosen just now, without showing it
        current ()->setSelected (true);
    OnChildSetFocus ();
}

void CColumnTreeCtrl::keyPressEvent (QKeyEvent* event)
{
    const int key = platform::keyNumber (*event);
    const Qt::KeyboardModifiers modifiers = event->modifiers ();
    const bool isReturn = event->key () == Qt::Key_Return || event->key () == Qt::Key_Enter;

    // Arrow keys with Ctrl belong to whoever listens; the tree does not scroll.
    const bool isArrow = event->key () == Qt::Key_Up || event->key () == Qt::Key_Down;
    if (isArrow && modifiers & Qt::ControlModifier)
        event->accept ();
    else
        tellAfter ([this, event] { UiTree::keyPressEvent (event); });

    const bool isOfDialog = isReturn || event->key () == Qt::Key_Escape || event->key () == Qt::Key_Tab ||
                            event->key () == Qt::Key_Backtab || event->key () == Qt::Key_Alt ||
                            (modifiers & (Qt::AltModifier | Qt::ControlModifier)) == Qt::AltModifier;
    if (key && !isOfDialog)
        OnKeyPressed (key, modifiers);
}

// The item that a click at this place means.
UiTreeItem* CColumnTreeCtrl::LabelAt (QPoint place, Part* part) const
{
    const Hit found = hit (place);
    if (part)
        *part = found.part;
    switch (found.part)
    {
    case Part::Button: return hasButtons_ ? found.item : nullptr;
    case Part::Mark:
    case Part::Icon: return found.item;
    case Part::Label: return isFullRow_ || found.column == 0 ? found.item : nullptr;
    case Part::RightOfLabel: return isFullRow_ ? found.item : nullptr;
    case Part::Nowhere: break;
    }
    return nullptr;
}

void CColumnTreeCtrl::mousePressEvent (QMouseEvent* event)
{
    pressed_ = QModelIndex ();
    if (event->button () != Qt::LeftButton)
        return;
    Part part = Part::Nowhere;
    pressPlace_ = event->position ().toPoint ();
    UiTreeItem* const item = LabelAt (pressPlace_, &part);
    if (!item)
        return;
    const QPersistentModelIndex index = pressed_ = indexFromItem (item);
    setCurrentItem (item);
    if (!index.isValid ()) // whoever heard of it may have removed the item
        return;
    if (part == Part::Button)
        CuStuff::TreeExpandNode (*this, *item, CuStuff::TreeAction::Toggle);
    else if (part == Part::Mark)
        OnStateIconClick (*item);
}

void CColumnTreeCtrl::mouseDoubleClickEvent (QMouseEvent* event)
{
    UiTreeItem* const item = event->button () == Qt::LeftButton ? LabelAt (event->position ().toPoint ()) : nullptr;
    if (!item)
        return;
    const QPersistentModelIndex index = indexFromItem (item);
    setCurrentItem (item);
    if (index.isValid () && OnItemDoubleClick (*item) && index.isValid ())
        CuStuff::TreeExpandNode (*this, *item, CuStuff::TreeAction::Toggle);
}

void CColumnTreeCtrl::mouseMoveEvent (QMouseEvent* event)
{
    const QPoint place = event->position ().toPoint ();
    const QPoint inTree = viewport ()->mapTo (this, place);
    if (!(event->buttons () & Qt::LeftButton))
    {
        OnDragLost ();
        return UiTree::mouseMoveEvent (event); // for the look of what is below the mouse
    }
    const QPoint way = place - pressPlace_;
    if (pressed_.isValid () && std::max (std::abs (way.x ()), std::abs (way.y ())) > platform::metrics::drag)
    {
        const QPersistentModelIndex item = std::exchange (pressed_, QModelIndex ());
        OnBeginDrag (static_cast<UiTreeItem&> (*itemFromIndex (item)), inTree);
    }
    OnDragMove (inTree);
}

void CColumnTreeCtrl::mouseReleaseEvent (QMouseEvent* event)
{
    pressed_ = QModelIndex ();
    if (event->button () == Qt::LeftButton)
        OnDragEnd (viewport ()->mapTo (this, event->position ().toPoint ()));
}

void CColumnTreeCtrl::resizeEvent (QResizeEvent* event)
{
    UiTree::resizeEvent (event);
    UpdateGuarded ();
}
