#include "report/CuConsole.h"

#include "platform/names.h"
#include "platform/signals.h"

#include <atomic>
#include <cerrno>
#include <cstdio>

namespace
{
constinit std::atomic<platform::ErrorCode> firstFailure = platform::error::none;
}

void CuStuff::PrintConsole (std::string_view text)
{
    const std::string hostText = platform::toHostText (text);
    const bool isWritten =
        std::fwrite (hostText.data (), 1, hostText.size (), stdout) == hostText.size () && std::fflush (stdout) == 0;
    if (isWritten)
        return;
    if (errno == EPIPE)
        return platform::stopWithoutReader ();
    platform::ErrorCode none = platform::error::none;
    if (errno != EBADF)
        firstFailure.compare_exchange_strong (none, platform::errorOf (errno));
}

platform::ErrorCode CuStuff::PrintFailure () noexcept
{
    return firstFailure;
}
