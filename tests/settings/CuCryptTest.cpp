/*
 * Checks that enciphered texts come back with the right key and that a refusal leaves a message
 * without secrets. EncryptString and DecryptString take the key in the clear, while EncryptText
 * and DecryptText take one that is itself enciphered under the built-in text key. The message of a
 * refusal is then read from the context of the thread.
 */
#include "settings/CuCrypt.h"

#include "base/CuBytePrint.h"
#include "base/CuThreadContext.h"
#include "settings/CuSettings.h"

#include <gmock/gmock.h>

using namespace std::string_literals;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

TEST (Crypt, textsComeBack)
{
    for (const std::string& text : {""s, "abc"s, "12345678"s, "Größe €"s})
        for (const CuEnvelope envelope : {CuEnvelope::Without, CuEnvelope::With})
        {
            const std::string letters = CuCrypt::EncryptString (text, "key", envelope);
            // With an envelope the search starts at index 1, since one leading character outside A
            // to P is allowed there; without one it starts at 0.
            EXPECT_EQ (letters.find_first_not_of ("ABCDEFGHIJKLMNOP", envelope == CuEnvelope::With), letters.npos);
            EXPECT_EQ (CuCrypt::DecryptString (letters, "key"), text);
        }
    // 33 is that leading character plus 32 letters; at two letters a byte these are 16 bytes, two
    // Blowfish blocks of 8.
    EXPECT_EQ (CuCrypt::EncryptString ("abc", "key", CuEnvelope::With).size (), 33u);
    EXPECT_EQ (CuCrypt::DecryptString ("", "key"), "");
    EXPECT_FALSE (CuCrypt::DecryptString ("ABC", "key"));
    EXPECT_EQ (CuCrypt::DecryptToBuffer (CuCrypt::EncryptBuffer ("12\0"
                                                                 "45678"s,
                                                                 "key", CuEnvelope::Without),
                                         "key"),
               "12\0"
               "45678"s);
}

TEST (Crypt, wideTextsBecomeNarrow)
{
    // UTF-16 with the low byte first: 41 00 is A, AC 20 is the euro sign U+20AC, and two zero
    // bytes end the text.
    const std::string packed = CuBlowFish ("key").Pack ("A\0\xAC\x20\0\0"s, CuEnvelope::With);
    EXPECT_EQ (CuCrypt::DecryptString (CuBytesToLetters (packed, true), "key"), "A€");
}

TEST (Crypt, keysAreEncipheredTexts)
{
    const std::string key = CuCrypt::EncryptString ("secret", CuBuiltinKey (CuKey::Text), CuEnvelope::With);
    const auto letters = CuCrypt::EncryptText (key, "text", CuEnvelope::With);
    ASSERT_TRUE (letters);
    EXPECT_EQ (CuCrypt::DecryptText (key, *letters), "text");
    EXPECT_EQ (CuCrypt::DecryptString (*letters, "secret"), "text");
    EXPECT_EQ (CuCrypt::DecryptText ("", *CuCrypt::EncryptText ("", "text", CuEnvelope::Without)), "text");

    EXPECT_FALSE (CuCrypt::EncryptText ("$ABC", "text", CuEnvelope::With));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13301);
    EXPECT_FALSE (CuCrypt::DecryptText (key, "$XYZ"));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13302);
    // Never the text or the key in the clear.
    const std::string messages (CuThreadContext::Get ().details.Peek ());
    EXPECT_THAT (messages, AllOf (HasSubstr ("\"$ABC\""), HasSubstr ("\"$XYZ\""), Not (HasSubstr ("secret"))));
}
