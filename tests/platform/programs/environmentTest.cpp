/*
 * Checks that one set of variables appears in two forms: with drives and semicolons to callers in
 * this process, with host paths and colons to the programs it starts. A value is set through
 * `setenv` or `setEnvironment`, then read back by `environment` and through the output of a real
 * shell. The changes stay in this process, and later steps build on earlier ones.
 */
#include "platform/programs/environment.h"

#include "platform/programs/process.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>

namespace
{
// For PATH the script is `printf %s "${PATH-none}"`, so an unset variable prints "none" and one
// set to nothing prints nothing. A shell that fails to start gives a third answer and cannot pass
// for an unset variable.
std::string seenByChild (const std::string& name)
{
    platform::ProcessStart what;
    what.program = "Z:\\bin\\sh";
    what.arguments = {"-c", "printf %s \"${" + name + "-none}\""};
    what.captureOutput = true;
    auto process = platform::Process::start (what);
    return process ? process->output () : "not started";
}
}

TEST (Environment, holdsDrivePathsInsideAndHostPathsForChildren)
{
    setenv ("PATH", "/usr/bin:/bin:/no such directory", 1);
    // Split because a hex escape takes in all hex digits that follow, and the "e" would become
    // part of `\x9F`.
    setenv ("OneOfTheHost",
            "Gr\xC3\xB6\xC3\x9F"
            "e",
            1);
    EXPECT_EQ (platform::environment ("Path"), "Z:\\usr\\bin;Z:\\bin;Z:\\no such directory");
    EXPECT_EQ (seenByChild ("PATH"), "/usr/bin:/bin:/no such directory");
    EXPECT_EQ (platform::environment ("ONEOFTHEHOST"), "Größe");

    ASSERT_TRUE (platform::setEnvironment ("path", "Z:\\bin;Z:\\usr"));
    EXPECT_EQ (seenByChild ("PATH"), "/bin:/usr");
    EXPECT_EQ (seenByChild ("path"), "none"); // still one variable
    // As people of this host write it, too.
    ASSERT_TRUE (platform::setEnvironment ("PATH", "/opt/my tools:Z:\\bin:Z:\\usr;\"C:\\a\":/srv"));
    EXPECT_EQ (platform::environment ("PATH"), "Z:\\opt\\my tools;Z:\\bin;Z:\\usr;\"C:\\a\";Z:\\srv");
    ASSERT_TRUE (platform::setEnvironment ("TMP", "/var/tmp/"));
    EXPECT_EQ (platform::environment ("TMP"), "/var/tmp/"); // scripts put names behind it
    EXPECT_EQ (seenByChild ("TMP"), "/var/tmp");

    // A list that begins with no path reaches the child unchanged, semicolon and drive included.
    ASSERT_TRUE (platform::setEnvironment ("Neu", "ä;C:\\x"));
    EXPECT_EQ (seenByChild ("Neu"), "\xC3\xA4;C:\\x");
    ASSERT_TRUE (platform::setEnvironment ("KUBECONFIG", "Z:\\usr\\new.conf"));
    EXPECT_EQ (platform::environment ("KUBECONFIG"), "Z:\\usr\\new.conf");
    EXPECT_EQ (seenByChild ("KUBECONFIG"), "/usr/new.conf");
    ASSERT_TRUE (platform::setEnvironment ("NEU", std::nullopt));
    EXPECT_EQ (platform::environment ("Neu"), std::nullopt);
    EXPECT_EQ (seenByChild ("Neu"), "none");

    EXPECT_FALSE (platform::setEnvironment ("a=b", "1"));
    EXPECT_FALSE (platform::setEnvironment ("", "1"));
}

TEST (Environment, hasWhatDefinitionsExpect)
{
    for (const char* const name : {"windir", "COMSPEC", "TEMP", "PATHEXT", "USERNAME", "COMPUTERNAME", "ProgramFiles",
                                   "ProgramW6432", "CommonProgramFiles(x86)", "CommonProgramW6432", "PUBLIC"})
        EXPECT_NE (platform::environment (name).value_or (""), "") << name;
    EXPECT_EQ (platform::environment ("HOMEDRIVE").value_or ("") + platform::environment ("HOMEPATH").value_or (""),
               platform::environment ("USERPROFILE"));
    // Known to `environment`, yet not handed to children.
    EXPECT_EQ (seenByChild ("windir"), "none");
}

TEST (Environment, mayBeUsedByAllThreads)
{
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back (
            [i]
            {
                const std::string own = "Variable" + std::to_string (i);
                for (int round = 0; round < 500; ++round)
                {
                    platform::setEnvironment (own, std::to_string (round));
                    platform::setEnvironment ("Shared", own);
                    EXPECT_EQ (platform::environment (own), std::to_string (round));
                    // Whichever thread wrote last, the value is a whole one, and the other
                    // spelling finds it.
                    EXPECT_TRUE (platform::environment ("shared")->starts_with ("Variable"));
                }
            });
    for (std::thread& thread : threads)
        thread.join ();
}
