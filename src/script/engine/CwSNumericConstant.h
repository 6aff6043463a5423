// Numbers that people write with the names of constants: "ccFlagOne + ccFlagTwo + 0x100".
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

class CwScript;

// Knows the constants of the language; with an engine, also what its host and the libraries of its script add. An empty
// text is 0. Nothing after a message.
std::optional<std::int64_t> GetNumericConstant (std::string_view text, CwScript* engine = nullptr);
