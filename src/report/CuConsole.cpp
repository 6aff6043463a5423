#include "report/CuConsole.h"

#include "platform/files/output.h"

void CuStuff::PrintConsole (std::string_view text)
{
    platform::printOutput (platform::printableText (text, platform::PrintTarget::Output));
}

void CuStuff::PrintConsoleLine (std::string_view line)
{
    platform::printOutput (platform::printableText (line, platform::PrintTarget::Output) += '\n');
}

platform::ErrorCode CuStuff::PrintFailure ()
{
    return platform::flushOutput ();
}
