/*
 * Searches forward from a moment for the first second that a weekly slot holds and no exclusion
 * covers. One nextIn answers for a single slot, the other takes the earliest answer of all slots.
 * FindNextTimeSlot repeats that search, moving its starting point behind the exclusion whenever
 * one covers the result, until a result is free or no slot is left.
 */
#include "time/CuTimeSlot.h"

#include "time/CuFileTime.h"

#include <algorithm>

// Moments are counted in seconds from 1601, whose first day was a Monday.
namespace
{
constexpr std::int64_t secondsPerDay = 86'400;

bool onWeekday (const CuTimeSlot& slot, std::int64_t day)
{
    // Day 0 is a Monday and so is bit 0: day 9 leaves 2, Wednesday.
    return slot.weekdays >> day % 7 & 1;
}

// The moment itself when the slot holds it, else the slot's next start.
std::optional<std::int64_t> nextIn (const CuTimeSlot& slot, std::int64_t moment)
{
    const std::int64_t today = moment / secondsPerDay, second = moment % secondsPerDay;
    if (onWeekday (slot, today) && second >= slot.start && second <= slot.end)
        return moment;
    // Eight days, not seven: if the slot's only weekday is today and its start has passed, the
    // next one is exactly a week away. A slot without weekdays finds nothing.
    for (std::int64_t day = today; day <= today + 7; ++day)
        if (const std::int64_t start = day * secondsPerDay + slot.start; onWeekday (slot, day) && start > moment)
            return start;
    return std::nullopt;
}

std::optional<std::int64_t> nextIn (std::span<const CuTimeSlot> slots, std::int64_t moment)
{
    std::optional<std::int64_t> nearest;
    for (const CuTimeSlot& slot : slots)
        if (const auto next = nextIn (slot, moment); next && (!nearest || *next < *nearest))
            nearest = next;
    return nearest;
}
}

std::optional<std::int64_t> CuStuff::FindNextTimeSlot (std::span<const CuTimeSlot> slots,
                                                       std::span<const CuDatetimeSlot> exclusions,
                                                       platform::FileTime moment)
{
    const auto now =
        static_cast<std::int64_t> ((moment == 0 ? CuLocalTimeNow () : moment) / platform::unitsPerSecond);
    std::int64_t from = now;
    while (const auto found = nextIn (slots, from))
    {
        const auto excludes = [&] (const CuDatetimeSlot& slot)
        {
            const std::int64_t second = *found - static_cast<std::int64_t> (slot.date / platform::unitsPerSecond);
            return second >= slot.start && second <= slot.end;
        };
        const auto exclusion = std::ranges::find_if (exclusions, excludes);
        if (exclusion == exclusions.end ())
            return *found - now;
        from = *found / secondsPerDay * secondsPerDay + exclusion->end + 1; // each exclusion is passed only once
    }
    return std::nullopt;
}
