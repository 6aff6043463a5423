#include "platform/desktop/session.h"

#include "platform/desktop/screenPart.h"
#include "platform/programs/environment.h"

#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <fstream>
#include <string>

namespace platform
{
std::optional<std::uint32_t> sessionId ()
{
    std::string text = environment ("XDG_SESSION_ID").value_or ("");
    if (text.empty ())
        std::getline (std::ifstream ("/proc/self/sessionid"), text);
    text.erase (0, text.find_first_of ("0123456789")); // that of a background session begins with a letter
    std::uint32_t number = 0;
    const auto [end, error] = std::from_chars (text.data (), text.data () + text.size (), number);
    if (error != std::errc () || number == 0xFFFFFFFF)
        return std::nullopt;
    return number;
}

bool isInteractive ()
{
    // Asked for every printed line; the output stays what it is.
    static const bool isOutputRead = []
    {
        struct stat output = {};
        const bool isOpen = fstat (STDOUT_FILENO, &output) == 0 || errno != EBADF;
        return isOpen && !(S_ISCHR (output.st_mode) && output.st_rdev == makedev (1, 3)); // the null device
    }();
    return isOutputRead || isDisplayNamed ();
}
}
