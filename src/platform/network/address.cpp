#include "platform/network/address.h"

#include "platform/error.h"

#include <arpa/inet.h>
#include <cstring>

namespace platform
{
namespace
{
constexpr ErrorCode badArgument = 10022;

bool read (int family, std::string_view text, void* address)
{
    return (text.find ('\0') == text.npos && inet_pton (family, std::string (text).c_str (), address) == 1) ||
           fail (badArgument);
}
}

std::string ipv4Text (const Ipv4Bytes& bytes)
{
    char text[INET_ADDRSTRLEN] {};
    inet_ntop (AF_INET, bytes.data (), text, sizeof (text));
    return text;
}

std::optional<Ipv4Bytes> readIpv4 (std::string_view text)
{
    Ipv4Bytes bytes;
    return read (AF_INET, text, bytes.data ()) ? std::optional (bytes) : std::nullopt;
}

std::string ipv6Text (const Ipv6Groups& groups)
{
    Ipv6Groups inOrder;
    for (std::size_t i = 0; i < groups.size (); ++i)
        inOrder[i] = htons (groups[i]);
    char text[INET6_ADDRSTRLEN] {};
    inet_ntop (AF_INET6, inOrder.data (), text, sizeof (text));
    return text;
}

std::optional<Ipv6Groups> readIpv6 (std::string_view text)
{
    Ipv6Groups groups;
    if (!read (AF_INET6, text, groups.data ()))
        return std::nullopt;
    for (std::uint16_t& group : groups)
        group = ntohs (group);
    return groups;
}
}
