/*
 * Checks that a list of names and values survives enciphering, and that a wrong key or a text that
 * was never enciphered gives no list.
 */
#include "settings/CuNameValueText.h"

#include <gtest/gtest.h>

TEST (CuNameValueText, givesBackWhatWasEnciphered)
{
    CuNameValueList list;
    list.Set ("Größe", "a|b\\c");
    list.Set ("Leer", "");
    const std::string text = CuStuff::EncryptNameValues (list, "key");
    // The same list and key must give a different text each time, so enciphered texts cannot be
    // compared for equality.
    EXPECT_NE (text, CuStuff::EncryptNameValues (list, "key"));
    const auto read = CuStuff::DecryptNameValues (text, "key");
    ASSERT_TRUE (read);
    EXPECT_EQ (read->Count (), 2u);
    EXPECT_EQ (read->Get ("größe"), "a|b\\c");
    EXPECT_EQ (read->Get ("Leer"), "");
    EXPECT_FALSE (CuStuff::DecryptNameValues (text, "other key"));
    EXPECT_FALSE (CuStuff::DecryptNameValues ("text", "key"));
}
