#include "script/loading/CuNameValueParser.h"
#include "messages.h"
#include "platform/files/files.h"

#include <gtest/gtest.h>

namespace
{
using Parameters = CuNameValueParser::Parameters;

// The values as "name:value;"; after a failure its message.
std::string parse (const Parameters& parameters, std::string_view definition = "C:\\wiz.qjn")
{
    CuNameValueParser parser;
    if (!parser.Parse (parameters, definition))
        return takeMessages ();
    std::string text;
    for (const auto& [name, value] : parser.Values ())
        text += name + ":" + value + ";";
    return text;
}
}

TEST (CuNameValueParser, readsTheCommandLine)
{
    const struct
    {
        Parameters parameters;
        const char* values;
    } cases[] = {
        {{}, ""},
        {{.config = R"(a=1|b=x\|y|c=C:\\dir)"}, R"(a:1;b:x|y;c:C:\dir;)"},
        {{.config = R"(path=C:\temp)"}, R"(path:C:\temp;)"},
        {{.config = R"(path=C:\|x=1)"}, R"(path:C:|x=1;)"},
        {{.configPath = R"(p=C:\dir\|q=1)"}, R"(p:C:\dir\;q:1;)"},
        {{.config = "A=1|b=2", .configPath = "a=3", .configFile = "missing"}, "A:3;b:2;"},
        {{.config = "x|y==z| k = v |"}, "x:;y:=z; k : v ;:;"},
    };
    for (const auto& [parameters, values] : cases)
        EXPECT_EQ (parse (parameters), values);
}

TEST (CuNameValueParser, readsASectionOfAFile)
{
    platform::replaceFile ({"C:\\wiz.qxr"},
                           "[Config]\r\na=1\r\nitem\r\nb=x=y\r\n[Setup]\r\nc=3\r\n[List]\r\nitem\r\n");
    EXPECT_EQ (parse ({.configSec = "Config"}), "a:1;b:x=y;");
    EXPECT_EQ (parse ({.configSec = "Setup"}), "c:3;");
    EXPECT_EQ (parse ({.configFile = "C:\\wiz.qxr"}, "C:\\other"), "a:1;b:x=y;");
    EXPECT_EQ (parse ({.configSec = "None"}), "Missing section [None] in file \"C:\\wiz.qxr\".");
    EXPECT_EQ (parse ({.configSec = "List"}),
               "The section [List] of file \"C:\\wiz.qxr\" does not contain any entries.");
    EXPECT_NE (parse ({.configFile = "C:\\missing.cfg"}), "");
}
