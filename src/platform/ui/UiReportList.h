// Lists with columns, check boxes and a mark that shows by which column they are sorted. Flat trees, so that pictures,
// marks and data work as there.
#pragma once

#include "platform/ui/UiTree.h"

#include <span>

class UiReportList : public UiTree
{
public:
    explicit UiReportList (QWidget* parent = nullptr);

    void setColumns (std::span<const std::string> titles);

    UiTreeItem* add (std::string_view text, int image = 0) { return insert (nullptr, text, image); }
    int count () const { return topLevelItemCount (); }
    int indexOf (const UiTreeItem* item) const;

    // Past its neighbour in front (-1) or behind (1). False where there is none.
    bool moveRow (const UiTreeItem& row, int step);

    // Boxes in front of the first column.
    void setCheckable (bool on);
    void setChecked (UiTreeItem& item, bool on);
    bool isChecked (const UiTreeItem& item) const;

    // Which column is marked as sorted; -1: none. The list itself is sorted by `sort` only.
    void setSortMark (int column, bool descending);
    int sortColumn () const noexcept { return sortColumn_; }
    bool isDescending () const noexcept { return isDescending_; }
    void sort (const std::function<bool (const UiTreeItem&, const UiTreeItem&)>& before)
    {
        sortChildren (nullptr, before);
    }

    std::function<void (int column)> headerClicked;
    std::function<void (UiTreeItem& item)> checkChanged;

private:
    int sortColumn_ = -1;
    bool isDescending_ = false;
};
