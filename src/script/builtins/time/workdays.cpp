// Working days and public holidays.
//
// Everything is counted in half days. The first day counts too, so that one working day from a Monday on is that
// Monday.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "script/value/CwSStructMan.h"
#include "time/CuFileTime.h"
#include "time/CuHolidayList.h"

#include <algorithm>

namespace
{
constexpr std::int64_t northRhineWestphalia = 0x200;

// ---- Holidays that a script brings

std::optional<std::int64_t> numberOf (const CwSDynStruct& holiday, std::string_view member)
{
    CwSValue value;
    if (!holiday.GetMember (member, value, CwSType::Integer))
        return std::nullopt;
    return value.GetInteger ();
}

bool failMember (std::int64_t value, std::string_view member)
{
    return CuFail (14762,
                   {"Ungültiger Wert \"[*]\" für das Element \"[*]\" in der Struktur.",
                    "Invalid value \"[*]\" for element \"[*]\" in the structure."},
                   value, member);
}

bool readHoliday (const CwSDynStruct& holiday, CuHolidayList& list)
{
    CwSValue name;
    const auto id = numberOf (holiday, "iId");
    if (!id || !holiday.GetMember ("sName", name, CwSType::String))
        return false;
    const auto type = numberOf (holiday, "iType"), states = numberOf (holiday, "iFederalStates"),
               offset = numberOf (holiday, "iEasterOffset"), day = numberOf (holiday, "iDay"),
               month = numberOf (holiday, "iMonth"), work = numberOf (holiday, "iWorktime");
    if (!type || !states || !offset || !day || !month || !work)
        return false;
    if (*type < 0 || *type > 2)
        return failMember (*type, "iType");
    if (*work < 0 || *work > 2)
        return failMember (*work, "iWorktime");

    const auto preset = static_cast<CuHoliday::Work> (*work);
    const auto number = [] (std::int64_t value) { return static_cast<int> (value); };
    const auto mask = static_cast<std::uint32_t> (*states);
    switch (static_cast<CuHoliday::Rule> (*type))
    {
    case CuHoliday::Rule::Fixed:
        list.AddFixed (number (*id), name.GetString (), number (*day), number (*month), mask, preset);
        break;
    case CuHoliday::Rule::Easter:
        list.AddEaster (number (*id), name.GetString (), number (*offset), mask, preset);
        break;
    case CuHoliday::Rule::Penance: list.AddPenance (number (*id), name.GetString (), mask, preset); break;
    }
    return true;
}

std::optional<CuHolidayList> readHolidays (const CwSCall& call, std::size_t argument)
{
    if (!call.Has (argument))
        return CuHolidayList::Build ();
    CuHolidayList list;
    std::size_t number = 0;
    for (const CwSValue& element : std::as_const (call[argument].Get<CwSList> ()).Values ())
        if (++number; !readHoliday (element.Get<CwSDynStruct> (), list))
        {
            CuFail (0,
                    {"Das [*]. Element der Liste hat einen ungültigen Wert:",
                     "The lists [*]. element has an invalid value:"},
                    number);
            return std::nullopt;
        }
    return list;
}

// ---- Days

// How much people work on each day; notes the holidays that it meets.
class Workdays
{
public:
    Workdays (CuHolidayList holidays, std::uint32_t states) : holidays_ (std::move (holidays)), states_ (states) {}

    // In half days.
    int HalfDays (FileTime date)
    {
        const int weekday = platform::weekdayOf (date);
        if (weekday == 0 || weekday == 6)
            return 0;
        const platform::CalendarTime day = *platform::calendarOf (date);
        if (day.year != year_)
            holidays_.ComputeYear (year_ = day.year, states_);
        const CuHoliday* const holiday = holidays_.Find (day.day, day.month);
        if (!holiday || holiday->work == CuHoliday::Work::FullDay)
            return 2;
        const bool isHalf = holiday->work == CuHoliday::Work::HalfDay;
        met_.push_back (
            CuFormat (isHalf ? CuText {"[*].[*].[*] [*] (halber Arbeitstag)", "[*].[*].[*] [*] (half workday)"}
                             : CuText {"[*].[*].[*] [*] (Feiertag)", "[*].[*].[*] [*] (Holiday)"},
                      day.day, day.month, day.year, holiday->name));
        return isHalf;
    }

    void ForgetLast () { met_.pop_back (); }

    bool Return (CwSCall& call, FileTime start, FileTime end, double days) const
    {
        call.result = CwSMakeStruct (
            "ccWorkdays", {CwSValue::Date (start), CwSValue::Date (end), CwSValue::Float (days), CwSTextList (met_)});
        return true;
    }

private:
    CuHolidayList holidays_;
    const std::uint32_t states_;
    int year_ = 0;
    std::vector<std::string> met_;
};

std::optional<Workdays> readWorkdays (const CwSCall& call)
{
    const auto states = call.UInt32 (2, northRhineWestphalia);
    auto holidays = states ? readHolidays (call, 3) : std::nullopt;
    if (!holidays)
        return std::nullopt;
    return Workdays (std::move (*holidays), static_cast<std::uint32_t> (*states));
}
}

bool Func_GetPublicHolidays (CwSCall& call)
{
    const auto year = call.UInt32 (0), states = call.UInt32 (1);
    if (!year || !states)
        return false;
    constexpr int firstYear = 1601, lastYear = 30827;
    if (*year < firstYear || *year > lastYear)
        return CwSFailParameter ("iYear", *year);

    CuHolidayList holidays = CuHolidayList::Build ();
    holidays.ComputeYear (static_cast<int> (*year), static_cast<std::uint32_t> (*states));
    CwSList& list = call.result.Create<CwSList> (CwSTypeDesc::InitList (CwSStructMan::Builtin ("ccPublicHoliday")));
    const auto number = [] (auto value) { return CwSValue::Integer (static_cast<std::int64_t> (value)); };
    for (const CuHoliday& holiday : holidays.Holidays ())
        if (holiday.day != 0)
            list.Add (CwSMakeStruct ("ccPublicHoliday",
                                     {number (holiday.id), CwSValue::String (holiday.name), number (holiday.rule),
                                      number (holiday.statesThen), number (holiday.easterOffset),
                                      number (holiday.day), number (holiday.month), number (holiday.work)}));
    return true;
}

bool Func_GetWorkdayDelta (CwSCall& call)
{
    auto workdays = readWorkdays (call);
    if (!workdays || call.checkOnly)
        return workdays.has_value ();
    const auto [start, end] = std::minmax ({call[0].GetTime (), call[1].GetTime ()});
    std::int64_t halfDays = 0;
    for (FileTime date = start; date <= end && date < platform::calendarEnd; date += platform::unitsPerDay)
        halfDays += workdays->HalfDays (date);
    return workdays->Return (call, start, end, static_cast<double> (halfDays) / 2);
}

bool Func_AddWorkdays (CwSCall& call)
{
    auto workdays = readWorkdays (call);
    if (!workdays || call.checkOnly)
        return workdays.has_value ();

    const FileTime start = call[0].GetTime ();
    const std::int64_t days = call.Integer (1);
    const std::uint64_t count = days < 0 ? -static_cast<std::uint64_t> (days) : static_cast<std::uint64_t> (days);
    const std::uint64_t there = (days < 0 ? start : platform::calendarEnd - 1 - start) / platform::unitsPerDay + 1;
    const FileTime step = days < 0 ? -platform::unitsPerDay : platform::unitsPerDay;

    // The last day is one on which people work at all.
    auto left = static_cast<std::int64_t> (2 * std::min (count, there));
    for (FileTime date = start; count <= there && date < platform::calendarEnd; date += step)
    {
        const int halfDays = workdays->HalfDays (date);
        if (left <= 2 && halfDays > 0)
        {
            if (halfDays == 1)
                workdays->ForgetLast ();
            return workdays->Return (call, start, date, static_cast<double> (days));
        }
        left -= halfDays;
    }
    return CuFail (
        14761, {"Der Kalender endet vor dem [*]. Arbeitstag.", "The calendar ends before working day [*]."}, days);
}
