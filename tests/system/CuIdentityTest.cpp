#include "system/CuIdentity.h"
#include "report/CuMsgSink.h"
#include "text/CuIdText.h"

#include <gtest/gtest.h>

using namespace CuStuff;

TEST (CuIdentity, namesTheUserWhoRunsTheProgram)
{
    const platform::Account account = GetUserAndDomain ();
    EXPECT_EQ (account.domain, GetComputerName (true));
    EXPECT_FALSE (account.name.empty ());
    EXPECT_EQ (account.sid, platform::programSid ());
    EXPECT_TRUE (account.sid.starts_with ("S-1-5-21-"));
    EXPECT_EQ (SidToText (TextToSid (account.sid, true).value_or ("")), account.sid);
    EXPECT_EQ (IsAdministrator (), account.sid.ends_with ("-500"));
    EXPECT_EQ (platform::accountOfUser (1000).sid, account.sid.substr (0, account.sid.rfind ('-')) + "-3000");
}

TEST (CuIdText, guids)
{
    const Guid guid {0x78, 0x56, 0x34, 0x12, 0x34, 0x12, 0x78, 0x56, 1, 2, 3, 4, 5, 6, 7, 0xAB};
    EXPECT_EQ (GuidToString (guid, true), "{12345678-1234-5678-0102-0304050607AB}");
    EXPECT_EQ (GuidToString (guid, false), "12345678123456780102030405"
                                           "0607AB");
    for (const char* const text : {"{12345678-1234-5678-0102-0304050607ab}", "12345678-1234-5678-0102-0304050607AB",
                                   "123456781234567801020304050607AB"})
        EXPECT_EQ (StringToGuid (text), guid) << text;
    for (const char* const text :
         {"", "{}", "12345678-1234-5678-0102-0304050607A", "12345678-1234-5678-0102-0304050607AG"})
        EXPECT_FALSE (StringToGuid (text)) << text;
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10642);
    EXPECT_NE (NewGuidString (true), NewGuidString (true));
    EXPECT_EQ (NewGuidString (true).size (), 38u);
}

TEST (CuIdText, sids)
{
    CuMsgSink::ClearError ();
    const std::string administrators ("\1\2\0\0\0\0\0\5\x20\0\0\0\x20\2\0\0", 16);
    EXPECT_EQ (BinaryToString (administrators, BinaryKind::Sid), "S-1-5-32-544");
    EXPECT_EQ (StringToBinary ("S-1-5-32-544", BinaryKind::Sid), administrators);
    EXPECT_EQ (SidToText (TextToSid ("s-1-0x010000000005-7", true).value_or ("")), "S-1-0x010000000005-7");
    for (const char* const text :
         {"", "S-1-5", "S-1-5-", "S-1-5-x", "S-1-5-4294967296", "S-1-5-1-2-3-4-5-6-7-8-9-10-11-12-13-14-15-16"})
        EXPECT_FALSE (TextToSid (text, false)) << text;
    EXPECT_TRUE (CuThreadContext::Get ().details.IsEmpty ());

    EXPECT_FALSE (BinaryToString (administrators.substr (0, 15), BinaryKind::Sid)); // a byte is missing
    EXPECT_FALSE (BinaryToString ("", BinaryKind::Guid));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10689);
}
