// The run of the program: finds the definition, unpacks it where it is an archive, runs its function Main, reports and
// ends.
#pragma once

#include "start/CmUrlHelp.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class CApp
{
public:
    static CApp& Get ();

    // The arguments of the command line, without the program's name. Gives the exit code for the host.
    int Run (std::span<char* const> arguments);

    // ---- For the windows of the wizard

    const CuNameValueList& Configuration () const noexcept { return configuration_; } // what the caller has set

    const CmUrlHelp& Help () const noexcept { return help_; }
    void ShowHelpTopic (CuWindowId owner, std::string_view topic);

    // While it is on, topics are not shown: switching it off gives the last one.
    std::optional<std::string> SetHelpCapture (bool on);

private:
    CApp () = default;

    std::uint32_t RunDefinition (std::span<char* const> arguments);
    std::uint32_t FindDefinition (std::string_view program, std::string& definition) const;
    std::uint32_t Unpack (std::string_view archive, std::string_view directory);
    std::uint32_t RunScript (const std::string& script);

    std::string programDirectory_;
    CuNameValueList configuration_;
    CmUrlHelp help_;
    bool isHelpCaptured_ = false;
    std::optional<std::string> capturedTopic_;
};
