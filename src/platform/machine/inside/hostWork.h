// How the host's own services are asked for what `host ()` offers.
#pragma once

#include "platform/machine/host.h"
#include "platform/machine/machine.h"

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

// The file that describes a service to the manager. Error 2 without its program, 1057 without its user.
std::optional<std::string> serviceUnit (const ServicePlan& plan);

// From the properties that the manager's tool shows. Error 1060 where there is no such service.
std::optional<ServiceState> serviceStateIn (const std::string& shown);

// The machine itself. What it does stands with what it is about: fonts, shares, services.
class Machine : public Host
{
public:
    bool shutDown (ShutDownKind kind, ShutDownMode mode) override;
    bool setClock (std::int64_t seconds) override;
    bool endProcess (const ProcessInfo& process) override;
    bool mountShare (std::string_view server, std::string_view share, const NetworkAccount& account,
                     const std::string& directory) override;
    bool unmountShare (const std::string& directory, bool force) override;
    bool offerShare (const NetworkShare& share) override;
    bool withdrawShare (std::string_view name) override;
    bool startService (std::string_view name) override;
    bool stopService (std::string_view name) override;
    bool registerService (const ServicePlan& plan) override;
    bool unregisterService (std::string_view name) override;
    bool noteRecentFile (std::string_view path) override;
    bool forgetRecentFiles () override;
    bool setDesktopFont (DesktopFontUse use, const DesktopFont& font) override;
    bool allowOnScreen (const std::string& user, bool allow, bool& changed) override;
};
}
