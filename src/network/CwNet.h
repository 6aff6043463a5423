// Network drives, shares, and the names and addresses of computers.
#pragma once

#include "platform/network/address.h"
#include "platform/network/network.h"
#include "platform/network/shares.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A directory of another computer that this one is connected to; the numbers are those that scripts know.
struct CwNetResource
{
    std::uint32_t scope = 1, type = 1, displayType = 3, usage = 1; // connected; a disk; a share; can be connected to
    std::string local, remote, comment, provider;
};

struct CwHostInfo
{
    enum class Kind
    {
        Ipv4 = 0,
        Ipv6 = 1,
        Other = 3 // addresses of both kinds, or none
    };

    std::string name;
    std::vector<std::string> aliases;
    Kind kind = Kind::Other;
    std::vector<std::string> ipv4, ipv6;
};

struct CwShareInfo
{
    static constexpr std::uint32_t NoShare = 0xFFFFFFFF, Unlimited = 0xFFFFFFFF;

    std::string path;
    std::uint32_t type = 0; // a disk
    std::string remark;
    std::uint32_t maxUses = Unlimited, currentUses = 0;
};

namespace CwNet
{
// Without a user the connection belongs to whom the thread works for. The error is not hard when only the local name is
// in use.
bool ConnectDrive (std::string_view local, bool disk, std::string_view remote,
                   const platform::NetworkAccount& account, bool persistent, bool* hardError = nullptr);

// Tries for a second while files are open, unless it is forced.
bool DisconnectDrive (std::string_view name, bool updateProfile, bool force);

std::vector<CwNetResource> EnumResources ();

// The network path behind a drive; empty for a drive of this computer. Network paths stand for themselves.
std::optional<std::string> GetDriveConnection (std::string_view drive);

// Shares of this computer only: the server may be left out or be its own name. A share that does not exist has the type
// NoShare.
bool ShareAdd (std::string_view server, std::string_view share, const CwShareInfo& info);
bool ShareDel (std::string_view server, std::string_view share);
std::optional<CwShareInfo> ShareGetInfo (std::string_view server, std::string_view share);
bool ShareSetInfo (std::string_view server, std::string_view share, const CwShareInfo& info);

inline std::string IPv4ToText (const platform::Ipv4Bytes& bytes)
{
    return platform::ipv4Text (bytes);
}
inline std::string IPv6ToText (const platform::Ipv6Groups& groups)
{
    return platform::ipv6Text (groups);
}
std::optional<platform::Ipv4Bytes> TextToIPv4 (std::string_view text);
std::optional<platform::Ipv6Groups> TextToIPv6 (std::string_view text);

enum class Lookup
{
    Name = 0,
    Ipv4 = 1,
    Ipv6 = 2
};
std::optional<CwHostInfo> ResolveHost (std::string_view text, Lookup mode);
}
