// Runs each program of this folder and each example as a user starts it, and compares what it prints with its comments:
//
//     PrintLine (1 + 1)    //> 2
//
// "//> text" is the next line on the standard output, "//! text" stands in the report of a failure, in this order, and
// "//! exit 8" is the exit code, otherwise 0. A line that prints more than once has the further lines below it. The
// path of this folder reads "<here>". Programs in folders are for others to use.
//
// "//? E14641 W3" are the errors and warnings that a check of the program finds on this line. None of it runs
// meanwhile. The programs that run have their errors on purpose; warnings count in the folder "checked" and in the
// examples only.
#include "places.h"
#include "webServer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>
#include <sys/wait.h>
#include <vector>

namespace
{
namespace fs = std::filesystem;

const fs::path folder = fs::path (VELANTIS_TESTS) / "scripts";

struct Expected
{
    std::string output;
    std::vector<std::string> messages;
    int exitCode = 0;
};

std::string readFile (const fs::path& path)
{
    std::ostringstream text;
    text << std::ifstream (path).rdbuf ();
    return text.str ();
}

Expected readComments (const fs::path& script)
{
    Expected expected;
    std::ifstream file (script);
    for (std::string line; std::getline (file, line);)
    {
        // The bound lets a bare "//>" at the end of a line stand for an empty line of output: at +
        // 4 would lie one past the end there, and substr throws for that.
        if (const std::size_t at = line.find ("//>"); at != line.npos)
            expected.output += line.substr (std::min (at + 4, line.size ())) + "\n";
        const std::size_t at = line.find ("//! ");
        if (at == line.npos)
            continue;
        const std::string message = line.substr (at + 4);
        if (message.starts_with ("exit "))
            expected.exitCode = std::atoi (message.c_str () + 5);
        else
            expected.messages.push_back (message);
    }
    return expected;
}

// Names keep the prefix, as in "checked/x", so that folder / (name + ".qtz") finds the file again.
// They are sorted because directory_iterator promises no order.
std::vector<std::string> programs (const std::string& below = "")
{
    std::vector<std::string> names;
    for (const fs::directory_entry& entry : fs::directory_iterator (folder / below))
        if (entry.path ().extension () == ".qtz")
            names.push_back (below + entry.path ().stem ().string ());
    std::ranges::sort (names);
    return names;
}

std::string nameOf (const fs::path& path)
{
    std::string name = "Z:" + path.string ();
    std::ranges::replace (name, '/', '\\');
    return name;
}

std::string withoutFolder (std::string text)
{
    const std::string here = nameOf (folder);
    for (std::size_t at; (at = text.find (here)) != text.npos;)
        text.replace (at, here.size (), "<here>");
    return text;
}

struct Outcome
{
    std::string output, errors;
    int exitCode;
};

// The exec redirects the shell itself, so arguments may go on with shell commands that look at the
// file output, as the tests of signals do. Each run overwrites output and errors in VELANTIS_HOME,
// so two runs must not use that folder at the same time. The exit code is -1 when the shell was
// ended by a signal.
Outcome start (const std::string& arguments)
{
    const fs::path home = std::getenv ("VELANTIS_HOME");
    const std::string command =
        "cd '" + home.string () + "' && exec >output 2>errors </dev/null; '" VELANTIS_PROGRAM "' " + arguments;
    const int status = std::system (command.c_str ());
    return {readFile (home / "output"), readFile (home / "errors"), WIFEXITED (status) ? WEXITSTATUS (status) : -1};
}

// The report breaks its lines, also within paths.
std::string withoutBreaks (std::string text)
{
    std::erase_if (text, [] (char c) { return c == ' ' || c == '\n'; });
    return text;
}
}

class Scripts : public testing::TestWithParam<std::string>
{
};

TEST_P (Scripts, printsWhatItSays)
{
    const fs::path script = folder / (GetParam () + ".qtz");
    const Expected expected = readComments (script);
    const auto [output, errors, exitCode] = start ("'" + script.string () + "'");
    // Breaks go first, since one inside the path of the folder would keep withoutFolder from
    // finding it.
    const std::string words = withoutFolder (withoutBreaks (errors));
    EXPECT_EQ (withoutFolder (output), expected.output) << errors;
    EXPECT_EQ (exitCode, expected.exitCode) << errors;
    std::size_t at = 0;
    for (const std::string& message : expected.messages)
    {
        // The search goes on from the last find, which enforces the order. After a miss it starts
        // again at 0, because from npos each later message would fail as well.
        at = words.find (withoutBreaks (message), at);
        EXPECT_NE (at, std::string::npos) << message << "\n" << errors;
        at = at == std::string::npos ? 0 : at;
    }
    if (expected.exitCode == 0 && expected.messages.empty ())
    {
        EXPECT_EQ (errors, "");
    }
}

class Checks : public testing::TestWithParam<std::string>
{
};

TEST_P (Checks, findWhatIsMarked)
{
    const fs::path script = folder / (GetParam () + ".qtz"), home = std::getenv ("VELANTIS_HOME");
    const bool withWarnings = GetParam ().find ('/') != std::string::npos;
    std::string expected, codes;
    // With "E14641 W3" on a line, a program directly in the folder expects "E14641 ", and one
    // whose name has a slash, such as "checked/x", expects "E14641 W3 ".
    const auto add = [withWarnings] (std::string& list, const std::string& code)
    {
        if (withWarnings || code.starts_with ('E'))
            list += code + " ";
    };
    std::ifstream file (script);
    for (std::string line, code; std::getline (file, line);)
        if (const std::size_t at = line.find ("//? "); at != line.npos)
            for (std::istringstream marks (line.substr (at + 4)); marks >> code;)
                add (expected, code);

    // The temporary stream is closed at the end of this statement, so the file is complete before
    // the program reads it.
    std::ofstream (home / "check.qtz") << "FUNCTION Main PrintLine (CheckQtzFile (\"" << nameOf (script)
                                       << "\")) ENDFUNCTION";
    const std::string command =
        "cd '" + home.string () + "' && '" VELANTIS_PROGRAM "' check.qtz >output 2>errors </dev/null";
    EXPECT_NE (std::system (command.c_str ()), -1);
    // Errors lose their breaks so that a code split over two lines is still found, while the
    // output keeps its own for the last search below.
    const std::string found = readFile (home / "output") + withoutBreaks (readFile (home / "errors"));
    // Takes "E14641" from "QTZ/E14641:". The codes are compared as one string, so they have to be
    // reported in the order of the marks.
    for (std::size_t at = 0; (at = found.find ("QTZ/", at)) != found.npos;)
    {
        at += 4;
        add (codes, found.substr (at, found.find (':', at) - at));
    }
    EXPECT_EQ (codes, expected) << found;
    EXPECT_EQ (found.find ("must never be seen\n"), std::string::npos);
}

// Wizards and forms wait for somebody at a display.
std::vector<std::string> withoutWindows (std::vector<std::string> names)
{
    // Filters by the source text, so a call has to be written with the space before its
    // parenthesis. The checks still cover the programs left out here.
    std::erase_if (names,
                   [] (const std::string& name)
                   {
                       const std::string text = readFile (folder / (name + ".qtz"));
                       return text.find ("VxShowWizard (") != text.npos || text.find ("DataDlg (") != text.npos;
                   });
    return names;
}

// Test names may hold no slash, so "../../examples/x" becomes "x". Without a slash rfind gives
// npos, and npos + 1 wraps to 0, which keeps the whole name.
const auto nameTest = [] (const auto& info) { return info.param.substr (info.param.rfind ('/') + 1); };

INSTANTIATE_TEST_SUITE_P (All, Checks, testing::ValuesIn (programs ()), nameTest);
INSTANTIATE_TEST_SUITE_P (Checked, Checks, testing::ValuesIn (programs ("checked/")), nameTest);
INSTANTIATE_TEST_SUITE_P (Examples, Checks, testing::ValuesIn (programs ("../../examples/")), nameTest);

INSTANTIATE_TEST_SUITE_P (All, Scripts, testing::ValuesIn (programs ()), nameTest);
INSTANTIATE_TEST_SUITE_P (Examples, Scripts, testing::ValuesIn (withoutWindows (programs ("../../examples/"))),
                          nameTest);

// Ctrl+C and `kill` end a script like an error that nobody can catch.
TEST (Program, cleansUpWhenItIsToldToEnd)
{
    const std::string script = "'" + (folder / "sub/endless.qtz").string () + "'";
    // The codes are 128 plus the signal number, 2 for INT and 15 for TERM. The closing wait makes
    // the script's code that of the shell. Shells without job control start background commands
    // with INT ignored, so the program has to set its own handling.
    for (const auto& [signal, code] : {std::pair ("INT", 130), std::pair ("TERM", 143)})
    {
        // What the script prints can be read while it runs. It is told twice, as `timeout` does.
        const Outcome run =
            start (script + " & while [ ! -s output ]; do sleep 0.01; done; kill -" + signal + " $! $!; wait $!");
        EXPECT_EQ (run.exitCode, code) << run.errors;
        EXPECT_EQ (run.output, "running\nreleased it\ndone\n");
        EXPECT_EQ (run.errors, "");
    }
}

TEST (Program, waitsForNobodyWhenItIsToldToEnd)
{
    // Declared before the server, and so destroyed after it, because the handler waits on it.
    std::atomic<bool> isOver = false;
    const WebServer silent ([&] (const std::string&, const auto&) { isOver.wait (false); });
    // The handler is held until start has returned, so a program that insisted on the reply would
    // never let this test go on.
    const Outcome run = start ("'" + (folder / "sub/waiting.qtz").string () + "' /CONFIG:URL=" + silent.Url ("/") +
                               " & while [ ! -s output ]; do sleep 0.01; done; sleep 0.2; kill -INT $!; wait $!");
    isOver = true;
    isOver.notify_all ();
    EXPECT_EQ (run.exitCode, 130) << run.errors;
    EXPECT_EQ (run.output, "waiting\ndone\n");
}

TEST (Program, hasWhatWasAddedToTheStoredPathFromTheNextRunOn)
{
    const fs::path home = std::getenv ("VELANTIS_HOME");
    // Each run prints what its environment held at its start, although the change comes first. The
    // second run also takes the entry out of the stored path again, so the order of the pairs
    // matters.
    for (const auto& [change, wasThere] :
         {std::pair ("AddEnvPath", "False\n"), std::pair ("RemoveEnvPath", "True\n")})
    {
        std::ofstream (home / "path.qtz")
            << "FUNCTION Main " << change
            << R"( ("%HOME%\Added") PrintLine (InStr (GetEnv ("Path"), GetEnv ("UserProfile") ^ "Added") > 0))"
               " ENDFUNCTION";
        EXPECT_EQ (start ("path.qtz").output, wasThere);
    }
}

TEST (Program, saysWhatIsWrongWithItsFile)
{
    const fs::path home = std::getenv ("VELANTIS_HOME");
    std::ofstream (home / "empty.qtz");
    // The length is given because the text holds zero bytes, which would otherwise end it. The
    // literal is split because a hex escape takes in each hex digit that follows, and E is one.
    std::ofstream (home / "binary.qtz") << std::string ("\x7f"
                                                        "ELF\2\1\1\0\0\3\0>\0'\xff\xfe",
                                                        17);
    const struct
    {
        const char* file;
        int exitCode;
        const char* message;
    } cases[] = {
        {"", 8, "The windows of the program need a desktop."}, // the one beside the program
        {"missing.qtz", 7, "Could not locate the wizard control file"},
        {".", 7, "Could not locate the wizard control file"},
        {"empty.qtz", 8, "Undefined function \"Main\""},
        {"binary.qtz", 5, "The text file contains an invalid 0 byte"},
    };
    // Programs started from here on inherit this, so the first case reports the lack of a desktop.
    // The variables stay unset for the rest of this process.
    for (const char* const display : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
        unsetenv (display);
    for (const auto& [file, exitCode, message] : cases)
    {
        const Outcome run = start (file);
        EXPECT_EQ (run.exitCode, exitCode) << file;
        EXPECT_NE (withoutBreaks (run.errors).find (withoutBreaks (message)), std::string::npos) << run.errors;
    }
}
