#include "report/CuConsole.h"

#include "platform/files/output.h"
#include "platform/names.h"

void CuStuff::PrintConsole (std::string_view text)
{
    platform::printOutput (platform::toHostText (text));
}

void CuStuff::PrintConsoleLine (std::string_view line)
{
    platform::printOutput (platform::toHostText (line) += '\n');
}

platform::ErrorCode CuStuff::PrintFailure ()
{
    return platform::flushOutput ();
}
