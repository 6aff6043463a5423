// The methods that scripts call on dates, times, versions and addresses.
#include "script/catalogue/CwSFuncDef.h"

#include "time/CuFileTime.h"

namespace
{
// What lies behind the calendar has no parts.
bool returnPart (CwSCall& call, int platform::CalendarTime::*part)
{
    const std::optional<platform::CalendarTime> time = platform::calendarOf (call.receiver->GetTime ());
    return call.Return (time ? (*time).*part : 0);
}

bool returnVersionPart (CwSCall& call, std::size_t part)
{
    return call.Return (static_cast<std::int64_t> (call.receiver->GetVersion ().parts[part]));
}
}

bool Func_Date_GetDay (CwSCall& call)
{
    return returnPart (call, &platform::CalendarTime::day);
}

bool Func_Date_GetMonth (CwSCall& call)
{
    return returnPart (call, &platform::CalendarTime::month);
}

bool Func_Date_GetYear (CwSCall& call)
{
    return returnPart (call, &platform::CalendarTime::year);
}

bool Func_Date_GetWeekDay (CwSCall& call)
{
    const FileTime date = call.receiver->GetTime ();
    return call.Return (platform::calendarOf (date) ? platform::weekdayOf (date) + 1 : 1); // 1 is Sunday
}

bool Func_Time_GetHour (CwSCall& call)
{
    return returnPart (call, &platform::CalendarTime::hour);
}

bool Func_Time_GetMinute (CwSCall& call)
{
    return returnPart (call, &platform::CalendarTime::minute);
}

bool Func_Time_GetSecond (CwSCall& call)
{
    return returnPart (call, &platform::CalendarTime::second);
}

bool Func_DateTime_Combine (CwSCall& call)
{
    constexpr FileTime millisecond = platform::unitsPerSecond / 1000;
    const FileTime date = call.Has (0) ? CuFileTimeDate (call[0].GetTime ()) : 0;
    const FileTime time = call.Has (1) ? CuFileTimeTimeOnly (call[1].GetTime ()) : 0;
    call.receiver->SetDateTime (date + time - time % millisecond);
    return true;
}

bool Func_DateTime_GetDate (CwSCall& call)
{
    call.result.SetDate (CuFileTimeDate (call.receiver->GetTime ()));
    return true;
}

bool Func_DateTime_GetTime (CwSCall& call)
{
    call.result.SetTime (CuFileTimeTimeOnly (call.receiver->GetTime ()));
    return true;
}

bool Func_Version_GetMajor (CwSCall& call)
{
    return returnVersionPart (call, 0);
}

bool Func_Version_GetMinor (CwSCall& call)
{
    return returnVersionPart (call, 1);
}

bool Func_Version_GetRevision (CwSCall& call)
{
    return returnVersionPart (call, 2);
}

bool Func_Version_GetBuild (CwSCall& call)
{
    return returnVersionPart (call, 3);
}

bool Func_IpAddress_IsNull (CwSCall& call)
{
    return call.ReturnBool (call.receiver->GetIpAddress () == CuIp4Addr ());
}

bool Func_IpAddress6_IsNull (CwSCall& call)
{
    return call.ReturnBool (call.receiver->GetIpAddress6 () == CuIp6Addr ());
}
