// The domain or workgroup of a computer, and what the network's own error numbers mean.
#pragma once

#include "base/CuSysError.h"

#include <optional>
#include <string>
#include <string_view>

namespace CwUaf
{
// The primary controller of a domain. The server that is asked may be left out.
std::optional<std::string> GetDcName (std::string_view domain, std::string_view server = {});

std::optional<std::string> GetResourceDomain (std::string_view server = {});

// The system's own text for numbers that are not those of the network.
std::string LanManErrorText (const CuSysError& error);
}
