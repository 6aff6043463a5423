#include "platform/machine/inside/hostWork.h"

#include "platform/files/drives.h"
#include "platform/names.h"

namespace platform
{
std::optional<ToolResult> runHostTool (std::string_view tool, std::vector<std::string> arguments, std::string input)
{
    constexpr std::uint32_t patience = 60'000;
    ProcessStart what;
    what.program = programPath (tool);
    for (const std::string& argument : arguments)
        what.arguments.push_back (fromHostText (argument)); // from which it gets its host form back
    what.literalArguments = true;
    what.inheritStreams = false;
    what.captureOutput = true;
    what.input = std::move (input);
    auto process = Process::start (what);
    if (!process)
        return std::nullopt;
    const auto exitCode = process->wait (patience);
    if (!exitCode)
    {
        process->end ();
        fail (error::timeout);
        return std::nullopt;
    }
    return ToolResult {*exitCode, process->output ()};
}
}
