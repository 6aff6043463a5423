// Dates, times of day, time spans, and the clock of the machine.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "platform/machine/host.h"
#include "script/value/CwSArray.h"
#include "time/CuDateTime8601.h"
#include "time/CuRelativeTimeText.h"
#include "time/CuTimespan.h"

namespace
{
// The date moved by the days, months and years of a call; nothing after a message.
std::optional<FileTime> addDate (const CwSCall& call)
{
    const auto months = call.Int32 (2), years = call.Int32 (3);
    if (!months || !years)
        return std::nullopt;
    return CuFileTimeAddDate (call[0].GetTime (), call.Integer (1), static_cast<int> (*months),
                              static_cast<int> (*years));
}

// The present, in whole seconds for the wall clock.
FileTime now (const CwSCall& call)
{
    if (call.Bool (0))
        return CuSystemTimeNow ();
    const FileTime local = CuLocalTimeNow ();
    return local - local % platform::unitsPerSecond;
}

bool setClock (const CwSCall& call, FileTime local, int messageId)
{
    return call.checkOnly || platform::host ().setClock (CuFileTimeToTimeT (local)) ||
           CuFail (messageId, {"Fehler beim Setzen der Systemzeit: [*]", "Error while setting the system time: [*]"},
                   CuSysError ("SetSystemTime"));
}
}

// ---- Calculating

bool Func_AddToDate (CwSCall& call)
{
    const auto date = addDate (call);
    if (date)
        call.result.SetDate (CuFileTimeDate (*date));
    return date.has_value ();
}

bool Func_AddToDateTime (CwSCall& call)
{
    const auto date = addDate (call);
    if (date)
        call.result.SetDateTime (CuFileTimeAddTime (*date, call.Integer (4), call.Integer (5), call.Integer (6)));
    return date.has_value ();
}

bool Func_AddToTime (CwSCall& call)
{
    // Whole days make no difference.
    call.result.SetTime (CuFileTimeTimeOnly (CuFileTimeAddTime (
        call[0].GetTime (), call.Integer (1) % 24, call.Integer (2) % (24 * 60), call.Integer (3) % (24 * 3600))));
    return true;
}

bool Func_GetElapsedTime (CwSCall& call)
{
    const auto units = static_cast<std::int64_t> (call[1].GetTime () - call[0].GetTime ());
    return call.Return (units / static_cast<std::int64_t> (platform::unitsPerSecond));
}

// ---- Clocks

bool Func_GetCurrentDate (CwSCall& call)
{
    call.result.SetDate (CuFileTimeDate (now (call)));
    return true;
}

bool Func_GetCurrentTime (CwSCall& call)
{
    const FileTime time = CuFileTimeTimeOnly (now (call));
    call.result.SetTime (time - time % (platform::unitsPerSecond / 1000));
    return true;
}

bool Func_GetCurrentDateTime (CwSCall& call)
{
    call.result.SetDateTime (now (call));
    return true;
}

bool Func_SetCurrentDate (CwSCall& call)
{
    const FileTime time = CuFileTimeTimeOnly (CuLocalTimeNow ());
    return setClock (call, CuFileTimeDate (call[0].GetTime ()) + time, 14692);
}

bool Func_SetCurrentTime (CwSCall& call)
{
    return setClock (call, CuFileTimeDate (CuLocalTimeNow ()) + CuFileTimeTimeOnly (call[0].GetTime ()), 14693);
}

bool Func_GetPerformanceCounter (CwSCall& call)
{
    return call.Return (platform::performanceCounter ());
}

bool Func_GetPerformanceFrequency (CwSCall& call)
{
    return call.Return (platform::performanceFrequency ());
}

bool Func_GetTimezoneOffset (CwSCall& call)
{
    return call.Return (platform::zoneOffset (CuSystemTimeNow ()));
}

// ---- Texts

bool Func_FormatDataTimespan (CwSCall& call)
{
    std::uint32_t parts[4];
    for (std::size_t i = 0; i < std::size (parts); ++i)
    {
        const auto part = call.UInt32 (i);
        if (!part)
            return false;
        parts[i] = static_cast<std::uint32_t> (*part);
    }
    return call.Return (FormatTimespan (DhmsToSeconds ({parts[0], parts[1], parts[2], parts[3]}), call.Bool (4)));
}

bool Func_FormatTimeDiff (CwSCall& call)
{
    const auto minutes = call.UInt32 (1);
    if (!minutes)
        return false;
    const auto secondsUpTo = call.Has (1) ? std::optional (static_cast<std::uint32_t> (*minutes)) : std::nullopt;
    return call.Return (CuRelativeTimeText (call.Integer (0), secondsUpTo));
}

// Without a choice of the form, either will do.
bool Func_ParseDataTimespan (CwSCall& call)
{
    const std::string_view text = call.Text (0);
    const bool isFree = !call.Has (1);
    std::string error, otherError;
    auto span = ParseTimespan (text, isFree || call.Bool (1), error);
    if (!span && isFree)
        span = ParseTimespan (text, false, otherError);
    if (!span)
        return CuFail (14761, "[*]", error);

    const auto parts = call.result.Create<CwSArray> (CwSTypeDesc::InitArray ({4}, CwSType::Integer)).Values ();
    parts[0].SetInteger (span->days);
    parts[1].SetInteger (span->hours);
    parts[2].SetInteger (span->minutes);
    parts[3].SetInteger (span->seconds);
    return true;
}

bool Func_ParseDatetime8601 (CwSCall& call)
{
    const std::string_view text = call.Text (0);
    CuDateTime8601 value;
    std::size_t end = 0;
    if (!value.Parse (text, &end, false))
        return false;
    const CuDateTime8601::Period& period = value.period;
    const auto number = CwSValue::Integer;
    call.result =
        CwSMakeStruct ("ccDatetime8601", {number (value.flags), CwSValue::DateTime (value.local),
                                          CwSValue::String (text.substr (std::min (end, text.size ()))),
                                          number (period.years), number (period.months), number (period.days),
                                          number (period.hours), number (period.minutes), number (period.seconds)});
    return true;
}
