// Services of this computer, and where they write their events.
#include "base/CuStr.h"
#include "platform/machine/machine.h"
#include "platform/programs/process.h"
#include "platform/users/accounts.h"
#include "programs/CwAdmService.h"
#include "script/builtins/dialogs/dialogs.h"
#include "settings/CwReg.h"

#include <algorithm>

namespace
{
constexpr platform::ErrorCode noServiceManager = 1722, noSuchService = 1060, badControl = 1052;

// The manager itself, a service that is not there, or what was to be done with it: each has its own message.
bool failService (int id, std::string_view name, const CuText& pattern, const char* function)
{
    const platform::ErrorCode code = platform::lastError ();
    if (code == noServiceManager)
        return CuFail (
            id,
            {"Fehler beim Öffnen des Dienstkontrollmanagers: [*]", "Couldn't open the service control manager: [*]"},
            CuSysError ("OpenSCManager"));
    if (code == noSuchService)
        return CuFail (id, {"Fehler beim Öffnen des Dienstes \"[*]\": [*]", "Couldn't open service \"[*]\": [*]"},
                       name, CuSysError ("OpenService"));
    return CuFail (id, pattern, name, CuSysError (function));
}

// Services of other computers are out of reach.
bool isHere (std::string_view computer)
{
    return platform::isThisComputer (computer) || platform::fail (noServiceManager);
}

std::vector<std::string> toStrings (const std::vector<std::string_view>& texts)
{
    return {texts.begin (), texts.end ()};
}

// None for the system's own account, which is root.
std::string startUser (std::string_view name)
{
    if (name.starts_with (".\\"))
        name.remove_prefix (2);
    return std::string (name == "LocalSystem" ? "" : name);
}

// The program may be named as the host does. Without quotes, as much is taken for its path as names a program, so that
// no other one can get in between. What stands behind it is for the service to read.
std::string commandOf (std::string_view text)
{
    const std::size_t quote = text.starts_with ('"') ? 1 : 0;
    for (std::size_t end = quote ? text.find ('"', 1) : text.size (); end != 0 && end != text.npos;
         end = quote ? text.npos : text.rfind (' ', end - 1))
        if (const std::string program = CwSPathOf (text.substr (quote, end - quote));
            platform::isProgramFile ({program}))
            return '"' + program + '"' + std::string (text.substr (end + quote));
    return CwSPathOf (text); // for the reason of the refusal
}

// Where the source named by the first argument is registered. Without a name, that would be the key of all sources.
std::optional<std::string> eventSourceKey (const CwSCall& call)
{
    std::string_view name = call.Text (0);
    name.remove_prefix (std::min (name.find_first_not_of ('\\'), name.size ()));
    if (!name.empty ())
        return "HKLM\\System\\CurrentControlSet\\Services\\EventLog\\Application\\" + std::string (name);
    CuFail (14761, {"Ungültiger Wert für den Parameter \"[*]\": [*]", "Invalid value for parameter \"[*]\": [*]"},
            "sName", call.Text (0));
    return std::nullopt;
}
}

bool Func_RegisterService (CwSCall& call)
{
    constexpr std::int64_t ownProcess = 16, sharedProcess = 32, interactive = 256, automatic = 2, disabled = 4;
    const auto type = call.UInt32 (3, ownProcess);
    const auto start = type ? call.UInt32 (4, automatic) : type;
    const auto errorControl = start ? call.UInt32 (5, 1) : start;
    CwSNoteDrive (call, CwSPathOf (call.Text (2)));
    if (!errorControl || call.checkOnly)
        return errorControl.has_value ();

    const std::int64_t kind = *type & ~interactive;
    const bool isPossible = (kind == ownProcess || kind == sharedProcess) && *start >= automatic &&
                            *start <= disabled && call.Text (6).empty () && CwSTexts (call, 8).empty ();
    const platform::ServicePlan plan {
        std::string (call.Text (0)),        std::string (call.Text (1)),
        commandOf (CuTrim (call.Text (2))), static_cast<platform::ServiceStart> (isPossible ? *start - automatic : 0),
        toStrings (CwSTexts (call, 7)),     startUser (call.Text (9))};
    // The host knows neither drivers of this kind nor groups in which services are loaded.
    return (isHere (call.Text (11)) && (isPossible || platform::fail (platform::error::invalidParameter)) &&
            platform::host ().registerService (plan)) ||
           failService (
               14676, plan.name,
               {"Fehler beim Registrieren des Dienstes \"[*]\": [*]", "Couldn't register service \"[*]\": [*]"},
               "CreateService");
}

bool Func_UnregisterService (CwSCall& call)
{
    return call.checkOnly || (isHere (call.Text (1)) && platform::host ().unregisterService (call.Text (0))) ||
           failService (
               14677, call.Text (0),
               {"Fehler beim Entfernen des Dienstes \"[*]\": [*]", "Couldn't unregister service \"[*]\": [*]"},
               "DeleteService");
}

bool Func_StartService (CwSCall& call)
{
    return call.checkOnly || (isHere (call.Text (1)) && platform::host ().startService (call.Text (0))) ||
           failService (14677, call.Text (0),
                        {"Fehler beim Starten des Dienstes \"[*]\": [*]", "Couldn't start service \"[*]\": [*]"},
                        "StartService");
}

bool Func_ControlService (CwSCall& call)
{
    constexpr std::uint32_t stop = 1;
    const bool isStop = static_cast<std::uint32_t> (call.Integer (1)) == stop;
    return call.checkOnly ||
           (isHere (call.Text (2)) &&
            (isStop ? platform::host ().stopService (call.Text (0))
                    : platform::serviceState (call.Text (0)) && platform::fail (badControl))) ||
           failService (14677, call.Text (0),
                        {"Fehler beim Senden eines Kommandos an den Dienst \"[*]\": [*]",
                         "Couldn't send the service \"[*]\" a control command: [*]"},
                        "ControlService");
}

bool Func_QueryServiceStatus (CwSCall& call)
{
    call.result = CwSMakeStruct ("ccServiceStatus");
    if (call.checkOnly)
        return true;
    const auto state = isHere (call.Text (1)) ? platform::serviceState (call.Text (0)) : std::nullopt;
    if (!state)
        return failService (14677, call.Text (0),
                            {"Fehler beim Abfragen des Dienstes \"[*]\": [*]", "Couldn't query service \"[*]\": [*]"},
                            "QueryServiceStatusEx");
    constexpr int ownProcess = 16, acceptsStop = 1;
    const bool isRunning = state->activity == platform::ServiceActivity::Running;
    call.result = CwSMakeStruct (
        "ccServiceStatus",
        {CwSValue::Integer (ownProcess), CwSValue::Integer (static_cast<int> (state->activity)),
         CwSValue::Integer (isRunning ? acceptsStop : 0), CwSValue::Integer (isRunning ? 0 : state->exitCode),
         CwSValue::Integer (0), CwSValue::Integer (0), CwSValue::Integer (0), CwSValue::Integer (state->process),
         CwSValue::Integer (0)});
    return true;
}

bool Func_IsRegisteredService (CwSCall& call)
{
    call.result.SetBool (false);
    if (call.checkOnly)
        return true;
    const bool isThere = isHere (call.Text (1)) && platform::serviceState (call.Text (0));
    call.result.SetBool (isThere);
    return isThere || platform::lastError () != noServiceManager ||
           failService (14678, call.Text (0), "[*]: [*]", "OpenService");
}

// The command file goes to the administration service, which has the rights for it.
bool Func_AdmServiceCom (CwSCall& call)
{
    const std::string file = CwSCodePath (call, 0);
    const auto seconds = call.Int32 (2, -1);
    call.result.SetInteger (0);
    if (!seconds || call.checkOnly)
        return seconds.has_value ();
    constexpr std::int64_t longest = CwAdmService::Forever - 1;
    const auto patience = static_cast<std::uint32_t> (*seconds < 0 ? std::int64_t (CwAdmService::Forever)
                                                                   : std::min (*seconds * 1000, longest));
    CwAdmService::CommandResult answer;
    const bool done = CwAdmService::RunCommandFile (file, answer, patience, call.Text (1));
    if (done && answer.message.empty ())
        call.result.SetInteger (static_cast<std::int32_t> (answer.code));
    else if (!answer.message.empty ())
        return CuFail (static_cast<int> (answer.code), "[*]", answer.message);
    return done;
}

bool Func_AddEventSource (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    constexpr char allTypes[] {7, 0, 0, 0}; // errors, warnings and information
    const auto key = eventSourceKey (call);
    return key && CuRegSetStr (*key, "EventMessageFile", call.Text (1)) &&
           CwReg::SetValue (*key, "TypesSupported", std::string_view (allTypes, 4), 4);
}

bool Func_RemoveEventSource (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const auto key = eventSourceKey (call);
    return key && CwReg::DeleteKey (*key);
}

bool Func_DebugMsg (CwSCall& call)
{
    constexpr std::uint32_t showsDebug = 0x20;
    return call.checkOnly || !(call.engine->logFilter & showsDebug) ||
           CwSShowMessage (*call.engine, {.text = call.Text (0), .title = "Debug message"}).has_value ();
}
