#include "report/CuConsole.h"

#include "platform/environment.h"
#include "programs/CuProcess.h"

#include <gtest/gtest.h>

TEST (PrintConsole, keepsItsPlaceAmongTheOutputOfStartedPrograms)
{
    if (platform::environment ("VELANTIS_TEST_CHILD"))
    {
        CuStuff::PrintConsole ("[eins ä]");
        EXPECT_TRUE (CuStuff::StartProcess ("printf", "[zwei]", CuStuff::StartWait));
        CuStuff::PrintConsole ("[drei]");
        return;
    }
    platform::setEnvironment ("VELANTIS_TEST_CHILD", "1");
    platform::ProcessStart what;
    what.program = platform::ownProgram ().value_or ("");
    what.arguments = {"--gtest_filter=PrintConsole.*"};
    what.captureOutput = true;
    auto process = platform::Process::start (what);
    ASSERT_TRUE (process);
    const std::string output = process->output ();
    EXPECT_NE (output.find ("[eins \xC3\xA4][zwei][drei]"), output.npos) << output;
}
