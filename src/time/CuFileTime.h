// Calculating with points in time: adding days, months and hours, comparing, taking dates and times of day apart.
//
// A time of day alone stands on 1 January 1601, a date alone at midnight; 0 is no time at all. What would leave the
// calendar stays at its end.
#pragma once

#include "platform/time.h"

#include <cstdint>

using platform::FileTime;

FileTime CuSystemTimeNow () noexcept;
FileTime CuLocalTimeNow () noexcept;

// 0 for a date that does not exist.
FileTime CuFileTimeFromDate (int day, int month, int year) noexcept;

// A day that the new month lacks becomes its last one.
FileTime CuFileTimeAddDate (FileTime time, std::int64_t days, int months, int years) noexcept;

// A time of day goes round: half past midnight less an hour is half past eleven in the evening.
FileTime CuFileTimeAddTime (FileTime time, std::int64_t hours, std::int64_t minutes, std::int64_t seconds) noexcept;

// -1, 0 or 1. File systems keep times more or less exactly: two whole seconds apart count as equal unless `exact`.
int CuCompareFileTime (FileTime a, FileTime b, bool exact) noexcept;

constexpr FileTime CuFileTimeDate (FileTime time) noexcept
{
    return time - time % platform::unitsPerDay;
}
constexpr FileTime CuFileTimeTimeOnly (FileTime time) noexcept
{
    return time % platform::unitsPerDay;
}

// UTC as wall-clock time.
FileTime CuToLocalFileTime (FileTime utc) noexcept;

// Seconds since 1970 (UTC) and wall-clock times.
FileTime CuTimeTToFileTime (std::int64_t seconds) noexcept;
std::int64_t CuFileTimeToTimeT (FileTime local) noexcept;

constexpr bool CuIsLeapYear (int year) noexcept
{
    return (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
}

// Of the month with this index, 0 to 11; 0 for any other.
int CuDaysInMonth (int monthIndex, int year) noexcept;

struct CuDay
{
    int day, month;
    bool operator== (const CuDay&) const = default;
};
CuDay CuEasterDate (int year) noexcept;
