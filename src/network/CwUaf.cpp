#include "network/CwUaf.h"

#include "base/CuFail.h"
#include "platform/network/network.h"
#include "platform/users/accounts.h"

#include <algorithm>

namespace
{
struct NetworkError
{
    platform::ErrorCode code;
    CuText text;
};

constexpr NetworkError networkErrors[] = {
    {2102, {"Der Arbeitsstationstreiber ist nicht installiert", "The workstation driver is not installed"}},
    {2114, {"Der Serverdienst wurde nicht gestartet", "The server service is not started"}},
    {2116, {"Das Gerät oder das Verzeichnis ist nicht vorhanden", "The device or directory does not exist"}},
    {2118, {"Der Name wurde bereits freigegeben", "The name has already been shared"}},
    {2220, {"Der Gruppenname wurde nicht gefunden", "The group name could not be found"}},
    {2221, {"Der Benutzername wurde nicht gefunden", "The user name could not be found"}},
    {2223, {"Die Gruppe ist bereits vorhanden", "The group already exists"}},
    {2224, {"Das Benutzerkonto ist bereits vorhanden", "The user account already exists"}},
    {2250, {"Die Netzwerkverbindung ist nicht vorhanden", "This network connection does not exist"}},
    {2310, {"Die freigegebene Ressource ist nicht vorhanden", "This shared resource does not exist"}},
    {2401, {"Für die Netzwerkverbindung gibt es noch offene Dateien", "There are open files on the connection"}},
    {2453, {"Der Domänencontroller wurde nicht gefunden", "Could not find the domain controller"}},
};

constexpr platform::ErrorCode noController = 2453;
}

std::optional<std::string> CwUaf::GetDcName (std::string_view domain, std::string_view server)
{
    // The host belongs to no domain that has a primary controller.
    platform::fail (platform::isThisComputer (server) ? noController : platform::error::badNetworkPath);
    CuFail (
        11215,
        {"Fehler beim Abfragen des PDC der Domäne \"[*]\": [*]", "Couldn't determine the PDC of domain \"[*]\": [*]"},
        domain, LanManErrorText (CuSysError ("NetGetDcName")));
    return std::nullopt;
}

std::optional<std::string> CwUaf::GetResourceDomain (std::string_view server)
{
    if (platform::isThisComputer (server))
        return platform::workgroup ();
    platform::fail (platform::error::badNetworkPath);
    CuFail (11216, {"Fehler beim Abfragen der Ressource-Domäne: [*]", "Couldn't determine the ressource domain: [*]"},
            LanManErrorText (CuSysError ("NetWkstaGetInfo")));
    return std::nullopt;
}

std::string CwUaf::LanManErrorText (const CuSysError& error)
{
    const auto* const found = std::ranges::find (networkErrors, error.code, &NetworkError::code);
    if (found == std::end (networkErrors))
        return CuSysErrorText (error.code, error.function);
    return CuFormat ({"LanManager-Fehlercode [*]/[*] ([*])", "LanManager error code [*]/[*] ([*])"}, error.code,
                     error.function, CuPickText (found->text));
}
