// A user as the host knows him.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
struct HostUser
{
    std::uint32_t number = 0, group = 0;
    std::string name, home, shell; // as the host writes them
};

// Of this machine, or of a domain that it belongs to. The host's names are mostly in small letters, so these are tried
// too.
std::optional<HostUser> findHostUser (std::string_view domain, std::string_view name);
std::optional<HostUser> findHostUser (std::uint32_t number);
}
