// Points in time, the calendar and the clocks.
//
// A FileTime counts units of 100 nanoseconds since 1 January 1601; stored files, scripts and peers hold it. Whether one
// means UTC or wall-clock time is its owner's convention; the two are turned into each other with the offset that was
// in force on that date, not with today's. The calendar reaches from 1601 to 30827.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>

namespace platform
{
using FileTime = std::uint64_t;

inline constexpr FileTime unitsPerSecond = 10'000'000;
inline constexpr FileTime unitsPerDay = 86'400 * unitsPerSecond;

// The first moment behind the calendar.
inline constexpr FileTime calendarEnd = 10'674'942 * unitsPerDay;

struct CalendarTime
{
    int year = 1601;
    int month = 1;
    int day = 1;
    int hour = 0;
    int minute = 0;
    int second = 0;
    int millisecond = 0;

    auto operator<=> (const CalendarTime&) const = default;
};

std::optional<CalendarTime> calendarOf (FileTime time) noexcept;

// Nothing for a day or an hour that does not exist.
std::optional<FileTime> fileTimeOf (const CalendarTime& time) noexcept;

// 0 is Sunday.
int weekdayOf (FileTime time) noexcept;

// The present moment, in UTC.
FileTime systemTime () noexcept;

// Between UTC and the wall clock of this machine. Of a wall-clock time that comes twice in a year the first is meant;
// one that is left out counts as the moment that many minutes behind the change.
std::optional<FileTime> toLocalTime (FileTime utc) noexcept;
std::optional<FileTime> toSystemTime (FileTime local) noexcept;

// Minutes to add to UTC to get the wall clock of that moment.
int zoneOffset (FileTime utc) noexcept;

// Seconds since 1 January 1970, UTC, as files and the C library count them.
std::int64_t unixTimeOf (FileTime utc) noexcept;
std::optional<FileTime> fileTimeOfUnix (std::int64_t seconds) noexcept;

// Milliseconds since the machine was started.
std::uint64_t tickCount64 () noexcept;

// What that was when this program began.
std::uint64_t programStart () noexcept;

// For measuring: a count and how often it moves in a second.
std::int64_t performanceCounter () noexcept;
std::int64_t performanceFrequency () noexcept;
}
