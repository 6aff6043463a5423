#include "system/CuPrivileges.h"

#include "platform/programs/environment.h"
#include "report/CuMsgSink.h"

#include <gtest/gtest.h>

#include <fstream>

using platform::ShutDownKind;
using platform::ShutDownMode;

TEST (CuPrivileges, rememberWhatWasEnabled)
{
    bool wasEnabled = true;
    EXPECT_TRUE (CuStuff::EnablePrivilege ("SeShutdownPrivilege", true, &wasEnabled));
    EXPECT_FALSE (wasEnabled);
    EXPECT_TRUE (CuStuff::EnablePrivilege ("seshutdownprivilege", false, &wasEnabled));
    EXPECT_TRUE (wasEnabled);
    EXPECT_FALSE (CuStuff::EnablePrivilege ("Shutdown", true));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10630);
}

TEST (ShutDown, asksTheHost)
{
    platform::RecordingHost recorded;
    const platform::HostOverride inPlaceOfTheMachine (recorded);
    EXPECT_TRUE (CuStuff::ShutDown (ShutDownKind::Restart, ShutDownMode::ForceIfHung));
    recorded.answer = platform::error::accessDenied;
    EXPECT_FALSE (CuStuff::ShutDown (ShutDownKind::LogOff, ShutDownMode::Normal));
    EXPECT_EQ (recorded.calls, (std::vector<std::string> {"shutDown restart forceIfHung", "shutDown logOff normal"}));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10681);
}

// Also in a program that a test starts.
TEST (ShutDown, neverReachesTheMachineInTests)
{
    EXPECT_TRUE (CuStuff::ShutDown (ShutDownKind::PowerOff, ShutDownMode::Force));
    std::ifstream log (std::getenv ("VELANTIS_HOST_LOG"));
    std::string line;
    std::getline (log, line);
    EXPECT_EQ (line, "shutDown powerOff force");
}
