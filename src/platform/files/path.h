// A path of the program, in one of the forms that drives.h tells, with what it means.
#pragma once

#include <string>
#include <string_view>

namespace platform
{
// A 32-bit program finds its own system directory under the name of the 64-bit one, unless it asks for that. A text
// alone is no path, so that nobody forgets which of the two was asked for.
struct Path
{
    std::string text;
    bool is64 = false;

    // Only the start of the text: a directory above.
    Path upTo (std::size_t end) const { return {text.substr (0, end), is64}; }
};

// The text goes on: what is beside the path, or below it.
inline Path operator+ (const Path& path, std::string_view more)
{
    return {std::string (path.text).append (more), path.is64};
}
}
