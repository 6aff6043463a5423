// Starting programs and looking at running ones.
//
// A program gets exactly the arguments of the list: no shell reads them. Paths among them reach it as the host's, since
// the program is one of the host's.
#pragma once

#include "platform/error.h"
#include "platform/files/path.h"
#include "platform/users/accounts.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
using ProcessId = std::uint32_t;
struct Logon;

// A stream of a new program that does not stay as it is.
struct Redirection
{
    enum class Kind
    {
        Reads,
        Writes,
        Appends,
        Follows // another stream to where that leads now
    };

    int stream = 1;
    Kind kind = Kind::Writes;
    std::string file; // a path like those among the arguments
    int other = 1;
};

struct ProcessStart
{
    std::string program; // a path of the program's own kind
    bool is64 = false;   // that path, and those among the arguments, mean the 64-bit system directory; see path.h
    std::vector<std::string> arguments;
    bool literalArguments = false; // paths in them stay as they are
    bool inheritStreams = true;    // else it reads nothing, and what it writes is lost
    bool captureOutput = false;    // standard output and errors together, for Process::output

    std::string directory;                 // where it begins; none, or one that is missing: in the current one
    std::vector<Redirection> redirections; // one after the other
    std::vector<int> handles;              // of the host's, that it finds open under the same numbers

    // All that it can read from its standard input, up to 4096 bytes.
    std::string input;

    // The program runs as this user, in the environment of a fresh login. Without one it runs as whoever the thread
    // works for, in the program's environment.
    std::shared_ptr<const Logon> login;
};

// A program that was started. Giving up the object leaves the program running.
class Process
{
public:
    static std::optional<Process> start (const ProcessStart& what);

    Process (Process&&) noexcept;
    Process& operator= (Process&&) noexcept;
    ~Process ();

    ProcessId id () const noexcept;

    // The exit code, once the program has ended; without a time-out in milliseconds it waits for that. A program that
    // a signal ended has 128 and the signal's number. A request to end this program ends the wait.
    std::optional<std::uint32_t> wait (std::optional<std::uint32_t> timeout = {});

    // Ends the program with everything that it has started. False, with the error's number, where that is refused.
    bool end ();

    // Waits for the program's end and gives what it wrote.
    std::string output ();

private:
    struct State;
    explicit Process (std::unique_ptr<State> state) noexcept;
    std::optional<std::uint32_t> waitFor (std::optional<std::uint32_t> timeout, int giveUp);
    std::unique_ptr<State> state_;
};

// What a program of the host gets to read for a text: a drive or a network path becomes the host's, also behind an
// option as in "--file=C:\x", "of=C:\x" or "-oC:\x".
std::string hostArgument (const std::string& text, bool is64 = false);

// Whether the host takes this file for a program.
bool isProgramFile (const Path& path);
bool makeProgramFile (const Path& path); // for whoever may read it

// Splits the parameters of a command line by the rules that programs for this system expect: blanks separate, quotes
// hold together, a backslash before a quote makes it a plain character.
std::vector<std::string> splitArguments (std::string_view parameters);

// Starts a program with parameters that were written for the command interpreter. These may go on with further
// commands, joined by | & && ||, and redirect input and output; "^" takes the meaning from the next character; %NAME%
// is a variable. Nothing else means anything, and none of this does between quotes, except variables. The list of
// arguments is not used.
std::optional<Process> startCommand (ProcessStart what, std::string_view parameters);

// Gives a text, as it is, to the interpreter that the variable COMSPEC names.
std::optional<Process> startShell (ProcessStart what, std::string_view text);

struct ProcessInfo
{
    ProcessId id = 0;
    std::string file;      // the program's file name without a directory
    std::string startedAs; // the same, or the name of the link that led to the file
    Account owner;
    std::uint64_t started = 0; // tells it from a later process with the same id
};

// The running processes, lowest id first.
std::optional<std::vector<ProcessInfo>> processes ();
std::optional<ProcessInfo> processInfo (ProcessId id);

// Whether it works through a script of this name. The list has the name of the interpreter only where the script has
// that looked for, as by "#!/usr/bin/env python3".
bool runsScript (ProcessId id, std::string_view name);

ProcessId currentProcessId () noexcept;

// The path of the running program.
std::optional<std::string> ownProgram ();

// For a debugger that holds this program: goes to the standard error output, and nowhere without one.
void writeDebugText (std::string_view text);

// The host keeps 8 bits of an exit code. Called before the exit, this hands the whole code to a parent that is this
// program too.
void tellExitCode (std::uint32_t code) noexcept;
}
