#include "report/CuConsole.h"

#include "platform/files/drives.h"
#include "platform/files/output.h"
#include "platform/programs/environment.h"
#include "programs/CuProcess.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

TEST (PrintConsole, keepsItsPlaceAmongTheOutputOfStartedPrograms)
{
    if (platform::environment ("VELANTIS_TEST_CHILD"))
    {
        CuStuff::PrintConsole ("[eins");
        CuStuff::PrintConsole (" ä]");
        EXPECT_TRUE (CuStuff::StartProcess ("printf", "[zwei]", CuStuff::StartWait));
        CuStuff::PrintConsole ("[drei]");
        platform::flushOutput (); // before the test's own report
        return;
    }
    platform::setEnvironment ("VELANTIS_TEST_CHILD", "1");
    platform::ProcessStart what;
    what.program = platform::ownProgram ().value_or ("");
    what.arguments = {"--gtest_filter=*Place*"};
    what.captureOutput = true;
    auto process = platform::Process::start (what);
    ASSERT_TRUE (process);
    const std::string output = process->output ();
    EXPECT_NE (output.find ("[eins \xC3\xA4][zwei][drei]"), output.npos) << output;
}

TEST (PrintConsole, keepsNobodyWaitingWhileTheProgramRuns)
{
    if (platform::environment ("VELANTIS_TEST_CHILD"))
    {
        CuStuff::PrintConsole ("[eins]");
        CuStuff::PrintConsole ("[zwei]");
        std::this_thread::sleep_for (std::chrono::minutes (1));
        return;
    }
    platform::setEnvironment ("VELANTIS_TEST_CHILD", "1");
    const std::filesystem::path file = std::filesystem::temp_directory_path () / "velantis-console-test";
    platform::ProcessStart what;
    what.program = platform::ownProgram ().value_or ("");
    auto process =
        platform::startCommand (what, "--gtest_filter=*Waiting* > \"" + platform::programPath (file.string ()) + '"');
    ASSERT_TRUE (process);
    std::string output;
    for (int i = 0; i < 1000 && output.find ("[eins][zwei]") == output.npos; ++i)
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (20));
        std::getline (std::ifstream (file), output, '\0');
    }
    EXPECT_NE (output.find ("[eins][zwei]"), output.npos) << output;
    process->end ();
    std::filesystem::remove (file);
}

// Texts in UTF-8 are looked for on the disk, since a path may be called so. A style sheet begins with "/", too.
TEST (PrintConsole, writesLongTextsAtOnce)
{
    std::string text;
    for (int i = 0; i < 100000; ++i)
        text += "/* gr\xC3\xBCn */\n";
    testing::internal::CaptureStdout ();
    const auto start = std::chrono::steady_clock::now ();
    CuStuff::PrintConsole (text);
    platform::flushOutput ();
    EXPECT_LT (std::chrono::steady_clock::now () - start, std::chrono::seconds (5));
    EXPECT_EQ (testing::internal::GetCapturedStdout (), text);
}
