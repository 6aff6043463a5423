// When something is due: rules and weekly time slots, on the wall clock.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "script/builtins/values/CwSTimerule.h"
#include "time/CuFileTime.h"
#include "time/CuTimeSlot.h"

namespace
{
bool failTime ()
{
    return CuFail (
        14761, {"Eine Zeitangabe konnte nicht konvertiert werden.", "A time specification could not be converted."});
}

// Reads a member of a structure; false after a message when it has none of that name.
template <class Take>
bool readMember (const CwSValue& structure, std::string_view name, CwSTypeDesc type, Take take)
{
    CwSValue value;
    return structure.Get<CwSDynStruct> ().GetMember (name, value, type) && take (value);
}

bool readSecond (const CwSValue& structure, std::string_view name, int& second)
{
    return readMember (structure, name, CwSType::Time,
                       [&] (const CwSValue& time)
                       {
                           second =
                               static_cast<int> (CuFileTimeTimeOnly (time.GetTime ()) / platform::unitsPerSecond);
                           return true;
                       });
}

// Scripts count from Sunday, 1; an empty list is the whole week.
bool readWeekdays (const CwSValue& value, std::uint8_t& weekdays)
{
    const std::span<const CwSValue> days = std::as_const (value.Get<CwSList> ()).Values ();
    weekdays = days.empty () ? CuWeekday::All : 0;
    for (const CwSValue& day : days)
    {
        const std::int64_t code = day.GetInteger ();
        if (code < 1 || code > 7)
            return CuFail (
                14761,
                {"Ungültiger Tag [*] in einem Objekt vom Typ ccTimeSlot.", "Invalid day [*] in a ccTimeSlot object."},
                code);
        weekdays |= code == 1 ? CuWeekday::Sunday : CuWeekday::Monday << (code - 2);
    }
    return true;
}

std::span<const CwSValue> elements (const CwSCall& call, std::size_t argument)
{
    return call.Has (argument) ? std::as_const (call[argument].Get<CwSList> ()).Values ()
                               : std::span<const CwSValue> ();
}
}

// No time at all when the moment lies in a window of a rule.
bool Func_MatchTimerules (CwSCall& call)
{
    std::vector<CuTimeRule> rules;
    for (const CwSValue& rule : elements (call, 0))
        rules.push_back (rule.Get<CwSTimerule> ().Rule ());
    if (rules.empty ())
        return CuFail (14761, {"Bitte geben Sie mindestens eine Regel an.", "Please specify at least one rule."});
    const auto moment = CuDateTimeRec::FromFileTime (call[1].GetTime ());
    if (!moment)
        return failTime ();

    CuDateTimeRec next;
    if (CuStuff::MatchTimeRules (*moment, rules, &next))
    {
        call.result.SetDateTime (0);
        return true;
    }
    const auto start = next.ToFileTime ();
    if (!start || *start == 0) // no window ever comes
        return failTime ();
    call.result.SetDateTime (*start);
    return true;
}

bool Func_HowLongUntilTimeslot (CwSCall& call)
{
    std::vector<CuTimeSlot> slots;
    for (const CwSValue& element : elements (call, 1))
    {
        CuTimeSlot& slot = slots.emplace_back ();
        if (!readMember (element, "liWeekdays", CwSTypeDesc::InitList (CwSType::Integer),
                         [&] (const CwSValue& days) { return readWeekdays (days, slot.weekdays); }) ||
            !readSecond (element, "tStart", slot.start) || !readSecond (element, "tEnd", slot.end))
            return false;
    }
    std::vector<CuDatetimeSlot> exceptions;
    for (const CwSValue& element : elements (call, 2))
    {
        CuDatetimeSlot& slot = exceptions.emplace_back ();
        const auto takeDate = [&] (const CwSValue& date)
        {
            slot.date = CuFileTimeDate (date.GetTime ());
            return true;
        };
        if (!readMember (element, "dDate", CwSType::Date, takeDate) || !readSecond (element, "tStart", slot.start) ||
            !readSecond (element, "tEnd", slot.end))
            return false;
    }
    return call.Return (CuStuff::FindNextTimeSlot (slots, exceptions, call[0].GetTime ()).value_or (-1));
}
