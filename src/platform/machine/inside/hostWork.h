// How the host's own services are asked for what `host ()` offers. Only this room calls these.
#pragma once

#include "platform/machine/host.h"

#include <optional>

namespace platform
{
struct ToolResult
{
    std::uint32_t exitCode;
    std::string output; // and errors
};

// A tool of the host, by its host path. All texts are those of the host: the arguments, which it gets as they are, the
// input that it reads, where a password may stand, and its output. Nothing where it is missing; error 1460 when it
// takes longer than a minute.
std::optional<ToolResult> runHostTool (std::string_view tool, std::vector<std::string> arguments,
                                       std::string input = {});

// Host paths.
bool noteRecentHostFile (const std::string& hostFile);
bool forgetRecentHostFiles ();

bool setHostFont (DesktopFontUse use, const DesktopFont& font);

bool mountNetworkShare (std::string_view server, std::string_view share, const NetworkAccount& account,
                        const std::string& directory);
bool unmountNetworkShare (const std::string& directory, bool force);

bool offerOwnShare (const NetworkShare& share);
bool withdrawOwnShare (std::string_view name);

// The file that describes a service to the manager. Error 2 without its program, 1057 without its user.
std::optional<std::string> serviceUnit (const ServicePlan& plan);

bool startHostService (std::string_view name);
bool stopHostService (std::string_view name);
bool registerHostService (const ServicePlan& plan);
bool unregisterHostService (std::string_view name);
}
