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
}
