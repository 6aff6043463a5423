/*
 * Makes a flat list with columns out of a tree: no branches, no indentation, rows at the top
 * level. Clicks on titles and boxes are passed on through headerClicked and checkChanged. The sort
 * mark is a sign only and moves no rows; whoever handles headerClicked decides about the order.
 */
#include "platform/ui/UiReportList.h"

#include "platform/ui/icons.h"
#include "platform/ui/text.h"

#include <QHeaderView>

namespace
{
// Marks of lists with boxes.
constexpr int unchecked = 1, checked = 2;
constexpr int uncheckedIcon = 2361, checkedIcon = 2340;
}

UiReportList::UiReportList (QWidget* parent) : UiTree (parent)
{
    setRootIsDecorated (false);
    setItemsExpandable (false);
    setIndentation (0);
    canUnselect = true;
    connect (header (), &QHeaderView::sectionClicked, this,
             [this] (int column)
             {
                 setSortMark (sortColumn_, isDescending_); // the toolkit has moved it on its own
                 if (headerClicked)
                     headerClicked (column);
             });
}

void UiReportList::setColumns (std::span<const std::string> titles)
{
    QStringList names;
    for (const std::string& title : titles)
        names.append (platform::toQt (title));
    setColumnCount (static_cast<int> (names.size ()));
    setHeaderLabels (names);
    setHeaderHidden (false);
    setHeaderClickable (true);
}

int UiReportList::indexOf (const UiTreeItem* item) const
{
    // -1 for null, for an item below another one and for one of another tree.
    return item && !item->parent () && item->treeWidget () == this ? placeOf (*item) : -1;
}

bool UiReportList::moveRow (const UiTreeItem& row, int step)
{
    const int place = indexOf (&row), target = place + step;
    if (target < 0 || target >= count ())
        return false;
    std::vector<UiTreeItem*> rows;
    for (int i = 0; i < count (); ++i)
        rows.push_back (root (i));
    // With rows A, B, C and step 1 for B, places 1 and 2 are swapped, and A, C, B is handed over
    // as the new order.
    std::swap (rows[place], rows[target]);
    setChildOrder (nullptr, rows);
    return true;
}

void UiReportList::setCheckable (bool on)
{
    marks.clear ();
    markStates = {-1, Qt::Unchecked, Qt::Checked};
    markClicked = nullptr;
    if (!on)
        return;
    // The place in this list is the item's mark: 0 has no picture, 1 is unchecked, 2 checked.
    // markStates follows the same order.
    marks = {QIcon (), platform::iconOf (uncheckedIcon), platform::iconOf (checkedIcon)};
    markClicked = [this] (UiTreeItem& item)
    {
        setChecked (item, !isChecked (item));
        if (checkChanged)
            checkChanged (item);
    };
}

void UiReportList::setChecked (UiTreeItem& item, bool on)
{
    // The click handler above calls checkChanged after this; this function does not call it
    // itself.
    setMark (item, on ? checked : unchecked);
}

bool UiReportList::isChecked (const UiTreeItem& item) const
{
    return item.mark == checked;
}

void UiReportList::setSortMark (int column, bool descending)
{
    // Kept even for -1, since the constructor's click handler puts the mark back to these values.
    sortColumn_ = column;
    isDescending_ = descending;
    header ()->setSortIndicatorShown (column >= 0);
    if (column >= 0)
        header ()->setSortIndicator (column, descending ? Qt::DescendingOrder : Qt::AscendingOrder);
}
