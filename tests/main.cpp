// Starts the tests of one room, each process with a fresh home, so that no test sees a setting, a registry or a
// drive of the person who runs them or of another test.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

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
}

int main (int count, char** arguments)
{
    setenv ("LC_ALL", "en_US.UTF-8", 1);
    for (const char* const display : {"DISPLAY", "WAYLAND_DISPLAY"})
        if (!std::getenv ("QT_QPA_PLATFORM")) // chosen by hand; else no test opens a window on somebody's desktop
            unsetenv (display);
    testing::InitGoogleTest (&count, arguments);
    testing::AddGlobalTestEnvironment (new FreshHome);
    return RUN_ALL_TESTS ();
}
