#include "base/CuBlowFish.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

TEST (BlowFish, enciphersAsStoredDataNeedsIt)
{
    const CuBlowFish cipher ("key");
    const std::string zeros (8, '\0');
    const std::string expected = "\x75\xf1\x03\x54\xae\x87\x0e\x00"s;
    EXPECT_EQ (cipher.Pack (zeros, CuEnvelope::Without), expected);
    EXPECT_EQ (cipher.Unpack (expected, CuEnvelope::Without), zeros);
    // The blocks of a longer text go through the same rounds, however many are worked on at once.
    std::string many, enciphered;
    for (int i = 0; i < 7; ++i)
    {
        many += zeros;
        enciphered += expected;
    }
    EXPECT_EQ (cipher.Pack (many, CuEnvelope::Without), enciphered);
}

TEST (BlowFish, givesBackWhatWasPacked)
{
    const CuBlowFish cipher ("key"), other ("kez");
    std::string data;
    for (std::size_t length = 0; length <= 70; ++length, data += static_cast<char> (length * 37))
    {
        const std::string bare = cipher.Pack (data, CuEnvelope::Without);
        EXPECT_EQ (bare.size (), (length + 7) / 8 * 8);
        EXPECT_EQ (cipher.Unpack (bare, CuEnvelope::Without)->substr (0, length), data);

        const std::string packed = cipher.Pack (data, CuEnvelope::With);
        EXPECT_EQ (packed.size (), (length + 7 + 7) / 8 * 8);
        EXPECT_EQ (cipher.Unpack (packed, CuEnvelope::With)->substr (0, length + 3), data + "\0\0\0"s);
    }
    const std::string packed = cipher.Pack (data, CuEnvelope::With);
    int same = 0, accepted = 0;
    for (int i = 0; i < 20; ++i)
    {
        const std::string again = cipher.Pack (data, CuEnvelope::With);
        same += again == packed;
        accepted += other.Unpack (again, CuEnvelope::With).has_value ();
    }
    EXPECT_LT (same, 2);
    EXPECT_LT (accepted, 2);
    EXPECT_FALSE (cipher.Unpack (packed.substr (4), CuEnvelope::With));
    EXPECT_FALSE (cipher.Unpack (cipher.Pack ("\0\0\0\xFFtext"s, CuEnvelope::Without), CuEnvelope::With)) << "no end";
    EXPECT_FALSE (cipher.Unpack ("", CuEnvelope::With));
    EXPECT_EQ (cipher.Unpack ("", CuEnvelope::Without), "");
}
