#include "archive/CuArcTwins.h"

#include "files/CuDriveCopy.h"
#include "platform/names.h"

#include <algorithm>

void CuArcTwins::KeepApart (const std::string& path)
{
    const std::string_view directory = std::string_view (path).substr (0, path.rfind ('\\') + 1);
    std::size_t end = lastPath_.starts_with (directory) ? directory.size () : start_;
    lastPath_ = path;
    for (; end <= path.size (); ++end)
    {
        end = std::min (path.find ('\\', end), path.size ());
        const std::string name = path.substr (0, end);
        const std::string folded = platform::foldHostName (platform::toHostText (name));
        const std::string& first = names_.try_emplace (folded, name).first->second;
        if (first == name)
            continue;
        CuDrive::KeepApart (ownNames_, first);
        CuDrive::KeepApart (ownNames_, name);
    }
}
