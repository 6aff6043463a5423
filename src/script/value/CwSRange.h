// Numbers that scripts hand to built-ins. Scripts count with 64 bits; much of what they call counts with 32.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// Nothing, after a message, for a number that does not fit.
std::optional<std::int64_t> CheckInt32Range (std::int64_t value);
std::optional<std::int64_t> CheckUInt32Range (std::int64_t value);

// Reports a number that the named parameter does not take, and gives false.
bool CwSFailParameter (std::string_view parameter, std::int64_t value);
