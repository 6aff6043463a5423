#include "platform/machine/host.h"
#include "runScript.h"

#include <gmock/gmock.h>

TEST (Services, areGivenTheirArgumentsAsTheyAreWritten)
{
    platform::RecordingHost machine;
    const platform::HostOverride override (machine);
    EXPECT_EQ (runScript ("RegisterService (\"a\", \"\", \"/bin/sh -c /etc/x\")"
                          "RegisterService (\"b\", \"\", \"\"\"Z:\\bin\\sh\"\" -c /etc/x\")"),
               "");
    EXPECT_THAT (machine.calls, testing::ElementsAre ("registerService a \"Z:\\bin\\sh\" -c /etc/x",
                                                      "registerService b \"Z:\\bin\\sh\" -c /etc/x"));
}

TEST (Shares, mayBeNamedAsTheHostDoes)
{
    platform::RecordingHost machine;
    const platform::HostOverride override (machine);
    EXPECT_EQ (runScript ("DIM s AS STRUCT ccShareInfo s.sPath = \"/tmp\" NetShareAdd (s, \"x\")"), "");
    EXPECT_THAT (machine.calls, testing::ElementsAre ("offerShare x Z:\\tmp "));
}
