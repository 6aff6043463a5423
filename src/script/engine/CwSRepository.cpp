#include "script/engine/CwSRepository.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/value/CwSList.h"

#include <algorithm>

namespace
{
constexpr int failed = 14766;

std::nullopt_t fail (const CuText& text, std::size_t own, std::size_t given)
{
    CuFail (failed, text, own, given);
    return std::nullopt;
}
}

CwSRepoDef::CwSRepoDef (const CwSRepoDecl& declaration)
    : name (declaration.name),
      file (declaration.file),
      line (declaration.line),
      isGlobal (declaration.isGlobal),
      isCaseSensitive (declaration.isCaseSensitive),
      keyCount (std::ranges::count (declaration.columns, true, &CwSRepoColumn::isKey))
{
    for (const CwSRepoColumn& column : declaration.columns)
        columns.push_back ({std::string (column.name), column.type, column.isKey, column.isList});
}

bool CwSRepoDef::Column::operator== (const Column& other) const noexcept
{
    return type == other.type && isKey == other.isKey && isList == other.isList && CuStrIEqual (name, other.name);
}

bool CwSRepoDef::operator== (const CwSRepoDef& other) const noexcept
{
    return isGlobal == other.isGlobal && isCaseSensitive == other.isCaseSensitive && CuStrIEqual (name, other.name) &&
           columns == other.columns;
}

std::unique_lock<std::mutex> CwSRepository::Lock ()
{
    return definition_.isGlobal ? std::unique_lock (mutex_) : std::unique_lock<std::mutex> ();
}

bool CwSRepository::FailRow (Row row)
{
    if (row == 0)
        return CuFail (failed, {"Zugriff auf eine nicht initialisierte Repository-Zeile.",
                                "Trying to access a repository line without proper initialization."});
    return CuFail (
        failed,
        {"[*] ist kein gültiger Handle einer Repository-Zeile.", "[*] is not a valid repository line handle."}, row);
}

CwSRepository::Cells* CwSRepository::CheckRow (Row row)
{
    if (const auto found = rows_.find (row); found != rows_.end ())
        return &found->second;
    FailRow (row);
    return nullptr;
}

std::optional<std::size_t> CwSRepository::ColumnIndex (std::string_view name) const
{
    const auto& columns = definition_.columns;
    const auto found =
        std::ranges::find_if (columns, [&] (const auto& column) { return CuStrIEqual (column.name, name); });
    if (found != columns.end ())
        return found - columns.begin ();
    CuFail (failed,
            {"Das Repository enthält keine Spalte mit dem Namen \"[*]\".",
             "The repository does not contain a column named \"[*]\"."},
            name);
    return std::nullopt;
}

bool CwSRepository::ToCell (const CwSValue& value, std::size_t column, bool isElement, CwSValue& cell) const
{
    const CwSRepoDef::Column& target = definition_.columns[column];
    CwSValue converted = value;
    const CwSTypeDesc type = target.isList && !isElement ? CwSTypeDesc::InitList (target.type) : target.type;
    return (CwSValue::ConvertToType (0, converted, type) && cell.CopyFrom (converted)) ||
           CuFail (0,
                   {"Der Wert für die Spalte \"[*]\" kann nicht konvertiert werden:",
                    "Could not convert the value for column \"[*]\":"},
                   target.name);
}

std::optional<CwSRepository::Cells> CwSRepository::ToCells (Values values) const
{
    Cells cells (values.size ());
    for (std::size_t i = 0; i < values.size (); ++i)
        if (!ToCell (values[i], i, false, cells[i]))
            return std::nullopt;
    return cells;
}

std::string CwSRepository::KeyText (Values cells) const
{
    std::string key;
    for (const CwSValue& cell : cells.first (definition_.keyCount))
    {
        if (&cell != cells.data ())
            key += '_';
        if (cell.Is (CwSType::Integer))
            key += std::to_string (cell.GetInteger ());
        else
            for (const char c : cell.GetString ())
                key.append (c == '_' ? 2 : 1, c);
    }
    if (!definition_.isCaseSensitive)
        std::ranges::transform (key, key.begin (), CuToLower);
    return key;
}

std::optional<CwSRepository::Row> CwSRepository::AddRow (Values values)
{
    if (values.size () != definition_.columns.size ())
        return fail ({"Die Anzahl der Spalten stimmt nicht überein (Repository: [*], angegeben: [*])",
                      "Column count mismatch (repository: [*], specified: [*])"},
                     definition_.columns.size (), values.size ());
    std::optional<Cells> cells = ToCells (values);
    if (!cells)
        return std::nullopt;
    const auto lock = Lock ();
    if (!index_.try_emplace (KeyText (*cells), last_ + 1).second)
    {
        CuFail (failed, {"Das Repository enthält bereits eine Zeile mit diesem Schlüssel.",
                         "The repository already contains a line with this key."});
        return std::nullopt;
    }
    rows_.emplace_hint (rows_.end (), ++last_, std::move (*cells));
    return last_;
}

std::optional<CwSRepository::Row> CwSRepository::FindRow (Values keys)
{
    if (keys.size () != definition_.keyCount)
        return fail ({"Die Anzahl der Schlüssel-Spalten stimmt nicht überein (Repository: [*], angegeben: [*])",
                      "Key column count mismatch (repository: [*], specified: [*])"},
                     definition_.keyCount, keys.size ());
    const std::optional<Cells> cells = ToCells (keys);
    if (!cells)
        return std::nullopt;
    const auto lock = Lock ();
    const auto found = index_.find (KeyText (*cells));
    return found == index_.end () ? 0 : found->second;
}

bool CwSRepository::DeleteRow (Row row)
{
    const auto lock = Lock ();
    const Cells* const cells = CheckRow (row);
    if (!cells)
        return false;
    index_.erase (KeyText (*cells));
    rows_.erase (row);
    return true;
}

bool CwSRepository::GetValue (Row row, std::string_view column, CwSValue& value)
{
    const auto lock = Lock ();
    const Cells* const cells = CheckRow (row);
    const auto index = cells ? ColumnIndex (column) : std::nullopt;
    return index && value.CopyFrom ((*cells)[*index]);
}

bool CwSRepository::SetValue (Row row, std::string_view column, const CwSValue& value)
{
    const auto lock = Lock ();
    Cells* const cells = CheckRow (row);
    const auto index = cells ? ColumnIndex (column) : std::nullopt;
    CwSValue cell;
    if (!index || !ToCell (value, *index, false, cell))
        return false;
    std::swap ((*cells)[*index], cell); // which holds the old value now
    if (!definition_.columns[*index].isKey)
        return true;
    const std::string newKey = KeyText (*cells);
    std::swap ((*cells)[*index], cell);
    if (!index_.try_emplace (newKey, row).second)
        return CuFail (failed, {"Das Repository enthält bereits eine Zeile mit dem neuen Schlüssel.",
                                "The repository already contains a line with the new key."});
    index_.erase (KeyText (*cells));
    (*cells)[*index] = std::move (cell);
    return true;
}

bool CwSRepository::AppendToList (Row row, std::string_view column, const CwSValue& value)
{
    const auto lock = Lock ();
    Cells* const cells = CheckRow (row);
    const auto index = cells ? ColumnIndex (column) : std::nullopt;
    if (!index)
        return false;
    if (!definition_.columns[*index].isList)
        return CuFail (failed,
                       {"Die Spalte \"[*]\" des Repositorys ist kein Listen-Attribut.",
                        "The repositories column \"[*]\" is not a list attribute."},
                       column);
    CwSValue element;
    return ToCell (value, *index, true, element) && (*cells)[*index].Get<CwSList> ().Add (std::move (element));
}

std::int64_t CwSRepository::GetRowCount ()
{
    const auto lock = Lock ();
    return static_cast<std::int64_t> (rows_.size ());
}

CwSRepository::Row CwSRepository::NextRow (Row from)
{
    const auto lock = Lock ();
    const auto found = rows_.lower_bound (from);
    return found == rows_.end () ? 0 : found->first;
}

void CwSRepository::Clear ()
{
    const auto lock = Lock ();
    index_.clear ();
    rows_.clear ();
}
