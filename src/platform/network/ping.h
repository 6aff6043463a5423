// Asking another computer whether it is there.
#pragma once

#include <chrono>
#include <optional>
#include <string_view>

namespace platform
{
enum class IpVersion
{
    V4,
    V6
};

// Whether the host, a name or an address, answers in time. Nothing when this program may not ask (error 5).
std::optional<bool> ping (std::string_view host, IpVersion version, std::chrono::milliseconds patience);
}
