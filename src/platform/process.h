// Starting programs and looking at running ones.
//
// A program gets exactly the arguments of the list: no shell reads them. An argument that begins with a drive path
// reaches it as the path of the host, since the program is one of the host's.
#pragma once

#include "platform/error.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
using ProcessId = std::uint32_t;

struct ProcessStart
{
    std::string program; // a drive path
    std::vector<std::string> arguments;
    std::string directory;      // the current one, if empty
    bool inheritStreams = true; // else it reads nothing and writes nowhere
    bool captureOutput = false; // standard output and errors together, for Process::output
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

    // The exit code, once the program has ended; without a time-out in milliseconds it waits for that.
    std::optional<std::uint32_t> wait (std::optional<std::uint32_t> timeout = {});

    // Ends the program with everything that it has started. False, with the error's number, where that is refused.
    bool end ();

    // What the program wrote, until it closed its output.
    std::string output ();

private:
    struct State;
    explicit Process (std::unique_ptr<State> state) noexcept;
    std::unique_ptr<State> state_;
};

// Splits the parameters of a command line by the rules that programs for this system expect: blanks separate, quotes
// hold together, a backslash before a quote makes it a plain character.
std::vector<std::string> splitArguments (std::string_view commandLine);

// Starts what a line for the command interpreter says: programs with their arguments, joined by | & && ||, with
// redirections. Quotes and "^" take the meaning from a character, %NAME% is a variable. Nothing else has a meaning.
std::optional<Process> startCommand (std::string_view commandLine, const ProcessStart& how);

// Gives a text to the interpreter that the variable COMSPEC names, unread.
std::optional<Process> startShell (std::string_view commandText, const ProcessStart& how);

struct ProcessInfo
{
    ProcessId id;
    std::string file;     // the program's file name without a directory
    std::string ownerSid; // empty where it cannot be read
};

// The running processes, oldest ids first.
std::optional<std::vector<ProcessInfo>> processes ();

ProcessId currentProcessId () noexcept;

// The drive path of the running program.
std::optional<std::string> programPath ();

// What the program hands to exit for an exit code. The host keeps 8 bits only: a code that would look like success
// becomes 255, and a waiting parent that is this program too gets the whole code.
int exitStatus (std::uint32_t code) noexcept;
}
