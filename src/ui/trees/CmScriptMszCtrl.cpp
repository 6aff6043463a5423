#include "ui/trees/CmScriptMszCtrl.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "platform/ui/UiMenu.h"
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

// What stands behind an item: cells that suit the type of their column sort by their value, before all others.
struct Entry
{
    int number;
    std::vector<std::optional<CwSValue>> cells;
};

const Entry& entryOf (const UiTreeItem& item)
{
    return std::any_cast<const Entry&> (item.data);
}

std::optional<std::string> textOf (const CwSValue& value)
{
    CwSValue text;
    if (!text.CopyFrom (value, CwSCopyFor::ThisThread) || !CwSValue::ConvertToType (0, text, CwSType::String))
        return std::nullopt;
    return std::string (text.GetString ());
}

std::optional<CwSValue> typedCell (const CwSValue& cell, CwSTypeDesc elementType, std::int64_t columnType)
{
    CwSValue value;
    if (!value.CopyFrom (cell, CwSCopyFor::ThisThread))
        return std::nullopt;
    if (cell.HasType (elementType) && columnType == static_cast<std::int64_t> (elementType.Type ()))
        return value;
    const auto type = static_cast<CwSType> (columnType);
    if (IsRefTypeCode (type) || !CwSValue::ConvertToType (ConvParseText, value, type))
        return std::nullopt;
    return value;
}

int compareCells (const std::optional<CwSValue>& a, const std::optional<CwSValue>& b, bool isDescending)
{
    if (!a || !b)
        return b.has_value () - a.has_value ();
    const int order = a->Compare (*b).value_or (0);
    return isDescending ? -order : order;
}
}

CmScriptMszCtrl::CmScriptMszCtrl (QWidget* parent) : UiReportList (parent)
{
    headerClicked = [this] (int column) { SortByColumn (column, true); };
    checkChanged = [this] (UiTreeItem&) { OnContentChanged (true); };
    selected = [this] (const UiTreeItem*)
    {
        if (!isMultiple_ && !isFilling_)
            OnContentChanged (false);
    };
    connect (this, &QTreeWidget::itemDoubleClicked, this,
             [this]
             {
                 if (!isMultiple_)
                     OnDblClkAction ();
             });
}

CmScriptMszCtrl::~CmScriptMszCtrl ()
{
    selected = nullptr;
    SaveColumns ();
}

void CmScriptMszCtrl::SaveColumns () const
{
    if (columnKey_.empty ())
        return;
    const CuMsgSuppress quiet;
    CuStuff::ListViewSaveColumns (*this, columnKey_);
    if (sortColumn () >= 0)
        CwReg::WriteValue (columnKey_, "SortCol",
                           CwRegValue::FromNumber (static_cast<std::uint32_t> (sortColumn ())));
}

void CmScriptMszCtrl::Begin (std::uint64_t options, int minimum, int count, std::string_view columnKey)
{
    SaveColumns ();
    columnKey_ = columnKey;
    isMultiple_ = options & Multiple;
    isSortable_ = options & Sortable;
    minimum_ = std::clamp (minimum, 0, isMultiple_ ? count : 1);
    clear ();
    setCheckable (isMultiple_);
}

bool CmScriptMszCtrl::Fill (const CwSList& texts, std::uint64_t options, int minimum)
{
    isFilling_ = true;
    Begin (options, minimum, static_cast<int> (texts.GetCount ()), {});
    setHeaderHidden (true);
    std::vector<std::pair<std::string, int>> rows;
    for (const CwSValue& value : texts.Values ())
    {
        auto text = textOf (value);
        if (!text)
            return isFilling_ = false;
        rows.emplace_back (std::move (*text), static_cast<int> (rows.size ()) + 1);
    }
    if (isSortable_)
        std::ranges::stable_sort (rows,
                                  [] (const auto& a, const auto& b) { return CuStrICmp (a.first, b.first) < 0; });
    for (const auto& [text, number] : rows)
    {
        UiTreeItem* const item = add (text);
        item->data = Entry {number, {}};
        setChecked (*item, false);
    }
    isFilling_ = false;
    return true;
}

bool CmScriptMszCtrl::Fill (const CwSTable& table, std::uint64_t options, int minimum, std::string_view columnKey)
{
    isFilling_ = true;
    Begin (options, minimum, static_cast<int> (table.GetRowCount ()), columnKey);
    const int columns = static_cast<int> (table.GetColumnCount ());
    std::vector<std::string> titles;
    std::vector<std::int64_t> types;
    for (int column = 0; column < columns; ++column)
    {
        titles.push_back (table.GetColumnTitle (column).value_or (""));
        types.push_back (table.GetColumnType (column).value_or (0));
    }
    setColumns (titles);
    setHeaderClickable (isSortable_);

    std::vector<std::string> longest (titles.size ());
    const CwSTypeDesc elementType = table.GetValueType ().GetElementType ();
    for (std::int64_t row = 0; row < table.GetRowCount (); ++row)
    {
        Entry entry {static_cast<int> (row) + 1, {}};
        entry.cells.reserve (static_cast<std::size_t> (columns));
        auto fresh = std::make_unique<UiTreeItem> (); // complete before the list looks at it
        int column = 0;
        for (const CwSValue& cell : table.Row (row))
        {
            const auto text = textOf (cell);
            if (!text)
                return isFilling_ = false;
            fresh->setText (column, *text);
            if (std::string& known = longest[static_cast<std::size_t> (column)]; text->size () > known.size ())
                known = *text;
            const CuMsgSuppress quiet;
            entry.cells.push_back (typedCell (cell, elementType, types[static_cast<std::size_t> (column)]));
            ++column;
        }
        fresh->data = std::move (entry);
        setChecked (*insert (nullptr, std::move (fresh)), false);
    }

    for (int column = 0; column < columns; ++column)
    {
        resizeColumnToContents (column); // which looks at the first rows only
        const int width = CuStuff::TextWidth (longest[static_cast<std::size_t> (column)], font ()) + besideText +
                          (column == 0 ? boxWidth : 0);
        setColumnWidth (column, std::clamp (std::max (columnWidth (column), width), narrowest, widest));
    }
    int sortedBy = sortColumn ();
    if (!columnKey_.empty ())
    {
        const CuMsgSuppress quiet;
        CuStuff::ListViewLoadColumns (*this, columnKey_);
        const auto stored = CwReg::GetUInt32 (columnKey_, "SortCol");
        if (stored && *stored < static_cast<std::uint32_t> (columns))
            sortedBy = static_cast<int> (*stored);
    }
    SortByColumn (sortedBy, false);
    isFilling_ = false;
    return true;
}

void CmScriptMszCtrl::SortByColumn (int column, bool isClick)
{
    if (!isSortable_ || isHeaderHidden ())
        return;
    column = CuStuff::ListViewSetSortColumn (*this, column, isClick);

    // Rows that are equal there are told apart by the other columns.
    const CuMsgSuppress quiet;
    const auto order = [this, column] (const UiTreeItem& a, const UiTreeItem& b)
    {
        const auto &first = entryOf (a).cells, &second = entryOf (b).cells;
        const auto at = static_cast<std::size_t> (column);
        int result = compareCells (first[at], second[at], isDescending ());
        for (std::size_t other = 0; result == 0 && other < first.size (); ++other)
            if (other != at)
                result = compareCells (first[other], second[other], isDescending ());
        return result < 0;
    };
    sort (order);
}

void CmScriptMszCtrl::SetSelection (const CwSList& numbers)
{
    const CuMsgSuppress quiet;
    std::vector<bool> isMarked (static_cast<std::size_t> (count ()) + 1);
    bool isFirst = true;
    for (const CwSValue& value : numbers.Values ())
    {
        const std::int64_t number = value.GetInteger ();
        if (std::exchange (isFirst, false) && number == -1)
            isMarked.assign (isMarked.size (), true);
        else if (number > 0 && number <= count ())
            isMarked[static_cast<std::size_t> (number)] = true;
    }
    isFilling_ = true;
    for (int i = 0; i < count (); ++i)
    {
        const bool isWanted = isMarked[static_cast<std::size_t> (entryOf (*root (i)).number)];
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
    for (int i = 0; i < count (); ++i)
        if (isMultiple_ ? isChecked (*root (i)) : root (i)->isSelected ())
        {
            numbers.Add (CwSValue::Integer (entryOf (*root (i)).number));
            ++chosen;
        }
    if (chosen >= minimum_)
        return {};
    if (!ownMessage.empty ())
        return std::string (ownMessage);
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
                              return column >= 0 && column < columnCount () &&
                                     CuStrIStr (item.text (column), part) != std::string::npos;
                          });
    };
    CuFindCursor at (count (), start, indexOf (current ()), flags);
    clearSelection ();
    for (; !at.IsDone (); at.Next ())
        if (at.Tests () && matches (*root (at.Position ())))
            return setCurrentItem (root (at.Position ()));
}

void CmScriptMszCtrl::CheckAll (bool on)
{
    for (int i = 0; i < count (); ++i)
        setChecked (*root (i), on);
    OnContentChanged (true);
}

// The menu of the keyboard opens at the corner, as in all lists.
void CmScriptMszCtrl::contextMenuEvent (QContextMenuEvent* event)
{
    if (!isMultiple_)
        return;
    const bool isMouse = event->reason () == QContextMenuEvent::Mouse;
    if (UiTreeItem* const item = isMouse ? hit (event->pos ()).item : nullptr)
        setCurrentItem (item);
    UiMenu menu (this);
    menu.add (checkAllCommand, CuPickText ({"&Alle auswählen", "&Select all"}));
    menu.add (uncheckAllCommand, CuPickText ({"&Keinen auswählen", "&Deselect all"}));
    const int command = menu.track (isMouse ? event->globalPos () : viewport ()->mapToGlobal (QPoint (8, 8)));
    if (command != 0)
        CheckAll (command == checkAllCommand);
}
