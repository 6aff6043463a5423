// The pieces of a path, as texts: nothing here looks at the disk.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
// Joined in this order, with a "." before an extension, they are the path again.
struct PathParts
{
    std::string drive;     // "X:" or "\\server\share"
    std::string directory; // with the backslashes around it
    std::string name;
    std::string extension; // without its dot
};
PathParts SplitPath (std::string_view path);
std::size_t DriveLength (std::string_view path) noexcept;

// The same with the extension left at the name.
PathParts SplitPathFile (std::string_view path);

// What stands behind the last dot of the last name, if there is one.
std::optional<std::string_view> GetExtension (std::string_view path) noexcept;

// Gives a name an extension. One that it has already is replaced only when asked for. An empty name stays empty.
std::string SetExtension (std::string_view name, std::string_view extension, bool replace);

struct DirFile
{
    std::string directory; // with the drive and the last backslash
    std::string file;
};
DirFile SplitDirFile (std::string_view path);
}
