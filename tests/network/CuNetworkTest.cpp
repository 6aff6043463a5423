/*
 * Checks how a host that doesn't answer differs from a ping that could not be sent, and which
 * texts pass as an IPv4 address, with the message for each refusal.
 */
#include "network/CuNetwork.h"

#include "messages.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
using testing::HasSubstr;
using testing::Optional;

TEST (Network, pingAndAddresses)
{
    bool answered = false;
    // Ping returns whether it could try at all, while the reply goes to answered. A name that does
    // not resolve thus counts as tried, without an answer.
    for (const auto& [host, expected] :
         {std::pair ("localhost", true), {"127.0.0.1", true}, {"no.such.host.invalid", false}})
        if (CuStuff::Ping (host, 2000, answered))
            EXPECT_EQ (answered, expected) << host;
        else // where only the administrator may
            EXPECT_THAT (takeMessages (), HasSubstr ("Could not initialize"));

    using Bytes = std::array<std::uint8_t, 4>;
    // Leading zeros pass within three digits: 003 gives 3, whereas 1000 is too long and 256 too
    // large.
    EXPECT_THAT (CuStuff::ParseIpAddress ("1.02.003.255"), Optional (Bytes {1, 2, 3, 255}));
    const std::pair<const char*, const char*> bad[] = {
        {"1.2..4", "Missing octet #3 in"},
        {"1.2.3.", "Missing octet #4 in"},
        {"1.2.3.4.5", "must consist of four octets"},
        {"", "must consist of four octets"},
        {"1.2.3.1000", "Octet #4 of IP address \"1.2.3.1000\" consists of more"},
        {"1.2.3.256", "Octet #4 of IP address \"1.2.3.256\" is invalid"},
        {"1.a.3.4", "Invalid character \"a\""}};
    for (const auto& [text, message] : bad)
    {
        EXPECT_EQ (CuStuff::ParseIpAddress (text), std::nullopt);
        EXPECT_THAT (takeMessages (), HasSubstr (message));
    }
}
}
