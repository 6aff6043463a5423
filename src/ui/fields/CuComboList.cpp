/*
 * Keeps the current text of a combo box at the top of its recent entries, selects an entry by its
 * text, and marks the sort column of a report list.
 */
#include "ui/fields/CuComboList.h"

#include "base/CuStr.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/text.h"

#include <QComboBox>
#include <QLineEdit>

#include <algorithm>

void CuStuff::ComboAddRecent (QComboBox& box, int maximum)
{
    const QString text = box.currentText ();
    if (text.isEmpty () || maximum <= 0)
        return;
    const QLineEdit* const edit = box.lineEdit ();
    // Kept because the new current entry resets the field; the start is -1 where nothing is
    // selected, and then nothing is restored.
    const int start = edit ? edit->selectionStart () : -1, length = edit ? edit->selectionLength () : 0;

    // Case is ignored, so a new spelling replaces the old one, which the insertion has moved down
    // by one.
    const int place = box.findText (text, Qt::MatchFixedString);
    box.insertItem (0, text);
    box.setCurrentIndex (0);
    if (place >= 0) // only now: the field would lose its text with the current entry
        box.removeItem (place + 1);
    while (box.count () > maximum)
        box.removeItem (box.count () - 1);
    if (start >= 0)
        box.lineEdit ()->setSelection (start, length);
}

bool CuStuff::ComboSelectByText (QComboBox& box, std::string_view text)
{
    int place = 0;
    while (place < box.count () && !CuStrIEqual (platform::fromQt (box.itemText (place)), text))
        ++place;
    box.setCurrentIndex (place < box.count () ? place : -1);
    return box.currentIndex () >= 0;
}

int CuStuff::ListViewSetSortColumn (UiReportList& list, int column, bool isClick)
{
    if (column < 0 || column >= list.columnCount ())
        column = 0;
    // A click on the sorted column turns the order round, another column starts ascending, and
    // without a click the order stays.
    list.setSortMark (column, column == list.sortColumn () && list.isDescending () != isClick);
    return column;
}
