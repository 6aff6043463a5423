/*
 * Checks the number of seconds from a moment until the next weekly slot opens, with some times
 * excluded. A result of 0 means the moment is inside a slot, and no value means that none will
 * ever open. The moments lie in the week from Monday, 1 January 2024, so the day number is also
 * the weekday.
 */
#include "time/CuTimeSlot.h"
#include "time/CuFileTime.h"
#include "time/CuTimeRule.h"

#include <gtest/gtest.h>

namespace
{
constexpr int hour = 3600;

// In the week from Monday, 1 January 2024.
FileTime at (int day, int second)
{
    return CuFileTimeFromDate (day, 1, 2024) + static_cast<FileTime> (second) * platform::unitsPerSecond;
}
}

TEST (CuTimeSlot, findsTheNextStart)
{
    using namespace CuWeekday;
    struct Case
    {
        std::vector<CuTimeSlot> slots;
        std::vector<CuDatetimeSlot> exclusions;
        FileTime moment;
        std::optional<std::int64_t> seconds;
    };
    const CuTimeSlot mondays {Monday, 8 * hour, 12 * hour}, office {WorkingWeek, 8 * hour, 17 * hour};
    // Both ends are inclusive: at 12:00:00 the slot is open, and an exclusion until 12:00:00 ends
    // one second later, hence 18 hours + 1. If the end lies before the start, the moment of the
    // start itself already waits a full week.
    const Case cases[] = {
        {{mondays}, {}, at (7, 23 * hour), 9 * hour},
        {{mondays}, {}, at (1, 12 * hour), 0},
        {{mondays}, {}, at (1, 12 * hour + 1), 7 * 24 * hour - 4 * hour - 1},
        {{office}, {}, at (3, 17 * hour + 1), 53'999},
        {{office}, {}, at (6, 10 * hour), 165'600},
        {{mondays, {Tuesday, 0, 1}}, {}, at (1, 13 * hour), 11 * hour},
        {{office}, {{at (4, 0), 8 * hour, 12 * hour}}, at (3, 18 * hour), 18 * hour + 1},
        {{mondays}, {{at (8, 0), 0, 24 * hour - 1}}, at (7, 23 * hour), 7 * 24 * hour + 9 * hour},
        {{{All, 0, 24 * hour - 1}}, {}, at (5, 24 * hour - 1), 0},
        {{{Friday, 9 * hour, 8 * hour}}, {}, at (5, 8 * hour), hour},
        {{{Friday, 9 * hour, 8 * hour}}, {}, at (5, 9 * hour), 7 * 24 * hour},
        {{{0, 0, 1}}, {}, at (5, 0), std::nullopt},
        {{}, {}, at (5, 0), std::nullopt},
    };
    // The index of the row is printed, as the rows have no text of their own.
    for (const Case& c : cases)
        EXPECT_EQ (CuStuff::FindNextTimeSlot (c.slots, c.exclusions, c.moment), c.seconds) << &c - cases;
}
