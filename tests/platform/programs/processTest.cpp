/*
 * Starts real host programs and checks what reaches them and what comes back: arguments, output,
 * exit codes, errors and entries in the process list. Programs are started in three ways:
 * `Process::start` takes a finished list of arguments, `startCommand` takes one text in another
 * system's command syntax, and `startShell` takes text for a shell. Most checks let `printf` or a
 * small script show what arrived and compare the captured output.
 */
#include "platform/programs/process.h"

#include "platform/files/drives.h"
#include "platform/inside/hostText.h"
#include "platform/names.h"
#include "platform/programs/environment.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>

namespace
{
using platform::Process;
using platform::ProcessStart;

ProcessStart command (std::string_view hostProgram, std::vector<std::string> arguments = {})
{
    ProcessStart what;
    what.program = platform::programPath (hostProgram);
    what.arguments = std::move (arguments);
    what.captureOutput = true;
    return what;
}

// Says each argument on a line of its own.
std::string outputOf (std::optional<Process> process)
{
    return process ? process->output () : "not started";
}

// `printf` repeats its format until the arguments are used up, so the brackets show where each one
// begins and ends: `a "b  c"` prints `[a][b  c]`. Without arguments it prints `[]` once.
std::string printed (std::string_view parameters)
{
    return outputOf (platform::startCommand (command ("/usr/bin/printf"), "[%s] " + std::string (parameters)));
}
}

TEST (Process, getsExactlyTheseArguments)
{
    // The first entry is the format. The others are texts that a shell would split, expand or
    // drop, and they have to arrive byte for byte.
    const std::vector<std::string> arguments {
        "[%s]", "", " ", "a b", "\"", "\\\"x\\\\", "Größe €", "$HOME `id` ; rm * & | > x", "%PATH%", "a\nb", "--"};
    EXPECT_EQ (outputOf (Process::start (command ("/usr/bin/printf", arguments))),
               "[][ ][a b][\"][\\\"x\\\\][Gr\xC3\xB6\xC3\x9F"
               "e \xE2\x82\xAC][$HOME `id` ; rm * & | > x][%PATH%][a\nb][--]");

    // It is a program of the host, so paths reach it in the host's form, also those that it may be about to make.
    const std::string drive = std::string (std::getenv ("VELANTIS_HOME")) + "/drive_c";
    EXPECT_EQ (
        outputOf (Process::start (command ("/usr/bin/printf", {"[%s]", "Z:\\usr\\bin\\", "C:\\new\\sub/x", "C:\\",
                                                               "\\\\no\\share", "C:\\a;C:\\b", "C:\\*.txt"}))),
        "[/usr/bin/][" + drive + "/new/sub/x][" + drive + "/][\\\\no\\share][C:\\a;C:\\b][C:\\*.txt]");
    // A path may also stand behind an option: after `=` in `--my-file=` or `of=`, or directly
    // after letters as in `-o` and `-xf`. `/D=` and a name with a blank are not taken for options,
    // so their paths stay.
    EXPECT_EQ (outputOf (Process::start (
                   command ("/usr/bin/printf", {"[%s]", "--my-file=Z:\\usr\\a b", "of=Z:\\usr/x", "-oZ:\\usr\\",
                                                "-xfZ:\\a=b", "--in=Z:\\\\usr", "/D=Z:\\usr", "a b=Z:\\usr"}))),
               "[--my-file=/usr/a b][of=/usr/x][-o/usr/][-xf/a=b][--in=/usr][/D=Z:\\usr][a b=Z:\\usr]");

    // Patterns and formats are no paths, whatever drive they name.
    EXPECT_EQ (outputOf (Process::start (command (
                   "/usr/bin/printf", {"[%s]", "^Dir=Z:\\usr", "Dir=Z:\\\\usr", "s#d=Z:\\usr#x#", "-f%Z:\\t%e"}))),
               "[^Dir=Z:\\usr][Dir=Z:\\\\usr][s#d=Z:\\usr#x#][-f%Z:\\t%e]");
}

TEST (Process, splitsParametersAsProgramsExpect)
{
    using List = std::vector<std::string>;
    // Quotes may begin and end inside an argument, so `"b c"d` is the one argument `b cd`. An
    // empty pair still counts as an argument, while the blank at the end adds none.
    EXPECT_EQ (platform::splitArguments ("  a \t\"b c\"d \"\" "), (List {"a", "b cd", ""}));
    // Backslashes are special only before a quote: `C:\dir\` keeps both of its own, but in `"C:\my
    // dir\\"` the last two make one and the quote closes.
    EXPECT_EQ (platform::splitArguments (R"("say \"hi\"" C:\dir\ "C:\my dir\\" \\srv\x)"),
               (List {"say \"hi\"", "C:\\dir\\", "C:\\my dir\\", "\\\\srv\\x"}));
    // A doubled quote inside quotes gives one quote. Of the three backslashes before `"x`, two
    // make one and the third keeps the quote as text. An unclosed quote reaches to the end.
    EXPECT_EQ (platform::splitArguments (R"("a""b" \\\"x "open end)"), (List {"a\"b", "\\\"x", "open end"}));
}

TEST (Process, givesItsExitCode)
{
    // While SIGCHLD is ignored the host discards the exit codes of children, so 3 arrives below
    // only if starting or waiting copes with that. An ignored SIGHUP is inherited, so the shell
    // survives its own signal and reaches `exit 3`.
    std::signal (SIGCHLD, SIG_IGN); // as some parents leave it
    std::signal (SIGHUP, SIG_IGN);  // as for `nohup`, which holds for the program too
    auto process = Process::start (command ("/bin/sh", {"-c", "kill -HUP $$; exit 3"}));
    ASSERT_TRUE (process);
    EXPECT_EQ (process->wait (), 3u);
    process = Process::start (command ("/bin/sh", {"-c", "kill -9 $$"}));
    // A program ended by a signal gives 128 plus its number, as in shells: 128 + 9.
    EXPECT_EQ (process->wait (), 137u);
}

TEST (Process, tellsWhatCannotBeStarted)
{
    const std::filesystem::path file = std::filesystem::temp_directory_path () / "velantis-no-program";
    std::filesystem::remove (file); // a killed run may have left its pipe
    std::ofstream (file) << "text";
    EXPECT_FALSE (Process::start (command (file.string ())));
    EXPECT_EQ (platform::lastError (), platform::error::badProgram);
    // The host would look for an interpreter named `/bin/sh\r` and not find it. The script itself
    // exists, so the error has to be `badProgram` and not `fileNotFound`.
    std::ofstream (file) << "#!/bin/sh\r\necho\r\n"; // no interpreter has a name that ends like this
    std::filesystem::permissions (file, std::filesystem::perms::owner_all);
    EXPECT_FALSE (platform::startCommand (command (file.string ()), ""));
    EXPECT_EQ (platform::lastError (), platform::error::badProgram);
    // Linux takes at most 128 KiB in a single argument.
    EXPECT_FALSE (Process::start (command ("/bin/true", {std::string (5'000'000, 'x')})));
    EXPECT_EQ (platform::lastError (), platform::error::nameTooLong);
    std::filesystem::remove (file);
    EXPECT_FALSE (Process::start (command (file.string ())));
    EXPECT_EQ (platform::lastError (), platform::error::fileNotFound);

    ASSERT_EQ (mkfifo (file.c_str (), 0600), 0); // nobody ever writes into it
    // A plain open for reading would wait for a writer, so the pipe has to be refused without such
    // a wait.
    EXPECT_FALSE (Process::start (command (file.string ())));
    EXPECT_EQ (platform::lastError (), platform::error::accessDenied);
    std::filesystem::remove (file);
}

// Whoever opens a pipe waits for the one at its other end. A program that does can be ended; this one could not.
TEST (Process, leavesPipesToTheProgram)
{
    const std::string pipe = (std::filesystem::temp_directory_path () / "velantis-output").string ();
    ASSERT_EQ (mkfifo (pipe.c_str (), 0600), 0);
    for (const std::string& name : {pipe, platform::programPath (pipe)})
    {
        // `startCommand` must return although the target of `>` blocks whoever opens it. The
        // started process does the waiting, which is why `wait (20)` has no exit code yet and
        // `end` can stop it.
        auto process = platform::startCommand (command ("/bin/echo"), "x > " + name);
        ASSERT_TRUE (process);
        EXPECT_FALSE (process->wait (20));
        process->end ();
    }
    std::filesystem::remove (pipe);
}

// As a shell does with a text that does not say who shall run it.
TEST (Process, leavesPlainScriptsToTheInterpreter)
{
    for (const char* const name : {"velantis-plain.sh", "velantis-plain.BAT"})
    {
        const std::filesystem::path file = std::filesystem::temp_directory_path () / name;
        std::ofstream (file) << "echo \"[$1]\"\n";
        std::filesystem::permissions (file, std::filesystem::perms::owner_all);
        // Both files may be executed and neither has a `#!` line, so the ending decides. The two
        // blanks show that the quoted parameter stays one argument.
        EXPECT_EQ (outputOf (platform::startCommand (command (file.string ()), "\"a  b\"")),
                   file.extension () == ".sh" ? "[a  b]\n" : "not started");
        std::filesystem::remove (file);
    }
}

// Far more than a pipe holds, while the program is waited for.
TEST (Process, mayWriteMuch)
{
    auto process = Process::start (command ("/bin/sh", {"-c", "head -c 3000000 /dev/zero; echo done >&2"}));
    ASSERT_TRUE (process);
    // Something has to take the output during the wait, or the program would block on a full pipe
    // and never exit.
    EXPECT_EQ (process->wait (20000), 0u);
    // 3000000 zero bytes and the 5 of "done\n", which shows that both streams are captured
    // together.
    EXPECT_EQ (process->output ().size (), 3000005u);
}

TEST (Process, endsWithAllThatItHasStarted)
{
    // One child in its own session, one whose parent has gone, one without its variables, one that starts others all
    // the time.
    const std::string sleep = "sleep 9" + std::to_string (platform::currentProcessId ());
    const std::filesystem::path started = std::filesystem::temp_directory_path () / "velantis-all-started";
    std::filesystem::remove (started);
    // Neither session, parent nor variables would be enough to find all of these, and the loop
    // adds new ones while `end` is at work. The file is made after the others have been started,
    // and the last `sleep` keeps the shell itself alive. The number of seconds holds this
    // process's id, so the search below cannot hit the children of another run.
    const std::string script = "setsid " + sleep + " & (" + sleep + " &) ; env -i " + sleep +
                               " & while :; do sleep 0.001; done & " + "echo started; : >" + started.string () +
                               "; " + sleep;
    auto process = Process::start (command ("/bin/sh", {"-c", script}));
    ASSERT_TRUE (process);
    // Should the shell end early, the file might never appear; `wait (10)` notices that and also
    // paces the loop.
    while (!std::filesystem::exists (started))
        ASSERT_FALSE (process->wait (10));
    EXPECT_TRUE (process->end ());
    std::filesystem::remove (started);
    EXPECT_EQ (process->output (), "started\n");

    const auto running = platform::processes ();
    ASSERT_TRUE (running);
    for (const platform::ProcessInfo& other : *running)
    {
        std::string line = platform::hostText ("/proc/" + std::to_string (other.id) + "/cmdline");
        // The host separates the arguments in this file by zero bytes, and `sleep` was written
        // with a blank.
        std::ranges::replace (line, '\0', ' ');
        EXPECT_EQ (line.find (sleep), line.npos) << line;
    }
}

TEST (Process, goesOnWhenNobodyWaits)
{
    const std::filesystem::path file = std::filesystem::temp_directory_path () / "velantis-left-alone";
    std::filesystem::remove (file);
    // The `Process` is destroyed at the end of this statement, which must neither end the program
    // nor wait for it.
    ASSERT_TRUE (Process::start (command ("/bin/sh", {"-c", "sleep 0.1; : >" + file.string ()})));
    for (int i = 0; i < 500 && !std::filesystem::exists (file); ++i)
        std::this_thread::sleep_for (std::chrono::milliseconds (10));
    EXPECT_TRUE (std::filesystem::remove (file));

    siginfo_t rest; // which the host would list until this program ends
    int left = 500;
    // WNOWAIT looks at a child without collecting it. The call succeeds as long as this process
    // has a child, running or ended, so the loop stops early only when somebody else has collected
    // the last one.
    while (waitid (P_ALL, 0, &rest, WEXITED | WNOHANG | WNOWAIT) == 0 && --left > 0)
        std::this_thread::sleep_for (std::chrono::milliseconds (10));
    EXPECT_GT (left, 0);
}

TEST (Process, isListed)
{
    auto process = Process::start (command ("/bin/sleep", {"60"}));
    ASSERT_TRUE (process);
    // Also used after `end`, so `id` has to keep its answer.
    const auto isThis = [&] (const platform::ProcessInfo& one) { return one.id == process->id (); };
    const auto running = platform::processes ();
    ASSERT_TRUE (running);
    const auto found = std::ranges::find_if (*running, isThis);
    ASSERT_NE (found, running->end ());
    EXPECT_EQ (found->file, "sleep");
    EXPECT_EQ (found->owner.sid, platform::programSid ());
    process->end ();
    const auto later = platform::processes ();
    ASSERT_TRUE (later);
    EXPECT_TRUE (std::ranges::none_of (*later, isThis));
}

// And not by that of its interpreter, which many share.
TEST (Process, isListedByTheNameOfItsScript)
{
    for (const char* const name : {"watch.sh", "velantis-with-a-long-name.sh"})
    {
        const std::filesystem::path script = std::filesystem::temp_directory_path () / name;
        // With `-e` the script's path is the third word of the command line, not the second. The
        // longer name has 28 characters and the host's short process name holds 15, so neither
        // source can be used blindly.
        std::ofstream (script) << "#!/bin/sh -e\nsleep 60\n";
        std::filesystem::permissions (script, std::filesystem::perms::owner_all);
        auto process = Process::start (command (script.string ()));
        ASSERT_TRUE (process);
        const auto isListed = [&]
        {
            const auto info = platform::processInfo (process->id ());
            return info && info->file == name;
        };
        for (int left = 1000; left > 0 && !isListed (); --left) // it may have begun only just now
            usleep (1000);
        EXPECT_TRUE (isListed ()) << name;
        process->end ();
        std::filesystem::remove (script);
    }
}

// The host keeps 8 bits; another copy of this very program gets all 32.
TEST (Process, handsTheWholeExitCodeToItsOwnKind)
{
    // True in the copy that is started below. It leaves within this branch, or each copy would
    // start another.
    if (platform::environment ("VELANTIS_TEST_CHILD"))
    {
        platform::tellExitCode (3010);
        // The host alone would hand on 194, since 3010 is 11 * 256 + 194. `_Exit` leaves at once,
        // before the test framework could end the process with a code of its own.
        std::_Exit (3010 & 0xFF);
    }
    platform::setEnvironment ("VELANTIS_TEST_CHILD", "1");
    ProcessStart what;
    what.program = platform::ownProgram ().value_or ("");
    what.arguments = {"--gtest_filter=Process.handsTheWholeExitCodeToItsOwnKind"};
    what.captureOutput = true;
    auto process = Process::start (what);
    ASSERT_TRUE (process);
    EXPECT_EQ (process->wait (), 3010u);
}

// Texts that were written for another system's command interpreter.
TEST (CommandLine, meansWhatItMeansThere)
{
    // The `&` of the value must become an argument, so variables may not be filled in before the
    // text is divided into commands.
    platform::setEnvironment ("Velantis Test", "a & b");
    // Single quotes do not group, and `$HOME` and `*` mean nothing. `^` takes the meaning of the
    // next character for commands, yet `^"a b^"` still groups when arguments are split. Arguments
    // past the ninth have to arrive too.
    const std::pair<const char*, const char*> cases[] {
        {"", "[]"},
        {"a \"b  c\" $HOME 'd e' *", "[a][b  c][$HOME]['d][e'][*]"},
        {"a & /usr/bin/printf b", "[a]b"},
        {"a && false || /usr/bin/printf c", "[a]c"},
        {"abc | tr b x", "[axc]"},
        {"a ^& b \"c & d\" \"e \\\" & f\"", "[a][&][b][c & d][e \" & f]"},
        {"^\"a b^\" ^\"c ^& d^\"", "[a b][c & d]"},
        {"%velantis test% %none% 100%", "[a][&][b][%none%][100%]"},
        {"a > nul & /usr/bin/printf b 2>nul", "b"},
        {"a 1>&2 2>&1", "[a]"},
        {"1 2 3 4 5 6 7 8 9 10 11 | cat", "[1][2][3][4][5][6][7][8][9][10][11]"},
    };
    for (const auto& [parameters, expected] : cases)
        EXPECT_EQ (printed (parameters), expected) << parameters;
}

TEST (CommandLine, writesAndReadsFiles)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path () / "velantis command lines";
    std::filesystem::create_directories (folder);
    const std::filesystem::path one = folder / "a $(id).txt", other = folder / "\xCE\xA9.txt"; // Omega
    // Neither the blanks and `$(id)` of the one name nor the Omega of the other may be changed on
    // the way.
    for (const std::string& file : {platform::programPath (one.string ()), platform::fromHostText (other.string ())})
    {
        EXPECT_EQ (printed ("eins > \"" + file + "\""), "");
        EXPECT_EQ (printed ("zwei >> \"" + file + "\""), "");
        EXPECT_EQ (outputOf (platform::startCommand (command ("/bin/cat"), "< \"" + file + "\"")), "[eins][zwei]");
    }
    // Reading back alone would also succeed if both directions used the same wrong name.
    EXPECT_TRUE (std::filesystem::exists (one) && std::filesystem::exists (other));
    const std::string named = folder / "%PATH%"; // by somebody who wants to know the value
    std::ofstream {named};
    // A file of this name exists, so the text stays although PATH has a value, and it reaches the
    // program as a host path.
    EXPECT_EQ (printed ('"' + platform::programPath (named) + '"'), '[' + named + ']');
    std::filesystem::remove_all (folder);
}

TEST (CommandLine, leavesTheTextOfAShellAlone)
{
    ProcessStart what;
    what.captureOutput = true;
    // The shell fills in `$i`, but the drive path is not translated.
    EXPECT_EQ (outputOf (platform::startShell (what, "for i in 1 2; do printf '%s;' \"C:\\x$i\"; done")),
               "C:\\x1;C:\\x2;");
}
