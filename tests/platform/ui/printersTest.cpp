#include "platform/ui/printers.h"

#include <gtest/gtest.h>

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

// As when the office's print server has stopped: the toolkit itself would wait for it without an end.
TEST (Printers, thatDoNotAnswerHoldNobody)
{
    const int server = socket (AF_INET, SOCK_STREAM, 0); // takes calls and says nothing
    sockaddr_in address = {.sin_family = AF_INET, .sin_addr = {htonl (INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    ASSERT_EQ (bind (server, reinterpret_cast<const sockaddr*> (&address), size), 0);
    ASSERT_EQ (listen (server, 10), 0);
    ASSERT_EQ (getsockname (server, reinterpret_cast<sockaddr*> (&address), &size), 0);
    setenv ("CUPS_SERVER", ("127.0.0.1:" + std::to_string (ntohs (address.sin_port))).c_str (), 1);
    EXPECT_FALSE (platform::printersAnswer (std::chrono::milliseconds (100)));
    close (server);
    EXPECT_TRUE (platform::printersAnswer ());
}
