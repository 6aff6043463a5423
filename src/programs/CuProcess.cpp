#include "programs/CuProcess.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDesktopEntry.h"
#include "files/CuFindExecutable.h"
#include "files/CuPath.h"
#include "platform/desktop/guiThread.h"
#include "platform/files/files.h"
#include "platform/signals.h"
#include "system/CwImp.h"

#include <algorithm>
#include <chrono>
#include <optional>

namespace
{
using CuStuff::StartResult;
using CuStuff::StartTimeout;

std::string joined (std::string_view start, std::string_view more)
{
    return start.empty () || more.empty () ? std::string (start) + std::string (more)
                                           : CuFormat ("[*] [*]", start, more);
}

StartResult complete (std::optional<platform::Process> process, const std::string& display, unsigned flags,
                      StartTimeout timeout)
{
    StartResult result;
    if (!process)
    {
        const CuSysError error;
        result.systemError = error.code;
        CuFail (10601,
                {"Das externe Kommando \"[*]\" kann nicht ausgeführt werden: [*]",
                 "Couldn't execute the external command \"[*]\": [*]"},
                display, error);
        return result;
    }
    result.succeeded = true;
    if (!(flags & CuStuff::StartWait))
        return result;

    const auto exitCode = CuStuff::WaitForProcess (
        *process, timeout.milliseconds ? std::optional (timeout.milliseconds) : std::nullopt, timeout.isOver);
    if (!exitCode && platform::stopRequest ().isSet ()) // which is for this program; the other one goes on
    {
        result.succeeded = false;
        return result;
    }
    result.exitCode = exitCode.value_or (timeout.exitCode);
    if (!exitCode && !process->end ())
    {
        const CuSysError error ("TerminateProcess");
        result.systemError = error.code;
        result.succeeded =
            CuFail (10657,
                    {"Das externe Kommando \"[*]\" konnte nach Ablauf der Wartezeit nicht automatisch "
                     "wieder gestoppt werden: [*]",
                     "The external command \"[*]\" could not be stopped after the timeout period: [*]"},
                    display, error);
    }
    else if (result.exitCode != 0 && (flags & CuStuff::StartCheckExitCode))
        result.succeeded = CuFail (10602,
                                   {"Das externe Kommando \"[*]\" hat den Fehlercode [*] zurückgegeben.",
                                    "The external command \"[*]\" returned error code [*]."},
                                   display, result.exitCode);
    return result;
}

// Looks for the program, and starts it in the way that `start` knows. A link comes with arguments of its own.
template <class Start>
StartResult findAndStart (std::string_view program, std::string_view parameters, unsigned flags, StartTimeout timeout,
                          Start start)
{
    std::string name (program);
    const bool is64 = CuPath::Take64Marker (name) || CuPath::RedirectionOffDepth > 0;
    const unsigned places = flags & CuStuff::StartOwnDirectoryFirst ? CuStuff::FindOwnFirst : CuStuff::FindDefault;
    const auto path = CuStuff::FindExecutable (name, places | (is64 ? CuStuff::Find64 : 0u));
    if (!path)
        return {};
    const auto link = CuStuff::ReadLink (*path);
    platform::ProcessStart what;
    what.program = link ? link->target : *path;
    what.directory = link ? link->workDirectory : "";
    what.is64 = is64;
    what.login = CwImp::LoginForPrograms ();
    what.inheritStreams = !(flags & CuStuff::StartWithoutHandles);
    return complete (start (what, link ? link->arguments : ""), joined (*path, parameters), flags, timeout);
}

StartResult startDirectly (std::string_view program, const std::vector<std::string>& arguments,
                           std::string_view shown, unsigned flags, StartTimeout timeout)
{
    return findAndStart (program, shown, flags, timeout,
                         [&arguments] (platform::ProcessStart& what, const std::string& linked)
                         {
                             what.arguments = platform::splitArguments (linked);
                             what.arguments.insert (what.arguments.end (), arguments.begin (), arguments.end ());
                             return platform::Process::start (what);
                         });
}

std::string_view withoutQuotes (std::string_view text)
{
    const bool isQuoted = text.size () >= 2 && text.front () == '"' && text.back () == '"';
    return isQuoted ? text.substr (1, text.size () - 2) : text;
}

// The interpreter may lie where the system has its own; else it is the host's, which has no window to hide.
StartResult startPowerShell (std::string_view script, std::string_view parameters, unsigned flags,
                             StartTimeout timeout)
{
    const std::string own = platform::windowsDirectory () + "\\System32\\WindowsPowershell\\v1.0\\powershell.exe";
    const std::string arguments =
        joined (CuFormat ("-NonInteractive -ExecutionPolicy Bypass -file \"[*]\"", script), parameters);
    if (platform::fileAttributes ({own, true}))
        return CuStuff::StartProcess (own + ">64", "-WindowStyle Hidden " + arguments, flags, timeout);
    return CuStuff::StartProcess ("pwsh>64", arguments, flags, timeout);
}
}

CuStuff::StartResult CuStuff::StartProcess (std::string_view program, std::string_view parameters, unsigned flags,
                                            StartTimeout timeout)
{
    if (const std::string_view script = withoutQuotes (program); CuEndsWith (script, ".ps1"))
        return startPowerShell (script, parameters, flags, timeout);

    if ((flags & StartDirectly) || timeout.milliseconds != 0)
    {
        std::vector<std::string> arguments = platform::splitArguments (parameters);
        if (!program.empty () || arguments.empty ())
            return startDirectly (program, arguments, parameters, flags, timeout);
        const std::string first = arguments.front ();
        arguments.erase (arguments.begin ());
        return StartProcess (first, arguments, flags | StartOwnDirectoryFirst, timeout);
    }
    if (flags & StartInterpreterText)
    {
        platform::ProcessStart what;
        what.login = CwImp::LoginForPrograms ();
        what.inheritStreams = !(flags & StartWithoutHandles);
        const std::string text = joined (program, parameters);
        return complete (platform::startShell (what, text), text, flags, timeout);
    }
    return findAndStart (program, parameters, flags, timeout,
                         [parameters] (const platform::ProcessStart& what, const std::string& linked)
                         { return platform::startCommand (what, joined (linked, parameters)); });
}

CuStuff::StartResult CuStuff::StartProcess (std::string_view program, const std::vector<std::string>& arguments,
                                            unsigned flags, StartTimeout timeout)
{
    std::string shown;
    for (const std::string& argument : arguments)
        shown = joined (shown, argument);
    return startDirectly (program, arguments, shown, flags, timeout);
}

std::optional<std::uint32_t> CuStuff::WaitForProcess (platform::Process& process,
                                                      std::optional<std::uint32_t> timeout,
                                                      const std::function<bool ()>& isOver)
{
    if (!platform::isGuiThread ())
        return process.wait (timeout);

    constexpr std::uint32_t longestStep = 50; // what the windows notice of the wait, once it gets long
    using std::chrono::steady_clock;
    const auto start = steady_clock::now ();
    for (std::uint32_t step = 5;; step = std::min (2 * step, longestStep))
    {
        const auto passed = std::chrono::floor<std::chrono::milliseconds> (steady_clock::now () - start).count ();
        const std::int64_t left = timeout ? std::max<std::int64_t> (*timeout - passed, 0) : step;
        const auto exitCode = process.wait (static_cast<std::uint32_t> (std::min<std::int64_t> (step, left)));
        if (exitCode || left == 0 || platform::stopRequest ().isSet () || (isOver && isOver ()))
            return exitCode;
        platform::pumpWaiting ();
    }
}

bool CuStuff::EnumProcesses (const std::function<bool (const platform::ProcessInfo& process)>& callback)
{
    const auto processes = platform::processes ();
    if (!processes)
        return CuFail (10623,
                       {"Bei der Ermittlung der laufenden Prozesse ist ein Fehler aufgetreten: [*]",
                        "Couldn't enumerate the system processes: [*]"},
                       CuSysError ("CreateToolhelp32Snapshot"));
    for (const platform::ProcessInfo& process : *processes)
        if (!callback (process))
            break;
    return true;
}
