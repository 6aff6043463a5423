// Finds the records of an array by their names, without regard to case.
//
// One index serves the tables of built-ins and those that extensions bring. It points into the array, which must stay
// as it is. Of two records with one name the later one is found first.
#pragma once

#include "base/CuStr.h"

#include <bit>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

template <class Record>
class CwSNameIndex
{
public:
    CwSNameIndex () = default;
    explicit CwSNameIndex (std::span<const Record> records)
        : records_ (records), next_ (records.size ()), first_ (std::bit_ceil (records.size () * 2 + 1), none)
    {
        for (std::uint32_t i = 0; i < records.size (); ++i)
            next_[i] = std::exchange (first_[PlaceOf (records[i].name)], i);
    }

    // The record of that name, or the next one behind `after`; null when there is none.
    const Record* Find (std::string_view name, const Record* after = nullptr) const noexcept
    {
        if (first_.empty ())
            return nullptr;
        std::uint32_t i = after ? next_[after - records_.data ()] : first_[PlaceOf (name)];
        while (i != none && !CuStrIEqual (records_[i].name, name))
            i = next_[i];
        return i == none ? nullptr : &records_[i];
    }

private:
    static constexpr std::uint32_t none = ~0u;

    std::size_t PlaceOf (std::string_view name) const noexcept { return CuNameHash () (name) & (first_.size () - 1); }

    std::span<const Record> records_;
    std::vector<std::uint32_t> next_;  // per record: the one before it in the same place
    std::vector<std::uint32_t> first_; // per place: its last record
};
