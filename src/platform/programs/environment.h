// The variables of the environment, as the program and its scripts see them.
//
// The host's own functions are not safe between threads, so the program keeps a table of its own, taken from the host
// at the first use. Names count without regard to case. Inside, PATH and the directories for temporary files hold
// drive paths, PATH separated by ";"; programs that are started get them back in the host's form. Variables that
// scripts expect on every system (windir, COMSPEC, PATHEXT ...) have a value even where the host knows none.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
std::optional<std::string> environment (std::string_view name);

// What PATH holds where nobody has set it, in the host's form.
inline constexpr std::string_view usualSearchPath = "/usr/local/bin:/usr/bin:/bin";

// Of all variables, also of those that the host does not know.
std::vector<std::string> environmentNames ();

// Without a value the variable goes. Programs started from now on see the change. False for an impossible name.
bool setEnvironment (std::string_view name, std::optional<std::string_view> value);

// A search path in the form that PATH has here. Scripts may write it as people of this host do, "/opt/one:/opt/two".
std::string toDriveDirectories (std::string_view list);

// Puts the values of variables in the place of their names between percent signs. Unknown names stay as they are.
std::string expandEnvironment (std::string_view text);

// What a started program gets: "NAME=value" in the host's own form and encoding. Where it is this program once more,
// paths in variables of no known form stay as they were set.
std::vector<std::string> hostEnvironment (bool isForItself);
std::vector<std::string> changedEnvironment (bool isForItself); // only what the program has set itself
}
