/*
 * Checks the small coders: checksums, Base64, the letter code, byte order marks, lists in one
 * text, and the reading of integers. Most tests go there and back, using texts that hold each
 * possible byte, and then pin the exact written form with a few fixed examples. Texts have one
 * byte per character, so bytes above 127 matter as much as letters.
 */
#include "base/CuBase64.h"
#include "base/CuBytePrint.h"
#include "base/CuChars.h"
#include "base/CuCrc.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "report/CuMsgSink.h"
#include "text/CuBom.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

using namespace std::string_literals;

namespace
{
std::string allBytes ()
{
    std::string bytes (256, '\0');
    // The char counts on from 127 to -128, so the string holds the bytes 0 to 255 in order.
    std::iota (bytes.begin (), bytes.end (), '\0');
    return bytes;
}
}

TEST (Checksums, publishedCheckValues)
{
    EXPECT_EQ (CuCrc32 (0, "123456789"), 0xCBF43926u);
    EXPECT_EQ (CuCrc64 (0, "123456789"), 0x995DC9BBDF1939FAu);
}

TEST (Checksums, dataMayComeInPieces)
{
    const std::string data = allBytes ();
    for (std::size_t cut = 0; cut <= 20; ++cut)
    {
        const std::string_view first (data.data (), cut), rest (data.data () + cut, data.size () - cut);
        // The checksum of the first piece is the start value for the rest. A cut at 0 also shows
        // that an empty piece changes nothing.
        EXPECT_EQ (CuCrc32 (CuCrc32 (0, first), rest), CuCrc32 (0, data));
        EXPECT_EQ (CuCrc64 (CuCrc64 (0, first), rest), CuCrc64 (0, data));
    }
    EXPECT_EQ (CuCrc32 (7, {}), 7u);
}

// The processor does long pieces in another way than single bytes.
TEST (Checksums, areTheSameForEachLengthAndPlace)
{
    // A fixed seed gives the same data in each run, so a failure can be repeated.
    std::mt19937 random (1);
    std::string data (700, '\0');
    std::ranges::generate (data, [&] { return static_cast<char> (random ()); });
    // Places 0 to 16 cover each offset within a block of 16 bytes, and one more.
    for (std::size_t place = 0; place < 17; ++place)
    {
        std::uint32_t crc32 = 5;
        std::uint64_t crc64 = 0x8000000000000005;
        for (std::size_t length = 0; place + length < data.size (); ++length)
        {
            const std::string_view piece (data.data () + place, length);
            // The left side takes the piece in one call, the right side has been fed byte by byte.
            // The running value is compared before the next byte goes in, so length 0 must give
            // the start value.
            ASSERT_EQ (CuCrc32 (5, piece), crc32) << place << ' ' << length;
            ASSERT_EQ (CuCrc64 (0x8000000000000005, piece), crc64) << place << ' ' << length;
            const std::string_view next (data.data () + place + length, 1);
            crc32 = CuCrc32 (crc32, next);
            crc64 = CuCrc64 (crc64, next);
        }
    }
}

TEST (Checksums, ofNames)
{
    EXPECT_EQ (CuCrc32NoCase (0, "Größe ÄÖÜ"), CuCrc32 (0, "größe äöü"));
    // The euro sign is U+20AC, in UTF-16 with the low byte first AC 20. The suffix s keeps the
    // zero bytes, at which a plain literal would end.
    EXPECT_EQ (CuCrc32Wide (0, "a€"), CuCrc32 (0, "a\0\xAC\x20"s));
    EXPECT_EQ (CuCrc32WideLower (0, "ABC"), CuCrc32 (0, "a\0b\0c\0"s));
    EXPECT_EQ (CuCrc64WideLower (0, "ABC"), CuCrc64 (0, "a\0b\0c\0"s));
}

TEST (Base64, publishedValuesAndBack)
{
    constexpr std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"f", "Zg=="},
        {"fo", "Zm8="},
        {"foo", "Zm9v"},
        {"foob", "Zm9vYg=="},
        {"fooba", "Zm9vYmE="},
        {"foobar", "Zm9vYmFy"},
    };
    for (const auto& [bytes, text] : cases)
    {
        EXPECT_EQ (CuBase64Encode (bytes), text);
        EXPECT_EQ (CuBase64Decode (text), bytes);
    }
    EXPECT_EQ (CuBase64Decode (CuBase64Encode (allBytes ())), allBytes ());
    EXPECT_EQ (CuBase64Decode ("YWJj YWJj"), "abc"); // a blank ends the data
    // One letter carries 6 bits, too few for a byte.
    EXPECT_EQ (CuBase64Decode ("Y"), "");
}

TEST (LetterCode, thereAndBack)
{
    // Each byte becomes two letters counted from A, the low half first: "a" is 0x61, so 1 gives B
    // and 6 gives G.
    EXPECT_EQ (CuBytesToLetters ("abc"), "BGCGDG");
    // The bracket in front carries the marker and is no part of the data.
    EXPECT_EQ (CuLettersToBytes ("(BGCGDG")->marker, true);
    // Three letters are one and a half bytes, so there is no result.
    EXPECT_FALSE (CuLettersToBytes ("BGC"));
    // A missing marker is a third state and must not come back as false.
    for (const std::optional<bool> marker : {std::optional<bool> (), std::optional (false), std::optional (true)})
        for (int i = 0; i < 20; ++i)
        {
            const auto read = CuLettersToBytes (CuBytesToLetters (allBytes (), marker));
            ASSERT_TRUE (read);
            EXPECT_EQ (read->bytes, allBytes ());
            EXPECT_EQ (read->marker, marker);
        }
}

TEST (ByteOrderMarks, areFoundAndNamed)
{
    for (int code = 1; code < 12; ++code)
    {
        const auto encoding = static_cast<CuBom> (code);
        const std::string text = std::string (CuBomBytes (encoding)) + "text";
        EXPECT_EQ (CuDetectBom (text).encoding, encoding) << code;
        EXPECT_EQ (CuDetectBom (text).length, CuBomBytes (encoding).size ()) << code;
    }
    // FF FE also begins the UTF-32 mark FF FE 00 00, so the bytes behind it decide. The literal is
    // split because A would be read as a further digit of \xFE.
    EXPECT_EQ (CuDetectBom ("\xFF\xFE"
                            "A\0"s)
                   .encoding,
               CuBom::Utf16Le);
    // The UTF-7 mark needs a fourth character; three alone are ordinary text.
    EXPECT_EQ (CuDetectBom ("+/v").encoding, CuBom::Ansi);
    EXPECT_EQ (CuDetectBom ("+/v9").length, 4u);

    CuMsgSink::ClearError ();
    EXPECT_FALSE (CuReportBadEncoding (CuBom::Utf7, "a.txt"));
    EXPECT_EQ (CuThreadContext::Get ().details.Peek (),
               "The file \"a.txt\" uses the \"UTF-7\" encoding, which is not supported by this program.");
}

TEST (Lists, surviveForEveryByte)
{
    // These items hold what the writers have to protect: separators, quotes, blanks at the ends,
    // and "\0a", which looks like an escaped byte already.
    std::vector<std::string> items {allBytes (), "", " a ", "\"", "a|b", "\\", "\\0a", "|"};
    for (int byte = 0; byte < 256; ++byte)
        items.push_back ({static_cast<char> (byte), 'a', static_cast<char> (byte)});
    for (const bool hexadecimal : {false, true})
    {
        const std::string text = CuJoinEscaped (items, '|', '\\', hexadecimal);
        EXPECT_EQ (CuSplitEscaped (text, '|', '\\', hexadecimal), items);
    }
    EXPECT_EQ (CuSplitQuoted (CuJoinQuoted (items)), items);
    EXPECT_EQ (CuSplitQuoted (CuJoinQuoted (items, ';', '\'', true), ';', '\''), items);
    EXPECT_EQ (CuSplitQuoted (CuJoinQuoted (items, '\t'), '\t'), items);
}

TEST (Lists, escapedForm)
{
    EXPECT_EQ (CuJoinEscaped ({"a,b", "c^"}, ',', '^'), "a^,b,c^^");
    EXPECT_EQ (CuJoinEscaped (std::vector {"a\n"s}, '|', '\\', true), "a\\0a");
    // A backslash without two hexadecimal digits behind it stands for itself, also at the end of
    // the text.
    EXPECT_EQ (CuSplitEscaped ("a\\x|b\\", '|', '\\', true), (std::vector {"a\\x"s, "b\\"s}));
    EXPECT_EQ (CuSplitEscaped ("", '|', '\\'), std::vector {""s});
}

TEST (Lists, quotedForm)
{
    // Blanks outside quotes are dropped, inside they stay. A quote that is never closed takes the
    // rest, separators too, and one in the middle of an unquoted item is a plain character.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"", {""}},         {" a | \"b \" |", {"a", "b ", ""}}, {"\"a\"\"b\"", {"a\"b"}},
        {"\"a|b", {"a|b"}}, {"\"a\" b |c\"d", {"a b", "c\"d"}},
    };
    for (const auto& [text, items] : cases)
        EXPECT_EQ (CuSplitQuoted (text), items) << text;
    // Quotes are written only where an item needs them, here for a leading blank, a quote or a
    // separator.
    EXPECT_EQ (CuJoinQuoted (std::vector {"a"s, " b"s, "c\"|"s}), "a|\" b\"|\"c\"\"|\"");
}

TEST (Integers, reader)
{
    struct Case
    {
        const char* text;
        int base;
        std::int64_t value;
        std::size_t used;
    };
    // Base 0 takes 0x as hexadecimal, but a leading 0 doesn't mean octal here. A value out of
    // range ends at the limit, with its digits still counted as used; without a number, or with
    // base 1, nothing is used.
    constexpr Case cases[] = {
        {" -12x", 10, -12, 4},
        {"010", 0, 10, 3},
        {"0x1F", 0, 31, 4},
        {"0xff", 16, 255, 4},
        {"0x", 0, 0, 0},
        {"z", 36, 35, 1},
        {"1", 1, 0, 0},
        {"-", 10, 0, 0},
        {"9223372036854775808", 10, INT64_MAX, 19},
        {"-9223372036854775808", 10, INT64_MIN, 20},
        {"-99999999999999999999999", 10, INT64_MIN, 24},
    };
    for (const Case& c : cases)
    {
        // 99 shows whether used is also written when nothing could be read.
        std::size_t used = 99;
        EXPECT_EQ (CuStrToSInt64 (c.text, &used, c.base), c.value) << c.text;
        EXPECT_EQ (used, c.used) << c.text;
    }
    EXPECT_EQ (CuStrToInt64 ("18446744073709551615"), UINT64_MAX);
    // The digits are too large and stop at UINT64_MAX; the minus sign then gives 2^64 - (2^64 - 1)
    // = 1.
    EXPECT_EQ (CuStrToInt64 ("-99999999999999999999"), 1u);
}

TEST (Integers, wholeTexts)
{
    bool failed = false;
    EXPECT_EQ (CuParseUInt64 ("12 ", failed), 12u);
    EXPECT_EQ (CuParseInt64 ("", failed), 0);
    // Unlike CuStrToSInt64 above, this reader takes a leading 0 with base 0 as octal.
    EXPECT_EQ (CuParseUInt ("010", failed, 0), 8u);
    // Too large a number is cut to the limit and doesn't count as failed.
    EXPECT_EQ (CuParseUInt ("99999999999", failed), UINT32_MAX);
    EXPECT_FALSE (failed);
    CuMsgSink::ClearError ();
    EXPECT_EQ (CuParseUInt64 ("12a", failed), 12u);
    EXPECT_TRUE (failed);
    EXPECT_EQ (CuThreadContext::Get ().details.Peek (), "\"12a\" is not a valid number.");
}
