// Starts the tests of one room, each in a process of its own with a fresh home, so that no test sees a setting, a
// registry or a drive of the person who runs them or of another test.
#include "report/CuExit.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <string>

#include <sys/wait.h>
#include <unistd.h>

namespace
{
class FreshHome : public testing::Environment
{
public:
    void SetUp () override
    {
        std::string pattern = (std::filesystem::temp_directory_path () / "velantis-test-XXXXXX").string ();
        ASSERT_NE (mkdtemp (pattern.data ()), nullptr);
        home_ = pattern;
        setenv ("VELANTIS_HOME", home_.c_str (), 1);
        setenv ("VELANTIS_HOST_LOG", (home_ / "host.log").c_str (), 1); // no test changes the machine
    }

    void TearDown () override
    {
        std::error_code ignored;
        std::filesystem::remove_all (home_, ignored);
    }

private:
    std::filesystem::path home_;
};

bool passes (const std::string& test)
{
    const std::string filter = "--gtest_filter=" + test;
    const pid_t process = fork ();
    if (process == 0)
    {
        execl ("/proc/self/exe", program_invocation_name, filter.c_str (), "--gtest_brief=1", nullptr);
        std::_Exit (127);
    }
    int status = -1;
    return process > 0 && waitpid (process, &status, 0) == process && status == 0;
}

// Much of what tests change belongs to the whole process: the language, the screen, the place of the home.
class ProcessForEach : public testing::EmptyTestEventListener
{
    void OnTestIterationStart (const testing::UnitTest& tests, int) override
    {
        if (tests.test_to_run_count () < 2)
            return;
        std::string failed;
        for (int i = 0; i < tests.total_test_suite_count (); ++i)
            for (int j = 0; j < tests.GetTestSuite (i)->total_test_count (); ++j)
                if (const testing::TestInfo& test = *tests.GetTestSuite (i)->GetTestInfo (j); test.should_run ())
                {
                    const std::string name = std::string (test.test_suite_name ()) + '.' + test.name ();
                    std::cout << name << std::endl;
                    if (!passes (name))
                        failed += "  " + name + '\n';
                }
        std::cout << (failed.empty () ? "All have passed.\n" : "These have failed:\n" + failed) << std::flush;
        std::_Exit (failed.empty () ? 0 : 1);
    }
};
}

int main (int count, char** arguments)
{
    setenv ("LC_ALL", "en_US.UTF-8", 1);
    setenv ("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1); // where the time is UTC, nobody notices which of the two is meant
    for (const char* const display : {"DISPLAY", "WAYLAND_DISPLAY"})
        if (!std::getenv ("QT_QPA_PLATFORM")) // chosen by hand; else no test opens a window on somebody's desktop
            unsetenv (display);
    testing::InitGoogleTest (&count, arguments);
    testing::AddGlobalTestEnvironment (new FreshHome);
    testing::UnitTest::GetInstance ()->listeners ().Append (new ProcessForEach);
    const int result = RUN_ALL_TESTS ();
    CuExpectExit ();
    return result;
}
