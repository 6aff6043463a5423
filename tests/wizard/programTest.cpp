// The program itself: its windows are in a part of their own, which it reads only when it needs one.
#include "places.h"

#include <gtest/gtest.h>

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>

namespace
{
std::string hostText (const std::string& file)
{
    std::ostringstream text;
    text << std::ifstream (file).rdbuf ();
    return text.str ();
}

// The report of a script that cannot be read waits in a message box for somebody to close it.
TEST (Program, showsReportsInAWindow)
{
    const std::filesystem::path script = std::filesystem::temp_directory_path () / "velantis-broken.qtz";
    std::ofstream (script) << "this is no script";
    const pid_t child = fork ();
    if (child == 0)
    {
        setenv ("QT_QPA_PLATFORM", "offscreen", 1);
        execl (VELANTIS_PROGRAM, VELANTIS_PROGRAM, script.c_str (), nullptr);
        _exit (127);
    }
    const std::string process = "/proc/" + std::to_string (child);
    bool hasWindow = false;
    int status = 0;
    for (int i = 0; i < 600 && !hasWindow && waitpid (child, &status, WNOHANG) == 0; ++i)
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (50));
        hasWindow = hostText (process + "/maps").find ("libqoffscreen") != std::string::npos;
    }
    EXPECT_TRUE (hasWindow) << "ended with " << WEXITSTATUS (status);
    if (hasWindow)
    {
        kill (child, SIGKILL);
        waitpid (child, &status, 0);
    }
    std::filesystem::remove (script);
}
}
