// TABLE: rows of a fixed number of cells, all of one type, row behind row in one array.
//
// As in a list, there may be free places in front, so that neither working off a long table from the start nor putting
// the newest row on top moves the rows behind.
//
// Titles and column types are hints for those who show, sort or store a table; they do not touch the cells.
#pragma once

#include "script/value/CwSContainer.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

class CwSTable : public CwSContainer
{
public:
    static constexpr CwSType type = CwSType::Table;

    // The type of the whole table: CwSTypeDesc::InitTable (CwSType::String, 3).
    explicit CwSTable (CwSTypeDesc tableType) : CwSContainer (tableType) {}

    std::int64_t GetRowCount () const noexcept { return rowCount_; }
    std::uint32_t GetColumnCount () const noexcept { return GetValueType ().Detail ().sizes[0]; }
    std::span<CwSValue> Row (std::int64_t row) noexcept;
    std::span<const CwSValue> Row (std::int64_t row) const noexcept;
    std::span<CwSValue> Cells () noexcept { return std::span (cells_).subspan (free_); }
    std::span<const CwSValue> Cells () const noexcept { return std::span (cells_).subspan (free_); }

    CwSValue* GetCellAddress (std::int64_t row, std::int64_t column); // null after a message
    bool SetAt (std::int64_t row, std::int64_t column, CwSValue value);

    // Cells that the values do not fill get default values. Both give the place of the new row.
    std::optional<std::int64_t> AddRow (std::span<const CwSValue> values);
    std::optional<std::int64_t> InsertRow (std::int64_t position, std::span<const CwSValue> values);
    bool RemoveRow (std::int64_t row);
    void Clear () noexcept;

    bool SetColumnTitle (std::int64_t column, std::string_view title);
    std::optional<std::string> GetColumnTitle (std::int64_t column) const; // empty where none was set
    bool SetColumnType (std::int64_t column, std::int64_t code);           // any number
    std::optional<std::int64_t> GetColumnType (std::int64_t column) const;

    bool CopyFrom (const CwSTable& source, CwSCopyFor whom = CwSCopyFor::AnyThread, bool copyRows = true);
    bool AdjustColumnCount (std::uint32_t columns, CwSValue& result) const; // a new table with so many columns
    bool Sort (std::int64_t column, bool ascending);

    // The text that can be read back: columns, titles, types, then the cells.
    std::optional<std::string> Format (unsigned flags) const;
    static bool ConvertFrom (unsigned flags, std::string_view text, CwSValue& result, CwSTypeDesc type);

    std::optional<std::string> PlainString (std::string_view lineDelimiter, std::string_view columnDelimiter) const;
    void VisitValues (Visitor& visitor) override;

private:
    bool CheckColumn (std::int64_t column) const;
    void CopyColumns (const CwSTable& source, std::uint32_t columns);

    std::vector<CwSValue> cells_;
    std::size_t free_ = 0; // of them, those in front of the first row
    std::int64_t rowCount_ = 0;
    std::vector<std::string> titles_;       // none until the first one is set
    std::vector<std::int64_t> columnTypes_; // likewise
};
