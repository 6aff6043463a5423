/*
 * Covers comparing and searching texts without regard to case, the change between the program's
 * one-byte characters and Unicode, lists of named values, reading and writing doubles, and the
 * stable sort. Where examples can't cover enough, loops try many places, bytes or random values.
 * The random numbers have fixed seeds, so a failure comes again.
 */
#include "base/CuNamedList.h"
#include "base/CuNumber.h"
#include "base/CuSort.h"
#include "base/CuStr.h"
#include "platform/text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

TEST (Texts, wordsStandInTheirOrder)
{
    EXPECT_LT (CuStrICmp ("Azur", "Äpfel"), 0); // an umlaut is a letter of its own, behind its base letter
    EXPECT_EQ (CuStrICmp ("ÄPFEL", "äpfel"), 0);
    EXPECT_GT (CuStrICmp ("b", "A"), 0);
    EXPECT_LT (CuStrICmp ("a", "ab"), 0);
    EXPECT_EQ (CuStrIStr ("Straße", "SS"), std::string_view::npos);
    EXPECT_EQ (CuStrIStr ("In Österreich", "öster"), 3u);
    // Names that differ only in case count as equal, so their hashes must agree or a lookup would
    // miss them.
    EXPECT_EQ (CuNameHash () ("ÄÖÜ"), CuNameHash () ("äöü"));
}

// The search looks at blocks of characters; every place in a block, and behind the last one, must do.
TEST (Texts, searchesEverywhere)
{
    for (const std::string_view part : {"ö", "Ab", "öxyzÄ", "the whole of a long sentence"})
        for (std::size_t at = 0; at < 200; ++at)
            for (const std::size_t behind : {0, 1, 40})
            {
                // The filler repeats the part's first letter, so the search meets a false start at
                // each place before the true one.
                const std::string text =
                    std::string (at, part[0]) + CuStrUpperCopy (part) + std::string (behind, '-');
                // For a part of one letter the filler matches already, hence 0.
                EXPECT_EQ (CuStrIStr (text, part), part.size () == 1 ? 0 : at) << text;
                EXPECT_EQ (CuStrIStr (text, part, at), at) << text;
                EXPECT_EQ (CuStrIStr (text, part, at + 1), std::string_view::npos) << text;
                // This search minds the case: for "ö" the small letters of the filler don't match
                // the capital, so the result is at even there.
                EXPECT_EQ (CuFindBytes (text, CuStrUpperCopy (part)), at) << text;
            }
}

TEST (Texts, everyByteSurvivesUnicode)
{
    std::string all (256, '\0');
    for (int i = 0; i < 256; ++i)
        all[i] = static_cast<char> (i);
    EXPECT_EQ (platform::fromUtf16 (platform::toUtf16 (all)), all);
    EXPECT_EQ (platform::fromUtf8 (platform::toUtf8 (all)), all);
    EXPECT_EQ (platform::toUtf8 ("ä€"), "\xC3\xA4\xE2\x82\xAC");

    // A character without a place in the one-byte set is kept as 8F and four hexadecimal digits
    // per UTF-16 unit. U+1F600 needs two: 0xF600 is left after taking off 0x10000, its upper ten
    // bits 0x3D give D83D, the lower 0x200 give DE00.
    const std::string utf8 = "a\xD0\x96\xF0\x9F\x98\x80z", inside = "a\x8F"
                                                                    "0416\x8F"
                                                                    "D83D\x8F"
                                                                    "DE00z";
    EXPECT_EQ (platform::fromUtf8 (utf8), inside);
    EXPECT_EQ (platform::toUtf8 (inside), utf8);
    EXPECT_EQ (platform::toUtf16 (inside), u"a\x0416\xD83D\xDE00z");
    // C0 80 is an overlong form of the zero byte and no valid UTF-8, so each of its bytes becomes
    // a question mark.
    EXPECT_EQ (platform::fromUtf8 ("a\xC0\x80z"), "a??z");
    // These are no letters: the name of a file with a colon, one with a byte that is no text, and half a character.
    for (const std::string code : {"003A", "DCE4", "D83D"})
        EXPECT_EQ (platform::fromUtf8 (platform::toUtf8 ('\x8F' + code)), '\x8F' + code);
}

TEST (Texts, namedLists)
{
    const auto merged = [] (CuNameValueList::MergeMode mode)
    {
        CuNameValueList list, other;
        other.Set ("a", "1"), other.Set ("b", "2");
        // "B" and "b" are the same name, so the merge has one clash, one new name and one that
        // only the list has.
        list.Set ("B", "9"), list.Set ("c", "3");
        list.Merge (other, mode);
        std::string text;
        for (const auto& [name, value] : list)
            text += name + value;
        return text;
    };
    EXPECT_EQ (merged (CuNameValueList::MergeMode::KeepOwn), "B9c3a1");
    // The value is replaced in its old place under the old spelling; ReplaceAtEnd moves the entry
    // behind the others and takes over the new spelling.
    EXPECT_EQ (merged (CuNameValueList::MergeMode::Replace), "B2c3a1");
    EXPECT_EQ (merged (CuNameValueList::MergeMode::ReplaceAtEnd), "c3a1b2");

    CuNameValueList longer;
    // The second round finds the names of the first in other case and raises each value by one, so
    // no entry is added and "ä99999" ends at 100000.
    for (int round = 0; round < 2; ++round)
        for (int i = 0; i < 100'000; ++i)
            longer.Set ((round ? "Ä" : "ä") + std::to_string (i), std::to_string (i + round));
    EXPECT_EQ (longer.Count (), 100'000u);
    EXPECT_TRUE (longer.Remove ("Ä7"));
    EXPECT_EQ (longer.Get ("ä7"), std::nullopt);
    longer.Set ("ä7", "new");
    EXPECT_EQ (*longer.Get ("Ä7") + *longer.Get ("ä99999"), "new100000");
}

TEST (Numbers, readWhatIsWritten)
{
    std::mt19937_64 random (1);
    for (int i = 0; i < 20000; ++i)
    {
        // Random bits give numbers of very different sizes. Infinity and NaN are left out, as the
        // reader refuses their names and NaN isn't equal to itself.
        const double value = std::bit_cast<double> (random ());
        if (!std::isfinite (value))
            continue;
        EXPECT_EQ (CuReadDouble (CuDoubleText (value)), value);
    }
}

TEST (Numbers, reader)
{
    std::size_t used = 0;
    // The d is taken as an exponent sign like e: -1.5 times 100. The seven characters used include
    // the blank.
    EXPECT_EQ (CuReadDouble (" -1.5d2x", &used), -150.0);
    EXPECT_EQ (used, 7u);
    EXPECT_EQ (CuReadDouble ("+.5"), 0.5);
    // An e without digits doesn't belong to the number, so only the 2 is used.
    EXPECT_EQ (CuReadDouble ("2e", &used), 2.0);
    EXPECT_EQ (used, 1u);
    EXPECT_EQ (CuReadDouble ("1e+3"), 1000.0);
    EXPECT_EQ (CuReadDouble ("1e999"), HUGE_VAL);
    for (const char* none : {"", "-", ".", "inf", "nan", "e5"})
        EXPECT_FALSE (CuReadDouble (none)) << none;
}

TEST (Sort, isStableAndKeepsAllElementsInAnyOrder)
{
    std::vector<std::pair<int, int>> values;
    std::mt19937 random (1);
    // Only 50 different keys for 1000 elements make many equal ones, and the second number records
    // their first order.
    for (int i = 0; i < 1000; ++i)
        values.emplace_back (random () % 50, i);
    CuStableSort (values.begin (), values.end (), [] (auto& a, auto& b) { return a.first < b.first; });
    // Pairs compare by the second number when the first is equal, so this fails if two equal keys
    // have changed places.
    EXPECT_TRUE (std::is_sorted (values.begin (), values.end ()));

    std::vector<std::string> texts;
    for (int i = 0; i < 1000; ++i)
        texts.push_back (std::to_string (i));
    auto shuffled = texts;
    // This comparison contradicts itself, which std::sort doesn't allow. The order is then
    // worthless, but no element may be lost or doubled.
    CuStableSort (shuffled.begin (), shuffled.end (), [&] (auto&, auto&) { return random () % 2 == 0; });
    std::sort (shuffled.begin (), shuffled.end ());
    std::sort (texts.begin (), texts.end ());
    EXPECT_EQ (shuffled, texts);
}
