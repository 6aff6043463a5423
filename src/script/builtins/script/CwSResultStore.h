// The last result message of a category, kept in the registry together with the messages before it: who deploys a
// program reads there how its script ended.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The registry key of a category; nothing, after a message, for one that does not exist. So far 1 is the only one.
std::optional<std::string> GetResultStoreKey (std::int64_t category);

// Puts the text above those that are stored already. Once a message was an error, the store says so for good.
bool StoreResultMessage (std::int64_t category, std::int64_t code, std::string_view text, bool isError = true);
