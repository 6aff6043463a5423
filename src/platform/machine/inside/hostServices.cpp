// The service manager of the host is asked through its own tool. A service "x" is its unit "x.service". What the
// program registers is a unit file with a mark in its first line; only such files are removed again.

#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/inside/hostText.h"
#include "platform/machine/inside/hostWork.h"
#include "platform/machine/machine.h"
#include "platform/names.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <sstream>

namespace platform
{
namespace
{
constexpr ErrorCode alreadyRunning = 1056, switchedOff = 1058, noSuchService = 1060, notStarted = 1062,
                    startFailed = 1067, isToGo = 1072, alreadyThere = 1073, noServiceManager = 1722;
constexpr std::string_view tool = "/usr/bin/systemctl", folder = "/etc/systemd/system/";
constexpr std::string_view mark = "# Registered by Velantis";

// What the manager takes in names of units; a dash at the start would be an option of its tool.
bool isServiceName (std::string_view name)
{
    const auto fits = [] (char c)
    {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
               std::string_view (":-_.\\@").find (c) != std::string_view::npos;
    };
    return !name.empty () && name.size () <= 200 && name.front () != '-' && name.front () != '.' &&
           std::ranges::all_of (name, fits);
}

std::string unitOf (std::string_view name) // which may have its ending, as the host's own tools show it
{
    return std::string (name) + (name.ends_with (".service") ? "" : ".service");
}

std::string fileOf (std::string_view name)
{
    return std::string (folder) + unitOf (name);
}

bool hasManager ()
{
    return access ("/run/systemd/system", F_OK) == 0 || fail (noServiceManager);
}

bool callManager (const std::vector<std::string>& arguments, ErrorCode otherwise)
{
    std::vector<std::string> all (1 + arguments.size (), "--no-ask-password");
    std::ranges::copy (arguments, all.begin () + 1);
    const auto result = runHostTool (tool, std::move (all));
    return result && (result->exitCode == 0 || fail (geteuid () == 0 ? otherwise : error::accessDenied));
}

// A word of a command in a unit file: quoted, with nothing left that the manager would replace. It looks for variables
// behind the program only.
std::string commandWord (std::string_view word, bool isProgram = false)
{
    std::string result = "\"";
    for (const char c : word)
        if (c == '"' || c == '\\')
            (result += '\\') += c;
        else
            result.append (c == '%' || (c == '$' && !isProgram) ? 2 : 1, c);
    return result += '"';
}

std::string plainLine (std::string_view text)
{
    std::string result;
    for (const char c : toHostText (text))
        result.append (c == '%' ? 2 : 1, static_cast<unsigned char> (c) < ' ' ? ' ' : c);
    while (result.ends_with ('\\')) // would go on with the next line
        result.pop_back ();
    return result;
}

// The program and its arguments. Many write a path with blanks and no quotes around it: as much is taken for the path
// as names a program, so that no other one can get in between.
std::vector<std::string> wordsOf (std::string_view command)
{
    const bool isQuoted = command.starts_with ('"');
    for (std::size_t end = command.size (); !isQuoted && end != 0 && end != command.npos;
         end = command.rfind (' ', end - 1))
        if (isProgramFile ({std::string (command.substr (0, end))}))
        {
            std::vector<std::string> words = splitArguments (command.substr (end));
            words.emplace (words.begin (), command.substr (0, end));
            return words;
        }
    return splitArguments (command);
}

// Nothing, with the error's number, where the program does not exist, may not be started, or a word cannot stand in a
// line.
std::optional<std::string> commandLine (std::string_view command)
{
    const std::vector<std::string> words = wordsOf (command);
    const auto program = words.empty () ? std::nullopt : hostPath ({words.front ()});
    if (!program || !isProgramFile ({words.front ()}))
        return fail (program && access (program->c_str (), F_OK) == 0 ? error::accessDenied : error::fileNotFound),
               std::nullopt;
    std::string line = commandWord (*program, true);
    for (std::size_t i = 1; i < words.size (); ++i)
        line += ' ' + commandWord (hostArgument (words[i]));
    if (line.find ('\n') != line.npos)
        return fail (error::fileNotFound), std::nullopt;
    return line;
}
}

std::optional<ServiceState> serviceState (std::string_view name)
{
    if (!hasManager ())
        return std::nullopt;
    if (!isServiceName (name))
        return fail (noSuchService), std::nullopt;
    const auto result = runHostTool (
        tool, {"show", "--property=LoadState,ActiveState,Job,MainPID,Result,ExecMainStatus,CanStart", unitOf (name)});
    if (!result)
        return std::nullopt;
    if (result->exitCode != 0)
        return fail (noServiceManager), std::nullopt;
    return serviceStateIn (result->output);
}

std::optional<ServiceState> serviceStateIn (const std::string& shown)
{
    std::map<std::string, std::string> values;
    std::istringstream lines (shown);
    for (std::string line; std::getline (lines, line);)
        if (const auto middle = line.find ('='); middle != line.npos)
            values[line.substr (0, middle)] = line.substr (middle + 1);
    const std::string& active = values["ActiveState"];
    const bool isRegistered = values["LoadState"] != "not-found";
    if (!isRegistered && (active == "inactive" || active == "failed"))
        return fail (noSuchService), std::nullopt;
    const bool isWaiting = !values["Job"].empty (); // for other services, before it starts
    const auto number = [&] (const char* name)
    { return static_cast<std::uint32_t> (std::strtoul (values[name].c_str (), nullptr, 10)); };
    return ServiceState {active == "active" || active == "reloading" ? ServiceActivity::Running
                         : active == "deactivating"                  ? ServiceActivity::Stopping
                         : active == "activating" || isWaiting       ? ServiceActivity::Starting
                                                                     : ServiceActivity::Stopped,
                         number ("MainPID"), values["Result"] == "success" ? 0 : number ("ExecMainStatus"),
                         values["CanStart"] != "no", isRegistered};
}

bool Machine::startService (std::string_view name)
{
    const auto state = serviceState (name);
    if (state && state->activity == ServiceActivity::Running)
        return fail (alreadyRunning);
    if (state && !state->mayStart)
        return fail (switchedOff);
    return state && callManager ({"--no-block", "start", unitOf (name)}, startFailed);
}

bool Machine::stopService (std::string_view name)
{
    const auto state = serviceState (name);
    if (state && state->activity == ServiceActivity::Stopped)
        return fail (notStarted);
    return state && callManager ({"--no-block", "stop", unitOf (name)}, error::accessDenied);
}

std::optional<std::string> serviceUnit (const ServicePlan& plan)
{
    const auto nothing = [] (ErrorCode code)
    {
        fail (code);
        return std::nullopt;
    };
    const auto command = commandLine (plan.command);
    if (!command)
        return std::nullopt;
    const auto account = plan.user.empty () ? std::nullopt : findAccount (plan.user);
    if (!plan.user.empty () && (!account || account->kind != AccountKind::User))
        return nothing (1057);

    std::string text (mark);
    text += "\n[Unit]\nDescription=" + plainLine (plan.description) + '\n';
    if (plan.start == ServiceStart::Disabled)
        text += "RefuseManualStart=yes\n";
    for (const std::string& needed : plan.needed)
        text += "Requires=" + unitOf (needed) + "\nAfter=" + unitOf (needed) + '\n';
    text += "\n[Service]\nExecStart=" + *command + '\n';
    if (account)
        text += "User=" + plainLine (account->name) + '\n';
    text += "\n[Install]\nWantedBy=multi-user.target\n";
    return text;
}

bool Machine::registerService (const ServicePlan& plan)
{
    if (!hasManager ())
        return false;
    if (!isServiceName (plan.name) || !std::ranges::all_of (plan.needed, isServiceName))
        return fail (error::invalidName);
    if (const auto state = serviceState (plan.name))
        return fail (state->isRegistered ? alreadyThere : isToGo);
    if (lastError () != noSuchService)
        return false;
    const auto text = serviceUnit (plan);
    if (!text)
        return false;
    const std::string file = fileOf (plan.name);
    if (!replaceFile ({programPath (file)}, *text))
        return false;
    if (callManager ({"daemon-reload"}, error::accessDenied) &&
        (plan.start != ServiceStart::Automatic || callManager ({"enable", unitOf (plan.name)}, error::accessDenied)))
        return true;
    const ErrorCode reason = lastError ();
    unlink (file.c_str ());
    return fail (reason);
}

bool Machine::unregisterService (std::string_view name)
{
    const auto state = serviceState (name);
    if (!state || !state->isRegistered)
        return state && fail (isToGo);
    const std::string file = fileOf (name);
    if (!hostText (file).starts_with (mark))
        return fail (error::accessDenied);
    return callManager ({"disable", unitOf (name)}, error::accessDenied) &&
           (unlink (file.c_str ()) == 0 || failHost ()) && callManager ({"daemon-reload"}, error::accessDenied);
}
}
