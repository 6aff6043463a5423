#include "platform/ui/printers.h"

#include "silentServer.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>
#include <string>

// The toolkit itself would wait for the office's print server without an end.
TEST (Printers, thatDoNotAnswerHoldNobody)
{
    std::optional<SilentServer> server (std::in_place);
    setenv ("CUPS_SERVER", ("127.0.0.1:" + std::to_string (server->port)).c_str (), 1);
    EXPECT_FALSE (platform::printersAnswer (std::chrono::milliseconds (100)));
    server.reset ();
    EXPECT_TRUE (platform::printersAnswer ());
}
