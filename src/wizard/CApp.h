// The run of the program: finds the definition that was named, runs its function Main, reports and ends.
#pragma once

#include <cstdint>
#include <span>

class CApp
{
public:
    // The arguments of the command line, without the program's name. Gives the exit code for the host.
    int Run (std::span<char* const> arguments);

private:
    static std::uint32_t RunScript (std::span<char* const> arguments);
};
