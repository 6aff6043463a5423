#include "platform/machine/host.h"
#include "runScript.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

TEST (Services, areGivenTheirArgumentsAsTheyAreWritten)
{
    const std::string folder = std::getenv ("VELANTIS_HOME") + std::string ("/drive_c/");
    std::filesystem::create_directories (folder);
    for (const std::string& program : {folder + "my", folder + "my tool"})
    {
        std::ofstream (program) << "#!/bin/sh\n";
        std::filesystem::permissions (program, std::filesystem::perms::owner_all);
    }
    platform::RecordingHost machine;
    const platform::HostOverride override (machine);
    EXPECT_EQ (runScript ("RegisterService (\"a\", \"\", \"/bin/sh -c /etc/x\")"
                          "RegisterService (\"b\", \"\", \"\"\"Z:\\bin\\sh\"\" -c /etc/x\")"
                          "RegisterService (\"c\", \"\", \"\"\"/bin/sh\"\" -c \\\\srv\\share\")"
                          "RegisterService (\"d\", \"\", \"" +
                          folder + "my tool -x\")"),
               "");
    EXPECT_THAT (machine.calls, testing::ElementsAre ("registerService a \"Z:\\bin\\sh\" -c /etc/x",
                                                      "registerService b \"Z:\\bin\\sh\" -c /etc/x",
                                                      "registerService c \"Z:\\bin\\sh\" -c \\\\srv\\share",
                                                      "registerService d \"C:\\my tool\" -x"));
}

TEST (Shares, mayBeNamedAsTheHostDoes)
{
    platform::RecordingHost machine;
    const platform::HostOverride override (machine);
    EXPECT_EQ (runScript ("DIM s AS STRUCT ccShareInfo s.sPath = \"/tmp\" NetShareAdd (s, \"x\")"), "");
    EXPECT_THAT (machine.calls, testing::ElementsAre ("offerShare x Z:\\tmp "));
}
