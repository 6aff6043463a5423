// The conversions of texts that scripts choose by a number (ccCnvFileLink and its neighbours).
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Nothing, after a message, for a mode that does not exist.
std::optional<std::string> ConvertStringByMode (std::string_view text, std::int64_t mode);
