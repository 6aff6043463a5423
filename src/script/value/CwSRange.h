// Numbers that scripts hand to built-ins. Scripts count with 64 bits; much of what they call counts with 32.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// Reports a number that is too small or too large, and gives false.
bool CwSFailRange (std::int64_t value, int messageId = 14608);

// Nothing, after a message, for a number that does not fit. Every built-in with a number asks here.
inline std::optional<std::int64_t> CheckInt32Range (std::int64_t value)
{
    if (value == static_cast<std::int32_t> (value)) [[likely]]
        return value;
    CwSFailRange (value);
    return std::nullopt;
}
inline std::optional<std::int64_t> CheckUInt32Range (std::int64_t value)
{
    if (value == static_cast<std::uint32_t> (value)) [[likely]]
        return value;
    CwSFailRange (value);
    return std::nullopt;
}

// Reports a number that the named parameter does not take, and gives false.
bool CwSFailParameter (std::string_view parameter, std::int64_t value);
