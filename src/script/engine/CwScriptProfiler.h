// What a script measures of itself: each executed step with its place in the source and the time that it took.
//
// Every step is kept, since a script may want to see them one by one; the report puts them together.
#pragma once

#include "base/CuStr.h"

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// The kinds of steps, by the bits that scripts know.
namespace CwSProfiled
{
enum : int
{
    If = 1,
    ElseIf = 2,
    Select = 4,
    Case = 8,
    Loop = 0x10,
    ForStart = 0x20,
    For = 0x40,
    Assign = 0x80,
    Return = 0x100,
    FuncArg = 0x200,
    CallScript = 0x400,
    CallBuiltin = 0x800,
    CallLibrary = 0x2000,
    Custom = 0x4000,

    Details = 0x40000000 // asks for the kinds Case, ForStart and FuncArg, which else are left out
};
}

class CwScriptProfiler
{
public:
    // The number of buckets decides only in which order the places come in the report.
    explicit CwScriptProfiler (std::uint32_t buckets) : buckets_ (buckets) {}

    void Add (std::string_view file, std::uint32_t line, int kind, std::string_view name, std::uint64_t ticks);

    // Steps of one kind, name and place; or single ones.
    struct Row
    {
        std::string_view file;
        std::uint32_t line;
        int kind;
        std::string_view name;
        std::uint64_t step; // the first one
        std::uint64_t ticks, fastest, slowest, count;
    };
    std::vector<Row> Report (int kinds, bool isSingle) const;

    int nesting = 0; // how often it was started again

private:
    struct Record
    {
        int kind;
        const std::string* name;
        std::uint64_t step, ticks;
    };
    struct Place
    {
        const std::string* file;
        std::uint32_t line, bucket;
        std::vector<Record> records;
    };

    const std::string& Keep (std::string_view name, const std::string*& last);
    Place& FindPlace (std::string_view file, std::uint32_t line);

    const std::uint32_t buckets_;
    std::uint64_t nextStep_ = 1;
    std::unordered_set<std::string, CuNameHash, CuNameEqual> names_; // of files and functions
    const std::string *lastFile_ = nullptr, *lastName_ = nullptr;
    std::deque<Place> places_;
    std::unordered_map<const std::string*, std::unordered_map<std::uint32_t, Place*>> index_;
};
