#include "system/CuOsSpec.h"
#include "report/CuMsgSink.h"

#include <gtest/gtest.h>

using RangeList = std::vector<CuOsRange>;

TEST (CuOsSpec, parses)
{
    struct Case
    {
        const char* text;
        RangeList ranges;
        int architectures;
        const char* again;
    };
    const Case cases[] = {
        {"*", {{0, 0xFFFF}}, -1, "*"},
        {"Win7-Win10", {{10000, 14999}}, -1, "Win7 - Win10"},
        {"win10 - WIN7|WinXP_64", {{10000, 14999}, {6300, 6300}}, -1, "Win7 - Win10 | WinXP_64"},
        {"Win10", {{14000, 14999}}, -1, "Win10"},
        {"-Win8", {{0, 12999}}, -1, "- Win8"},
        {"Win11-", {{17000, 0xFFFF}}, -1, "Win11 -"},
        {"Archi 64 | Win10", {{14000, 14999}}, 2, "Archi 64 | Win10"},
        {"archi 32 64|*", {{0, 0xFFFF}}, 3, "Archi 32 64 | *"},
        {"Archi *|Win10_Pro", {{14020, 14020}}, -1, "Win10_Pro"},
    };
    for (const Case& c : cases)
    {
        int architectures = 0;
        const auto ranges = CuStuff::ParseOsSpec (c.text, &architectures);
        ASSERT_EQ (ranges, c.ranges) << c.text;
        EXPECT_EQ (architectures, c.architectures) << c.text;
        const std::string again = CuStuff::FormatOsSpec (*ranges, architectures, CuOsSpecStyle::Specification);
        EXPECT_EQ (again, c.again);
        EXPECT_EQ (CuStuff::ParseOsSpec (again, &architectures), ranges) << again;
    }
}

TEST (CuOsSpec, failures)
{
    constexpr std::pair<const char*, const char*> cases[] = {
        {"Archi 64 | Win10", "Specification of a special processor architecture is not allowed here."},
        {"Archi 16 | Win10", "Invalid processor architectur at \"16 | Win10\"."},
        {"Archi | Win10", "Invalid processor architectur at \"Archi | Win10\"."},
        {"Win10|-", "Invalid OS name \"-\"."},
        {"Win10-Nix", "Invalid OS name \"Nix\"."},
        {"", "Invalid OS name \"\"."},
    };
    for (const auto& [text, message] : cases)
    {
        CuMsgSink::ClearError ();
        EXPECT_FALSE (CuStuff::ParseOsSpec (text));
        EXPECT_EQ (CuThreadContext::Get ().details.Peek (),
                   std::string ("Invalid OS specification \"") + text + "\".\n" + message);
    }
}

TEST (CuOsSpec, forPeople)
{
    using enum CuOsSpecStyle;
    struct Case
    {
        RangeList ranges;
        int architectures;
        CuOsSpecStyle style;
        const char* text;
        std::size_t count;
    };
    const Case cases[] = {
        {{{}}, 0, Ranges, "All", 1},
        {{{}}, -1, Names, "All (Processor architecture: All)", 1},
        {{{0, 12999}}, 0, Ranges, "All older - Windows 8", 1},
        {{{14000, 14999}, {17000, 0xFFFF}},
         3,
         Ranges,
         "Windows 10 and Windows 11 - All newer (Processor architecture: 32 + 64 Bit)",
         2},
        {{{7, 14020}}, 0, Ranges, "??? (7) - Windows 10 Pro", 1},
        {{{12000, 12999}, {14000, 14999}, {17010, 17020}},
         0,
         Names,
         "Windows 8, Windows 8.1, Windows 10, Windows 11 Home and Windows 11 Pro",
         5},
        {{{17010, 17020}}, 2, CodeNames, "Archi 64 | Win11_Home|Win11_Pro", 1},
        {{{14010, 17010}}, 0, Families, "Win10|Win2016|Win2019|Win11", 1},
    };
    for (const Case& c : cases)
    {
        std::size_t count = 0;
        EXPECT_EQ (CuStuff::FormatOsSpec (c.ranges, c.architectures, c.style, &count), c.text);
        EXPECT_EQ (count, c.count) << c.text;
    }
    EXPECT_TRUE (CuStuff::NumberInRanges (14020, 64, std::vector<CuOsRange> {{14000, 14999}}, 2));
}
