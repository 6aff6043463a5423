/*
 * Turns IPv6 addresses into text and back, with the groups as numbers in the host's byte order on
 * the caller's side and in network order for the system's functions; text that is no address gives
 * nothing and sets the last error.
 */
#include "platform/address.h"

#include "platform/error.h"

#include <arpa/inet.h>
#include <cstring>

namespace platform
{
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
    // The copy gives inet_pton the closing zero that a string_view need not have.
    if (inet_pton (AF_INET6, std::string (text).c_str (), groups.data ()) != 1)
    {
        setLastError (10022); // an argument that makes no sense
        return std::nullopt;
    }
    for (std::uint16_t& group : groups)
        group = ntohs (group);
    return groups;
}
}
