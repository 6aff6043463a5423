// The program itself: its windows are in a part of their own, which it reads only when it needs one.
#include "places.h"

#include <gtest/gtest.h>

#include <pty.h>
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
// Runs the real program as a child process and watches it from outside, through what Linux tells
// about it under /proc. The helper reads a whole file as text and gives an empty string if it
// cannot be opened, so a process that is gone simply matches nothing. Both tests look again every
// 50 milliseconds, up to a limit, and end early once they have seen what they wait for.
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
        // Reached only if execl fails. _exit keeps the copied test process from going on with the
        // tests or running exit handlers.
        _exit (127);
    }
    const std::string process = "/proc/" + std::to_string (child);
    bool hasWindow = false;
    int status = 0;
    // Waits up to 600 times 50 milliseconds, which is 30 seconds. waitpid gives 0 while the child
    // runs; once the window is seen it is not called again, so the child is still there for the
    // kill below.
    for (int i = 0; i < 600 && !hasWindow && waitpid (child, &status, WNOHANG) == 0; ++i)
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (50));
        // Qt loads its platform plugin when a graphical application starts, so the plugin's name
        // among the mapped files tells that the program has got that far.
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

// Somebody starts a wizard with "&", and what it runs wants a password.
TEST (Program, goesOnWhileAProgramWaitsForTheTerminal)
{
    const std::filesystem::path home = std::getenv ("VELANTIS_HOME"), script = home / "ask.qtz",
                                asked = home / "asked";
    // "$$" is the number of the shell itself, and "read" is built into it, so the process named in
    // the file is the one that waits for the terminal.
    std::ofstream (script)
        << "FUNCTION Main\n  ProgressDlgShow (\"Work\")\n  Execute (\"/bin/sh\", \"-c \"\"echo $$ >"
        << asked.string () << "; read x </dev/tty\"\"\")\nENDFUNCTION\n";
    int terminal = -1;
    const pid_t shell = forkpty (&terminal, nullptr, nullptr, nullptr);
    if (shell == 0)
    {
        const pid_t job = fork ();
        // Parent and child both do this, so the group exists whichever runs first; in the child,
        // job is 0, which means itself. Outside the terminal's foreground group, reading from
        // /dev/tty stops a process.
        setpgid (job, job);
        if (job == 0)
        {
            setenv ("QT_QPA_PLATFORM", "offscreen", 1);
            execl (VELANTIS_PROGRAM, VELANTIS_PROGRAM, script.c_str (), nullptr);
        }
        int status = 0;
        // WUNTRACED reports a stopped job as well as an ended one. This process therefore lives
        // just as long as the program neither stops nor ends, which is what the test asks further
        // down.
        waitpid (job, &status, WUNTRACED);
        _exit (WIFSTOPPED (status) ? 1 : 2);
    }
    pid_t asking = 0;
    const auto isWaiting = [&]
    {
        std::ifstream (asked) >> asking;
        // The state follows the command's name in brackets, and T means stopped. Until the file
        // holds a number, asking is 0 and there is no such entry to read.
        return hostText ("/proc/" + std::to_string (asking) + "/stat").find (") T ") != std::string::npos;
    };
    for (int i = 0; i < 200 && !isWaiting (); ++i)
        std::this_thread::sleep_for (std::chrono::milliseconds (50));
    EXPECT_TRUE (isWaiting ());
    // If the stop reached the program too, the shell would need a moment to notice it and end.
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    int status = 0;
    EXPECT_EQ (waitpid (shell, &status, WNOHANG), 0) << "ended with " << WEXITSTATUS (status);
    // getpgid (0) would give the group of the test itself, and the signal would end that.
    if (asking > 0)
        killpg (getpgid (asking), SIGKILL);
    // Closing this side hangs up the terminal, which sends SIGHUP to the shell as leader of its
    // session, so the wait below comes to an end.
    close (terminal);
    waitpid (shell, &status, 0);
}
}
