/*
 * Checks that splitting a URL and joining its parts agree on percent escapes, ports and slashes,
 * and that a URL which can't be split gives no value and a message without the password.
 */
#include "network/CuHttpUrl.h"

#include "messages.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
using testing::HasSubstr;
using testing::Not;

TEST (HttpUrl, partsAndWhole)
{
    const auto url = CuStuff::SplitHttpUrl ("https://h:8443/a%20b/c?x=1#y");
    ASSERT_TRUE (url);
    EXPECT_TRUE (url->isHttps);
    EXPECT_EQ (url->host + '|' + std::to_string (url->port) + '|' + url->path + '|' + url->extra,
               "h|8443|/a b/c|?x=1#y");
    // The second argument admits a user and password, which are refused otherwise. The first colon
    // ends the user, so the password is p@: with a colon of its own, and a missing path stays
    // empty.
    const auto open = CuStuff::SplitHttpUrl ("HTTP://u:p%40:@[::1]", true);
    ASSERT_TRUE (open);
    EXPECT_EQ (open->host + std::to_string (open->port) + open->path + open->user + open->password, "[::1]80up@:");
    const auto umlauts = CuStuff::SplitHttpUrl ("http://h/ä%C3%A4?%E4"); // in UTF-8, and in the program's own letters
    ASSERT_TRUE (umlauts);
    EXPECT_EQ (umlauts->path + umlauts->extra, "/ää?ä");
    EXPECT_EQ (CuStuff::JoinHttpUrl ({.host = "h", .port = 80, .path = "//x", .extra = "?q"}), "http://h:80/x?q");
    EXPECT_EQ (CuStuff::JoinHttpUrl ({.isHttps = true, .host = "h", .port = 443}), "https://h:443/");

    for (const char* bad : {"", "h/x", "ftp://h", "http://", "http://:80", "http://h:0", "http://h:x",
                            "http://u:secret@h", "x:secret@h", "http://h:secret@", "http://u:se?cret@h"})
    {
        EXPECT_FALSE (CuStuff::SplitHttpUrl (bad)) << bad;
        // Searching for cret also catches the password that a question mark cuts in two.
        EXPECT_THAT (takeMessages (), testing::AllOf (HasSubstr ("parsing the URL"), Not (HasSubstr ("cret"))));
    }
    EXPECT_EQ (CuStuff::HideUrlPassword ("http://h:80/x?m=a@b"), "http://h:80/x?m=a@b");
}
}
