// What dialogs do with combo boxes and report lists: choosing by text, recent entries, the column by which a list is
// sorted.
#pragma once

#include <string_view>

class QComboBox;
class UiReportList;

namespace CuStuff
{
// Moves the text that was entered to the top of the list, which keeps `maximum` entries.
void ComboAddRecent (QComboBox& box, int maximum);

// False, and nothing is selected, where no entry fits.
bool ComboSelectByText (QComboBox& box, std::string_view text);

// Marks the column by which a list is sorted, in place of one that there is not the first. A click on its title turns
// the order of the column that is marked already; others begin with the ascending one. Gives the column.
int ListViewSetSortColumn (UiReportList& list, int column, bool isClick);
}
