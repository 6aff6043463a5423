// Handles for scripts: numbers that name records, and that scripts may keep too long, mix up or make up.
//
// A handle is the place of a record and a stamp. No two tables of the process use the same stamp, and a place that is
// taken again gets a new one. So the handle of a removed record, of another table or out of thin air finds nothing, and
// finding is one comparison. Records keep their address until they are removed.
#pragma once

#include "platform/memory.h"

#include <array>
#include <atomic>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <vector>

// The base of all records.
struct CwSHandled
{
    std::uint32_t stamp = 0; // the table's; 0 for a place that is free
};

// The next stamp, from 1 to 2^31 - 1.
inline std::uint32_t CwSNextStamp () noexcept
{
    static constinit std::atomic<std::uint32_t> last = 0;
    std::uint32_t stamp = 0;
    while (stamp == 0)
        stamp = ++last & 0x7FFFFFFF;
    return stamp;
}

template <class Record>
class CwSHandleTable
{
public:
    using Handle = std::int64_t; // never below 2^32
    using Place = std::uint32_t; // from 0

    Record& operator[] (Place place) noexcept
    {
        const std::uint32_t shifted = place + firstSize;
        const int width = std::bit_width (shifted);
        return starts_[width][shifted - (std::uint64_t (1) << width >> 1)];
    }
    const Record& operator[] (Place place) const noexcept { return const_cast<CwSHandleTable&> (*this)[place]; }

    Place Add ()
    {
        if (stamp_ == 0)
            stamp_ = CwSNextStamp ();
        Place place = size_;
        if (free_.empty ())
            Grow ();
        else
        {
            place = free_.back ();
            free_.pop_back ();
        }
        (*this)[place].stamp = stamp_;
        return place;
    }

    void Remove (Place place)
    {
        free_.push_back (place);
        (*this)[place] = Record ();
        stamp_ = 0;
    }

    Handle HandleOf (Place place) const noexcept { return static_cast<Handle> ((*this)[place].stamp) << 32 | place; }

    std::optional<Place> Find (Handle handle) const noexcept
    {
        const auto place = static_cast<Place> (handle);
        const auto stamp = static_cast<std::uint64_t> (handle) >> 32;
        return stamp != 0 && place < size_ && (*this)[place].stamp == stamp ? std::optional (place) : std::nullopt;
    }

    std::size_t Count () const noexcept { return size_ - free_.size (); }
    Place End () const noexcept { return size_; } // behind the last place, for a walk over all

private:
    static constexpr std::uint32_t firstSize = 16, maxSize = 0x1FFFFFFF;

    // Each chunk is twice as large as the one before, and never moves.
    void Grow ()
    {
        if (size_ == maxSize)
            throw std::length_error ("CwSHandleTable");
        const std::uint32_t shifted = size_ + firstSize;
        if (shifted == std::bit_floor (shifted))
        {
            chunks_.emplace_back ().reserve (shifted);
            starts_[std::bit_width (shifted)] = chunks_.back ().data ();
            platform::expectFullUse (chunks_.back ().data (), shifted * sizeof (Record));
        }
        chunks_.back ().emplace_back ();
        ++size_;
    }

    std::vector<std::vector<Record>> chunks_;
    std::array<Record*, 33> starts_ {}; // of the chunks, by the width of their sizes
    std::vector<Place> free_;
    std::uint32_t size_ = 0;
    std::uint32_t stamp_ = 0; // of the next record; 0 after a removal, since its place may come next
};
