#include "system/CuConsole.h"

#include "platform/names.h"
#include "platform/signals.h"

#include <cerrno>
#include <cstdio>

void CuStuff::PrintConsole (std::string_view text)
{
    const std::string hostText = platform::toHostText (text);
    const bool isWritten =
        std::fwrite (hostText.data (), 1, hostText.size (), stdout) == hostText.size () && std::fflush (stdout) == 0;
    if (!isWritten && errno == EPIPE)
        platform::stopWithoutReader ();
}
