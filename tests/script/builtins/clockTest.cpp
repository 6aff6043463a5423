// Scripts that set the clock, on a machine that only writes down what it was asked.
#include "platform/machine/host.h"
#include "runScript.h"
#include "time/CuFileTime.h"

#include <gtest/gtest.h>

TEST (Clock, datesKeepTheTimeAndTimesTheDate)
{
    setenv ("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset ();
    platform::RecordingHost machine;
    const platform::HostOverride override (machine);

    const std::int64_t before = platform::unixTimeOf (CuSystemTimeNow ());
    EXPECT_EQ (runScript ("SetCurrentDate ('D: 1.7.2024') SetCurrentTime ('T: 12:00')"), "");
    ASSERT_EQ (machine.calls.size (), 2u);
    const std::int64_t date = std::stoll (machine.calls[0].substr (machine.calls[0].find (' ')));
    const std::int64_t time = std::stoll (machine.calls[1].substr (machine.calls[1].find (' ')));
    const std::int64_t midnight = 1719784800; // 1 July 2024 in Berlin
    const std::int64_t now = CuFileTimeToTimeT (CuLocalTimeNow ());
    const auto secondOfDay = [] (std::int64_t moment) {
        return static_cast<std::int64_t> (CuFileTimeTimeOnly (CuTimeTToFileTime (moment)) / platform::unitsPerSecond);
    };
    EXPECT_GE (date, midnight + secondOfDay (before));
    EXPECT_LE (date, midnight + secondOfDay (now));
    EXPECT_EQ (CuFileTimeDate (CuTimeTToFileTime (time)), CuFileTimeDate (CuTimeTToFileTime (now)));
    EXPECT_EQ (secondOfDay (time), 12 * 3600);

    machine.answer = platform::error::privilegeNotHeld;
    EXPECT_EQ (runScript ("SetCurrentTime ('T: 12:00')").substr (0, 36), "Error while setting the system time:");
}
