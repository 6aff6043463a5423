// Dates and times as texts, in local time: names of months and weekdays, patterns for people and for file names.
#pragma once

#include <cstdint>
#include <string>

// The patterns, by the numbers that scripts give; every other number means LongText.
namespace CuDateMode
{
enum : int
{
    MonthName = 0, // of a month 1 to 12, or of the current one for 0
    MonthShort = 1,
    DayName = 2, // of a weekday, 1 Sunday to 7 Saturday, or of today for 0
    DayShort = 3,
    LongText = 4, // Monday, 5. January 2026
    Points = 5,   // 05.01.2026
    Digits = 6,   // 05012026
    Day = 7,
    Month = 8,
    Year = 9,
    Hour = 10,
    Minute = 11,
    Second = 12,
    SortedDigits = 13, // 20260105
    Slashes = 14       // 2026/01/05
};
}

namespace CuStuff
{
// A moment is given in seconds since 1970, 0 for now.
std::string FormatDate (std::int64_t value, int mode);
std::string FormatTime (std::int64_t moment, int mode);
std::string FormatDateTime (std::int64_t moment, int mode);

// The offset of the local time that holds now, such as "GMT+01:00".
std::string FormatTimeZone (bool withPrefix);
}
