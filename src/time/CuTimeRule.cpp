/*
 * Decides whether repeating rules are due at a moment and, if not, when they will be. IsDue splits
 * the moment into a day number and a second of the day, lets NextDay find the first day of the
 * rule from then on, and checks the time window. Monthly and yearly rules go on to
 * NextDayByMonths, which steps through months and asks DayOfMonth for each. MatchTimeRules
 * combines the answers of several rules.
 */
#include "time/CuTimeRule.h"

#include "time/CuFileTime.h"

#include <algorithm>
#include <bit>
#include <tuple>
#include <utility>

// Days are counted from 1 January 1601, which was a Monday, months from the year 0.
namespace
{
constexpr int secondsPerDay = 86'400;
constexpr std::int64_t endOfMonths = (30827 + 1) * 12;

// A date that does not exist has file time 0 and so gives day 0; DayOfMonth spares its callers
// this by returning 0 first.
std::int64_t dayNumber (std::int64_t month, int day)
{
    const FileTime time = CuFileTimeFromDate (day, static_cast<int> (month % 12) + 1, static_cast<int> (month / 12));
    return static_cast<std::int64_t> (time / platform::unitsPerDay);
}

std::int64_t dayNumber (const CuDateTimeRec& date)
{
    return date.ToSeconds ().value_or (0) / secondsPerDay;
}

// Bit 0 is Monday, in step with day number % 7. A mask that has not exactly one bit counts as
// Monday.
int weekdayIndex (std::uint8_t weekday)
{
    return std::has_single_bit (weekday) ? std::countr_zero (weekday) : 0;
}

int secondOfDay (int hour, int minute, int second)
{
    return (std::clamp (hour, 0, 23) * 60 + std::clamp (minute, 0, 59)) * 60 + std::clamp (second, 0, 59);
}
}

// Compares just the fields that the kind uses, since the setters leave the others with values from
// an earlier kind.
bool CuTimeRule::operator== (const CuTimeRule& other) const noexcept
{
    const auto common = [] (const CuTimeRule& rule)
    { return std::tie (rule.kind_, rule.windowStart_, rule.windowEnd_, rule.start_, rule.interval_); };
    const bool sameDay = weekdays_ == other.weekdays_ && day_ == other.day_;
    if (common (*this) != common (other))
        return false;
    switch (kind_)
    {
    case Kind::Daily: return true;
    case Kind::Weekly: return weekdays_ == other.weekdays_;
    case Kind::Monthly: return sameDay;
    case Kind::Yearly: return sameDay && month_ == other.month_;
    }
    return false;
}

void CuTimeRule::SetStart (unsigned day, unsigned month, unsigned year, std::uint32_t interval)
{
    start_.Set (0, 0, 0, day, month, year);
    interval_ = interval;
}

void CuTimeRule::SetWeekly (std::uint8_t weekdays) noexcept
{
    kind_ = Kind::Weekly;
    weekdays_ = weekdays;
}

// A weekday other than 0 is what tells DayOfMonth to read day_ as an ordinal, with 0 for the last
// such weekday of the month.
void CuTimeRule::SetMonthlyDyn (std::uint8_t ordinal, std::uint8_t weekday) noexcept
{
    kind_ = Kind::Monthly;
    day_ = ordinal;
    weekdays_ = weekday;
}

void CuTimeRule::SetYearlyDyn (std::uint8_t month, std::uint8_t ordinal, std::uint8_t weekday) noexcept
{
    kind_ = Kind::Yearly;
    month_ = month;
    day_ = ordinal;
    weekdays_ = weekday;
}

void CuTimeRule::SetTimeWindow (int startHour, int startMinute, int startSecond, int endHour, int endMinute,
                                int endSecond) noexcept
{
    // Keeps the start at or before the end, as IsDue looks at a single day. std::minmax returns
    // references to temporaries, so the assignment has to stay within this statement.
    std::tie (windowStart_, windowEnd_) =
        std::minmax (secondOfDay (startHour, startMinute, startSecond), secondOfDay (endHour, endMinute, endSecond));
}

bool CuTimeRule::IsWholeDay () const noexcept
{
    return interval_ != 0 && windowStart_ == 0 && windowEnd_ == secondsPerDay - 1;
}

// The day on which a monthly or yearly rule falls in that month; 0 where there is none.
int CuTimeRule::DayOfMonth (std::int64_t month) const
{
    const int length = CuDaysInMonth (static_cast<int> (month % 12), static_cast<int> (month / 12));
    if (weekdays_ == 0)
        return day_ <= length ? day_ : 0;
    const auto firstWeekday = static_cast<int> (dayNumber (month, 1) % 7);
    // Second Tuesday of May 2024: the 1st is a Wednesday, so the first Tuesday is (1 - 2 + 7) % 7
    // + 1 = 7 and the second the 14th. The last one is 7 + (31 - 7) / 7 * 7 = 28.
    const int first = (weekdayIndex (weekdays_) - firstWeekday + 7) % 7 + 1;
    if (day_ == 0)
        return first + (length - first) / 7 * 7;
    const int day = first + 7 * (day_ - 1);
    return day <= length ? day : 0;
}

// The first day, from the given one on, on which the rule falls.
std::optional<std::int64_t> CuTimeRule::NextDay (std::int64_t from) const
{
    // The divisions below need an interval other than 0.
    const std::int64_t start = dayNumber (start_);
    from = std::max (from, start);
    switch (kind_)
    {
    case Kind::Daily:
    {
        // Every 3 days from day 10, asked on day 15: 2 days are past, so the next is 15 - 2 + 3 =
        // 16.
        const std::int64_t past = (from - start) % interval_;
        return past == 0 ? from : from - past + interval_;
    }
    case Kind::Weekly:
    {
        if (weekdays_ == 0)
            return std::nullopt;
        const std::int64_t past = (from / 7 - start / 7) % interval_, monday = from - from % 7;
        // The two shifts clear the weekdays before `from`: Monday and Thursday, 0b1001, asked on a
        // Wednesday, leave 0b1000.
        const int leftThisWeek = past == 0 ? weekdays_ >> from % 7 << from % 7 : 0;
        if (leftThisWeek != 0)
            return monday + std::countr_zero (static_cast<unsigned> (leftThisWeek));
        // Nothing is left in this week, so take the first weekday of the next week that is due,
        // counted from the last due one.
        return monday - past * 7 + std::int64_t {interval_} * 7 + std::countr_zero (weekdays_);
    }
    case Kind::Monthly:
    case Kind::Yearly: return NextDayByMonths (from);
    }
    return std::nullopt;
}

std::optional<std::int64_t> CuTimeRule::NextDayByMonths (std::int64_t from) const
{
    constexpr int tries = 25; // a day that none of them has, such as 30 February, may never come
    const auto date = CuDateTimeRec::FromSeconds (from * secondsPerDay);
    if (!date)
        return std::nullopt;
    const bool yearly = kind_ == Kind::Yearly;
    const std::int64_t step = std::int64_t {interval_} * (yearly ? 12 : 1);
    const std::int64_t thisMonth = date->year * 12 + (yearly ? month_ : date->month) - 1;
    const std::int64_t firstMonth = start_.year * 12 + (yearly ? month_ : start_.month) - 1;
    const std::int64_t past = (thisMonth - firstMonth) % step;

    if (past == 0)
        if (const int day = DayOfMonth (thisMonth); day != 0 && dayNumber (thisMonth, day) >= from)
            return dayNumber (thisMonth, day);
    // Back to the last month in step, then forward: every 3 months from January, asked in May,
    // goes back to April and on to July.
    std::int64_t month = thisMonth - past;
    for (int i = 0; i < tries; ++i)
    {
        month += step;
        if (month >= endOfMonths)
            return std::nullopt;
        if (const int day = DayOfMonth (month); day != 0)
            return dayNumber (month, day);
    }
    // None of the months tried has the day. The rule is not due on the date returned, but a search
    // from there carries on with later months.
    return dayNumber (month, 1);
}

bool CuTimeRule::IsDue (const CuDateTimeRec& now, CuDateTimeRec* next) const
{
    const auto moment = now.ToSeconds ();
    if (IsEmpty () || !moment)
        return false;
    const std::int64_t today = *moment / secondsPerDay, second = *moment % secondsPerDay;
    std::optional<std::int64_t> day = NextDay (today);
    // Before the window opens, today remains the next day; after it has closed, the search starts
    // again from tomorrow. Both ends belong to the window.
    if (day == today && second >= windowStart_)
    {
        if (second <= windowEnd_)
            return true;
        day = NextDay (today + 1);
    }
    if (next)
        *next = day ? CuDateTimeRec::FromSeconds (*day * secondsPerDay + windowStart_).value_or (CuDateTimeRec ())
                    : CuDateTimeRec ();
    return false;
}

// As soon as one rule is due the search ends, and `next` is left untouched.
bool CuStuff::MatchTimeRules (const CuDateTimeRec& now, std::span<const CuTimeRule> rules, CuDateTimeRec* next)
{
    CuDateTimeRec earliest;
    for (const CuTimeRule& rule : rules)
    {
        CuDateTimeRec candidate;
        if (rule.IsDue (now, &candidate))
            return true;
        // An empty candidate means that the rule has no next time; it must be left out, because
        // all zeros compare as earlier than a real date.
        if (candidate != CuDateTimeRec () && (earliest == CuDateTimeRec () || candidate < earliest))
            earliest = candidate;
    }
    if (next)
        *next = earliest;
    return false;
}
