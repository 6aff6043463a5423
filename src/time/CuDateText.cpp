#include "time/CuDateText.h"

#include "base/CuFormat.h"
#include "platform/time.h"
#include "time/CuDateNames.h"

#include <algorithm>
#include <cstdlib>

namespace
{
struct Moment
{
    explicit Moment (std::int64_t seconds)
    {
        const auto utc = seconds == 0 ? platform::systemTime () : platform::fileTimeOfUnix (seconds).value_or (0);
        const platform::FileTime local = platform::toLocalTime (utc).value_or (utc);
        calendar = platform::calendarOf (local).value_or (platform::CalendarTime {});
        weekday = platform::weekdayOf (local);
    }

    platform::CalendarTime calendar;
    int weekday; // 0 is Sunday
};

std::string digits (int number, std::uint16_t width = 2)
{
    return CuFormat ("[*]", CuSpec {width, CuSpec::ZeroFill}, number);
}

// The name with a number that counts from 1, or that of now.
std::string nameOf (std::span<const CuText> names, std::int64_t number, int now)
{
    const std::int64_t count = static_cast<std::int64_t> (names.size ());
    return std::string (CuPickText (names[number == 0 ? now : std::clamp<std::int64_t> (number, 1, count) - 1]));
}
}

std::string CuStuff::FormatDate (std::int64_t value, int mode)
{
    const bool isName = mode >= CuDateMode::MonthName && mode <= CuDateMode::DayShort;
    const Moment moment (isName ? 0 : value);
    const std::string day = digits (moment.calendar.day), month = digits (moment.calendar.month),
                      year = digits (moment.calendar.year, 4);
    switch (mode)
    {
    case CuDateMode::MonthName: return nameOf (CuMonthNames, value, moment.calendar.month - 1);
    case CuDateMode::MonthShort: return nameOf (CuMonthShortNames, value, moment.calendar.month - 1);
    case CuDateMode::DayName: return nameOf (CuWeekdayNames, value, moment.weekday);
    case CuDateMode::DayShort: return nameOf (CuWeekdayShortNames, value, moment.weekday);
    case CuDateMode::Points: return day + '.' + month + '.' + year;
    case CuDateMode::Digits: return day + month + year;
    case CuDateMode::Day: return day;
    case CuDateMode::Month: return month;
    case CuDateMode::Year: return year;
    case CuDateMode::SortedDigits: return year + month + day;
    case CuDateMode::Slashes: return year + '/' + month + '/' + day;
    default:
        return CuFormat ("[*], [*]. [*] [*]", CuWeekdayNames[moment.weekday], moment.calendar.day,
                         CuMonthNames[moment.calendar.month - 1], year);
    }
}

std::string CuStuff::FormatTime (std::int64_t value, int mode)
{
    const platform::CalendarTime time = Moment (value).calendar;
    const std::string hour = digits (time.hour), minute = digits (time.minute), second = digits (time.second);
    switch (mode)
    {
    case CuDateMode::Digits:
    case CuDateMode::SortedDigits: return hour + minute + second;
    case CuDateMode::Hour: return hour;
    case CuDateMode::Minute: return minute;
    case CuDateMode::Second: return second;
    default: return hour + ':' + minute + ':' + second;
    }
}

std::string CuStuff::FormatDateTime (std::int64_t moment, int mode)
{
    if (moment == 0) // both halves show the same moment
        moment = platform::unixTimeOf (platform::systemTime ());
    const std::string date = FormatDate (moment, mode), time = FormatTime (moment, mode);
    switch (mode)
    {
    case CuDateMode::Points: return date + ", " + time;
    case CuDateMode::Digits:
    case CuDateMode::SortedDigits: return date + '_' + time;
    case CuDateMode::Slashes: return date + ' ' + time;
    default: return CuFormat ({"[*] um [*]", "[*] at [*]"}, date, time);
    }
}

std::string CuStuff::FormatTimeZone (bool withPrefix)
{
    const int offset = platform::zoneOffset (platform::systemTime ());
    return CuFormat ("[*][*][*]:[*]", withPrefix ? "GMT" : "", offset < 0 ? '-' : '+',
                     digits (std::abs (offset) / 60), digits (std::abs (offset) % 60));
}
