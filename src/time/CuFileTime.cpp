/*
 * Calculates with file times by counting units or by taking the calendar date apart. Sums are
 * formed in 128 bits and then forced into the calendar by clamped, so large arguments cannot
 * overflow on the way. The conversions to and from local time pass 0 through as no time.
 */
#include "time/CuFileTime.h"

#include <algorithm>

using platform::unitsPerDay;
using platform::unitsPerSecond;

namespace
{
FileTime clamped (__int128 time) noexcept
{
    return static_cast<FileTime> (std::clamp<__int128> (time, 0, platform::calendarEnd - 1));
}
}

FileTime CuSystemTimeNow () noexcept
{
    return platform::systemTime ();
}

FileTime CuLocalTimeNow () noexcept
{
    return CuToLocalFileTime (platform::systemTime ());
}

FileTime CuFileTimeFromDate (int day, int month, int year) noexcept
{
    return platform::fileTimeOf ({.year = year, .month = month, .day = day}).value_or (0);
}

FileTime CuFileTimeAddDate (FileTime time, std::int64_t days, int months, int years) noexcept
{
    time = clamped (static_cast<__int128> (days) * unitsPerDay + time);
    if (months == 0 && years == 0)
        return time;

    // clamped has kept time inside the calendar, so there is a date to take apart.
    platform::CalendarTime date = *platform::calendarOf (time);
    const std::int64_t month = (static_cast<std::int64_t> (date.year) + years) * 12 + date.month - 1 + months;
    if (month < 1601 * 12)
        return 0;
    if (month >= 30828 * 12)
        return platform::calendarEnd - 1;
    date.year = static_cast<int> (month / 12);
    date.month = static_cast<int> (month % 12) + 1;
    date.day = std::min (date.day, CuDaysInMonth (date.month - 1, date.year));
    // The day was cut to the length of the month, so the date exists. What is finer than a
    // millisecond is added back from the old time.
    return *platform::fileTimeOf (date) + time % (unitsPerSecond / 1000);
}

FileTime CuFileTimeAddTime (FileTime time, std::int64_t hours, std::int64_t minutes, std::int64_t seconds) noexcept
{
    const __int128 added = static_cast<__int128> (hours) * 3600 + static_cast<__int128> (minutes) * 60 + seconds;
    __int128 result = added * unitsPerSecond + time;
    // % keeps the sign, hence the second step: 00:30 less an hour is -30 minutes, and a day added
    // makes it 23:30.
    if (result < 0)
        result = (result % unitsPerDay + unitsPerDay) % unitsPerDay;
    return clamped (result);
}

// Without `exact` this is no order to sort by: second 0 equals 2 and 2 equals 4, but 0 comes
// before 4.
int CuCompareFileTime (FileTime a, FileTime b, bool exact) noexcept
{
    const FileTime secondA = a / unitsPerSecond, secondB = b / unitsPerSecond;
    const FileTime apart = secondA > secondB ? secondA - secondB : secondB - secondA;
    if (a == b || (!exact && apart <= 2))
        return 0;
    return a < b ? -1 : 1;
}

FileTime CuToLocalFileTime (FileTime utc) noexcept
{
    return utc == 0 ? 0 : clamped (platform::toLocalTime (utc).value_or (utc));
}

FileTime CuTimeTToFileTime (std::int64_t seconds) noexcept
{
    const auto utc = platform::fileTimeOfUnix (seconds);
    return utc ? CuToLocalFileTime (*utc) : 0;
}

std::int64_t CuFileTimeToTimeT (FileTime local) noexcept
{
    if (local == 0)
        return 0;
    const auto utc = platform::toSystemTime (local);
    return utc ? platform::unixTimeOf (*utc) : -1;
}

int CuDaysInMonth (int monthIndex, int year) noexcept
{
    constexpr int days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (monthIndex < 0 || monthIndex > 11)
        return 0;
    return days[monthIndex] + (monthIndex == 1 && CuIsLeapYear (year));
}

// Gauss's rule with its two exceptions.
CuDay CuEasterDate (int year) noexcept
{
    // For 2024, moon is 24 and sunday 5, which gives d = 4 and e = 5; their sum 9 is still in
    // March, on the 31st.
    const int century = year / 100;
    const int moon = (15 + century - (8 * century + 13) / 25 - year / 400) % 30;
    const int sunday = (4 + century - year / 400) % 7;
    const int d = (19 * (year % 19) + moon) % 30;
    const int e = (2 * (year % 4) + 4 * (year % 7) + 6 * d + sunday) % 7;
    if (d + e <= 9)
        return {d + e + 22, 3};
    const int day = d + e - 9;
    // In 1981, d = 29 and e = 6 give 26 April, so Easter moves to the 19th.
    const bool weekEarlier = day == 26 || (day == 25 && d == 28 && year % 19 > 10);
    return {weekEarlier ? day - 7 : day, 4};
}
