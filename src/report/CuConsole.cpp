#include "report/CuConsole.h"

#include "files/CuTextForm.h"
#include "platform/files/output.h"
#include "platform/text.h"

// Like files, the output gets nothing encoded twice.
static std::string printed (std::string_view text)
{
    constexpr auto target = platform::PrintTarget::Output;
    const CuTextEncoder encoder ({.letters = CuTextEncoding::Utf8}, text);
    return encoder.IsUtf8Already () ? platform::printableText (platform::fromUtf8 (text), target)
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
