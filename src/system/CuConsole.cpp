#include "system/CuConsole.h"

#include "platform/names.h"

#include <cstdio>

void CuStuff::PrintConsole (std::string_view text)
{
    const std::string hostText = platform::toHostText (text);
    std::fwrite (hostText.data (), 1, hostText.size (), stdout);
    std::fflush (stdout);
}
