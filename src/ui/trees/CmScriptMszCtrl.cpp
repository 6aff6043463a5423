/*
 * Shows texts or the rows of a table as a list in which the user selects one entry or checks
 * several. Both ways of filling start with Begin, copy the cells row by row into `cells_`, and end
 * in Show, which creates the rows in the sequence that Order works out. An entry is a number from
 * 1 that stays with its cells however the rows are sorted; selections are given and returned as
 * such numbers, not as places. The rows hold no text but read it from `cells_`, so they have to go
 * before the cells do. While `isFilling_` is set, changes of the selection are not reported.
 */
#include "ui/trees/CmScriptMszCtrl.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuSort.h"
#include "base/CuStr.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/text.h"
#include "script/value/CwSList.h"
#include "script/value/CwSTable.h"
#include "settings/CwReg.h"
#include "ui/fields/CuComboList.h"
#include "ui/state/CuWindowState.h"
#include "ui/windows/CuWindow.h"

#include <QContextMenuEvent>
#include <QHeaderView>

#include <algorithm>
#include <numeric>
#include <optional>

namespace
{
constexpr int checkAllCommand = 2504, uncheckAllCommand = 2505;
constexpr int narrowest = 100, widest = 300, besideText = 12, boxWidth = 24;

// What people read, as a STRING.
std::optional<CwSValue> textOf (const CwSValue& value)
{
    // Converts a copy, since ConvertToType changes the value it is given and the cell has to keep
    // its type for sorting.
    CwSValue text;
    if (!text.CopyFrom (value, CwSCopyFor::ThisThread) || !CwSValue::ConvertToType (0, text, CwSType::String))
        return std::nullopt;
    return text;
}

// The value to sort a cell by, in the type of its column. If cells and column share a type, the
// cell serves as it is; otherwise a copy is parsed, so that the texts "9" and "10" in a column of
// integers sort as numbers. Reference types and failed conversions give nothing.
std::optional<CwSValue> typedCell (const CwSValue& cell, CwSTypeDesc cellType, std::int64_t columnType)
{
    if (cell.HasType (cellType) && columnType == static_cast<std::int64_t> (cellType.Type ()))
        return cell;
    CwSValue value;
    const auto type = static_cast<CwSType> (columnType);
    if (IsRefTypeCode (type) || !value.CopyFrom (cell, CwSCopyFor::ThisThread) ||
        !CwSValue::ConvertToType (ConvParseText, value, type))
        return std::nullopt;
    return value;
}
}

class CmScriptMszCtrl::Row : public UiTreeItem
{
public:
    Row (const CmScriptMszCtrl& list, int number) : entry (number), list_ (list) {}

    QVariant data (int column, int role) const override
    {
        // Only the text is made here, each time it is asked for; the base class answers for the
        // other roles.
        if (role != Qt::DisplayRole)
            return UiMarkedItem::data (column, role);
        // Runs whenever the view needs the text, so a cell that cannot be converted shows as empty
        // instead of raising a message.
        const CuMsgSuppress quiet;
        const std::optional<CwSValue> text = textOf (list_.Cell (entry, column));
        return text ? platform::toQt (text->GetString ()) : QString ();
    }

    // Counts from 1 and never changes, while the place of the row does.
    const int entry;

private:
    const CmScriptMszCtrl& list_;
};

// What an entry is sorted by. A cell that does not suit the type of its column has no value, and stands behind all
// others.
struct CmScriptMszCtrl::Key
{
    int entry;
    // Holds the cell of the column being sorted by at the moment; Sort overwrites it for each
    // further column.
    std::optional<CwSValue> value {};

    int Compare (const Key& other, bool isDescending) const
    {
        // Gives 1 if only this one lacks a value, -1 if only the other does, and 0 if both do. The
        // direction is left out on purpose, so that such entries stand last when descending too.
        if (!value || !other.value)
            return other.value.has_value () - value.has_value ();
        // Values that cannot be compared count as equal, which leaves the decision to the next
        // column.
        const int order = value->Compare (*other.value).value_or (0);
        return isDescending ? -order : order;
    }
};

CmScriptMszCtrl::CmScriptMszCtrl (QWidget* parent) : UiReportList (parent)
{
    headerClicked = [this] (int column) { SortByColumn (column); };
    checkChanged = [this] (UiTreeItem&) { OnContentChanged (true); };
    connect (this, &QTreeWidget::itemSelectionChanged, this,
             [this]
             {
                 if (!isMultiple_ && !isFilling_)
                     OnContentChanged (false);
             });
    connect (this, &QTreeWidget::itemDoubleClicked, this,
             [this]
             {
                 if (!isMultiple_)
                     OnDblClkAction ();
             });
}

CmScriptMszCtrl::~CmScriptMszCtrl ()
{
    // Keeps a change of the selection during clear from reaching OnContentChanged while the object
    // is going away.
    isFilling_ = true;
    SaveColumns ();
    clear (); // the rows read what is destroyed before them
}

void CmScriptMszCtrl::SaveColumns () const
{
    if (columnKey_.empty ())
        return;
    const CuMsgSuppress quiet;
    CuStuff::ListViewSaveColumns (*this, columnKey_);
    // The registry value is unsigned, so a negative column, which means that there is none, must
    // not be written.
    if (sortColumn () >= 0)
        CwReg::SetUInt32 (columnKey_, "SortCol", sortColumn ());
}

void CmScriptMszCtrl::Begin (std::uint64_t options, int minimum, int count, std::string_view columnKey)
{
    // Has to run before the key is replaced, so that the present columns are kept under the key
    // they belong to.
    SaveColumns ();
    columnKey_ = columnKey;
    isMultiple_ = options & Multiple;
    isSortable_ = options & Sortable;
    // Keeps the minimum within reach: 5 becomes 3 if there are only three entries, and at most 1
    // without multiple selection.
    minimum_ = std::clamp (minimum, 0, isMultiple_ ? count : 1);
    // The rows go before the cells, because Row::data reads `cells_`.
    clear ();
    cells_.clear ();
    setCheckable (isMultiple_);
}

bool CmScriptMszCtrl::Fill (const CwSList& texts, std::uint64_t options, int minimum)
{
    isFilling_ = true;
    Begin (options, minimum, static_cast<int> (texts.GetCount ()), {});
    setHeaderHidden (true);
    setColumnCount (1);
    cellType_ = CwSType::String;
    columnTypes_ = {static_cast<std::int64_t> (CwSType::String)};
    for (const CwSValue& value : texts.Values ())
    {
        auto text = textOf (value);
        // The assignment yields false, so this ends the filling and reports failure at once. Begin
        // has already removed the old rows, and no new ones are shown.
        if (!text)
            return isFilling_ = false;
        cells_.push_back (std::move (*text));
    }
    Show ();
    isFilling_ = false;
    return true;
}

bool CmScriptMszCtrl::Fill (const CwSTable& table, std::uint64_t options, int minimum, std::string_view columnKey)
{
    isFilling_ = true;
    Begin (options, minimum, static_cast<int> (table.GetRowCount ()), columnKey);
    const int columns = static_cast<int> (table.GetColumnCount ());
    std::vector<std::string> titles;
    cellType_ = table.GetValueType ().GetElementType ();
    columnTypes_.clear ();
    for (int column = 0; column < columns; ++column)
    {
        titles.push_back (table.GetColumnTitle (column).value_or (""));
        columnTypes_.push_back (table.GetColumnType (column).value_or (0));
    }
    setColumns (titles);
    setHeaderClickable (isSortable_);

    // The longest text of each column, for the widths below. Cells come row by row, so the
    // remainder gives the column: with three columns, the cell at index 7 belongs to column 1.
    std::vector<CwSValue> longest (titles.size (), CwSValue::String (""));
    cells_.reserve (table.Cells ().size ());
    for (const CwSValue& cell : table.Cells ())
    {
        auto text = textOf (cell);
        // The cell is stored in its own type and not as text, because typedCell needs it for
        // sorting.
        if (!text || !cells_.emplace_back ().CopyFrom (cell, CwSCopyFor::ThisThread))
            return isFilling_ = false;
        if (CwSValue& known = longest[(cells_.size () - 1) % longest.size ()];
            text->GetString ().size () > known.GetString ().size ())
            known = std::move (*text);
    }

    if (isSortable_)
    {
        const CuMsgSuppress quiet;
        // The table may have fewer columns than when the number was stored; one out of range is
        // ignored. This has to come before Show, as Order reads the sort column.
        const auto stored = columnKey_.empty () ? std::nullopt : CwReg::GetUInt32 (columnKey_, "SortCol");
        const bool isKnown = stored && *stored < static_cast<std::uint32_t> (columns);
        CuStuff::ListViewSetSortColumn (*this, isKnown ? static_cast<int> (*stored) : sortColumn (), false);
    }
    Show ();
    for (int column = 0; column < columns; ++column)
    {
        resizeColumnToContents (column); // which looks at the first rows only
        // The first column needs room for the box as well: a text 250 wide gives 250 + 12 + 24 =
        // 286, and one 290 wide gives 326, which is cut to 300.
        const int width = CuStuff::TextWidth (longest[static_cast<std::size_t> (column)].GetString (), font ()) +
                          besideText + (column == 0 ? boxWidth : 0);
        setColumnWidth (column, std::clamp (std::max (columnWidth (column), width), narrowest, widest));
    }
    // Comes last, so that the widths just worked out do not replace the stored ones.
    if (!columnKey_.empty ())
    {
        const CuMsgSuppress quiet;
        CuStuff::ListViewLoadColumns (*this, columnKey_);
    }
    isFilling_ = false;
    return true;
}

void CmScriptMszCtrl::Show ()
{
    QList<QTreeWidgetItem*> rows;
    for (const int entry : Order ())
    {
        auto* const row = new Row (*this, entry);
        if (isMultiple_)
            setChecked (*row, false);
        rows.push_back (row);
    }
    addTopLevelItems (rows);
}

// Entries count from 1 and columns from 0. With three columns, entry 2 and column 1 lead to index
// (2 - 1) * 3 + 1 = 4. Nothing is checked, so both have to be in range.
const CwSValue& CmScriptMszCtrl::Cell (int entry, int column) const
{
    return cells_[static_cast<std::size_t> (entry - 1) * columnTypes_.size () + static_cast<std::size_t> (column)];
}

// The cast relies on Show being what puts rows into the list, all of them of type Row.
int CmScriptMszCtrl::EntryAt (int place) const
{
    return static_cast<const Row*> (root (place))->entry;
}

void CmScriptMszCtrl::SortByColumn (int column)
{
    if (!isSortable_)
        return;
    // Set first, since Order reads the column and the direction from the list.
    CuStuff::ListViewSetSortColumn (*this, column, true);
    std::vector<UiTreeItem*> rows (static_cast<std::size_t> (count ())), sorted;
    // Arranges the existing rows by entry, so that they can be put in a new sequence without being
    // created again. If entries 3, 1, 2 are shown, the first row goes to index 2.
    for (int i = 0; i < count (); ++i)
        rows[static_cast<std::size_t> (EntryAt (i) - 1)] = root (i);
    for (const int entry : Order ())
        sorted.push_back (rows[static_cast<std::size_t> (entry - 1)]);
    setChildOrder (nullptr, sorted);
}

// The entries as they are to stand.
std::vector<int> CmScriptMszCtrl::Order () const
{
    // The divisor is at least 1, so this also works before there are any columns.
    std::vector<int> order (cells_.size () / std::max<std::size_t> (columnTypes_.size (), 1));
    std::iota (order.begin (), order.end (), 1);
    if (!isSortable_ || order.empty ())
        return order;

    // Moves the sort column to the front and keeps the others in sequence: for column 2 of four, 0
    // 1 2 3 becomes 2 0 1 3. Without a sort column, the first one leads.
    std::vector<int> columns (columnTypes_.size ());
    std::iota (columns.begin (), columns.end (), 0);
    const auto first = columns.begin () + std::max (sortColumn (), 0);
    std::rotate (columns.begin (), first, first + 1);
    std::vector<Key> keys;
    keys.reserve (order.size ());
    for (const int entry : order)
        keys.push_back ({entry});
    const CuMsgSuppress quiet;
    Sort (keys, columns);
    std::ranges::transform (keys, order.begin (), &Key::entry);
    return order;
}

// By the first of the columns; entries that are equal there are told apart by the others.
void CmScriptMszCtrl::Sort (std::span<Key> keys, std::span<const int> columns) const
{
    // No column is left to tell these entries apart, so they keep their sequence. This also ends
    // the recursion.
    if (columns.empty ())
        return;
    const int column = columns.front ();
    for (Key& key : keys)
        key.value = typedCell (Cell (key.entry, column), cellType_, columnTypes_[static_cast<std::size_t> (column)]);
    // Has to be stable, so that entries equal in all columns stay in the sequence of their
    // numbers.
    CuStableSort (keys.begin (), keys.end (),
                  [this] (const Key& a, const Key& b) { return a.Compare (b, isDescending ()) < 0; });
    // Finds each run of equal entries and sorts it by the remaining columns. The inner call
    // overwrites the values of its run, which does no harm because the loop goes on behind it,
    // where the values of this column still stand.
    for (auto start = keys.begin (); start != keys.end ();)
    {
        const auto end = std::find_if (start + 1, keys.end (),
                                       [&] (const Key& key) { return start->Compare (key, isDescending ()) != 0; });
        if (end - start > 1)
            Sort ({start, end}, columns.subspan (1));
        start = end;
    }
}

void CmScriptMszCtrl::SetSelection (const CwSList& numbers)
{
    const CuMsgSuppress quiet;
    // One more than there are rows, so that entries can be used as indexes; index 0 stays unused.
    std::vector<bool> isMarked (static_cast<std::size_t> (count ()) + 1);
    bool isFirst = true;
    for (const CwSValue& value : numbers.Values ())
    {
        const std::int64_t number = value.GetInteger ();
        // A -1 means all entries, but only as the first number. Elsewhere it is skipped, like
        // other numbers out of range.
        if (std::exchange (isFirst, false) && number == -1)
            isMarked.assign (isMarked.size (), true);
        else if (number > 0 && number <= count ())
            isMarked[static_cast<std::size_t> (number)] = true;
    }
    isFilling_ = true;
    if (!isMultiple_)
        clearSelection ();
    for (int i = 0; i < count (); ++i)
    {
        // Goes by entry, not by place, as the rows may be sorted. In single mode each wanted row
        // becomes current in turn, so the last one shown remains.
        const bool isWanted = isMarked[static_cast<std::size_t> (EntryAt (i))];
        if (isMultiple_)
            setChecked (*root (i), isWanted);
        else if (isWanted)
            setCurrentItem (root (i));
    }
    isFilling_ = false;
}

std::string CmScriptMszCtrl::GetSelection (CwSList& numbers, std::string_view ownMessage) const
{
    int chosen = 0;
    // Runs by place, so the numbers come in the sequence shown. They are added even if there are
    // too few and a message is returned.
    for (int i = 0; i < count (); ++i)
        if (isMultiple_ ? isChecked (*root (i)) : root (i)->isSelected ())
        {
            numbers.Add (CwSValue::Integer (EntryAt (i)));
            ++chosen;
        }
    if (chosen >= minimum_)
        return {};
    if (!ownMessage.empty ())
        return std::string (ownMessage);
    // Begin limits the minimum to 1 in this mode, so a single wording is enough.
    if (!isMultiple_)
        return std::string (
            CuPickText ({"Bitte wählen Sie einen Eintrag der Liste aus.", "Please select one entry from the list."}));
    return minimum_ == 1 ? std::string (CuPickText ({"Bitte wählen Sie mindestens einen Eintrag der Liste aus.",
                                                     "Please select at least one entry from the list."}))
                         : CuFormat ({"Bitte wählen Sie mindestens [*] Einträge der Liste aus.",
                                      "Please select at least [*] entries from the list."},
                                     minimum_);
}

void CmScriptMszCtrl::FindText (unsigned flags, std::string_view text, std::span<const int> columns, int start,
                                std::span<const CuFindCriterion> criteria)
{
    std::vector<int> all (static_cast<std::size_t> (columnCount ()));
    std::iota (all.begin (), all.end (), 0);
    const auto matches = [&] (const UiTreeItem& item)
    {
        return CuIsFound (text, columns.empty () ? all : columns, criteria,
                          [&] (int column, std::string_view part) {
                              // The caller may name columns that the list does not have; these
                              // match nothing.
                              return column >= 0 && column < columnCount () &&
                                     CuStrIStr (item.text (column), part) != std::string::npos;
                          });
    };
    // A current row that is not selected does not count as a starting point, and -1 is passed
    // instead.
    const UiTreeItem* const from = current (); // which the focus brings along, selected or not
    CuFindCursor at (count (), start, from && from->isSelected () ? indexOf (from) : -1, flags);
    for (; !at.IsDone (); at.Next ())
        if (at.Tests () && matches (*root (at.Position ())))
            return setCurrentItem (root (at.Position ()));
    // Nothing was found, so an earlier hit must not stay selected.
    clearSelection ();
}

void CmScriptMszCtrl::CheckAll (bool on)
{
    for (int i = 0; i < count (); ++i)
        setChecked (*root (i), on);
    // Reported once after all rows are set, so that OnContentChanged sees the final state.
    OnContentChanged (true);
}

// The menu of the keyboard opens at the corner, as in all lists.
void CmScriptMszCtrl::contextMenuEvent (QContextMenuEvent* event)
{
    if (!isMultiple_)
        return;
    const bool isMouse = event->reason () == QContextMenuEvent::Mouse;
    // A click beside the rows, or the keyboard, leaves the current row as it is.
    if (UiTreeItem* const item = isMouse ? hit (event->pos ()).item : nullptr)
        setCurrentItem (item);
    UiMenu menu (this);
    menu.add (checkAllCommand, CuPickText ({"&Alle auswählen", "&Select all"}));
    menu.add (uncheckAllCommand, CuPickText ({"&Keinen auswählen", "&Deselect all"}));
    const int command = menu.track (isMouse ? event->globalPos () : viewport ()->mapToGlobal (QPoint (8, 8)));
    // Zero means that nothing was chosen, and then the marks stay untouched.
    if (command != 0)
        CheckAll (command == checkAllCommand);
}
