// When something is due: every n-th day, week, month or year from a start date on, within a daily time window.
//
// Rules follow the wall clock: whether the clocks change that night plays no part. A rule is written as one line, such
// as "Weekly/2 Mon-Fri # 08:00:00-17:59:59 # 01.12.2024", in German or in English words.
#pragma once

#include "time/CuDateTimeRec.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// Sets of weekdays, in all that the program stores or asks.
namespace CuWeekday
{
enum : std::uint8_t
{
    Monday = 1,
    Tuesday = 2,
    Wednesday = 4,
    Thursday = 8,
    Friday = 16,
    Saturday = 32,
    Sunday = 64,
    WorkingWeek = 31,
    Weekend = 96,
    All = 127
};
}

class CuTimeRule
{
public:
    // What Describe tells; 0 is everything.
    enum Parts
    {
        RulePart = 1,
        WindowPart = 2,
        StartPart = 4
    };

    // Daily from 1 January 2023 on, but empty: never due until it gets a time window.
    CuTimeRule () = default;

    // The parameters that the rule's kind does not use do not count.
    bool operator== (const CuTimeRule& other) const noexcept;

    void ClearKind () noexcept { kind_ = Kind::Daily; }
    void SetStart (unsigned day, unsigned month, unsigned year, std::uint32_t interval);
    void SetWeekly (std::uint8_t weekdays) noexcept;

    // On a day of the month, or on the first to fifth of a weekday, 0 for the last. Where there is no such day, the
    // month or year is skipped.
    void SetMonthlyFixed (std::uint8_t day) noexcept { SetMonthlyDyn (day, 0); }
    void SetMonthlyDyn (std::uint8_t ordinal, std::uint8_t weekday) noexcept;
    void SetYearlyFixed (std::uint8_t month, std::uint8_t day) noexcept { SetYearlyDyn (month, day, 0); }
    void SetYearlyDyn (std::uint8_t month, std::uint8_t ordinal, std::uint8_t weekday) noexcept;

    // Both ends belong to the window. It never crosses midnight: an end before the start is exchanged with it.
    void SetTimeWindow (int startHour, int startMinute, int startSecond, int endHour, int endMinute,
                        int endSecond) noexcept;

    bool IsEmpty () const noexcept { return interval_ == 0 || windowEnd_ == 0; }
    bool IsWholeDay () const noexcept;

    // Whether the moment lies in a window of the rule; if not, `next` gets the start of the next window, all zero where
    // the calendar has none. An empty rule leaves `next` alone.
    bool IsDue (const CuDateTimeRec& now, CuDateTimeRec* next = nullptr) const;

    // The line that FromText reads, and a sentence in the language of the program.
    std::string Format () const;
    std::string Describe (int parts = 0) const;

    // Nothing for a text that is no rule; why is reported.
    static std::optional<CuTimeRule> FromText (std::string_view text);

private:
    enum class Kind
    {
        Daily,
        Weekly,
        Monthly,
        Yearly
    };

    std::string DescribeRule () const;
    std::string DescribeWeekdays () const;
    int DayOfMonth (std::int64_t month) const;
    std::optional<std::int64_t> NextDay (std::int64_t from) const;
    std::optional<std::int64_t> NextDayByMonths (std::int64_t from) const;

    Kind kind_ = Kind::Daily;
    int windowStart_ = 0, windowEnd_ = 0; // seconds of the day
    CuDateTimeRec start_ {.year = 2023, .month = 1, .day = 1};
    std::uint32_t interval_ = 1;
    std::uint8_t weekdays_ = 0; // 0 for a fixed day of the month
    std::uint8_t day_ = 0;      // of the month, or which of the weekdays
    std::uint8_t month_ = 0;
};

namespace CuStuff
{
// Whether any of the rules is due; if not, `next` gets the earliest of their next windows.
bool MatchTimeRules (const CuDateTimeRec& now, std::span<const CuTimeRule> rules, CuDateTimeRec* next = nullptr);
}
