// The pieces of a path, as texts: nothing here looks at the disk.
#pragma once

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

struct DirFile
{
    std::string directory; // with the drive and the last backslash
    std::string file;
};
DirFile SplitDirFile (std::string_view path);
}
