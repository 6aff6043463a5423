/*
 * Checks calendar arithmetic on file times, the German holidays, texts for time spans and the
 * reading of ISO 8601 values. Most expected values are built from calendar dates with a small
 * helper, so they can be read without converting numbers. Extreme inputs must stay within the
 * calendar. Tests that convert to local time set TZ first.
 */
#include "report/CuMsgSink.h"
#include "text/CuLanguageTable.h"
#include "time/CuDateTime8601.h"
#include "time/CuFileTime.h"
#include "time/CuHolidayList.h"
#include "time/CuRelativeTimeText.h"

#include <gtest/gtest.h>

#include <climits>
#include <cstdlib>
#include <ctime>

namespace
{
FileTime day (int year, int month, int day)
{
    return CuFileTimeFromDate (day, month, year);
}

constexpr FileTime hour = 3600 * platform::unitsPerSecond;
}

TEST (Dates, adding)
{
    // The day is limited to the length of the new month, and the time of day stays.
    EXPECT_EQ (CuFileTimeAddDate (day (2021, 1, 31) + hour, 0, 1, 0), day (2021, 2, 28) + hour);
    EXPECT_EQ (CuFileTimeAddDate (day (2020, 2, 29), 0, 0, 1), day (2021, 2, 28));
    EXPECT_EQ (CuFileTimeAddDate (day (2024, 1, 15), 0, -1, 0), day (2023, 12, 15));
    EXPECT_EQ (CuFileTimeAddDate (day (2024, 1, 15), 0, -12, 0), day (2023, 1, 15));
    EXPECT_EQ (CuFileTimeAddDate (day (2024, 12, 31), 1, 0, 0), day (2025, 1, 1));
    // A value below one day is a time without a date and wraps around the clock: 0:30 less one
    // hour is 23:30. With a date, as in the next check, it moves to the day before.
    EXPECT_EQ (CuFileTimeAddTime (hour / 2, -1, 0, 0), 23 * hour + hour / 2);
    EXPECT_EQ (CuFileTimeAddTime (day (2024, 1, 1) + hour / 2, 0, -60, 0), day (2023, 12, 31) + 23 * hour + hour / 2);

    // Far too much stays within the calendar.
    for (const std::int64_t days : {INT64_MIN, INT64_MAX})
        for (const int months : {INT_MIN, 0, INT_MAX})
            EXPECT_LT (CuFileTimeAddDate (day (2024, 1, 1), days, months, months), platform::calendarEnd);
    EXPECT_LT (CuFileTimeAddTime (hour, INT64_MIN, INT64_MIN, INT64_MIN), platform::unitsPerDay);
    setenv ("TZ", "CET-1", 1);
    tzset ();
    // One hour ahead of UTC, the last moment of the calendar would pass its end if the result were
    // not limited.
    EXPECT_LT (CuToLocalFileTime (platform::calendarEnd - 1), platform::calendarEnd);
}

TEST (Dates, comparing)
{
    const FileTime time = day (2024, 1, 1), second = platform::unitsPerSecond;
    // Without the exact flag, up to two seconds of difference count as equal; three do not.
    EXPECT_EQ (CuCompareFileTime (time, time + 2 * second, false), 0);
    EXPECT_EQ (CuCompareFileTime (time, time + 2 * second, true), -1);
    EXPECT_EQ (CuCompareFileTime (time + 3 * second, time, false), 1);
}

TEST (Dates, easter)
{
    // Dates are day, then month. 1954 and 1981 are the two exceptions in Gauss's formula, which
    // would otherwise give a Sunday one week too late.
    constexpr std::pair<int, CuDay> cases[] = {
        {2021, {4, 4}}, {2022, {17, 4}}, {2024, {31, 3}}, {1981, {19, 4}}, {1954, {18, 4}}, {2000, {23, 4}},
    };
    for (const auto& [year, date] : cases)
        EXPECT_EQ (CuEasterDate (year), date) << year;
}

TEST (Dates, holidaysByState)
{
    constexpr std::uint32_t bavaria = 2, berlin = 4, saxony = 0x1000, thuringia = 0x8000;
    // Walks through each day of the year and lists the days off, so a surplus holiday shows up as
    // well as a missing one. 31 October was a holiday in all states in 2017, which makes that year
    // a good one to compute first.
    const auto daysOff = [] (int year, std::uint32_t states)
    {
        CuHolidayList list = CuHolidayList::Build ();
        list.ComputeYear (2017, states); // leaves nothing behind for the next year
        list.ComputeYear (year, states);
        std::string text;
        for (FileTime time = day (year, 1, 1); time < day (year + 1, 1, 1); time += platform::unitsPerDay)
        {
            const auto date = platform::calendarOf (time);
            const CuHoliday* const holiday = list.Find (date->day, date->month);
            if (holiday && holiday->work == CuHoliday::Work::Free)
                text += std::to_string (date->day) + "." + std::to_string (date->month) + ". ";
        }
        return text;
    };
    // Easter 2024 is 31 March. The movable days follow from it: 2 days before, then 1, 39, 50 and
    // 60 days after, the last one being 30 May.
    EXPECT_EQ (daysOff (2024, bavaria),
               "1.1. 6.1. 29.3. 1.4. 1.5. 9.5. 20.5. 30.5. 15.8. 3.10. 1.11. 25.12. 26.12. ");
    EXPECT_EQ (daysOff (2023, berlin), "1.1. 8.3. 7.4. 10.4. 1.5. 18.5. 29.5. 3.10. 25.12. 26.12. ");
    EXPECT_EQ (daysOff (2022, saxony), "1.1. 15.4. 18.4. 1.5. 26.5. 6.6. 3.10. 31.10. 16.11. 25.12. 26.12. ");
    EXPECT_EQ (daysOff (2017, berlin), "1.1. 14.4. 17.4. 1.5. 25.5. 5.6. 3.10. 31.10. 25.12. 26.12. ");
    EXPECT_EQ (daysOff (2018, thuringia), "1.1. 30.3. 2.4. 1.5. 10.5. 21.5. 3.10. 31.10. 25.12. 26.12. ");

    CuHolidayList list = CuHolidayList::Build ();
    list.ComputeYear (2008, berlin);
    // Easter 2008 was 23 March, and 39 days later is 1 May. Find returns one entry per date.
    EXPECT_EQ (list.Find (1, 5)->name, "Tag der Arbeit"); // Ascension Day was the same day
    list.ComputeYear (2038, berlin);
    // In 2038 an ordinary day falls on the same date, 48 days before Easter on 25 April, and must
    // not hide the day off.
    EXPECT_EQ (list.Find (8, 3)->work, CuHoliday::Work::Free); // also Rosenmontag, an ordinary day
}

TEST (Dates, relativeTexts)
{
    EXPECT_EQ (CuRelativeTimeText (0), "Now");
    EXPECT_EQ (CuRelativeTimeText (30), "Now");
    // 90061 is 86400 + 3600 + 60 + 1, one of each unit.
    EXPECT_EQ (CuRelativeTimeText (-90061, 0), "1 day, 1 hour, 1 minute, 1 second ago");
    EXPECT_EQ (CuRelativeTimeText (3661, 10), "In 1 hour, 1 minute");
    EXPECT_EQ (CuRelativeTimeText (125, 1), "In 2 minutes");
    // The last argument makes the text start in lower case, for use inside a sentence.
    EXPECT_EQ (CuRelativeTimeText (125, 2, true), "in 2 minutes, 5 seconds");
    // The smallest value has no positive counterpart in 64 bits, so negating it would overflow. It
    // is about 106,751,991,167,300 days, and only the first nine digits are compared.
    EXPECT_EQ (CuRelativeTimeText (INT64_MIN).substr (0, 9), "106751991");
    CuSetLanguage (CuGerman);
    EXPECT_EQ (CuRelativeTimeText (-172800), "Vor 2 Tagen");
    CuSetLanguage (CuEnglish);
}

TEST (Iso8601, values)
{
    setenv ("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset ();
    struct Case
    {
        const char* text;
        int flags;
        FileTime written, local;
    };
    // A value with a zone is stored in UTC as written and converted for local: 10:00 at +02:00 is
    // 8:00 UTC and 9:00 in winter, while July adds two hours. Without a zone both are the same.
    // Hour 24 means midnight of the next day. Flag 1 stands for a date, 2 for a time, 4 for the
    // days of a period and 8 for its time.
    const Case cases[] = {
        {" 17-03-05", 1, day (2017, 3, 5), day (2017, 3, 5)},
        {"2024-01-31t24:00:00", 3, day (2024, 2, 1), day (2024, 2, 1)},
        {"T24:00:00", 2, platform::unitsPerDay, platform::unitsPerDay},
        {"2021-01-01T10:00:00+02:00", 3, day (2021, 1, 1) + 8 * hour, day (2021, 1, 1) + 9 * hour},
        {"2021-01-01T10:00:00+0100", 3, day (2021, 1, 1) + 9 * hour, day (2021, 1, 1) + 10 * hour},
        {"2021-01-01T10:00:00-03:30", 3, day (2021, 1, 1) + 27 * hour / 2, day (2021, 1, 1) + 29 * hour / 2},
        {"2021-07-01T00:00:00.5Z", 3, day (2021, 7, 1) + 5'000'000, day (2021, 7, 1) + 2 * hour + 5'000'000},
        {"2021-07-01P1D", 5, day (2021, 7, 1), day (2021, 7, 1)},
    };
    for (const Case& c : cases)
    {
        CuDateTime8601 value;
        EXPECT_TRUE (value.Parse (c.text)) << c.text;
        EXPECT_EQ (value.flags, c.flags) << c.text;
        EXPECT_EQ (value.written, c.written) << c.text;
        EXPECT_EQ (value.local, c.local) << c.text;
    }

    CuDateTime8601 value;
    ASSERT_TRUE (value.Parse ("P1Y2M3DT4H5M6.5S "));
    const auto& p = value.period;
    EXPECT_EQ ((std::array {p.years, p.months, p.days, p.hours, p.minutes, p.seconds}),
               (std::array {1, 2, 3, 4, 5, 6}));
    EXPECT_EQ (p.fraction, 0.5);
    EXPECT_EQ (value.flags, 12);

    std::size_t end = 0;
    // The false lets other text follow the value, and end then tells where it stopped: 10
    // characters for the date.
    EXPECT_TRUE (value.Parse ("2024-01-31 rest", &end, false));
    EXPECT_EQ (end, 10u);
}

TEST (Iso8601, everyDayThereAndBack)
{
    // Covers 1601 to 2400, two full cycles of 400 years, so each leap year rule is met, including
    // 2000 and 2100.
    for (FileTime time = 0; time < day (2401, 1, 1); time += platform::unitsPerDay)
    {
        const auto date = *platform::calendarOf (time);
        CuDateTime8601 value;
        ASSERT_TRUE (value.Parse (CuFormat ("[*]-[*]-[*]", date.year, date.month, date.day)));
        ASSERT_EQ (value.local, time);
    }
}

TEST (Iso8601, failures)
{
    // A message quotes at most six characters from the place of the error and adds dots if more
    // follow. If the text has ended there, the message says so instead.
    constexpr std::pair<const char*, const char*> cases[] = {
        {"20240105", "Invalid year specification in the date string \"20240105\" at position \"202401...\"."},
        {"2024-", "Invalid month specification at the end of the date string \"2024-\"."},
        {"2024-02-30", "Invalid day specification in the date string \"2024-02-30\" at position \"30\"."},
        {"T25:00:00", "Invalid hour specification in the date string \"T25:00:00\" at position \"25:00:...\"."},
        {"T1:00:00.", "Invalid seconds specification in the date string \"T1:00:00.\" at position \"00.\"."},
        {"T1:00:00+", "Invalid time zone in the date string \"T1:00:00+\" at position \"+\"."},
        {"T1:00:00+24", "Invalid time zone in the date string \"T1:00:00+24\" at position \"+24\"."},
        {"P1W", "Invalid time period tag in the date string \"P1W\" at position \"W\"."},
        {"PY", "Invalid time period in the date string \"PY\" at position \"Y\"."},
        {"24-1-1 x", "Unknown data at the end of the time value in the date string \"24-1-1 x\" at position \"x\"."},
    };
    for (const auto& [text, message] : cases)
    {
        CuMsgSink::ClearError ();
        CuDateTime8601 value;
        EXPECT_FALSE (value.Parse (text)) << text;
        EXPECT_EQ (CuThreadContext::Get ().details.Peek (), message);
    }
}

TEST (Languages, byNumber)
{
    EXPECT_EQ (CuLanguageCount (), 22u);
    EXPECT_EQ (CuLanguageCodeOf (31), "TR");
    // A number that is not in the table gives an empty code.
    EXPECT_EQ (CuLanguageCodeOf (1), "");
}
