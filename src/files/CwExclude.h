// Which files and directories a search or a copy leaves out.
#pragma once

#include <span>
#include <string>
#include <string_view>

struct CwExcludeRule
{
    enum Flags : unsigned
    {
        Relative = 1,    // the path is the end of a directory's, or with Subtree any part of it
        Subtree = 4,     // also everything below
        WithoutDrive = 8 // on every drive
    };

    std::string path; // a directory; without one, the mask alone decides
    std::string mask = "*";
    unsigned flags = 0;
};

namespace CwExclude
{
bool Matches (std::string_view directory, std::string_view name, std::span<const CwExcludeRule> rules);

// With everything that is below it.
bool DirExcluded (std::string_view directory, std::span<const CwExcludeRule> rules);

// Reports each "." and ".." that stands for a directory.
bool CheckNoRelativeSubpath (std::string_view path);
}
