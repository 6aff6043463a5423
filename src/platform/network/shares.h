// Directories of this machine that other computers may connect to: those that users offer through the file server
// (Samba) of the host. Changes go through host ().
#pragma once

#include "platform/machine/host.h"

#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// Error 2310 where there is none; 2114 where no file server is installed. The directory with the descriptions is that
// of the file server unless a host path is given.
std::optional<NetworkShare> findShare (std::string_view name, const std::string& descriptions = {});
}
