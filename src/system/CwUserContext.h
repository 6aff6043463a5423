// Who the current user is: always the one that the process runs as.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace CwUserContext
{
std::optional<std::string> GetEnv (std::string_view name);

// Fails with a message.
std::optional<std::string> GetUserName ();
}
