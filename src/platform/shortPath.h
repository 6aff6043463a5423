// Paths of the host, shortened for its calls.
//
// With each call the host walks through all directories of a path, and the C: tree lies deep in the program's home. Calls
// for what is in the tree begin at its own directory instead, which stays open. Somebody may put another tree in its place:
// that is looked for ten times a second.
#pragma once

#include <cstdint>
#include <string>

namespace platform
{
// For the host's calls that take both; lives as long as the path.
struct ShortPath
{
    int directory;
    const char* name;
};
ShortPath shortPath (const std::string& host) noexcept;

// As the host opens it. Leaves errno.
int openShort (const std::string& host, int flags, std::uint32_t mode = 0) noexcept;

// To be called once, when the tree is there, which is given back. The text must live until the very end.
const std::string& keepTreeOpen (const std::string& tree) noexcept;
}
