// The modules of the program with their versions, for scripts, extension libraries and the module list of the command
// line. One table holds them all; whoever changes what a module does for others raises its number there.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct CuModuleInfo
{
    std::string_view name;
    std::uint8_t major = 0, minor = 0, build = 0;

    std::string VersionText () const; // "1.3.20"

    // Without regard to case; all zero where there is no such module.
    static CuModuleInfo Find (std::string_view name);

    struct List
    {
        std::string text; // "name major.minor.build" for each, in the escaped list form with "|" and a backslash
        std::uint8_t idHigh, idLow; // change whenever a version does
    };
    static List BuildList ();
};

inline constexpr CuModuleInfo CuProgramVersion {"Velantis", 1, 3, 20};
