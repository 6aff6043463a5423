/*
 * Pins how CuFormat fills its placeholders and how the wrapper types change an argument: a CuSpec
 * sets the form of the one behind it, a path piece cares for separators, a quoted argument for
 * backslashes. The last tests cover labels with marked letters and pairs of German and English
 * texts, of which the current language picks one.
 */
#include "base/CuFormat.h"
#include "base/CuStrBuf.h"

#include <gtest/gtest.h>

namespace
{
constexpr std::uint16_t hex = CuSpec::Hexadecimal, zeros = CuSpec::ZeroFill, left = CuSpec::Left;
}

TEST (Format, placeholdersTakeTheirArguments)
{
    EXPECT_EQ (CuFormat ("[*] of [*]", 3, 7), "3 of 7");
    EXPECT_EQ (CuFormat ("[2] of [1]", 3, 7), "7 of 3");
    // A placeholder without an argument becomes "!", and so does [0], as counting starts at 1.
    EXPECT_EQ (CuFormat ("[*][*][*][0]", 1, 2), "12!!");
    EXPECT_EQ (CuFormat ("[12] [x] [", 1), "[12] [x] [");
    // Without any arguments the text isn't looked at and stays as it is.
    EXPECT_EQ (CuFormat ("[*]"), "[*]");
    EXPECT_EQ (CuFormat ("drive [*]: [*]", '\0', 'x'), "drive : x"); // no character, and the text goes on
    // A CuSpec takes no placeholder itself and holds only for the next argument, so 7 is shown
    // plainly.
    EXPECT_EQ (CuFormat ("[*]-[*]", CuSpec {5, zeros}, 42, 7), "00042-7");
    EXPECT_EQ (CuFormat ("[*]", CuSpec {5, zeros}), "");
}

TEST (Format, numbers)
{
    const auto shown = [] (CuSpec spec, auto value) { return CuFormat ("[*]", spec, value); };
    EXPECT_EQ (shown ({5, std::uint16_t (zeros | left)}, 42), "42000");
    // A number is filled up to 16 characters at most, 15 blanks and the digit; a text gets the
    // full 20.
    EXPECT_EQ (shown ({20, 0}, 1), std::string (15, ' ') + "1");
    EXPECT_EQ (shown ({20, 0}, "1"), std::string (19, ' ') + "1");
    EXPECT_EQ (shown ({2, std::uint16_t (hex | zeros | CuSpec::UpperCase)}, 10), "0A");
    // The sign counts for the width and stands before the zeros.
    EXPECT_EQ (shown ({5, zeros}, -42), "-0042");
    // The argument's own type sets the number of digits: 2 bytes give four, 8 bytes sixteen.
    EXPECT_EQ (shown ({0, hex}, std::int16_t {-1}), "ffff");
    EXPECT_EQ (shown ({0, hex}, std::int64_t {-1}), "ffffffffffffffff");
    EXPECT_EQ (shown ({0, CuSpec::Grouped}, -1234567), "-1,234,567");
    EXPECT_EQ (shown ({0, CuSpec::Grouped}, 123), "123");
    EXPECT_EQ (shown ({0, CuSpec::Octal}, 8), "10");
}

TEST (Format, doubles)
{
    // Up to 17 significant digits are written, without zeros at the end, which is why 0.1 shows
    // its last 1. The exponent form begins at 1e21; minus zero loses its sign.
    const std::pair<double, const char*> cases[] = {{0.5, "0.5"},
                                                    {2.0, "2"},
                                                    {-0.0, "0"},
                                                    {0.1, "0.10000000000000001"},
                                                    {123456789012.25, "123456789012.25"},
                                                    {1e20, "100000000000000000000"},
                                                    {1e21, "1e+21"},
                                                    {-0x1p-100, "-7.8886090522101181e-31"},
                                                    {1e-7, "0.000000099999999999999995"}};
    for (const auto& [value, text] : cases)
        EXPECT_EQ (CuFormat ("[*]", value), text);
    // For a double, the width is the number of digits behind the point.
    EXPECT_EQ (CuFormat ("[*]", CuSpec {2, 0}, 3.14159), "3.14");
}

TEST (Format, pathPiecesHaveOneSeparatorAtEachJoint)
{
    // A single separator at the very start is dropped, but the two before a server name stay.
    const std::tuple<const char*, const char*, const char*> cases[] = {{"C:", "\\dir", "C:\\dir"},
                                                                       {"C:\\", "\\dir", "C:\\dir"},
                                                                       {"C:", "dir", "C:\\dir"},
                                                                       {"\\dir", "x", "dir\\x"},
                                                                       {"\\\\server", "share", "\\\\server\\share"}};
    for (const auto& [first, second, path] : cases)
        EXPECT_EQ (CuFormat ("[*][*]", CuPathPiece {first}, CuPathPiece {second}), path);
}

TEST (Format, quotedArgumentsKeepTheirEnd)
{
    // A single backslash before the closing quote would escape it on a Windows command line, so it
    // is doubled.
    EXPECT_EQ (CuFormat ("\"[*]\"", CuQuotedArgument {"C:\\a\\"}), "\"C:\\a\\\\\"");
    EXPECT_EQ (CuFormat ("\"[*]\"", CuQuotedArgument {"a\\\"b"}), "\"a\\\\\\\"b\"");
}

TEST (Format, labelsMarkTheirLetters)
{
    EXPECT_EQ (CuPlainTitle ("&Research && Development:"), "Research & Development");
    EXPECT_EQ (CuWithoutMnemonic (CuAsLabel ("a & b &c&")), "a & b &c&");
}

TEST (Format, textsFollowTheLanguage)
{
    CuSetLanguage (CuGerman);
    // The literal is split because the e would be read as a further digit of \xDF.
    EXPECT_EQ (CuFormat ({"Größe [*]", "Size [*]"}, 1), "Gr\xF6\xDF"
                                                        "e 1");
    CuSetLanguage (CuEnglish);
    EXPECT_EQ (CuFormat ({"Größe [*]", "Size [*]"}, 1), "Size 1");
    // "!?!" marks a text without a translation, so the German one is used although the language is
    // English.
    EXPECT_EQ (CuFormat ({"Größe", "!?!"}), "Größe");
}
