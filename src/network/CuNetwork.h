// Other computers, by their names and addresses.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace CuStuff
{
// False only when nobody could be asked. A name that is not known does not answer.
bool Ping (std::string_view host, std::uint32_t patience, bool& answered);

// An address of four numbers; the message says which of them is wrong.
std::optional<std::array<std::uint8_t, 4>> ParseIpAddress (std::string_view text);
}
