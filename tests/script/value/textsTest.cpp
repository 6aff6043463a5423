// Texts that people and files give for values, good and bad ones.
#include "values.h"

#include "script/value/CwSStringMode.h"
#include "script/value/CwSValueText.h"

namespace
{
// A row gives a type code, a text and what must come of it. Values that were read are compared
// through their text again, so reading and writing are tested as a pair; the later tests turn to
// the plain form, the string codings and the order of values.
struct Reading
{
    const char* code;
    const char* text;
    const char* result; // the text of the value, or the message
};

TEST (Reader, TakesWhatPeopleWrite)
{
    // Spaces around the parts are dropped, and a date needs the same separator twice, a dot or a
    // slash. Years of two digits turn at 30: 29 means 2029, 30 means 1930. An odd number of hex
    // digits is filled up with a zero at the end, so "abc" gives ab,c0.
    constexpr Reading cases[] {
        {"I", " 12 ", "12"},
        {"I", "12a", "Invalid integer value \"12a\""},
        {"F", "2.0", "2"},
        {"F", "1d22", "1e+22"},
        {"F", "info", "Invalid float value \"info\""},
        {"B", "y", "True"},
        {"B", "yes", "Invalid boolean value \"yes\""},
        {"D", " 5 / 3 / 24 ", "5.3.2024"},
        {"D", "1.1.30", "1.1.1930"},
        {"D", "1.1.29", "1.1.2029"},
        {"D", "31.2.2024", "Invalid date value \"31.2.2024\""},
        {"D", "5-3-2024", "Invalid date value \"5-3-2024\""},
        {"D", "5.3/2024", "Invalid date value \"5.3/2024\""},
        {"T", "8:5", "08:05:00"},
        {"T", "24:00", "Invalid time value \"24:00\""},
        {"Dt", "5.3.2024, 8:05", "5.3.2024, 08:05:00"},
        {"Dt", "5.3.2024", "Invalid date and time value \"5.3.2024\""},
        {"V", "1. 2", "1.2.0.0"},
        {"V", "1.2.3.4.5", "Invalid version \"1.2.3.4.5\""},
        {"Ip", "10.0.0", "Invalid ip address \"10.0.0\""},
        {"Ip", "10.0.0.256", "Invalid ip address \"10.0.0.256\""},
        {"Ip6", "FE80:0:0::1", "fe80::1"},
        {"X", "0a FF\r\n", "0a,ff"},
        {"X", "abc", "ab,c0"},
        {"X", "0g", "Invalid character \"g\" (67) in binary value"},
    };
    for (const auto& [code, text, result] : cases)
    {
        SCOPED_TRACE (std::string (code) + ' ' + text);
        CwSValue value = CwSValue::String (text);
        const bool ok = CwSValue::ConvertToType (ConvParseText, value, typeOf (code));
        EXPECT_EQ (ok ? textOf (value) : takeMessages (), result);
    }
}

TEST (Reader, TakesDateAndTimeFromOneField)
{
    const std::uint64_t date = *ParseDateValue ("5.3.2024"), time = *ParseTimeValue ("08:05:09");
    // With true the text may hold both parts, and each reader takes its own. Date and time add up
    // to the combined value; an empty date counts as zero, so just the time remains.
    EXPECT_EQ (ParseDateValue ("5.3.2024|08:05:09", true), date);
    EXPECT_EQ (ParseTimeValue ("5.3.2024|08:05:09", true), time);
    EXPECT_EQ (ParseDateTimeValue ("5.3.2024|08:05:09", true), date + time);
    EXPECT_EQ (ParseDateTimeValue ("|08:05:09", true), time);
    EXPECT_EQ (FormatDateTimeValue (date, false), "5.3.2024");
    EXPECT_EQ (FormatDateTimeValue (date + time, false, true), "5.3.2024|08:05:09");
}

TEST (PlainText, IsForPeople)
{
    constexpr Reading cases[] {
        {"LiS", "a|b", "{ a\nb }"},
        {"MaSI", "a|1|b|2", "{ a=1\nb=2 }"},
        {"Ta2S", "2|||||a|b|c|d", "{ a|b\nc|d }"},
        {"UBox.2.iSize.I.aValue.A", "Box|I|iSize|1|A|aValue|LiS\\|a", "{ iSize=1, aValue={ a } }"},
        {"Dt", "5.3.2024, 08:05:09", "5.3.2024, 08:05:09"},
    };
    for (const auto& [code, text, result] : cases)
        EXPECT_EQ (valueOf (code, text).FormatPlain (), result);
    // An empty ANY gives an empty text, but a value without a type gives none at all.
    EXPECT_EQ (CwSValue::Default (CwSType::Any).FormatPlain (), "");
    EXPECT_EQ (CwSValue ().FormatPlain (), std::nullopt);
    takeMessages ();
}

TEST (StringMode, CodesTexts)
{
    // A literal is split after \x8F because a hex escape swallows the hex digits that follow it.
    // That byte and four hex digits stand for one character: 0142 is ł, in UTF-8 the bytes c5 and
    // 82. Modes 2 and 3 undo each other, as do 5 and 6. Mode 7 codes ä as one byte, mode 8 as its
    // two UTF-8 bytes.
    constexpr std::tuple<int, const char*, const char*> cases[] {
        {1, "C:\\My \"ä\".txt", "file:///C:/My%20%22%e4%22.txt"},
        {1, "/srv/Übung \x8F""0142.txt", "file:////srv/%c3%9cbung%20%c5%82.txt"},
        {1, "/srv\\a\x8F""005Cb", "file:////srv/a%5cb"},
        {2, "ä", "\x84"},
        {3, "\x84", "ä"},
        {4, "a<b>&", "a&lt;b&gt;&amp;"},
        {5, "ä", "\xC3\xA4"},
        {6, "\xC3\xA4", "ä"},
        {7, "a b/~ä", "a%20b%2F~%E4"},
        {8, "ä", "%C3%A4"},
        {9, "a b+", "a+b%2B"},
        {10, "ä b", "%C3%A4+b"},
    };
    for (const auto& [mode, text, result] : cases)
        EXPECT_EQ (ConvertStringByMode (text, mode), result) << mode;
    EXPECT_EQ (ConvertStringByMode ("a", 11), std::nullopt);
    EXPECT_EQ (takeMessages (), "Unknown mode for string conversion: 11");
}

struct Comparison
{
    const char* code;
    const char* less;
    const char* greater;
};

TEST (Order, FollowsTheType)
{
    // Umlauts sort next to their base letter, versions and addresses by number, so 1.9 comes
    // before 1.10. Lists are decided by the first difference, and one that ends first is less.
    // Maps look at the key before its value.
    constexpr Comparison cases[] {
        {"S", "Äpfel", "b"},
        {"S", "apfel", "Äpfel"},
        {"I", "-1", "0"},
        {"V", "1.9", "1.10"},
        {"Ip", "9.255.255.255", "10.0.0.2"},
        {"X", "0a", "0a,00"},
        {"LiI", "1|1|9", "1|2"},
        {"LiI", "1|2", "1|2|0"},
        {"UA.1.x.I", "A|I|x|1", "A|I|x|2"},
        {"MaSI", "a|2", "b|1"},
    };
    const auto make = [] (const char* code, const char* text)
    { return code == std::string_view ("S") ? CwSValue::String (text) : valueOf (code, text); };
    for (const auto& [code, less, greater] : cases)
    {
        // Calling value () throws where there is no order, so such a pair fails the test instead
        // of slipping through.
        EXPECT_LT (make (code, less).Compare (make (code, greater)).value (), 0) << less << ' ' << greater;
        EXPECT_GT (make (code, greater).Compare (make (code, less)).value (), 0) << less << ' ' << greater;
    }
    EXPECT_EQ (CwSValue::String ("abc").Compare (CwSValue::String ("ABC")), 0);
    // NaN counts as equal here, where the == of C++ would say false.
    EXPECT_EQ (CwSValue::Float (std::numeric_limits<double>::quiet_NaN ()).Compare (CwSValue::Float (1)), 0);

    CwSValue any = CwSValue::Integer (5);
    any.Wrap ();
    // Compare looks into the ANY, but it does not read the text "5" as a number.
    EXPECT_EQ (any.Compare (CwSValue::Integer (7)), -1);
    EXPECT_EQ (any.Compare (CwSValue::String ("5")), std::nullopt);
    EXPECT_EQ (takeMessages (), "This value of type \"INTEGER\" cannot be compared with a value of type \"STRING\".");
}
}
