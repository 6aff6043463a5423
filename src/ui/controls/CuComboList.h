// What dialogs do with combo boxes and report lists: choosing by text or data, recent entries, columns.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

class QComboBox;
class UiReportList;
class UiTreeItem;

namespace CuStuff
{
// Moves the text that was entered to the top of the list, which keeps `maximum` entries.
void ComboAddRecent (QComboBox& box, int maximum);

// False, and nothing is selected, where no entry fits.
bool ComboSelectByData (QComboBox& box, std::int64_t value);
bool ComboSelectByText (QComboBox& box, std::string_view text);

// The given columns, or the only one, share what the others leave of the width; each gets 50 pixels at least.
void ListViewSizeColumns (UiReportList& list, std::span<const int> columns = {});

// Marks the column by which a list is sorted, in place of one that there is not the first. A click on its title turns the
// order of the column that is marked already; others begin with the ascending one. Gives the column.
int ListViewSetSortColumn (UiReportList& list, int column, bool isClick);

// The selection moves to a neighbour.
void ListViewDeleteItem (UiReportList& list, UiTreeItem& item);
}
