/*
 * Converts between a wall-clock record, file times and seconds since 1601, and calculates by way
 * of the seconds. FromSeconds builds the records and refuses what lies outside the calendar; Set
 * limits its values beforehand, while Add passes the refusal on. An empty record stands for file
 * time 0, yet second 0 is midnight on 1 January 1601.
 */
#include "time/CuDateTimeRec.h"

#include "time/CuFileTime.h"

#include <algorithm>
#include <chrono>

namespace
{
constexpr std::int64_t secondsPerDay = 86'400;
constexpr std::int64_t calendarDays = platform::calendarEnd / platform::unitsPerDay;
// Months are counted as year * 12 + index, with January as 0, so that a division by 12 gives the
// year and the remainder the month.
constexpr int firstMonth = 1601 * 12, lastMonth = 30827 * 12 + 11;
}

void CuDateTimeRec::Set (unsigned hour, unsigned minute, unsigned second, unsigned day, unsigned month, unsigned year)
{
    using namespace std::chrono;
    const std::int64_t time = second + 60 * (minute + 60 * std::int64_t {hour});
    std::int64_t date = 0;
    if (year >= 1601)
    {
        // Month 0 is the December before, day 0 the last day of the month before.
        const auto months =
            static_cast<int> (std::min<std::int64_t> (std::int64_t {year} * 12 + month - 1, lastMonth));
        // Month 0 of 2024 is 2024 * 12 - 1 = 24287, which divides into year 2023 and index 11,
        // December.
        const sys_days first {std::chrono::year {months / 12} / (months % 12 + 1) / 1};
        date = (first - sys_days {std::chrono::year {1601} / 1 / 1}).count () + std::int64_t {day} - 1 +
               time / secondsPerDay;
    }
    *this =
        *FromSeconds (std::clamp<std::int64_t> (date, 0, calendarDays - 1) * secondsPerDay + time % secondsPerDay);
}

std::optional<CuDateTimeRec> CuDateTimeRec::FromFileTime (platform::FileTime time)
{
    return time == 0 ? CuDateTimeRec () : FromSeconds (static_cast<std::int64_t> (time / platform::unitsPerSecond));
}

std::optional<platform::FileTime> CuDateTimeRec::ToFileTime () const
{
    if (*this == CuDateTimeRec ())
        return 0;
    return platform::fileTimeOf (
        {.year = year, .month = month, .day = day, .hour = hour, .minute = minute, .second = second});
}

std::optional<CuDateTimeRec> CuDateTimeRec::FromSeconds (std::int64_t seconds)
{
    if (seconds < 0 || seconds >= calendarDays * secondsPerDay)
        return std::nullopt;
    const auto time = platform::calendarOf (static_cast<platform::FileTime> (seconds) * platform::unitsPerSecond);
    const auto byte = [] (int value) { return static_cast<std::uint8_t> (value); };
    return CuDateTimeRec {.year = static_cast<std::uint16_t> (time->year),
                          .month = byte (time->month),
                          .day = byte (time->day),
                          .hour = byte (time->hour),
                          .minute = byte (time->minute),
                          .second = byte (time->second)};
}

std::optional<std::int64_t> CuDateTimeRec::ToSeconds () const
{
    // An empty record gives 0 seconds here, so Add counts on from 1 January 1601.
    const auto time = ToFileTime ();
    return time ? std::optional (static_cast<std::int64_t> (*time / platform::unitsPerSecond)) : std::nullopt;
}

bool CuDateTimeRec::Add (int hours, int minutes, int seconds, int days, int months, int years)
{
    const auto start = ToSeconds ();
    if (!start)
        return false;
    const std::int64_t added = seconds + 60 * (minutes + 60 * (hours + 24 * std::int64_t {days}));
    // Days and times come first, then months and years: 30 January 2023 plus one day and one month
    // is 31 January, then 28 February. The other way round it would be 1 March.
    auto moved = FromSeconds (*start + added);
    if (!moved)
        return false;

    const std::int64_t month = (std::int64_t {moved->year} + years) * 12 + moved->month - 1 + months;
    if (month < firstMonth || month > lastMonth)
        return false;
    moved->year = static_cast<std::uint16_t> (month / 12);
    moved->month = static_cast<std::uint8_t> (month % 12 + 1);
    moved->day = std::min (moved->day, static_cast<std::uint8_t> (CuDaysInMonth (moved->month - 1, moved->year)));
    *this = *moved;
    return true;
}
