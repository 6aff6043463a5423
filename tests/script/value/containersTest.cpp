/*
 * Checks the script containers for lists, maps, arrays, tables and structs through their C++
 * interface. Values are built from a type code and a text with fields separated by |, changed
 * through the reference that Get hands out, and turned back into such a text for comparison.
 * Refused operations leave messages, which takeMessages hands over and clears, the latest first.
 * They have to be taken before the next exact comparison, or they would turn up in it. The map
 * cases also change a map while it is walked and pin down which entries the walk still meets.
 */
#include "values.h"

#include "script/value/CwSArray.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSSortSteps.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSTable.h"

#include <algorithm>
#include <deque>

namespace
{
const CwSValue one = CwSValue::Integer (1);

TEST (List, TakesValuesAndWholeLists)
{
    CwSValue value = valueOf ("LiF", "1|2");
    CwSList& list = value.Get<CwSList> ();
    // Add returns the zero-based index of the first element it added, so a third element yields 2.
    // Adding the list to itself yields 3 and may take only the three elements present at the
    // start, or it would chase its own growth.
    EXPECT_EQ (list.Add (CwSValue::Integer (3)), 2);
    EXPECT_EQ (list.Add (value), 3); // itself
    EXPECT_EQ (textOf (value), "1|2|3|1|2|3");
    // An empty list adds nothing and yields 0 here, although the list already has six elements; it
    // leaves no message.
    EXPECT_EQ (list.Add (CwSValue::Default (typeOf ("LiF"))), 0);
    // The second argument is the index where the search starts: the 1 at index 0 is skipped and
    // the one at index 3 is found. A start beyond the end gives -1 and no message.
    EXPECT_EQ (list.Find (one, 1), 3);
    EXPECT_EQ (list.Find (one, 9), -1);
    EXPECT_EQ (takeMessages (), "");

    // Integers were taken above, but texts are not converted for this list, even if they look like
    // numbers, neither alone nor inside a list.
    EXPECT_FALSE (list.Add (CwSValue::String ("4")));
    EXPECT_FALSE (list.Add (valueOf ("LiS", "5")));
    EXPECT_TRUE (takeMessages ().starts_with ("Couldn't add des 1. element to the list:\n"));
    // An index equal to the count, here 6, appends. With seven elements 8 lies beyond that. Remove
    // names -1 as 0 because its message counts from 1, and as the later failure it comes first.
    EXPECT_TRUE (list.InsertAt (6, one));
    EXPECT_FALSE (list.InsertAt (8, one));
    EXPECT_FALSE (list.Remove (-1));
    EXPECT_EQ (takeMessages (), "List index 0 is out of bounds.\nList index 8 is out of bounds.");
}

TEST (List, GrowsAndShrinksAtItsStart)
{
    // The const covers the value but not the list in it: Get still gives a reference through which
    // elements can be changed.
    const CwSValue value = CwSValue::Default (typeOf ("LiI"));
    CwSList& list = value.Get<CwSList> ();
    std::deque<std::int64_t> expected;
    // In each 1000 rounds 400 add an element; the other 600 remove one each and add one in ten.
    // The list is therefore empty after about 445 of them, which covers removal down to nothing
    // and a fresh start. The last 400 rounds only add, so 400 elements are left for the checks
    // below.
    for (int i = 0; i < 3400; ++i)
    {
        // Fills the list from both ends, then works it off from the start.
        const bool grows = i % 1000 < 400;
        if (!grows && !expected.empty ())
        {
            EXPECT_TRUE (list.Remove (0));
            expected.pop_front ();
        }
        if (grows || i % 10 == 0)
        {
            // Two of three elements go in front, where room has to be made at the start; each
            // third one is appended by using the count as index.
            EXPECT_TRUE (list.InsertAt (i % 3 ? 0 : list.GetCount (), CwSValue::Integer (i)));
            i % 3 ? expected.push_front (i) : expected.push_back (i);
        }
        // Stops at the first difference, since the rounds after it would build on a wrong list.
        ASSERT_TRUE (std::ranges::equal (list.Values (), expected, {}, &CwSValue::GetInteger));
    }
    // The 1 is smaller than the values left, 3000 to 3399. Sorting puts it first and shifts the
    // largest to index 400, which is expected.size ().
    EXPECT_TRUE (list.InsertAt (0, one));
    EXPECT_TRUE (list.Sort (true));
    std::ranges::sort (expected);
    EXPECT_EQ (list.GetCount (), expected.size () + 1);
    EXPECT_EQ (list.Find (CwSValue::Integer (expected.back ()), 0), expected.size ());
}

TEST (List, KeepsOneGroup)
{
    // The separator "-" cuts the list into groups counted from 0, and the separators themselves
    // go. Group 3 does not exist, which empties the list but is no failure.
    constexpr std::pair<int, const char*> cases[] {{0, "a"}, {1, "b|c"}, {2, "d"}, {3, ""}};
    for (const auto& [group, kept] : cases)
    {
        const CwSValue list = valueOf ("LiS", "a|-|b|c|-|d");
        EXPECT_TRUE (list.Get<CwSList> ().Filter (group, CwSValue::String ("-")));
        EXPECT_EQ (textOf (list), kept);
    }
}

TEST (List, SortsByTypeOrByCallback)
{
    const auto sorted = [] (const char* code, const char* text, bool ascending)
    {
        const CwSValue list = valueOf (code, text);
        EXPECT_TRUE (list.Get<CwSList> ().Sort (ascending));
        return textOf (list);
    };
    // Case does not count: by bytes "Word 10a" would come before "a". The umlaut sorts next to its
    // base letter instead of behind all of ASCII.
    EXPECT_EQ (sorted ("LiS", "word 10b|word|Word 10a|ä|a", true), "a|ä|word|Word 10a|word 10b");
    EXPECT_EQ (sorted ("LiS", "settings-b|settings-a|a", true), "a|settings-a|settings-b");
    EXPECT_EQ (sorted ("LiS", "b|A|c", false), "c|b|A");
    // Integers are ordered by value; as texts 10 would come before 9.
    EXPECT_EQ (sorted ("LiI", "10|9|-1", true), "-1|9|10");

    // An order that fails once and else contradicts itself loses no element.
    struct Odd : CwSList::SortCB
    {
        // The sort hands its comparisons over as steps, and the loop answers until no more are
        // asked. The third one fails; the others get -1, which claims the same order for whatever
        // pair is asked.
        void Answer (CwSSortSteps& steps) override
        {
            while (steps.IsAsking ())
                ++calls == 3 ? steps.Fail () : steps.Answer (-1);
        }
        int calls = 0;
    } odd;
    const CwSValue list = valueOf ("LiI", "1|2|3|4|5|6|7|8|9|10|11|12|13|14|15");
    // After a failed sort the order of the elements is open. Sorting again by type makes the
    // content comparable, so that a lost or doubled element would show.
    EXPECT_FALSE (list.Get<CwSList> ().Sort (true, &odd));
    EXPECT_TRUE (list.Get<CwSList> ().Sort (true));
    EXPECT_EQ (textOf (list), "1|2|3|4|5|6|7|8|9|10|11|12|13|14|15");
}

TEST (Map, FindsKeysInEverySize)
{
    for (const char* code : {"MaSI", "MaII", "MaVI", "MaAI", "MaFI"})
    {
        SCOPED_TRACE (code);
        const CwSValue value = CwSValue::Default (typeOf (code));
        CwSMap& map = value.Get<CwSMap> ();
        // Makes a key of the map's own key type by parsing the number's text, so that one loop
        // serves all five type codes.
        const auto key = [&] (int number)
        {
            CwSValue text = CwSValue::String (std::to_string (number));
            const CwSTypeDesc type = map.GetKeyType ();
            CwSValue::ConvertToType (ConvParseText, text, type);
            return text;
        };
        for (int i = 0; i < 500; ++i)
            EXPECT_TRUE (map.Set (key (i), CwSValue::Integer (i)));
        for (int i = 0; i < 500; i += 2)
            EXPECT_TRUE (map.Remove (key (i)));
        for (int i = 0; i < 500; i += 4)
            EXPECT_TRUE (map.Set (key (i), CwSValue::Integer (-i)));
        // Of 500 keys the 250 even ones were removed, and 125 of these, the multiples of 4, were
        // set again: 250 + 125 = 375.
        EXPECT_EQ (map.GetCount (), 375);
        for (int i = 0; i < 500; ++i)
        {
            // Keys such as 2 are gone and count as right here; the number of entries was settled
            // above. The negative values of the keys set again are compared without their sign.
            const CwSValue* const found = map.Find (key (i));
            EXPECT_EQ (found ? std::abs (found->GetInteger ()) : i, i);
        }
        // Key 0 was removed and set again, which moved it behind the others, so 1 is now the first
        // entry.
        EXPECT_EQ (textOf (map.begin ()->key), code == std::string_view ("MaVI") ? "1.0.0.0" : "1");
    }
}

TEST (Map, OfAnyTakesTheTypeOfItsFirstKey)
{
    const CwSValue value = CwSValue::Default (typeOf ("MaAI"));
    CwSMap& map = value.Get<CwSMap> ();
    for (int i = 0; i < 20; ++i)
        EXPECT_TRUE (map.Set (CwSValue::Integer (i), one));
    // The integer keys have fixed the key type, so a text is refused. Once the last of them is
    // removed, the map is free to take texts.
    EXPECT_FALSE (map.Set (CwSValue::String ("a"), one));
    EXPECT_NE (takeMessages (), "");
    for (int i = 0; i < 20; ++i)
        EXPECT_TRUE (map.Remove (CwSValue::Integer (i)));

    for (const char* key : {"a", "b", "A"})
        EXPECT_TRUE (map.Set (CwSValue::String (key), one));
    // "A" finds the entry of "a": no third entry appears, and the first spelling stays.
    EXPECT_EQ (textOf (value), "a|1|b|1");
    EXPECT_TRUE (map.Remove (CwSValue::String ("a")));
    EXPECT_EQ (textOf (value), "b|1");
}

TEST (Map, KeepsItsOrder)
{
    const CwSValue value = valueOf ("MaSI", "b|1|a|2");
    CwSMap& map = value.Get<CwSMap> ();
    map.Set (CwSValue::String ("B"), one);
    map.Set (CwSValue::String ("c"), one);
    EXPECT_EQ (textOf (value), "b|1|a|2|c|1");
    // From here on new entries go in front instead of to the end, the latest first; those already
    // there keep their order.
    EXPECT_TRUE (map.FastAccess (100));
    map.Set (CwSValue::String ("d"), one);
    map.Set (CwSValue::String ("e"), one);
    EXPECT_EQ (textOf (value), "e|1|d|1|b|1|a|2|c|1");

    constexpr std::pair<CwSMap::AddMode, const char*> modes[] {{CwSMap::AddMode::Keep, "a|1|b|2|c|9"},
                                                               {CwSMap::AddMode::Replace, "a|9|b|2|c|9"},
                                                               {CwSMap::AddMode::ReplaceAtEnd, "b|2|a|9|c|9"}};
    for (const auto& [mode, result] : modes)
    {
        const CwSValue target = valueOf ("MaSI", "a|1|b|2");
        // Both maps hold "a". Keep leaves its 1, Replace writes 9 in its place, and ReplaceAtEnd
        // also moves it behind "b". The new "c" is appended in each mode.
        EXPECT_TRUE (target.Get<CwSMap> ().AddMap (valueOf ("MaSI", "a|9|c|9").Get<CwSMap> (), mode));
        EXPECT_EQ (textOf (target), result);
    }

    const CwSValue texts = valueOf ("MaSS", "x|a|y|ccc|z|bb");
    EXPECT_TRUE (texts.Get<CwSMap> ().SortByValueLen (false));
    EXPECT_EQ (textOf (texts), "y|ccc|z|bb|x|a");
}

TEST (Map, MayChangeWhileItIsWalked)
{
    const CwSValue value = valueOf ("MaSI", "a|1|b|2|c|3|d|4");
    CwSMap& map = value.Get<CwSMap> ();
    std::string seen;
    {
        CwSMap::Walk walk (map);
        while (const CwSMap::Entry* const entry = walk.Next ())
        {
            // Copied because the key is still compared after its entry has been removed.
            const CwSValue key = entry->key;
            seen += key.GetString ();
            map.Remove (key);
            if (key.GetString () == "a")
            {
                // "b" goes before the walk gets there and must not be seen. The added "e" would
                // come last, but Clear takes it away while the walk is at "d".
                map.Remove (CwSValue::String ("b"));
                map.Set (CwSValue::String ("e"), one);
            }
            if (key.GetString () == "d")
                map.Clear ();
        }
    }
    EXPECT_EQ (seen, "acd");
    EXPECT_EQ (map.GetCount (), 0);
    map.Set (CwSValue::String ("f"), one);
    EXPECT_EQ (textOf (value), "f|1");
}

// Most entries go during the walk, so that those left move together; new ones come all the time.
TEST (Map, KeepsWalksWhereTheyAreWhenItCloses)
{
    for (const int buckets : {0, 100})
    {
        SCOPED_TRACE (buckets);
        const CwSValue value = CwSValue::Default (typeOf ("MaII"));
        CwSMap& map = value.Get<CwSMap> ();
        // With 0 new entries are appended and the walk runs from 0 upwards; with 100 they go in
        // front and it starts at 99.
        EXPECT_TRUE (map.FastAccess (buckets));
        for (int i = 0; i < 100; ++i)
            EXPECT_TRUE (map.Set (CwSValue::Integer (i), one));
        std::vector<std::int64_t> seen, expected;
        CwSMap::Walk walk (map);
        while (const CwSMap::Entry* const entry = walk.Next ())
        {
            const std::int64_t key = entry->key.GetInteger ();
            seen.push_back (key);
            if (key >= 100)
                continue;
            // Removes the current key and four on either side, so the walk goes on five keys
            // further. Keys that are not there, such as -4, still give true.
            for (std::int64_t near = key - 4; near < key + 5; ++near)
                EXPECT_TRUE (map.Remove (CwSValue::Integer (near)));
            EXPECT_TRUE (map.Set (CwSValue::Integer (1000 + key), one));
        }
        for (int i = 0; i < 100; i += 5)
            expected.push_back (buckets ? 99 - i : i);
        for (int i = 0; i < 100 && !buckets; i += 5) // what comes in front is behind the walk
            expected.push_back (1000 + i);
        EXPECT_EQ (seen, expected);
        EXPECT_EQ (map.GetCount (), 20);
        EXPECT_EQ (map.begin ()->key.GetInteger (), buckets ? 1004 : 1000);
    }
}

TEST (Array, ChecksItsIndexes)
{
    const CwSValue value = CwSValue::Default (typeOf ("Ar3,4I"));
    const CwSArray& array = value.Get<CwSArray> ();
    // The offset counts the last dimension fastest: 2 * 4 + 3 = 11, the last of 12 elements.
    EXPECT_EQ (array.CheckIndices (2, 3), 11);
    EXPECT_FALSE (array.CheckIndices (3));
    EXPECT_EQ (takeMessages (), "Index 4 of dimension 1 exceeds the upper bound 3.");
    EXPECT_FALSE (array.CheckIndices (0, 0, 1));
    EXPECT_EQ (takeMessages (), "Invalid index; array has only 2 dimensions.");
    // Messages name the index plus 1 as an unsigned 32-bit number, so -2 becomes -1 and appears as
    // 4294967295.
    EXPECT_FALSE (array.CheckIndices (-2));
    EXPECT_EQ (takeMessages (), "Index 4294967295 of dimension 1 exceeds the upper bound 3.");
}

TEST (Array, TakesSmallerOnes)
{
    const CwSValue large = valueOf ("Ar5I", "1|2|3|4|5"), small = valueOf ("Ar2I", "8|9");
    EXPECT_FALSE (small.Get<CwSArray> ().CopyFrom (large.Get<CwSArray> ()));
    EXPECT_EQ (takeMessages (),
               "An array with 5 elements cannot be copied into a smaller array with just 2 elements.");
    // The elements beyond the smaller array are reset to 0 instead of keeping 3, 4 and 5. That 8
    // and 9 arrive also shows that the refused copy left the small array alone.
    EXPECT_TRUE (large.Get<CwSArray> ().CopyFrom (small.Get<CwSArray> ()));
    EXPECT_EQ (textOf (large), "8|9|0|0|0");
}

TEST (Table, KeepsRowsOfOneLength)
{
    // The text starts with the column count, followed by two fields for each column, here six
    // empty ones, and then the cells row by row.
    CwSValue value = valueOf ("Ta3S", "3|||||||10|b|c|9|e|f|100|h|i"), narrow;
    CwSTable& table = value.Get<CwSTable> ();
    const std::vector<CwSValue> cells (4, CwSValue::String ("x"));
    // A row may be shorter than the table is wide, but not longer. The result is the index of the
    // new row.
    EXPECT_EQ (table.InsertRow (1, std::span (cells).first (2)), 1);
    EXPECT_FALSE (table.AddRow (cells));
    EXPECT_EQ (takeMessages (), "Table has 3 columns only; a row with 4 columns cannot be added.");
    EXPECT_TRUE (table.RemoveRow (1));
    EXPECT_FALSE (table.RemoveRow (3));
    EXPECT_EQ (table.GetCellAddress (0, 3), nullptr);
    EXPECT_EQ (takeMessages (),
               "Column index 4 into the table is out of bounds.\nRow index 4 into the table is out of bounds.");

    // As texts the first column sorts 10, 100, 9. With column type 2 it sorts by number: 9, 10,
    // 100.
    EXPECT_TRUE (table.Sort (0, true));
    EXPECT_EQ (table.PlainString ("/", ""), "10bc/100hi/9ef");
    EXPECT_TRUE (table.SetColumnType (0, 2));
    EXPECT_TRUE (table.Sort (0, true));
    EXPECT_EQ (table.PlainString ("/", ""), "9ef/10bc/100hi");
    // Only the first column goes into the narrow table, together with its type 2, which is the
    // third field of the text.
    EXPECT_TRUE (table.AdjustColumnCount (1, narrow));
    EXPECT_EQ (textOf (narrow), "1||2|9|10|100");

    const CwSValue empty = CwSValue::Default (CwSTypeDesc::InitTable (CwSType::String, 0));
    // A table without columns takes an empty row but has no cell to give. The messages are dropped
    // so that they don't reach a later comparison.
    EXPECT_TRUE (empty.Get<CwSTable> ().AddRow ({}));
    EXPECT_EQ (empty.Get<CwSTable> ().GetCellAddress (0, 0), nullptr);
    takeMessages ();
}

TEST (Struct, AnswersToShortNames)
{
    const CwSValue value = valueOf ("UInfo.2.sFile.S.size.I", "Info|S|sFile|a|I|size|3");
    CwSStruct& structure = value.Get<CwSStruct> ();
    // Case does not count, and the leading "s" of "sFile" may be left out. In "size" it belongs to
    // the name, so "ize" finds nothing.
    for (const char* name : {"sFile", "SFILE", "file"})
        EXPECT_EQ (structure.GetMemberAddress (name), &structure.Values ()[0]);
    EXPECT_EQ (structure.GetMemberAddress ("ize"), nullptr);

    EXPECT_TRUE (structure.SetMember ("File", CwSValue::String ("b")));
    // The short name works for writing too, but an integer is not converted to the text the member
    // requires.
    EXPECT_FALSE (structure.SetMember ("File", one));
    EXPECT_EQ (takeMessages (),
               "Could not set the struct's element \"File\" to a value of type \"INTEGER\", because the "
               "element is of type \"STRING\".");
    EXPECT_FALSE (structure.CopyFrom (valueOf ("UOther.1.iX.I", "Other|I|iX|1").Get<CwSStruct> ()));
    EXPECT_EQ (takeMessages (), "A struct of type \"Other\" cannot be copied into a struct of type \"Info\".");
}
}
