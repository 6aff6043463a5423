#include "text/CuTextConvert.h"
#include "platform/text.h"
#include "report/CuMsgSink.h"

#include <gtest/gtest.h>

using namespace CuStuff;

namespace
{
constexpr std::u16string_view cyrillic = u"Та", mixed = u"Та😀.", lost = u"фxа";
}

TEST (TextConvert, otherCodePages)
{
    EXPECT_EQ (ConvertToCodePage ("ä€", 850), "\x84?");
    EXPECT_EQ (ConvertCodePage ("\x84\x81", 850), "äü");
    EXPECT_EQ (ConvertToCodePage ("äx", 1200), std::string ("\xE4\0x\0", 4));
    EXPECT_EQ (ConvertToCodePage ("ä", 65001), ConvertUtf8 ("ä"));
    EXPECT_EQ (ConvertFromUtf8 (platform::toUtf8 ("ä\x8F") + "\xC5\x81"), "ä\217\2170141");
    EXPECT_EQ (ConvertUtf8 ("\2170141"), "\xC5\x81");
    EXPECT_EQ (ConvertCodePage ("a\xFF"
                                "b",
                                65001),
               "a?b");
    EXPECT_EQ (MultiByteToWide ("\xF4\xC1", 20866), cyrillic);
    EXPECT_EQ (WideToMultiByte (mixed, false, 1251), "\xD2\xE0?.");
    EXPECT_EQ (WideToMultiByte (std::u16string (10000, lost[2]), false, 1251), std::string (10000, '\xE0'));
    EXPECT_EQ (ConvertToCodePage ("x", 4711), std::nullopt);
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10682);
    EXPECT_TRUE (CuThreadContext::Get ().details.Peek ().ends_with (
        "system error code 87 (The parameter is incorrect) (in Windows function \"WideCharToMultiByte\")"));
}

TEST (TextConvert, checkNamesWhatIsLost)
{
    EXPECT_EQ (WideToMultiByte (u"äöüß€", true, 1252), "äöüß€");
    EXPECT_EQ (WideToMultiByte (lost, true, 1252), std::nullopt);
    EXPECT_EQ (CuThreadContext::Get ().details.Peek (),
               "Couldn't convert a text from Unicode: The following 2 characters cannot be transformed into the "
               "program's Ansi format: 0x0444 0x0430");
    CuMsgSink::ClearError ();
    EXPECT_EQ (WideToMultiByte (lost.substr (0, 1), true, 850), std::nullopt);
    EXPECT_EQ (CuThreadContext::Get ().details.Peek (),
               "Couldn't convert a text from Unicode: The character 0x0444 cannot be transformed into the program's "
               "Ansi format.");
}

TEST (TextConvert, lists)
{
    std::u16string_view list (u"ä\0b\0", 4);
    EXPECT_EQ (NextListText (list), "ä");
    EXPECT_EQ (NextListText (list), "b");
    EXPECT_EQ (NextListText (list), "");
}
