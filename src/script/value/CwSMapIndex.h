// Where the entries of a map are, by the hashes of their keys.
//
// An entry has the first free slot from the one on that the highest bits of its hash name: these depend on every
// character of a text and every bit of a number. They also keep their order when the index grows, so that growing reads
// and writes from end to end.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <utility>

class CwSMapIndex
{
public:
    using Place = std::int32_t;
    static constexpr Place none = -1;

    bool IsThere () const noexcept { return slots_ != nullptr; }
    void Clear () noexcept { *this = {}; }

    // What lies where an entry with this hash is first looked for: most often it, or `none`.
    Place First (std::uint32_t hash) const noexcept { return slots_[hash >> shift_].place; }

    // The first place with this hash that is wanted.
    template <class IsWanted>
    Place Find (std::uint32_t hash, IsWanted isWanted) const
    {
        for (std::uint32_t i = hash >> shift_;; i = (i + 1) & last_)
            if (const Slot slot = slots_[i]; slot.place == none || (slot.hash == hash && isWanted (slot.place)))
                return slot.place;
    }

    // Before each Add: whoever adds does first what can fail.
    void MakeRoom ()
    {
        if (used_ >= last_ / 2)
            Grow ();
    }
    void Add (std::uint32_t hash, Place place) noexcept
    {
        Put ({hash, place});
        ++used_;
    }

    void Remove (std::uint32_t hash, Place place) noexcept
    {
        std::uint32_t gap = hash >> shift_;
        while (slots_[gap].place != place)
            gap = (gap + 1) & last_;

        // Whoever stands further from its own slot than the gap moves up, so that no search ends too early.
        for (std::uint32_t i = (gap + 1) & last_; slots_[i].place != none; i = (i + 1) & last_)
            if (((i - (slots_[i].hash >> shift_)) & last_) >= ((i - gap) & last_))
                slots_[std::exchange (gap, i)] = slots_[i];
        slots_[gap].place = none;
        --used_;
    }

    template <class NewPlace>
    void Renumber (NewPlace newPlace)
    {
        for (std::uint32_t i = 0; IsThere () && i <= last_; ++i)
            if (slots_[i].place != none)
                slots_[i].place = newPlace (slots_[i].place);
    }

private:
    struct Slot
    {
        std::uint32_t hash;
        Place place;
    };

    void Put (Slot slot) noexcept
    {
        std::uint32_t i = slot.hash >> shift_;
        while (slots_[i].place != none)
            i = (i + 1) & last_;
        slots_[i] = slot;
    }

    // Few maps stop just behind the number of entries from which they have an index.
    void Grow ()
    {
        constexpr std::uint32_t first = 31, second = 127;
        const std::uint32_t before = last_, last = before == 0 ? first : std::max (2 * before + 1, second);
        const std::size_t count = last + std::size_t (1);
        const std::unique_ptr<Slot[]> old = std::exchange (slots_, std::make_unique_for_overwrite<Slot[]> (count));
        std::memset (slots_.get (), 0xFF, count * sizeof (Slot)); // which makes each place `none`
        last_ = last;
        shift_ = std::countl_zero (last);
        for (std::uint32_t i = 0; old && i <= before; ++i)
            if (old[i].place != none)
                Put (old[i]);
    }

    std::unique_ptr<Slot[]> slots_;
    std::uint32_t last_ = 0; // slot
    std::uint32_t used_ = 0;
    std::uint32_t shift_ = 0;
};
