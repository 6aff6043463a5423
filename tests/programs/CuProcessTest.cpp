#include "programs/CuProcess.h"

#include "files/CuFindExecutable.h"
#include "messages.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/programs/environment.h"
#include "platform/signals.h"
#include "programs/CuFindProgram.h"

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <unistd.h>

using namespace CuStuff;

namespace
{
constexpr unsigned waitAndCheck = StartWait | StartCheckExitCode;

// A program that writes its arguments, each in brackets, into the file that its first one names.
std::string makeProgram (const std::string& path)
{
    EXPECT_TRUE (platform::replaceFile ({path}, "#!/bin/sh\nfile=$1; shift; printf '[%s]' \"$@\" >\"$file\"\n"));
    return path;
}

// Files get the host's mark for programs through its own tool.
void markAsProgram (const std::string& path)
{
    EXPECT_TRUE (StartProcess ("Z:\\bin\\chmod", std::vector<std::string> {"+x", path}, waitAndCheck));
}
}

TEST (FindExecutable, looksWhereItIsTold)
{
    CuMsgSink::ClearError ();
    ASSERT_TRUE (platform::createDirectory ({"C:\\bin"}) && platform::createDirectory ({"C:\\here"}));
    makeProgram ("C:\\bin\\tool.EXE");
    makeProgram ("C:\\here\\other.bat");
    makeProgram ("C:\\here\\ls"); // lacks the host's mark for programs
    ASSERT_TRUE (platform::setCurrentDirectory ("C:\\here"));
    platform::setEnvironment ("PATH", "C:\\none;C:\\bin;Z:\\usr\\bin");

    EXPECT_EQ (FindExecutable ("tool"), "C:\\bin\\tool.EXE");
    EXPECT_EQ (FindExecutable ("ls"), "Z:\\usr\\bin\\ls");
    EXPECT_EQ (FindExecutable ("other"), ".\\other.BAT");
    EXPECT_EQ (FindExecutable ("other.bat", FindOwnFirst), ".\\other.bat");
    EXPECT_EQ (FindExecutable ("other", 0x10, "C:\\bin"), std::nullopt);
    EXPECT_EQ (takeMessages (), "Couldn't find executable file \"other\".");
    EXPECT_EQ (FindExecutable ("nowhere", FindQuietly), "");
    EXPECT_EQ (FindExecutable ("tool.EXE", FindDefault, "C:\\bin"), "C:\\bin\\tool.EXE");
    EXPECT_EQ (FindExecutable ("..\\bin\\tool.exe"), "..\\bin\\tool.exe");
    EXPECT_EQ (takeMessages (), "");
}

TEST (StartProcess, handsParametersOver)
{
    CuMsgSink::ClearError ();
    ASSERT_TRUE (platform::createDirectory ({"C:\\My Programs"}));
    const std::string program = makeProgram ("C:\\My Programs\\größe.exe");
    markAsProgram (program);
    const std::string parameters = "\"C:\\My Programs\\out.txt\" \"a  b\" \"\\\"&\\\"\" Ärger $HOME";
    for (const unsigned flags : {waitAndCheck, waitAndCheck | StartDirectly})
    {
        EXPECT_TRUE (StartProcess (program, parameters, flags)) << takeMessages ();
        EXPECT_EQ (platform::readFile ({"C:\\My Programs\\out.txt"}), "[a  b][\"&\"][\xC3\x84rger][$HOME]");
    }
    EXPECT_TRUE (
        StartProcess ("", '"' + program + "\" \"C:\\My Programs\\out.txt\" x", waitAndCheck | StartDirectly));
    EXPECT_EQ (platform::readFile ({"C:\\My Programs\\out.txt"}), "[x]");
    ASSERT_TRUE (platform::setCurrentDirectory ("C:\\My Programs"));
    EXPECT_TRUE (StartProcess ("größe", "out.txt y & exit 0", waitAndCheck)); // found in the current directory
    EXPECT_EQ (platform::readFile ({"out.txt"}), "[y]");
    EXPECT_EQ (takeMessages (), "");
}

TEST (StartProcess, reportsExitCodesAndWhatCannotStart)
{
    StartResult result = StartProcess ("exit", "3", waitAndCheck | StartInterpreterText);
    EXPECT_FALSE (result);
    EXPECT_EQ (result.exitCode, 3u);
    EXPECT_EQ (takeMessages (), "The external command \"exit 3\" returned error code 3.");
    EXPECT_TRUE (StartProcess ("exit 3", "", StartWait | StartInterpreterText));
    EXPECT_EQ (StartProcess ("exit 3", "", StartInterpreterText).exitCode, 0u); // nobody waits

    ASSERT_TRUE (platform::replaceFile ({"C:\\text.exe"}, "no program"));
    result = StartProcess ("C:\\text.exe", "x", waitAndCheck);
    EXPECT_FALSE (result);
    EXPECT_EQ (result.systemError, platform::error::badProgram);
    EXPECT_TRUE (takeMessages ().starts_with ("Couldn't execute the external command \"C:\\text.exe x\": system"));
}

TEST (StartProcess, endsAProgramWhoseTimeIsUp)
{
    const auto start = std::chrono::steady_clock::now ();
    const StartResult result = StartProcess ("sleep", "\"60\"", waitAndCheck, {200, 99});
    EXPECT_FALSE (result);
    EXPECT_EQ (result.exitCode, 99u);
    EXPECT_TRUE (takeMessages ().ends_with ("sleep \"60\"\" returned error code 99."));
    EXPECT_LT (std::chrono::steady_clock::now () - start, std::chrono::seconds (20));
}

TEST (StartProcess, runsPowerShellScriptsThroughTheirInterpreter)
{
    platform::Path path {platform::windowsDirectory (), true};
    for (const char* const piece : {"\\System32", "\\WindowsPowershell", "\\v1.0"})
        platform::createDirectory (path = path + piece);
    const platform::Path interpreter = path + "\\powershell.exe";
    ASSERT_TRUE (platform::replaceFile (interpreter, "#!/bin/sh\nprintf '[%s]' \"$@\" >\"$7.out\"\n"));
    ASSERT_TRUE (platform::File (interpreter).letRun ());
    ASSERT_TRUE (platform::replaceFile ({"C:\\a b.ps1"}, ""));
    EXPECT_TRUE (StartProcess ("\"C:\\a b.ps1\"", "-x", waitAndCheck)) << takeMessages ();
    const std::string output = platform::readFile ({"C:\\a b.ps1.out"}).value_or ("");
    EXPECT_TRUE (output.starts_with ("[-WindowStyle][Hidden][-NonInteractive][-ExecutionPolicy][Bypass][-file][/"));
    EXPECT_TRUE (output.ends_with ("/a b.ps1][-x]"));
}

TEST (EnumProcesses, stopsWhenTold)
{
    int count = 0;
    EXPECT_TRUE (EnumProcesses ([&count] (const platform::ProcessInfo&) { return ++count < 2; }));
    EXPECT_EQ (count, 2);
}

TEST (FindProgram, knowsTheNamesOfTheFileAndOfTheLinkToIt)
{
    const std::string folder = std::getenv ("VELANTIS_HOME");
    const std::string id = std::to_string (getpid ()), file = "file-" + id, link = "link-" + id; // others run this too
    std::filesystem::copy_file ("/bin/sh", folder + '/' + file);
    std::filesystem::create_symlink (file, folder + '/' + link);
    auto process = platform::Process::start (
        {.program = platform::programPath (folder + '/' + link), .arguments = {"-c", "sleep 60; :"}});
    ASSERT_TRUE (process);
    for (const std::string& name : {link, file})
    {
        const auto isFound = [&name] { return FindProgram ({.kind = ProgramSearch::Process, .name = name}); };
        for (int left = 1000; left > 0 && !*isFound (); --left) // it may have begun only just now
            std::this_thread::sleep_for (std::chrono::milliseconds (1));
        EXPECT_TRUE (*isFound ()) << name;
    }
    process->end ();
}

// The host knows such a process by its interpreter only. A program that reads the script is not meant.
TEST (FindProgram, knowsScriptsThatHaveTheirInterpreterLookedFor)
{
    const std::string name = "watch-" + std::to_string (getpid ()), script = std::getenv ("VELANTIS_HOME") + ('/' + name);
    std::ofstream (script) << "#!/usr/bin/env bash\nsleep 60; :\n";
    std::filesystem::permissions (script, std::filesystem::perms::owner_all);
    const auto isFound = [&name] { return FindProgram ({.kind = ProgramSearch::Process, .name = name}); };
    auto reader = platform::Process::start (
        {.program = "Z:\\usr\\bin\\tail", .arguments = {"-f", script}, .inheritStreams = false});
    ASSERT_TRUE (reader);
    EXPECT_FALSE (*isFound ());

    auto process = platform::Process::start ({.program = platform::programPath (script)});
    ASSERT_TRUE (process);
    while (platform::processInfo (process->id ()).value_or (platform::ProcessInfo ()).file != "bash")
        ASSERT_FALSE (process->wait (1));
    EXPECT_TRUE (*isFound ());
    process->end ();
    EXPECT_FALSE (*isFound ());
    reader->end ();
}

TEST (SplitCmdLine, namesTheProgramThatIsMeant)
{
    for (const char* const folder : {"C:\\T", "C:\\My Tools"})
        ASSERT_TRUE (platform::createDirectory ({folder}));
    for (const char* const file : {"C:\\T\\set", "C:\\T\\setup.cmd", "C:\\My Tools\\run it.exe", "C:\\My"})
        makeProgram (file);
    ASSERT_TRUE (platform::createDirectory ({"C:\\share"}));
    makeProgram ("C:\\share\\setup.exe");
    const std::string home = std::getenv ("VELANTIS_HOME");
    std::ofstream (home + "/drives") << "\\\\srv\\share " + home + "/drive_c/share\n";
    platform::setEnvironment ("Tools", "C:\\My Tools");

    struct
    {
        const char *line, *program, *parameters;
    } const cases[] {
        {"\\\\srv\\share\\setup.exe", "\\\\srv\\share\\setup.exe", ""},
        {"\"\\\\srv\\share\\setup.exe\" /s", "\\\\srv\\share\\setup.exe", "/s"},
        {"C:\\T\\setup.cmd /q", "C:\\T\\setup.cmd", "/q"},
        {" C:\\\\T\\\\set up ", "C:\\T\\set", "up"},
        {"C:\\My Tools\\run it.exe  a b", "C:\\My Tools\\run it.exe", "a b"},
        {"%tools%\\run it.exe x", "C:\\My Tools\\run it.exe", "x"},
        {"msiexec /i x.msi", "MsiExec.exe", "/i x.msi"},
        {"/bin/sh -c \"/no x\"", "Z:\\bin\\sh", "-c \"/no x\""}, // as people of this host write it
        {"C:/T/set /up", "C:\\T\\set", "/up"},
    };
    for (const auto& one : cases)
    {
        const CmdLineParts parts = SplitCmdLine (one.line);
        EXPECT_TRUE (parts.found) << one.line;
        EXPECT_EQ (parts.program, one.program) << one.line;
        EXPECT_EQ (parts.parameters, one.parameters) << one.line;
    }
    const CmdLineParts none = SplitCmdLine ("C:\\T\\none.exe x");
    EXPECT_FALSE (none.found);
    EXPECT_EQ (none.program, "C:\\T\\none.exe");
}

// The request is for this program: the other one goes on.
TEST (StartProcess, waitsForNobodyOnceTheProgramShallEnd)
{
    platform::onStopRequest ([] () noexcept {});
    std::thread user (
        []
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (200));
            kill (getpid (), SIGTERM);
        });
    const auto start = std::chrono::steady_clock::now ();
    EXPECT_FALSE (StartProcess ("Z:\\bin\\sleep", std::vector<std::string> {"5"}, StartWait));
    EXPECT_LT (std::chrono::steady_clock::now () - start, std::chrono::seconds (3));
    EXPECT_EQ (takeMessages (), "");
    user.join ();
}
