// Finds the records of an array by their names, without regard to case.
//
// One index serves the tables of built-ins and those that extensions bring. It points into the array, which must stay
// as it is. Of two records with one name the later one is found first. The index of a constant table, which gives the
// number of its records, is made when the program is compiled.
#pragma once

#include "base/CuNameHash.h"
#include "base/CuStr.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

template <class Record, std::size_t count = 0>
class CwSNameIndex
{
public:
    constexpr CwSNameIndex () = default;
    constexpr explicit CwSNameIndex (std::span<const Record> records) : records_ (records)
    {
        if constexpr (count == 0)
        {
            next_.resize (records.size ());
            first_.resize (PlacesFor (records.size ()));
        }
        std::ranges::fill (first_, none);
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
    static constexpr std::size_t PlacesFor (std::size_t records) { return std::bit_ceil (records * 2 + 1); }

    template <std::size_t size>
    using Numbers = std::conditional_t<count == 0, std::vector<std::uint32_t>, std::array<std::uint32_t, size>>;

    constexpr std::size_t PlaceOf (std::string_view name) const noexcept
    {
        return CuHashName (name) & (first_.size () - 1);
    }

    std::span<const Record> records_;
    Numbers<count> next_ {};              // per record: the one before it in the same place
    Numbers<PlacesFor (count)> first_ {}; // per place: its last record
};
