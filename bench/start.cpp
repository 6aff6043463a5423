// From the start of the program to its end: for a script of one line, for one of 5,000 lines that does as little, and
// for one that opens a window. /bin/true shows what the host takes for any program.
#include <benchmark/benchmark.h>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

namespace
{
// Starts a program with a script as its only argument and waits until it ends, so that one round
// is the whole life of a process. The home, the script and the environment are ready before the
// loop; the child inherits the environment. The home gets its final name from mkdtemp, so the
// script's path can be built only after that. The benchmarks at the end differ just in the program
// and the source that they pass.
void run (benchmark::State& state, std::string program, const std::string& source)
{
    std::string home = std::filesystem::temp_directory_path () / "velantis-bench-XXXXXX";
    setenv ("VELANTIS_HOME", mkdtemp (home.data ()), 1);
    setenv ("QT_QPA_PLATFORM", "offscreen", 1);
    std::string script = home + "/start.qtz";
    std::ofstream (script) << source;

    posix_spawn_file_actions_t quiet;
    posix_spawn_file_actions_init (&quiet);
    // Only the output is dropped; error messages still reach the terminal.
    posix_spawn_file_actions_addopen (&quiet, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    // The pointers lead into program and script, so neither string may change before the loop
    // ends. The null marks the end of the list.
    char* const arguments[] = {program.data (), script.data (), nullptr};
    for (auto _ : state)
    {
        pid_t child = 0;
        int status = 0;
        // status is 0 only for a normal end with exit code 0; a signal makes it differ too.
        if (posix_spawn (&child, arguments[0], &quiet, nullptr, arguments, environ) != 0 ||
            waitpid (child, &status, 0) != child || status != 0)
        {
            state.SkipWithError ("the program has failed");
            break;
        }
    }
    posix_spawn_file_actions_destroy (&quiet);
    std::filesystem::remove_all (home);
}

std::string manyFunctions ()
{
    std::string source;
    // The number gives each function a name of its own. Main calls none of them, so they add
    // reading and no running.
    for (int i = 0; i < 500; ++i)
        source += "; Adds what three does not divide\nFUNCTION Work" + std::to_string (i) +
                  " (n AS INTEGER) AS INTEGER\n  DIM sum AS INTEGER\n  FOR i AS INTEGER = 1 TO n\n"
                  "    IF (i MOD 3 = 0) sum += i ELSE sum -= 1 ENDIF\n  NEXT\n\n  RETURN (sum)\nENDFUNCTION\n";
    return source;
}

const std::string oneLine = "FUNCTION Main PrintLine (\"Hello\") ENDFUNCTION\n";

void nothing (benchmark::State& state)
{
    run (state, "/bin/true", "");
}
void script (benchmark::State& state)
{
    run (state, VELANTIS_PROGRAM, oneLine);
}
void longScript (benchmark::State& state)
{
    run (state, VELANTIS_PROGRAM, manyFunctions () + oneLine);
}
void window (benchmark::State& state)
{
    run (state, VELANTIS_PROGRAM, "FUNCTION Main BackgroundDlgShow (\"\") BackgroundDlgHide () ENDFUNCTION\n");
}

// The work is done in a child, whose processor time isn't counted for this process; hence the real
// time.
BENCHMARK (nothing)->UseRealTime ()->Unit (benchmark::kMillisecond);
BENCHMARK (script)->UseRealTime ()->Unit (benchmark::kMillisecond);
BENCHMARK (longScript)->UseRealTime ()->Unit (benchmark::kMillisecond);
BENCHMARK (window)->UseRealTime ()->Unit (benchmark::kMillisecond);
}
