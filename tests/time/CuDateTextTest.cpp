/*
 * Checks the numbered date and time patterns, the names of months and weekdays in both languages,
 * and the text for the time zone. The expected texts are local times, so each test sets TZ and
 * calls tzset before it formats a moment.
 */
#include "time/CuDateText.h"
#include "base/CuText.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

using namespace CuStuff;

TEST (DateText, patterns)
{
    setenv ("TZ", "Europe/Berlin", 1);
    tzset ();
    // Berlin is one hour ahead of UTC in January, hence 13:04:05 below.
    constexpr std::int64_t moment = 1767614645; // 5 January 2026, 12:04:05 UTC
    const std::pair<int, const char*> cases[] = {{4, "Monday, 5. January 2026 at 13:04:05"},
                                                 {5, "05.01.2026, 13:04:05"},
                                                 {6, "05012026_130405"},
                                                 {8, "01 at 13:04:05"},
                                                 {13, "20260105_130405"},
                                                 {14, "2026/01/05 13:04:05"}};
    for (const auto& [mode, text] : cases)
        EXPECT_EQ (FormatDateTime (moment, mode), text);
    EXPECT_EQ (FormatTime (moment, 11), "04");
    // Weekdays count from Sunday as 1, so 3 is Tuesday. A month of 99 is limited to December.
    EXPECT_EQ (FormatDate (3, 2), "Tuesday");
    EXPECT_EQ (FormatDate (99, 1), "Dec");
    CuSetLanguage (CuGerman);
    EXPECT_EQ (FormatDate (3, 0), "März");
    EXPECT_EQ (FormatDateTime (moment, 4), "Montag, 5. Januar 2026 um 13:04:05");
}

TEST (DateText, timeZone)
{
    // POSIX counts hours west of Greenwich as positive, so 3:30 means GMT-03:30.
    setenv ("TZ", "XXX3:30", 1);
    tzset ();
    EXPECT_EQ (FormatTimeZone (true), "GMT-03:30");
}
