#include "system/CuPrivileges.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/users/accounts.h"

#include <algorithm>
#include <iterator>
#include <mutex>
#include <set>
#include <string>

namespace
{
// Every user holds these. Whether he may use them is for the host to say when he does.
constexpr std::string_view forEverybody[] = {"SeChangeNotifyPrivilege", "SeIncreaseWorkingSetPrivilege",
                                             "SeShutdownPrivilege", "SeTimeZonePrivilege", "SeUndockPrivilege"};

bool isHeld (std::string_view name)
{
    return platform::isAdministrator () ||
           std::any_of (std::begin (forEverybody), std::end (forEverybody),
                        [name] (std::string_view one) { return CuStrIEqual (one, name); });
}

class Privileges
{
public:
    // Whether it was on before.
    bool set (std::string_view name, bool on)
    {
        const std::lock_guard lock (mutex_);
        const auto found = enabled_.find (name);
        const bool was = found != enabled_.end ();
        if (on && !was)
            enabled_.emplace (name);
        else if (!on && was)
            enabled_.erase (found);
        return was;
    }

private:
    std::mutex mutex_;
    std::set<std::string, CuNameLess> enabled_;
};
}

bool CuStuff::EnablePrivilege (std::string_view name, bool enable, bool* wasEnabled)
{
    static Privileges privileges;
    const CuText failure {"Fehler beim Setzen einer Zugriffs-Berechtigung: [*]",
                          "Could not set access privilege: [*]"};
    constexpr platform::ErrorCode noSuchPrivilege = 1313;
    if (!CuStartsWith (name, "Se") || !CuEndsWith (name, "Privilege"))
        return CuFail (10630, failure, CuSysError (noSuchPrivilege, "LookupPrivilegeValue"));
    if (wasEnabled)
        *wasEnabled = false;
    if (!isHeld (name))
        return CuFail (10631, failure, CuSysError (platform::error::notAllPrivileges, "AdjustTokenPrivileges"));
    const bool was = privileges.set (name, enable);
    if (wasEnabled)
        *wasEnabled = was;
    return true;
}

bool CuStuff::EnableShutdownPrivilege ()
{
    return EnablePrivilege ("SeShutdownPrivilege", true) ||
           CuFail (0, {"Fehler beim Anfordern der zum Herunterfahren des Systems benötigten Zugriffsrechte.",
                       "Couldn't aquire the privileges to shut down the system."});
}

bool CuStuff::ShutDown (platform::ShutDownKind kind, platform::ShutDownMode mode)
{
    if (!EnableShutdownPrivilege ())
        return CuFail (10681, {"Beim Neustart des Computers ist ein Fehler aufgetreten.",
                               "An error occurred during system shutdown."});
    return platform::host ().shutDown (kind, mode) ||
           CuFail (10681,
                   {"Beim Neustart des Computers ist ein Fehler aufgetreten: [*]",
                    "An error occurred during system shutdown: [*]"},
                   CuSysError ("ExitWindowsEx"));
}
