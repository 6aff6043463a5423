#include "report/CuConsole.h"

#include "files/CuPath.h"
#include "files/CuTextForm.h"
#include "platform/files/output.h"
#include "platform/text.h"

static bool isPathOfFile (std::string_view text)
{
    constexpr std::size_t longestPath = 4096; // of this host; others are looked for directory by directory
    if (text.size () > longestPath)
        return false;
    const std::string path = CuPath::FromHostForm (text);
    return path.substr (0, 3).ends_with (":\\") && CuPathExists (path);
}

// Like files, the output gets nothing encoded twice. But a file whose name is so on the disk is found by no other one.
static std::string printed (std::string_view text)
{
    constexpr auto target = platform::PrintTarget::Output;
    const CuTextEncoder encoder ({.letters = CuTextEncoding::Utf8}, text);
    return encoder.IsUtf8Already () && !isPathOfFile (text)
               ? platform::printableText (platform::fromUtf8 (text), target)
               : platform::printableText (text, target);
}

void CuStuff::PrintConsole (std::string_view text)
{
    platform::printOutput (printed (text));
}

void CuStuff::PrintConsoleLine (std::string_view line)
{
    platform::printOutput (printed (line) += '\n');
}

platform::ErrorCode CuStuff::PrintFailure ()
{
    return platform::flushOutput ();
}
