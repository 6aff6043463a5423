#include "network/CwNet.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFindFile.h"
#include "network/CwUaf.h"
#include "platform/network/resolver.h"
#include "platform/users/accounts.h"
#include "system/CwImp.h"

#include <chrono>
#include <thread>

namespace
{
constexpr platform::ErrorCode openFiles = 2401, notConnected = 2250, noSuchShare = 2310, alreadyShared = 2118;

bool isThisServer (std::string_view server)
{
    return platform::isThisComputer (server) || platform::fail (platform::error::badNetworkPath);
}

// The number of the failure, then the line that says what was tried. Values that the host refuses are named before.
bool failShare (int id, const CuSysError& error, const CuText& pattern, const auto&... arguments)
{
    CuFail (id, "[*]",
            error.code >= 2100 ? CwUaf::LanManErrorText (error) : CuSysErrorText (error.code, error.function));
    return CuFail (0, pattern, arguments...);
}

// The file server cannot hold back users, so a limit would be a promise that nobody keeps.
bool offer (std::string_view server, std::string_view share, const CwShareInfo& info)
{
    constexpr std::uint32_t disk = 0;
    if (!isThisServer (server))
        return false;
    if (info.type != disk || info.maxUses != CwShareInfo::Unlimited)
    {
        CuFail (0, "[*]", info.type != disk ? "SHARE_TYPE_PARMNUM" : "SHARE_MAX_USES_PARMNUM");
        return platform::fail (platform::error::notSupported);
    }
    return platform::host ().offerShare ({std::string (share), info.path, info.remark});
}

// People also write "OFFICE\\anna" as the user, or "OFFICE\\" as the domain.
platform::NetworkAccount withDomain (platform::NetworkAccount account)
{
    account.user = CuJoinPath (account.domain, account.user);
    const std::size_t end = account.user.find ('\\');
    account.domain = account.user.substr (0, end == account.user.npos ? 0 : end);
    account.user.erase (0, end == account.user.npos ? 0 : end + 1);
    return account;
}

std::nullopt_t failAddress (const char* version, std::string_view text)
{
    CuFail (10423,
            {"Fehler bei der Auswertung der IPv[*]-Adresse \"[*]\": [*]",
             "Could not convert the IPv[*] address \"[*]\": [*]"},
            version, text, CuSysError ("WSAStringToAddress"));
    return std::nullopt;
}

std::nullopt_t failResolve (std::string_view text, const char* function)
{
    CuFail (10416,
            {"Der Hostname \"[*]\" kann nicht aufgelöst werden: [*]", "Couldn't resolve the host name \"[*]\": [*]"},
            text, CuSysError (function));
    return std::nullopt;
}
}

bool CwNet::ConnectDrive (std::string_view local, bool disk, std::string_view remote,
                          const platform::NetworkAccount& account, bool persistent, bool* hardError)
{
    if (hardError)
        *hardError = false;
    const platform::NetworkAccount who = account.user.empty () ? CwImp::ConnectionAccount () : withDomain (account);
    if (disk ? platform::connectShare (local, remote, who, persistent)
             : platform::fail (platform::error::notSupported)) // printers belong to the host's print service
        return true;
    const CuSysError error ("WNetAddConnection2");
    if (hardError)
        *hardError = error.code != platform::error::alreadyAssigned;
    const std::string place =
        local.empty () ? "" : CuFormat ({" zum lokalen Laufwerk [*]", " to the local drive [*]"}, local);
    return CuFail (10401,
                   {"Beim Verbinden der [*]-Resource \"[*]\"[*] ist ein Fehler aufgetreten: [*]",
                    "An error occurred while connecting the [*] ressource \"[*]\"[*]: [*]"},
                   disk ? CuPickText ({"Verzeichnis", "disk"}) : CuPickText ({"Drucker", "printer"}), remote, place,
                   error);
}

bool CwNet::DisconnectDrive (std::string_view name, bool updateProfile, bool force)
{
    constexpr int mostTries = 21;
    for (int i = 1; i <= mostTries; ++i)
    {
        if (platform::disconnectShare (name, updateProfile, force))
            return true;
        if (force || platform::lastError () != openFiles)
            break;
        if (i < mostTries)
            std::this_thread::sleep_for (std::chrono::milliseconds (50));
    }
    return CuFail (10404,
                   {"Beim Trennen des Netzlaufwerks [*] ist ein Fehler aufgetreten: [*]",
                    "An error occurred while disconnecting the network drive [*]: [*]"},
                   name, CuSysError ("WNetCancelConnection2"));
}

std::vector<CwNetResource> CwNet::EnumResources ()
{
    std::vector<CwNetResource> resources;
    for (platform::Connection& connection : platform::connections ())
    {
        CwNetResource& resource = resources.emplace_back ();
        resource.local = std::move (connection.local);
        resource.remote = std::move (connection.remote);
        resource.provider = std::move (connection.provider);
    }
    return resources;
}

std::optional<std::string> CwNet::GetDriveConnection (std::string_view drive)
{
    if (drive.starts_with ("\\\\"))
        return std::string (drive);
    if (auto remote = platform::connectionOf (drive))
        return remote;
    if (platform::lastError () == notConnected)
        return "";
    CuFail (10407,
            {"Fehler beim Abfragen der Netzwerk-Information über das Laufwerk \"[*]\": [*]",
             "Couldn't determine network information for drive \"[*]\": [*]"},
            drive, CuSysError ("WNetGetConnection"));
    return std::nullopt;
}

bool CwNet::ShareAdd (std::string_view server, std::string_view share, const CwShareInfo& info)
{
    // The file server would replace the share, and has two for itself.
    const bool isTaken = isThisServer (server) && (CuStrIEqual (share, "print$") || CuStrIEqual (share, "IPC$") ||
                                                   platform::findShare (share));
    return (isTaken ? platform::fail (alreadyShared) : offer (server, share, info)) ||
           failShare (10418, CuSysError ("NetShareAdd"),
                      {"Beim Erstellen der Freigabe des Verzeichnisses \"[*]\" als Share \"[*]\" ist ein Fehler "
                       "aufgetreten:",
                       "Could not share directory \"[*]\" as \"[*]\":"},
                      info.path, share);
}

bool CwNet::ShareDel (std::string_view server, std::string_view share)
{
    return (isThisServer (server) && platform::host ().withdrawShare (share)) ||
           failShare (10419, CuSysError ("NetShareDel"),
                      {"Beim Löschen der Freigabe \"[*]\" ist ein Fehler aufgetreten:",
                       "Could not delete the share \"[*]\":"},
                      share);
}

std::optional<CwShareInfo> CwNet::ShareGetInfo (std::string_view server, std::string_view share)
{
    const auto found = isThisServer (server) ? platform::findShare (share) : std::nullopt;
    CwShareInfo info;
    if (found)
    {
        info.path = found->path;
        info.remark = found->remark;
        return info;
    }
    if (platform::lastError () == noSuchShare)
    {
        info.type = CwShareInfo::NoShare;
        info.maxUses = 0;
        return info;
    }
    failShare (10418, CuSysError ("NetShareGetInfo"),
               {"Bei der Abfrage von Informationen über die Freigabe \"[*]\" ist ein Fehler aufgetreten:",
                "An error occurred while retrieving informations about the share \"[*]\":"},
               share);
    return std::nullopt;
}

bool CwNet::ShareSetInfo (std::string_view server, std::string_view share, const CwShareInfo& info)
{
    return (isThisServer (server) && platform::findShare (share) && offer (server, share, info)) ||
           failShare (10420, CuSysError ("NetShareSetInfo"),
                      {"Beim Setzen von Informationen über die Freigabe \"[*]\" ist ein Fehler aufgetreten:",
                       "Could net set parameters for share \"[*]\":"},
                      share);
}

std::optional<platform::Ipv4Bytes> CwNet::TextToIPv4 (std::string_view text)
{
    if (const auto bytes = platform::readIpv4 (text))
        return bytes;
    return failAddress ("4", text);
}

std::optional<platform::Ipv6Groups> CwNet::TextToIPv6 (std::string_view text)
{
    if (const auto groups = platform::readIpv6 (text))
        return groups;
    return failAddress ("6", text);
}

std::optional<CwHostInfo> CwNet::ResolveHost (std::string_view text, Lookup mode)
{
    using Kind = CwHostInfo::Kind;
    CwHostInfo info;
    if (mode == Lookup::Name)
    {
        const auto addresses = platform::resolveHost (text);
        if (!addresses)
            return failResolve (text, "GetAddrInfo");
        info.name = text;
        for (const std::string& address : *addresses)
            if (address.find (':') == address.npos)
                info.ipv4.push_back (address);
            else if (address != "::1")
                info.ipv6.push_back (address);
        if (info.ipv4.empty () != info.ipv6.empty ())
            info.kind = info.ipv6.empty () ? Kind::Ipv4 : Kind::Ipv6;
        return info;
    }

    const bool isV4 = mode == Lookup::Ipv4;
    if (isV4 ? !TextToIPv4 (text) : !TextToIPv6 (text))
        return std::nullopt;
    auto name = platform::hostOfAddress (text);
    if (!name)
        return failResolve (text, isV4 ? "GetNameInfo/IPv4" : "GetNameInfo/IPv6");
    info.name = std::move (*name);
    info.kind = isV4 ? Kind::Ipv4 : Kind::Ipv6;
    (isV4 ? info.ipv4 : info.ipv6).emplace_back (text);
    return info;
}
