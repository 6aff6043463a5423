// Asking for the addresses of computers, and for their names.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
// The texts of its addresses, of both kinds, in the order in which they should be tried. Error 11001 for an unknown
// name.
std::optional<std::vector<std::string>> resolveHost (std::string_view name);

// The full name of this computer, with the domain where it has one: "pc1.example.org".
std::string ownHostName ();

// The name that belongs to an address, whose text may be of either kind.
std::optional<std::string> hostOfAddress (std::string_view address);
}
