#include "script/builtins/values/CwSTimerule.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSList.h"

namespace
{
constexpr int invalidTime = 14761;

const CwSObjectKind kind (
    CwSType::Timerule, [] () -> CwSRefVar* { return new CwSTimerule; },
    [] (std::string_view text) -> CwSRefVar*
    {
        const std::optional<CuTimeRule> rule = CuTimeRule::FromText (text);
        return rule ? new CwSTimerule (*rule) : nullptr;
    });

CuTimeRule& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSTimerule> ().Rule ();
}

// Scripts count the weekdays from Sunday, 1, on.
constexpr std::uint8_t weekdays[] {0,
                                   CuWeekday::Sunday,
                                   CuWeekday::Monday,
                                   CuWeekday::Tuesday,
                                   CuWeekday::Wednesday,
                                   CuWeekday::Thursday,
                                   CuWeekday::Friday,
                                   CuWeekday::Saturday};

template <class Code>
bool failWeekday (Code code)
{
    return CuFail (invalidTime, {"Ungültiger Code [*] für einen Wochentag", "Invalid weekday code [*]"}, code);
}

// 0 where the rule is for a fixed day.
std::optional<std::uint8_t> weekdayOf (CwSCall& call, std::size_t argument)
{
    const auto code = static_cast<std::uint32_t> (call.Integer (argument));
    if (code < std::size (weekdays))
        return weekdays[code];
    failWeekday (code);
    return std::nullopt;
}

std::optional<CuDateTimeRec> timeOf (const CwSValue& value)
{
    const std::optional<CuDateTimeRec> time = CuDateTimeRec::FromFileTime (value.GetTime ());
    if (!time)
        CuFail (invalidTime,
                {"Eine Zeitangabe konnte nicht konvertiert werden.", "A time specification could not be converted."});
    return time;
}

std::uint8_t byteOf (CwSCall& call, std::size_t argument)
{
    return static_cast<std::uint8_t> (call.Integer (argument));
}
}

void CwSTimerule::Clear ()
{
    rule_ = CuTimeRule ();
    rule_.SetTimeWindow (0, 0, 0, 23, 59, 59);
}

std::optional<int> CwSTimerule::CompareTo (const CwSRefVar& other) const
{
    const CuTimeRule& rule = static_cast<const CwSTimerule&> (other).rule_;
    return rule_ == rule ? 0 : CuStrICmp (rule_.Format (), rule.Format ());
}

bool Func_TimeRule_Clear (CwSCall& call)
{
    call.receiver->Get<CwSTimerule> ().Clear ();
    return true;
}

bool Func_TimeRule_Format (CwSCall& call)
{
    return call.Return (receiver (call).Describe (call.Bool (0, true) ? 0 : CuTimeRule::RulePart));
}

bool Func_TimeRule_SetDaily (CwSCall& call)
{
    receiver (call).ClearKind ();
    return true;
}

bool Func_TimeRule_SetFreq (CwSCall& call)
{
    const std::optional<CuDateTimeRec> start = timeOf (call[0]);
    if (start)
        receiver (call).SetStart (start->day, start->month, start->year,
                                  static_cast<std::uint32_t> (call.Integer (1)));
    return start.has_value ();
}

bool Func_TimeRule_SetTimeslot (CwSCall& call)
{
    const std::optional<CuDateTimeRec> start = timeOf (call[0]);
    const std::optional<CuDateTimeRec> end = start ? timeOf (call[1]) : std::nullopt;
    if (end)
        receiver (call).SetTimeWindow (start->hour, start->minute, start->second, end->hour, end->minute,
                                       end->second);
    return end.has_value ();
}

bool Func_TimeRule_SetWeekly (CwSCall& call)
{
    std::uint8_t days = 0;
    for (const CwSValue& value : call[0].Get<CwSList> ().Values ())
    {
        const std::int64_t code = value.GetInteger ();
        if (code < 1 || code >= std::ssize (weekdays))
            return failWeekday (code);
        days |= weekdays[code];
    }
    receiver (call).SetWeekly (days == 0 ? std::uint8_t {CuWeekday::All} : days);
    return true;
}

bool Func_TimeRule_SetMonthly (CwSCall& call)
{
    const std::optional<std::uint8_t> weekday = weekdayOf (call, 1);
    if (weekday)
        receiver (call).SetMonthlyDyn (byteOf (call, 0), *weekday);
    return weekday.has_value ();
}

bool Func_TimeRule_SetYearly (CwSCall& call)
{
    const std::optional<std::uint8_t> weekday = weekdayOf (call, 2);
    if (weekday)
        receiver (call).SetYearlyDyn (byteOf (call, 0), byteOf (call, 1), *weekday);
    return weekday.has_value ();
}
