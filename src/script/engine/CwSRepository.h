// Repositories: tables in memory that scripts declare, fill and search by key.
//
// Lines are numbered as they come, and no number is given twice: that of a line which is gone leads nowhere, however
// long a script keeps it. The values in the cells belong to the repository alone, since all that goes in or out is
// copied. So engines on several threads can share a GLOBAL repository; each operation on one holds its lock.
//
// The key of a line is one text, put together from its key columns, and as such it is unique.
#pragma once

#include "script/parser/CwSSyntaxTree.h"
#include "script/value/CwSValue.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// What a script has declared. A GLOBAL repository outlives the script.
struct CwSRepoDef
{
    struct Column
    {
        std::string name;
        CwSType type; // of the column, or of the elements of a list
        bool isKey, isList;

        bool operator== (const Column& other) const noexcept;
    };

    explicit CwSRepoDef (const CwSRepoDecl& declaration);

    // Where it was declared does not count.
    bool operator== (const CwSRepoDef& other) const noexcept;

    std::string name, file;
    std::uint32_t line;
    bool isGlobal, isCaseSensitive;
    std::vector<Column> columns; // the keys come first
    std::size_t keyCount;
};

class CwSRepository
{
public:
    using Row = std::int64_t; // the number of a line, from 1 on; 0 is none
    using Values = std::span<const CwSValue>;

    explicit CwSRepository (const CwSRepoDecl& declaration) : definition_ (declaration) {}

    const CwSRepoDef& Definition () const noexcept { return definition_; }

    // All that can fail gives nothing, or false, after a message, and has changed nothing then. Values are converted to
    // the types of their columns.
    std::optional<Row> AddRow (Values values);
    std::optional<Row> FindRow (Values keys); // 0 when no line has that key
    bool DeleteRow (Row row);
    bool GetValue (Row row, std::string_view column, CwSValue& value);
    bool SetValue (Row row, std::string_view column, const CwSValue& value);
    bool AppendToList (Row row, std::string_view column, const CwSValue& value);

    std::int64_t GetRowCount ();
    Row NextRow (Row from);        // the first line from this number on; 0 behind the last one
    static bool FailRow (Row row); // false, after the message that this is no line
    void Clear ();

private:
    using Cells = std::vector<CwSValue>;

    std::unique_lock<std::mutex> Lock ();
    Cells* CheckRow (Row row);
    std::optional<std::size_t> ColumnIndex (std::string_view name) const;
    bool ToCell (const CwSValue& value, std::size_t column, bool isElement, CwSValue& cell) const;
    std::optional<Cells> ToCells (Values values) const;
    std::string KeyText (Values cells) const;

    const CwSRepoDef definition_;
    std::mutex mutex_;
    std::map<Row, Cells> rows_;
    std::unordered_map<std::string, Row> index_; // by key text
    Row last_ = 0;
};
