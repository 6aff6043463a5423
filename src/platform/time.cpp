/*
 * Converts FileTime counts to calendar fields, Unix seconds and wall-clock times and back, and
 * reads the system clocks, which all goes through now(). A zone conversion takes the Unix second
 * of a FileTime, asks offsetAt for the offset in force then, and lets moved() add it to the full
 * count, so that fractions of a second survive. Functions that return an optional record
 * invalidParameter before they return nothing. The state kept here is the tick count at start and
 * the second in which the zone was last looked up.
 */
#include "platform/time.h"

#include "platform/error.h"

#include <atomic>
#include <chrono>
#include <ctime>

namespace platform
{
namespace
{
constexpr int firstYear = 1601, lastYear = 30827;
constexpr std::int64_t secondsPerDay = 86'400;
constexpr std::int64_t unixEpoch = 11'644'473'600; // its distance from 1601 in seconds

constexpr std::chrono::sys_days firstDay {std::chrono::year {firstYear} / 1 / 1};
// Ties the day count in the header to the calendar: calendarEnd must be midnight of 1 January
// 30828, or this does not compile.
static_assert ((std::chrono::sys_days {std::chrono::year {lastYear + 1} / 1 / 1} - firstDay).count () * unitsPerDay ==
               calendarEnd);

// countsPerSecond must divide 1'000'000'000 evenly, as 1, 1000 and 10'000'000 do. With 1000, 5 s
// and 250'000'000 ns give 5000 + 250 = 5250.
std::int64_t now (clockid_t clock, std::int64_t countsPerSecond) noexcept
{
    timespec time {};
    clock_gettime (clock, &time);
    return time.tv_sec * countsPerSecond + time.tv_nsec / (1'000'000'000 / countsPerSecond);
}

const std::uint64_t startedAt = tickCount64 ();

std::int64_t present () noexcept
{
    return now (CLOCK_REALTIME, 1);
}

// The C library looks only once for the zone of this machine, but somebody may change it while a script runs.
void followZone () noexcept
{
    // No reading is -1, so the first call does look.
    static std::atomic<std::int64_t> lookedAt = -1;
    const std::int64_t second = now (CLOCK_MONOTONIC_COARSE, 1);
    if (lookedAt == second)
        return;
    lookedAt = second;
    tzset ();
}

// Seconds to add to UTC. Times without a date stand in the year 1601, before there were zones: they go by today's.
std::int64_t offsetAt (std::int64_t unixTime) noexcept
{
    constexpr std::int64_t zonesBegin = -2'208'988'800; // 1900
    const std::time_t moment = unixTime < zonesBegin ? present () : unixTime;
    std::tm fields {};
    // Must come before localtime_r, which need not look at the zone settings again by itself.
    followZone ();
    return localtime_r (&moment, &fields) ? fields.tm_gmtoff : 0;
}

std::optional<FileTime> moved (FileTime time, std::int64_t seconds) noexcept
{
    // calendarEnd lies below 2^63, so a valid time fits the signed type, and an offset that leads
    // back before 1601 shows as a negative result.
    const auto result = static_cast<std::int64_t> (time) + seconds * static_cast<std::int64_t> (unitsPerSecond);
    if (time >= calendarEnd || result < 0)
    {
        fail (error::invalidParameter);
        return std::nullopt;
    }
    return static_cast<FileTime> (result);
}
}

std::optional<CalendarTime> calendarOf (FileTime time) noexcept
{
    if (time >= calendarEnd)
    {
        fail (error::invalidParameter);
        return std::nullopt;
    }
    const std::chrono::year_month_day date {firstDay + std::chrono::days {time / unitsPerDay}};
    // At most 86'399'999, which fits an int; anything finer than a millisecond is cut off.
    // 45'296'789 becomes 12:34:56.789.
    const auto milliseconds = static_cast<int> (time % unitsPerDay / (unitsPerSecond / 1000));
    return CalendarTime {.year = static_cast<int> (date.year ()),
                         .month = static_cast<int> (static_cast<unsigned> (date.month ())),
                         .day = static_cast<int> (static_cast<unsigned> (date.day ())),
                         .hour = milliseconds / 3'600'000,
                         .minute = milliseconds / 60'000 % 60,
                         .second = milliseconds / 1000 % 60,
                         .millisecond = milliseconds % 1000};
}

std::optional<FileTime> fileTimeOf (const CalendarTime& time) noexcept
{
    const auto within = [] (int value, int first, int last) { return value >= first && value <= last; };
    // date.ok() alone is not enough: the chrono types store small numbers, and a month of 257
    // could pass for January. It is still needed for days such as 30 February. A second of 60 is
    // refused.
    const bool plausible = within (time.year, firstYear, lastYear) && within (time.month, 1, 12) &&
                           within (time.day, 1, 31) && within (time.hour, 0, 23) && within (time.minute, 0, 59) &&
                           within (time.second, 0, 59) && within (time.millisecond, 0, 999);
    const std::chrono::year_month_day date {std::chrono::year {time.year},
                                            std::chrono::month {static_cast<unsigned> (time.month)},
                                            std::chrono::day {static_cast<unsigned> (time.day)}};
    if (!plausible || !date.ok ())
    {
        fail (error::invalidParameter);
        return std::nullopt;
    }
    const auto days = static_cast<FileTime> ((std::chrono::sys_days {date} - firstDay).count ());
    const FileTime seconds = time.hour * 3600 + time.minute * 60 + time.second;
    return days * unitsPerDay + seconds * unitsPerSecond + time.millisecond * (unitsPerSecond / 1000);
}

int weekdayOf (FileTime time) noexcept
{
    return static_cast<int> ((time / unitsPerDay + 1) % 7); // the first day was a Monday
}

FileTime systemTime () noexcept
{
    return static_cast<FileTime> (now (CLOCK_REALTIME, unitsPerSecond)) + unixEpoch * unitsPerSecond;
}

std::optional<FileTime> toLocalTime (FileTime utc) noexcept
{
    return moved (utc, offsetAt (unixTimeOf (utc)));
}

std::optional<FileTime> toSystemTime (FileTime local) noexcept
{
    // The wall clock is read as if it were UTC. That is wrong by the offset, but a day to either
    // side is far enough to get the offsets before and after a change nearby.
    const std::int64_t wallClock = unixTimeOf (local);
    const std::int64_t before = offsetAt (wallClock - secondsPerDay), after = offsetAt (wallClock + secondsPerDay);
    // The later offset is taken if it holds at the moment it leads to and the earlier one does
    // not. Say the offset goes from 1 to 2 hours at 01:00 UTC: 03:30 gives 01:30 UTC by the later
    // one. The skipped 02:30 fits neither, so the earlier one makes it 01:30 UTC, too, which the
    // wall clock shows as 03:30.
    const bool changed = offsetAt (wallClock - before) != before && offsetAt (wallClock - after) == after;
    return moved (local, -(changed ? after : before));
}

int zoneOffset (FileTime utc) noexcept
{
    return static_cast<int> (offsetAt (unixTimeOf (utc)) / 60);
}

std::int64_t unixTimeOf (FileTime utc) noexcept
{
    // Dividing before subtracting rounds down before 1970 as well: half a second before the epoch
    // is -1, not 0.
    return static_cast<std::int64_t> (utc / unitsPerSecond) - unixEpoch;
}

std::optional<FileTime> fileTimeOfUnix (std::int64_t seconds) noexcept
{
    // Checked before the arithmetic, so that the sum cannot be negative nor the product reach
    // calendarEnd. -11'644'473'600 is the lowest value taken and gives 0.
    if (seconds < -unixEpoch || seconds >= static_cast<std::int64_t> (calendarEnd / unitsPerSecond) - unixEpoch)
    {
        fail (error::invalidParameter);
        return std::nullopt;
    }
    return static_cast<FileTime> (seconds + unixEpoch) * unitsPerSecond;
}

std::uint64_t tickCount64 () noexcept
{
    // This clock goes on while the machine is suspended, unlike CLOCK_MONOTONIC.
    return static_cast<std::uint64_t> (now (CLOCK_BOOTTIME, 1000));
}

std::uint64_t programStart () noexcept
{
    return startedAt;
}

std::int64_t performanceCounter () noexcept
{
    // Setting the system time does not make this clock jump. Counts are 100 ns long, and callers
    // must divide by performanceFrequency().
    return now (CLOCK_MONOTONIC, performanceFrequency ());
}

std::int64_t performanceFrequency () noexcept
{
    return 10'000'000;
}
}
