/*
 * Cuts paths at the drive, the last backslash and the last dot. DriveLength and fileStart find the
 * places, and the split functions copy what lies between them.
 */
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
// Behind the last backslash.
std::size_t fileStart (std::string_view path)
{
    const std::size_t drive = CuStuff::DriveLength (path);
    const auto last = path.rfind ('\\');
    // In "\\server\share" the last backslash lies within the drive, so the file begins behind the
    // drive and is empty.
    return last == path.npos || last < drive ? drive : last + 1;
}
}

std::size_t CuStuff::DriveLength (std::string_view path) noexcept
{
    if (path.size () >= 2 && path[1] == ':')
        return 2;
    if (!path.starts_with ("\\\\"))
        return 0;
    const auto share = path.find ('\\', 2);
    // "\\server\share\x" gives 14, the backslash behind the share; without one the whole path is
    // the drive.
    return share == path.npos ? path.size () : std::min (path.find ('\\', share + 1), path.size ());
}

CuStuff::PathParts CuStuff::SplitPathFile (std::string_view path)
{
    const std::size_t drive = DriveLength (path), start = fileStart (path);
    return {std::string (path.substr (0, drive)),
            std::string (path.substr (drive, start - drive)),
            std::string (path.substr (start)),
            {}};
}

CuStuff::PathParts CuStuff::SplitPath (std::string_view path)
{
    PathParts parts = SplitPathFile (path);
    const std::string_view file = parts.name;
    // The dots of ".." begin no extension, and a dot at the end belongs to the name, which would be another without it.
    const auto dot = file.rfind ('.');
    if (dot != file.npos && dot + 1 < file.size () && !(dot == 1 && file[0] == '.'))
    {
        // file looks into parts.name, so the extension must be copied before the name is cut.
        parts.extension = file.substr (dot + 1);
        parts.name.resize (dot);
    }
    return parts;
}

CuStuff::DirFile CuStuff::SplitDirFile (std::string_view path)
{
    const std::size_t start = fileStart (path);
    return {std::string (path.substr (0, start)), std::string (path.substr (start))};
}

std::optional<std::string_view> CuStuff::GetExtension (std::string_view path) noexcept
{
    // If a backslash is found last, the dots belong to directories: "a.b\c" has no extension. "a."
    // has an empty one, while SplitPath leaves that dot at the name.
    const std::size_t last = path.find_last_of (".\\");
    if (last == path.npos || path[last] != '.')
        return std::nullopt;
    return path.substr (last + 1);
}

std::string CuStuff::SetExtension (std::string_view name, std::string_view extension, bool replace)
{
    const auto old = GetExtension (name);
    if (name.empty () || (old && !replace))
        return std::string (name);
    if (old)
        name.remove_suffix (old->size () + 1);
    return std::string (name) + '.' + std::string (extension);
}
