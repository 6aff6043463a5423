/*
 * Keeps the cells of a table row after row in one vector, with free_ unused cells before the first
 * row, so that rows can come and go at the top without moving all others. InsertRow, RemoveRow and
 * Clear keep cells_, free_ and rowCount_ in step; free_ is a multiple of the column count.
 * CopyFrom, AdjustColumnCount and ConvertFrom fill their tables through AddRow and thus InsertRow.
 * Titles and column types stay empty until one is set. Format writes the text that ConvertFrom
 * reads.
 */
#include "script/value/CwSTable.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"

#include <algorithm>

namespace
{
constexpr int outOfBounds = 15939;

bool failRow (std::int64_t row)
{
    return CuFail (
        outOfBounds,
        {"Der Zeilen-Index [*] in die Tabelle ist ungültig.", "Row index [*] into the table is out of bounds."},
        row + 1);
}

bool failColumn (int id, std::int64_t column)
{
    return CuFail (
        id,
        {"Der Spalten-Index [*] in die Tabelle ist ungültig.", "Column index [*] into the table is out of bounds."},
        column + 1);
}

// The cell is counted through all rows, from 0: with 3 columns, cell 7 is in row 7 / 3 + 1 = 3 and
// column 7 % 3 + 1 = 2.
bool failCell (int id, std::int64_t cell, std::uint32_t columns, std::string_view type)
{
    return CuFail (id,
                   {"Das Element in Zeile [*], Spalte [*] des Containers kann nicht in einen Wert vom Typ [*] "
                    "konvertiert werden.",
                    "Container element in row [*], column [*] cannot be converted into a value of type [*]."},
                   cell / columns + 1, cell % columns + 1, type);
}
}

// Tests nothing: the caller makes sure that the row exists.
std::span<CwSValue> CwSTable::Row (std::int64_t row) noexcept
{
    return Cells ().subspan (row * GetColumnCount (), GetColumnCount ());
}

std::span<const CwSValue> CwSTable::Row (std::int64_t row) const noexcept
{
    return Cells ().subspan (row * GetColumnCount (), GetColumnCount ());
}

// The address holds until rows are inserted or removed or the table is cleared, as the vector then
// moves or drops its cells.
CwSValue* CwSTable::GetCellAddress (std::int64_t row, std::int64_t column)
{
    if (row < 0 || row >= rowCount_)
        failRow (row);
    else if (column < 0 || column >= GetColumnCount ())
        failColumn (outOfBounds, column);
    else
        return &Row (row)[column];
    return nullptr;
}

bool CwSTable::SetAt (std::int64_t row, std::int64_t column, CwSValue value)
{
    CwSValue* const cell = GetCellAddress (row, column);
    // Converted before it is stored, so a value that does not fit leaves the old one in the cell.
    if (!cell || !CwSValue::ConvertToType (0, value, GetElementType ()))
        return false;
    *cell = std::move (value);
    return true;
}

std::optional<std::int64_t> CwSTable::AddRow (std::span<const CwSValue> values)
{
    return InsertRow (rowCount_, values);
}

std::optional<std::int64_t> CwSTable::InsertRow (std::int64_t position, std::span<const CwSValue> values)
{
    const std::uint32_t columns = GetColumnCount ();
    if (columns < values.size ())
    {
        if (columns == 1)
            CuFail (outOfBounds,
                    {"Die Tabelle enthält nur eine Spalte; eine Zeile mit [*] Spalten kann nicht hinzugefügt werden.",
                     "Table has one column only; a row with [*] columns cannot be added."},
                    values.size ());
        else
            CuFail (outOfBounds,
                    {"Die Tabelle enthält nur [*] Spalten; eine Zeile mit [*] Spalten kann nicht hinzugefügt werden.",
                     "Table has [*] columns only; a row with [*] columns cannot be added."},
                    columns, values.size ());
        return std::nullopt;
    }

    // A copy of its own, converted and filled up with defaults before the table changes: a failure
    // leaves the table as it was, and values may even be a row of this table.
    std::vector<CwSValue> row (values.begin (), values.end ());
    row.reserve (columns);
    for (CwSValue& value : row)
        if (!CwSValue::ConvertToType (0, value, GetElementType ()))
            return std::nullopt;
    while (row.size () < columns)
        row.push_back (CwSValue::Default (GetElementType ()));

    if (position < 0 || position > rowCount_)
    {
        failRow (std::max<std::int64_t> (position - 1, -1));
        return std::nullopt;
    }
    if (position != 0 || rowCount_ == 0)
        cells_.insert (cells_.begin () + free_ + position * columns, std::make_move_iterator (row.begin ()),
                       std::make_move_iterator (row.end ()));
    else
    {
        if (free_ == 0)
        {
            // Room for half as many rows again and one more, so that the next ones at the top need
            // no shift: 10 rows of 3 columns get (1 + 5) * 3 = 18 cells, of which 15 are left
            // after this row.
            const std::size_t room = (1 + rowCount_ / 2) * columns;
            cells_.insert (cells_.begin (), room, CwSValue ());
            free_ = room;
        }
        free_ -= columns;
        std::ranges::move (row, cells_.begin () + free_);
    }
    ++rowCount_;
    return position;
}

bool CwSTable::RemoveRow (std::int64_t row)
{
    if (row < 0 || row >= rowCount_)
        return failRow (row);
    const std::span<CwSValue> cells = Row (row);
    // Kept until the method returns, so whatever the end of a value sets off finds the table in
    // order again, with the row gone.
    const std::vector<CwSValue> removed (std::make_move_iterator (cells.begin ()),
                                         std::make_move_iterator (cells.end ()));
    const auto start = cells_.begin () + free_ + row * GetColumnCount ();
    // A row at the top only adds to the free cells, until these are more than half of the vector:
    // of 30 cells in rows of 3, five removed rows leave 15 free, which stay; the sixth makes 18,
    // and they are erased.
    if (row != 0)
        cells_.erase (start, start + GetColumnCount ());
    else if ((free_ += GetColumnCount ()) > cells_.size () / 2)
    {
        cells_.erase (cells_.begin (), cells_.begin () + free_);
        free_ = 0;
    }
    --rowCount_;
    return true;
}

void CwSTable::Clear () noexcept
{
    // As in RemoveRow, the old cells end only after all fields are reset.
    const std::vector<CwSValue> removed = std::move (cells_);
    cells_.clear ();
    free_ = 0;
    rowCount_ = 0;
    titles_.clear ();
    columnTypes_.clear ();
}

bool CwSTable::CheckColumn (std::int64_t column) const
{
    return (column >= 0 && column < GetColumnCount ()) || failColumn (15942, column);
}

bool CwSTable::SetColumnTitle (std::int64_t column, std::string_view title)
{
    if (!CheckColumn (column))
        return false;
    // There is either no title or one for each column, so the first one set brings empty ones for
    // the others.
    titles_.resize (GetColumnCount ());
    titles_[column] = title;
    return true;
}

std::optional<std::string> CwSTable::GetColumnTitle (std::int64_t column) const
{
    if (!CheckColumn (column))
        return std::nullopt;
    return titles_.empty () ? std::string () : titles_[column];
}

bool CwSTable::SetColumnType (std::int64_t column, std::int64_t code)
{
    if (!CheckColumn (column))
        return false;
    // New places get the type of the elements, which GetColumnType also gives while no column has
    // one of its own.
    columnTypes_.resize (GetColumnCount (), static_cast<std::int64_t> (GetElementType ().Type ()));
    columnTypes_[column] = code;
    return true;
}

std::optional<std::int64_t> CwSTable::GetColumnType (std::int64_t column) const
{
    if (!CheckColumn (column))
        return std::nullopt;
    return columnTypes_.empty () ? static_cast<std::int64_t> (GetElementType ().Type ()) : columnTypes_[column];
}

bool CwSTable::CopyFrom (const CwSTable& source, CwSCopyFor whom, bool copyRows)
{
    // Clear would empty the source too.
    if (&source == this)
        return true;
    // From here on, a failure leaves the table empty or with the rows copied so far.
    Clear ();
    if (source.GetColumnCount () != GetColumnCount ())
        return CuFail (15962,
                       {"Tabellen mit unterschiedlicher Spaltenanzahl können nicht kopiert werden ([*] und [*]).",
                        "Tables with different number of columns cannot be copied ([*] and [*])."},
                       source.GetColumnCount (), GetColumnCount ());
    // Tried with a default value, so that types that do not go together fail even when there is no
    // row to convert.
    if (CwSValue test = CwSValue::Default (source.GetElementType ());
        !CwSValue::ConvertToType (0, test, GetElementType ()))
        return false;

    if (copyRows)
        for (std::int64_t row = 0; row < source.rowCount_; ++row)
        {
            std::vector<CwSValue> copies;
            for (const CwSValue& cell : source.Row (row))
                if (!copies.emplace_back ().CopyFrom (cell, whom))
                    return false;
            if (!AddRow (copies))
                return false;
        }
    CopyColumns (source, GetColumnCount ());
    return true;
}

// Neither table may have fewer columns than this. Empty titles are passed over, so that titles_
// stays empty where the source has none to give.
void CwSTable::CopyColumns (const CwSTable& source, std::uint32_t columns)
{
    for (std::uint32_t column = 0; column < columns; ++column)
    {
        if (!source.titles_.empty () && !source.titles_[column].empty ())
            SetColumnTitle (column, source.titles_[column]);
        if (!source.columnTypes_.empty ())
            SetColumnType (column, source.columnTypes_[column]);
    }
}

bool CwSTable::AdjustColumnCount (std::uint32_t columns, CwSValue& result) const
{
    CwSValue adjusted;
    CwSTable& table = adjusted.Create<CwSTable> (CwSTypeDesc::InitTable (GetElementType (), columns));
    // Columns beyond the smaller count are left out, and AddRow fills new ones with defaults: from
    // 2 columns to 3, the third cell of each row is one.
    const std::uint32_t common = std::min (columns, GetColumnCount ());
    for (std::int64_t row = 0; row < rowCount_; ++row)
        if (!table.AddRow (Row (row).first (common)))
            return false;
    table.CopyColumns (*this, common);
    result = std::move (adjusted);
    return true;
}

std::optional<std::string> CwSTable::Format (unsigned flags) const
{
    const std::uint32_t columns = GetColumnCount ();
    std::vector<std::string> items {std::to_string (columns)};
    items.reserve (1 + 2 * columns + Cells ().size ());
    for (std::uint32_t column = 0; column < columns; ++column)
        items.push_back (titles_.empty () ? std::string () : titles_[column]);
    for (std::uint32_t column = 0; column < columns; ++column)
    {
        const bool own =
            !columnTypes_.empty () && columnTypes_[column] != static_cast<std::int64_t> (GetElementType ().Type ());
        items.push_back (own ? std::to_string (columnTypes_[column]) : std::string ());
    }
    for (const CwSValue& cell : Cells ())
    {
        const std::optional<std::string> text = CwSQuietText (flags, cell);
        if (!text)
        {
            failCell (15940, &cell - Cells ().data (), columns, GetTypeCodeName (CwSType::String));
            return std::nullopt;
        }
        items.push_back (*text);
    }
    return CuJoinEscaped (items, '|', '\\', true);
}

bool CwSTable::ConvertFrom (unsigned flags, std::string_view text, CwSValue& result, CwSTypeDesc type)
{
    constexpr int invalid = 15941;
    const std::vector<std::string> items = CuSplitEscaped (text, '|', '\\', true);
    // Kept in 64 bits: 4294967297 would be cut to 1 in wanted, and the comparison with columns
    // then refuses it.
    const std::uint64_t columns = CuStrToInt64 (items[0]);
    const std::uint32_t wanted =
        type.Detail ().sizes[0] ? type.Detail ().sizes[0] : static_cast<std::uint32_t> (columns);
    // Title and type of each column must be there: 2 columns need 5 items, as (5 - 1) / 2 is 2,
    // while 4 items give only 1. Halving the items cannot overflow, as doubling columns could.
    if (columns == 0 || columns != wanted || (items.size () - 1) / 2 < columns)
        return CuFail (invalid,
                       {"Der String \"[*]\" kann nicht in eine Tabelle umgewandelt werden, da er im falschen Format "
                        "vorliegt.",
                        "The string \"[*]\" cannot be converted into a table due to the invalid format."},
                       text);

    const CwSTypeDesc element = type.WithAnyElements ().GetElementType ();
    CwSValue value;
    CwSTable& table = value.Create<CwSTable> (CwSTypeDesc::InitTable (element, wanted));
    for (std::uint32_t column = 0; column < wanted; ++column)
    {
        if (const std::string& title = items[1 + column]; !title.empty ())
            table.SetColumnTitle (column, title);
        const std::int64_t code = CuStrToSInt64 (items[1 + wanted + column]);
        if (code != 0 && IsTypeCodeOrVoid (code) && code != static_cast<std::int64_t> (element.Type ()))
            table.SetColumnType (column, code);
    }

    std::vector<CwSValue> row;
    const std::span<const std::string> cells = std::span (items).subspan (1 + 2 * std::size_t (wanted));
    for (const std::string& cell : cells)
    {
        CwSValue& converted = row.emplace_back (CwSValue::String (cell));
        // The block ends the suppression before failCell gives its own message, with the place of
        // the cell.
        const bool ok = [&]
        {
            const CuMsgSuppress quiet;
            return CwSValue::ConvertToType (flags | ConvParseText, converted, element);
        }();
        if (!ok)
            return failCell (invalid, &cell - cells.data (), wanted, element.GetName ());
        // The last row may be short; AddRow fills it up with defaults.
        if (row.size () == wanted || &cell == &cells.back ())
        {
            table.AddRow (row);
            row.clear ();
        }
    }
    result = std::move (value);
    return true;
}

std::optional<std::string> CwSTable::PlainString (std::string_view lineDelimiter,
                                                  std::string_view columnDelimiter) const
{
    std::string joined;
    for (std::int64_t row = 0; row < rowCount_; ++row)
    {
        const std::optional<std::string> line = CwSJoinPlain (Row (row), columnDelimiter);
        if (!line)
            return std::nullopt;
        // Asks for the row and not whether joined is empty, since the first line may be empty and
        // still needs a delimiter after it.
        if (row != 0)
            joined += lineDelimiter;
        joined += *line;
    }
    return joined;
}

void CwSTable::VisitValues (Visitor& visitor)
{
    // The free cells before the first row are not part of what the visitor gets.
    visitor.Visit (Cells ());
}
