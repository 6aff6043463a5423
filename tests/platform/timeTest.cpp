/*
 * Checks the conversions between FileTime, calendar dates, weekdays and local time, and compares
 * the clocks with the host's. A FileTime counts from the first day of 1601, and most cases are
 * built from readable dates by one small helper. The zone tests set TZ for the whole process and
 * do not restore it, so a test that depends on the zone has to set its own.
 */
#include "platform/time.h"
#include "platform/error.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <ctime>
#include <thread>

using platform::CalendarTime;
using platform::FileTime;

namespace
{
// For dates that exist: the result is unwrapped without a check.
FileTime at (int year, int month, int day, int hour = 0, int minute = 0)
{
    return platform::fileTimeOf ({.year = year, .month = month, .day = day, .hour = hour, .minute = minute}).value ();
}
}

TEST (Time, everyDayThereAndBack)
{
    EXPECT_EQ (at (1601, 1, 1), 0u);
    // 369 years with 89 leap days are 134,774 days of 864,000,000,000 units each.
    EXPECT_EQ (at (1970, 1, 1), 116'444'736'000'000'000u);
    CalendarTime before {.year = 1600};
    int weekday = 0;
    // 800 years, which is two full rounds of the leap year rule.
    for (FileTime time = 0; time < at (2401, 1, 1); time += platform::unitsPerDay)
    {
        const auto date = platform::calendarOf (time);
        ASSERT_TRUE (date && *date > before);
        ASSERT_EQ (platform::fileTimeOf (*date), time);
        // Counts up before it compares, so the first day must be 1, a Monday.
        ASSERT_EQ (platform::weekdayOf (time), weekday = (weekday + 1) % 7);
        before = *date;
    }
}

TEST (Time, refusesWhatDoesNotExist)
{
    const CalendarTime none[] = {
        {.year = 2023, .month = 2, .day = 29},
        {.year = 1900, .month = 2, .day = 29},
        {.year = 2023, .month = 13},
        {.year = 2023, .day = 0},
        {.year = 1600, .month = 12, .day = 31},
        {.year = 2023, .hour = 24},
        {.year = 30828},
    };
    for (const CalendarTime& time : none)
        EXPECT_FALSE (platform::fileTimeOf (time)) << time.year;
    EXPECT_EQ (platform::lastError (), platform::error::invalidParameter);
    EXPECT_TRUE (platform::calendarOf (at (30827, 12, 31)));
    EXPECT_FALSE (platform::calendarOf (at (30827, 12, 31) + platform::unitsPerDay));
}

TEST (Time, wallClockFollowsTheMachineToAnotherZone)
{
    const auto offset = [] { return platform::zoneOffset (platform::systemTime ()); };
    setenv ("TZ", "CET-1", 1);
    EXPECT_EQ (offset (), 60);
    setenv ("TZ", "JST-9", 1);
    // TZ changes while the program runs, and the new zone may be noticed late: the old 60 minutes
    // are tolerated for up to five seconds.
    const std::uint64_t start = platform::tickCount64 ();
    while (offset () == 60 && platform::tickCount64 () - start < 5000)
        std::this_thread::sleep_for (std::chrono::milliseconds (10));
    EXPECT_EQ (offset (), 540);
}

TEST (Time, wallClockGoesByTheZoneOfItsDate)
{
    setenv ("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset ();
    struct Case
    {
        FileTime utc, local;
        // False where the local time is ambiguous and leads back to another UTC time than the one
        // it came from.
        bool back;
    };
    const Case cases[] = {
        {at (2024, 1, 10, 12), at (2024, 1, 10, 13), true},
        {at (2024, 7, 10, 12), at (2024, 7, 10, 14), true},
        {at (2024, 3, 31, 0, 59), at (2024, 3, 31, 1, 59), true},
        {at (2024, 3, 31, 1), at (2024, 3, 31, 3), true},
        {at (2024, 10, 27, 0, 30), at (2024, 10, 27, 2, 30), true}, // comes twice: the first is meant
        {at (2024, 10, 27, 1, 30), at (2024, 10, 27, 2, 30), false},
    };
    for (const Case& c : cases)
    {
        EXPECT_EQ (platform::toLocalTime (c.utc), c.local);
        EXPECT_EQ (platform::toSystemTime (c.local) == c.utc, c.back);
    }
    // Clocks jump from 2:00 to 3:00 that night. 2:30 is read with the winter offset of one hour,
    // which gives 1:30 UTC.
    EXPECT_EQ (platform::toSystemTime (at (2024, 3, 31, 2, 30)), at (2024, 3, 31, 1, 30)); // left out
    EXPECT_EQ (platform::zoneOffset (at (2024, 7, 1)), 120);
    EXPECT_EQ (platform::toLocalTime (*platform::toSystemTime (at (1601, 1, 2, 10))), at (1601, 1, 2, 10));
}

TEST (Time, clocksAgreeWithTheHost)
{
    EXPECT_NEAR (static_cast<double> (platform::unixTimeOf (platform::systemTime ())),
                 static_cast<double> (std::time (nullptr)), 2);
    const auto ticks = platform::tickCount64 ();
    const auto start = platform::performanceCounter ();
    EXPECT_LE (ticks, platform::tickCount64 ());
    EXPECT_LE (start, platform::performanceCounter ());
}
