// Starting programs as scripts and dialogs ask for it, and looking at the running ones.
#pragma once

#include "platform/programs/process.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace CuStuff
{
enum StartFlags : unsigned
{
    StartHidden = 1,
    StartWait = 2,
    StartKeepInterpreter = 4,
    StartCheckExitCode = 8,        // an exit code other than 0 is a failure
    StartInterpreterText = 0x10,   // the program is a text for the interpreter of the system, as it stands
    StartOwnDirectoryFirst = 0x20, // the program is looked for beside this one first
    StartDirectly = 0x40,          // the parameters have no operators of the command interpreter
    StartWithoutHandles = 0x80,
    StartHiddenAlways = 0x100
};

struct StartTimeout
{
    std::uint32_t milliseconds = 0; // 0: no limit, where it waits at all
    std::uint32_t exitCode = 0;     // that of a program that was ended because of it
    std::function<bool ()> isOver;  // sooner than that; asked on the GUI thread, whose windows live meanwhile
};

struct StartResult
{
    bool succeeded = false;
    platform::ErrorCode systemError = 0;
    std::uint32_t exitCode = 0;

    explicit operator bool () const noexcept { return succeeded; }
};

// Starts a program with a parameter text. Without StartDirectly and a time-out the text may redirect, join and use
// variables as it may for the command interpreter. Scripts for PowerShell are started through it. A program that is
// still running after the time-out is ended with everything that it has started.
StartResult StartProcess (std::string_view program, std::string_view parameters, unsigned flags,
                          StartTimeout timeout = {});

// The same with single arguments, which reach the program unchanged whatever they hold.
StartResult StartProcess (std::string_view program, const std::vector<std::string>& arguments, unsigned flags,
                          StartTimeout timeout = {});

// Waits as the process itself does. On the GUI thread the windows live meanwhile, and the program gives other ones what
// they ask it for: what it has copied, for example.
std::optional<std::uint32_t> WaitForProcess (platform::Process& process, std::optional<std::uint32_t> timeout = {},
                                             const std::function<bool ()>& isOver = {});

// Stops when the callback returns false.
bool EnumProcesses (const std::function<bool (const platform::ProcessInfo& process)>& callback);
}
