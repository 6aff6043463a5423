// Internet addresses and their texts, without asking any name server.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
using Ipv4Bytes = std::array<std::uint8_t, 4>; // in the order of the text

std::string ipv4Text (const Ipv4Bytes& bytes);
std::optional<Ipv4Bytes> readIpv4 (std::string_view text);

using Ipv6Groups = std::array<std::uint16_t, 8>; // in the order of the text

std::string ipv6Text (const Ipv6Groups& groups); // the shortest form: "fe80::1"

// Nothing for a text that is no address; lastError tells so too.
std::optional<Ipv6Groups> readIpv6 (std::string_view text);
}
