#include "platform/hostText.h"

#include <fstream>
#include <sstream>

namespace platform
{
std::string hostText (const std::filesystem::path& file)
{
    // Not through a buffer's iterators: these throw when the host stops in the middle.
    std::ifstream stream (file, std::ios::binary);
    std::ostringstream text;
    text << stream.rdbuf ();
    return stream.bad () || text.bad () ? std::string () : text.str ();
}

std::string hostProgram (const std::filesystem::path& process)
{
    constexpr std::string_view deleted = " (deleted)"; // the host's note on a file that was replaced meanwhile
    std::error_code unreadable;
    std::string path = std::filesystem::read_symlink (process / "exe", unreadable).string ();
    if (path.ends_with (deleted))
        path.resize (path.size () - deleted.size ());
    return path;
}
}
