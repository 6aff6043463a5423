/*
 * Checks the conversions between values and the short texts that people or settings files use:
 * byte sizes, language lists, texts in several languages, variables in paths, and file extensions.
 * Several results depend on the current language, so tests that switch to German return to English
 * before they go on. Failed conversions are checked through the messages they leave behind.
 */
#include "messages.h"
#include "report/CuMsgSink.h"
#include "text/CuByteSizeText.h"
#include "text/CuLanguageList.h"
#include "text/CuMultiLangText.h"
#include "text/CuReplaceFromList.h"
#include "text/CuSplitPath.h"

#include <gtest/gtest.h>

#include <cstdint>

TEST (ByteSizes, forPeople)
{
    using enum CuByteSizeDetail;
    struct Case
    {
        std::uint64_t size;
        CuByteSizeDetail detail;
        const char* text;
    };
    // Fractions are cut to three digits, not rounded: 1025 / 1024 = 1.00098 gives 1.000, and a
    // zero fraction is dropped altogether. The largest 64-bit value therefore stays at .999 and
    // does not become 17179869184 GByte.
    constexpr Case cases[] = {
        {0, None, "0 byte"},
        {1023, Bytes, "1023 byte"},
        {1024, None, "1 KByte"},
        {1025, None, "1 KByte"},
        {1536, Bytes, "1.500 KByte (1,536 byte)"},
        {1'050'000, None, "1.001 MByte"},
        {1'048'575, None, "1023.999 KByte"},
        {1'073'741'825, KBytes, "1 GByte (1,048,576 KByte)"},
        {UINT64_MAX, None, "17179869183.999 GByte"},
    };
    for (const Case& c : cases)
        EXPECT_EQ (CuStuff::FormatByteSize (c.size, c.detail), c.text);
    CuSetLanguage (CuGerman);
    EXPECT_EQ (CuStuff::FormatByteSize (1536, Bytes), "1,500 KByte (1.536 Byte)");
    // The language setting outlasts this test, and later ones expect English texts.
    CuSetLanguage (CuEnglish);
}

TEST (Languages, lists)
{
    const auto ids = CuStuff::ParseLanguageList ("DE|en | 1033");
    ASSERT_EQ (ids, (std::vector {7, 9, 1033}));
    // 1033 is 0x0409, whose low ten bits are 9 for English, so it prints the same code as plain 9.
    EXPECT_EQ (CuStuff::FormatLanguageList (*ids, false), "DE | EN | EN");
    EXPECT_EQ (CuStuff::FormatLanguageList (std::vector {7, 9, 1}, true),
               "German, English and Unknown language (code 1)");
    // An asterisk succeeds with an empty list, which is formatted as "All". A failed parse returns
    // no list, so callers must tell the two apart.
    EXPECT_EQ (CuStuff::ParseLanguageList ("*"), std::vector<int> ());
    EXPECT_EQ (CuStuff::FormatLanguageList ({}, true), "All");
    EXPECT_EQ (CuStuff::FindLanguageByCode ("gb")->id, 9);
    // 7 covers each German variant: 0x0407 has the primary language 7, while 0x040C has 12.
    EXPECT_TRUE (CuStuff::LanguageInList (*ids, 0x0407));
    EXPECT_FALSE (CuStuff::LanguageInList (*ids, 0x040C));
    CuMsgSink::ClearError ();
    EXPECT_FALSE (CuStuff::ParseLanguageList ("XX"));
    EXPECT_EQ (takeMessages (), "Unknown language name \"XX\".");
}

TEST (MultiLangTexts, thereAndBack)
{
    EXPECT_EQ (CuStuff::JoinMultiLangText ("Ja", "Yes"), "de:Ja|en:Yes");
    EXPECT_EQ (CuStuff::JoinMultiLangText ({}, "a|b\\c"), "en:a\\|b\\\\c");
    // The joined texts are escaped once more here, so the bar between the languages does not count
    // as the one before the value.
    EXPECT_EQ (CuStuff::JoinNamedValue ("Y", "Ja", "Yes"), "de:Ja\\|en:Yes|Y");

    // Backslashes before digits, a bar inside and a backslash at the end are the characters that a
    // missing escape would change or take for a separator.
    const std::string odd = "\\41|x\\", value = "v\\7c|";
    const auto named = CuStuff::SplitNamedValue (CuStuff::JoinNamedValue (value, odd, "Yes"));
    ASSERT_TRUE (named);
    EXPECT_EQ (*named->texts.Find ("DE"), odd);
    EXPECT_EQ (named->best, "Yes");
    EXPECT_EQ (named->value, value);
}

TEST (MultiLangTexts, bestText)
{
    struct Case
    {
        const char *text, *defaultLanguage, *german, *english;
    };
    // The current language wins, then English, then the first text. "fr:Oui|de:Ja" thus gives "Ja"
    // in German but "Oui" in English, as it has no English text.
    constexpr Case cases[] = {
        {"de:Hallo|en:Hello", "", "Hallo", "Hello"},
        {"fr:Salut|en:Hello", "", "Hello", "Hello"},
        {"fr:Oui|de:Ja", "", "Ja", "Oui"},
        {"Hallo", "DE", "Hallo", "Hallo"},
        {"", "DE", "", ""},
    };
    for (const Case& c : cases)
    {
        EXPECT_EQ (CuStuff::SplitMultiLangText (c.text, c.defaultLanguage)->best, c.english) << c.text;
        CuSetLanguage (CuGerman);
        EXPECT_EQ (CuStuff::SplitMultiLangText (c.text, c.defaultLanguage)->best, c.german) << c.text;
        CuSetLanguage (CuEnglish);
    }
    EXPECT_FALSE (CuStuff::SplitMultiLangText ("de:Ja|Yes"));
    EXPECT_EQ (takeMessages (), "The 2. substring does not contain a valid language abbreviation.");
    EXPECT_FALSE (CuStuff::SplitMultiLangText ("de:Ja", "xx"));
    EXPECT_EQ (takeMessages (), "\"xx\" is not a valid language abbreviation.");
    // The bar between the languages is not escaped here, so the split finds three parts where two
    // are required.
    EXPECT_FALSE (CuStuff::SplitNamedValue ("de:Ja|en:Yes|Y"));
    EXPECT_EQ (takeMessages (), "The input string must be composed of exactly two string parts, but it contains 3.");
    EXPECT_FALSE (CuStuff::SplitNamedValue ("Ja|Y"));
}

TEST (ReplaceFromList, putsVariablesBack)
{
    // The empty value must not match, as it would be found at each position. The value that ends
    // in a slash may be followed directly by a name, even when whole matches are asked for.
    CuNameValueList list;
    list.Set ("WinDir", "C:\\Windows");
    list.Set ("Win", "win");
    list.Set ("Drive", "C:");
    list.Set ("None", "");
    list.Set ("App", "/opt/app");
    list.Set ("Data", "/srv/data/");
    list.Set ("Jobs", "D:\\jobs/new");
    list.Set ("Month", "04");
    struct Case
    {
        const char* text;
        bool whole;
        const char* result;
        std::size_t count;
    };
    // Upper and lower case count as equal. With whole set, C:\Windows does not match inside
    // C:\Windows2, and /opt/app does not match behind /mnt. In the last row, the 04 inside the
    // number of a letter stays, so only one replacement is counted.
    constexpr Case cases[] = {
        {"c:\\windows\\a.txt", true, "%WinDir%\\a.txt", 1},
        {"C:\\Windows2;C:\\win", true, "%Drive%\\Windows2;C:\\%Win%", 2},
        {"C:\\Windows2", false, "%WinDir%2", 1},
        {"a", true, "a", 0},
        {"winwin C:win", false, "%Win%%Win% %Drive%%Win%", 4},
        {"D:\\win:C:", true, "D:\\win:%Drive%", 1},
        {"/opt/app/win", true, "%App%/win", 1},
        {"/mnt/opt/app", true, "/mnt/opt/app", 0},
        {"//opt/app/x", true, "//opt/app/x", 0},
        {"/srv/data/x", true, "%Data%x", 1},
        {"D:\\jobs/new/x", true, "%Jobs%/x", 1},
        {"\2170416 04", false, "\2170416 %Month%", 1}, // a letter that is written by its number
    };
    for (const Case& c : cases)
    {
        // A copy is needed because the replacement changes the text in place.
        std::string text = c.text;
        EXPECT_EQ (CuStuff::ReplaceFromList (text, list, c.whole), c.count);
        EXPECT_EQ (text, c.result);
    }
}

TEST (Extensions, areFoundAndSet)
{
    EXPECT_EQ (CuStuff::GetExtension ("C:\\a.b\\c.tar.gz"), "gz");
    // The dot belongs to the folder, and only the part after the last backslash is searched.
    EXPECT_FALSE (CuStuff::GetExtension ("C:\\a.b\\c"));
    EXPECT_EQ (CuStuff::SetExtension ("C:\\a.b\\c", "qxr", false), "C:\\a.b\\c.qxr");
    // The last argument decides whether an extension that is already there gets replaced. An empty
    // path stays empty either way.
    EXPECT_EQ (CuStuff::SetExtension ("a.qtz", "qxr", false), "a.qtz");
    EXPECT_EQ (CuStuff::SetExtension ("a.qtz", "qxr", true), "a.qxr");
    EXPECT_EQ (CuStuff::SetExtension ("", "qxr", true), "");
    EXPECT_EQ (CuStuff::SplitPathFile ("C:\\a\\b.txt").name, "b.txt");
}
