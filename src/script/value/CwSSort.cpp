// Sorting lists and tables by the order of their values, and maps by the length of their texts.
//
// An order may contradict itself: "not a number" equals everything, and a script's callback may answer what it likes.
// So the program's own stable sort is used. Texts are first compared by their leading letters, which lie side by side.
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSSortSteps.h"
#include "script/value/CwSTable.h"

#include "base/CuFail.h"
#include "base/CuSort.h"
#include "base/CuStr.h"

#include <algorithm>
#include <array>
#include <functional>
#include <limits>
#include <memory>
#include <numeric>
#include <span>

namespace
{
// Whether values of a type have an order at all: two default values tell.
bool checkSortable (CwSTypeDesc type, std::string_view name)
{
    const bool sortable = [&]
    {
        const CuMsgSuppress quiet;
        return CwSValue::Default (type).Compare (CwSValue::Default (type)).has_value ();
    }();
    return sortable || CuFail (15965,
                               {"Der Basisdatentyp des Containers ([*]) kann nicht zur Sortierung verwendet werden.",
                                "The container's base type ([*]) cannot be used for sorting."},
                               name);
}

// How many letters all texts begin with.
std::size_t commonStart (std::span<const CwSValue> values) noexcept
{
    std::string_view common = values[0].GetString ();
    for (const CwSValue& value : values)
    {
        const std::string_view text = value.GetString ().substr (0, common.size ());
        const auto sameLetter = [] (char a, char b) { return CuWeight (a) == CuWeight (b); };
        common = common.substr (0, std::ranges::mismatch (common, text, sameLetter).in1 - common.begin ());
    }
    return common.size ();
}

// A text by the next sixteen letters that tell it from others: their places in the order of words. They lie side by
// side, so that texts are read in the order of the list, not in that of the words.
struct TextKey
{
    std::uint64_t letters, further;
    CwSValue* value;
};

std::uint64_t lettersOf (std::string_view rest) noexcept
{
    std::uint64_t letters = 0;
    if (rest.size () >= sizeof (letters))
    {
        for (std::size_t i = 0; i < sizeof (letters); ++i)
            letters = letters << 8 | CuWeight (rest[i]);
        return letters;
    }
    for (const char c : rest)
        letters = letters << 8 | CuWeight (c);
    return rest.empty () ? 0 : letters << 8 * (sizeof (letters) - rest.size ());
}

// Stable: by one digit after the other, the last one first. Digits that all keys share cost a look only.
void sortKeys (std::span<TextKey> keys, TextKey* room)
{
    constexpr std::size_t few = 128, digits = 8, values = 256;
    const auto byLetters = [] (const TextKey& a, const TextKey& b) { return a.letters < b.letters; };
    if (keys.size () < few)
        return CuStableSort (keys.begin (), keys.end (), byLetters);
    std::array<std::array<std::uint32_t, values>, digits> counts {};
    for (const TextKey& key : keys)
        for (std::size_t digit = 0; digit < digits; ++digit)
            ++counts[digit][key.letters >> 8 * digit & 0xFF];
    TextKey *from = keys.data (), *to = room;
    for (std::size_t digit = 0; digit < digits; ++digit)
    {
        auto& places = counts[digit];
        if (places[from->letters >> 8 * digit & 0xFF] == keys.size ())
            continue;
        std::exclusive_scan (places.begin (), places.end (), places.begin (), 0u);
        for (const TextKey* key = from; key != from + keys.size (); ++key)
            to[places[key->letters >> 8 * digit & 0xFF]++] = *key;
        std::swap (from, to);
    }
    if (from != keys.data ())
        std::copy_n (from, keys.size (), keys.data ());
}

// Whole numbers and times: equal ones cannot be told apart, so only the numbers are moved.
void sortNumbers (std::span<CwSValue> values, bool ascending)
{
    std::vector<std::int64_t> numbers (values.size ());
    std::ranges::transform (values, numbers.begin (), &CwSValue::GetInteger);
    if (ascending)
        std::ranges::sort (numbers);
    else
        std::ranges::sort (numbers, std::greater ());
    for (std::size_t i = 0; i < values.size (); ++i)
        values[i].PutInteger (numbers[i]);
}

// Texts with the same letters are sorted by the next ones, and so on.
void sortTexts (CwSValueRow& values, bool ascending)
{
    struct Part
    {
        std::size_t begin, end, letter;
    };
    constexpr std::size_t step = sizeof (TextKey::letters);
    const std::uint64_t turned = ascending ? 0 : ~std::uint64_t (0);
    const auto lettersFrom = [&] (const CwSValue& value, std::size_t letter)
    {
        const std::string_view text = value.GetString ();
        return turned ^ lettersOf (text.substr (std::min (letter, text.size ())));
    };
    std::vector<TextKey> keys;
    keys.reserve (values.size ());
    const std::size_t start = commonStart ({values.data (), values.size ()});
    for (CwSValue& value : values)
        keys.push_back ({lettersFrom (value, start), lettersFrom (value, start + step), &value});
    const auto room = std::make_unique_for_overwrite<TextKey[]> (keys.size ());
    std::vector<Part> parts {{0, keys.size (), start}};
    while (!parts.empty ())
    {
        const Part part = parts.back ();
        parts.pop_back ();
        const std::span<TextKey> some (keys.begin () + part.begin, keys.begin () + part.end);
        if (part.letter > start + step)
            for (TextKey& key : some)
                key.letters = lettersFrom (*key.value, part.letter);
        else if (part.letter > start)
            for (TextKey& key : some)
                key.letters = key.further;
        sortKeys (some, room.get ());
        for (std::size_t i = part.begin, end; i < part.end; i = end)
        {
            for (end = i + 1; end < part.end && keys[end].letters == keys[i].letters; ++end)
                ;
            if (end - i > 1 && ((keys[i].letters ^ turned) & 0xFF) != 0) // they go on
                parts.push_back ({i, end, part.letter + step});
        }
    }

    CwSValueRow sorted;
    sorted.Reserve (values.size ());
    for (const TextKey& key : keys)
        sorted.Add (std::move (*key.value));
    values.Swap (sorted);
}
}

bool CwSList::Sort (bool ascending, SortCB* order)
{
    if (!order && !checkSortable (GetElementType (), GetElementType ().GetName ()))
        return false;
    if (Row ().size () < 2)
        return true;
    if (!order)
        switch (GetElementType ().Type ())
        {
        case CwSType::String: sortTexts (values_, ascending); return true;
        case CwSType::Integer:
        case CwSType::Bool:
        case CwSType::Date:
        case CwSType::Time:
        case CwSType::DateTime: sortNumbers (Values (), ascending); return true;
        default: break;
        }

    CwSSortSteps steps (Values (), GetElementType ().Type (), ascending);
    if (order)
        order->Answer (steps);
    while (steps.IsAsking ())
        if (const std::optional<int> result =
                steps.ValueOf (steps.First ()).Compare (steps.ValueOf (steps.Second ())))
            steps.Answer (*result);
        else
            steps.Fail ();
    steps.GiveTo (Values ());
    return !steps.HasFailed ();
}

bool CwSTable::Sort (std::int64_t column, bool ascending)
{
    const std::optional<std::int64_t> code = GetColumnType (column);
    if (!code)
        return false;
    if (rowCount_ < 2)
        return true;
    const CwSType columnType = IsTypeCodeOrVoid (*code) ? static_cast<CwSType> (*code) : CwSType::Void;
    const bool ownType = columnType == GetElementType ().Type ();
    const CwSTypeDesc type = ownType ? GetElementType () : CwSTypeDesc (columnType);
    if (!checkSortable (type, GetContainerKeyword (columnType)))
        return false;

    // What does not convert to the column's type cannot be compared with the rest, and stands behind it.
    const CuMsgSuppress quiet;
    struct Item
    {
        CwSValue key;
        std::int64_t row;
        bool converted;
    };
    std::vector<Item> items;
    items.reserve (rowCount_);
    for (std::int64_t row = 0; row < rowCount_; ++row)
    {
        const CwSValue& cell = Row (row)[column];
        CwSValue key = cell;
        const bool converted = ownType || CwSValue::ConvertToType (ConvParseText, key, type);
        items.push_back ({converted ? std::move (key) : cell, row, converted});
    }
    CuStableSort (items.begin (), items.end (),
                  [&] (const Item& a, const Item& b)
                  {
                      if (a.converted != b.converted)
                          return a.converted;
                      const std::optional<int> result = a.key.Compare (b.key);
                      return result && (ascending ? *result < 0 : *result > 0);
                  });

    std::vector<CwSValue> sorted;
    sorted.reserve (Cells ().size ());
    for (const Item& item : items)
        for (CwSValue& cell : Row (item.row))
            sorted.push_back (std::move (cell));
    cells_.swap (sorted);
    free_ = 0;
    return true;
}

bool CwSMap::SortByValueLen (bool ascending)
{
    if (!CheckTexts ())
        return false;

    std::vector<Place> places;
    places.reserve (count_);
    for (Place place = first_; place != none; place = SkipGaps (place + step_))
        places.push_back (place);
    const auto before = [&] (Place x, Place y)
    {
        const Entry &a = Entries ()[ascending ? x : y], &b = Entries ()[ascending ? y : x];
        const std::string_view aText = a.value.GetString (), bText = b.value.GetString ();
        if (aText.size () != bText.size ())
            return aText.size () < bText.size ();
        if (const int order = CuStrICmp (aText, bText))
            return order < 0;
        const std::optional<int> order = a.key.Compare (b.key);
        return order && *order < 0;
    };
    CuStableSort (places.begin (), places.end (), before);
    if (step_ < 0)
        std::ranges::reverse (places);
    Arrange (places, step_);
    return true;
}
