// The constants that every script knows.
//
// They are kept without addresses. The host would have to fill those in at every start, in pages that few scripts look
// at; so the records are made for the first script that names a constant. All texts stand in one, behind each other.
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSComputed.h"
#include "script/catalogue/CwSNameIndex.h"

#include <algorithm>
#include <array>
#include <bit>
#include <numeric>

namespace
{
// As the table has them; read only while this is compiled.
struct ListedValue
{
    constexpr ListedValue (std::nullptr_t) noexcept {}
    constexpr ListedValue (bool value) noexcept : type (CwSType::Bool), bits (value) {}
    constexpr ListedValue (std::int64_t value) noexcept : type (CwSType::Integer), bits (value) {}
    constexpr ListedValue (double value) noexcept : type (CwSType::Float), bits (std::bit_cast<std::int64_t> (value))
    {
    }
    constexpr ListedValue (const char* value, CwSType type = CwSType::String) noexcept : type (type), text (value) {}

    CwSType type = CwSType::Void;
    std::int64_t bits = 0;
    std::string_view text;
};
struct ListedConstant
{
    using Compute = decltype (CwSConstDef::compute);

    constexpr ListedConstant (std::string_view name, ListedValue value, std::nullptr_t, std::uint32_t group) noexcept
        : name (name), value (value), group (group)
    {
    }
    constexpr ListedConstant (std::string_view name, ListedValue value, Compute compute, std::uint32_t group) noexcept
        : name (name), value (value), compute (compute), isComputed (true), group (group)
    {
    }

    std::string_view name;
    ListedValue value;
    Compute compute = nullptr;
    bool isComputed = false; // under the sanitizers, only a running program can tell by the address
    std::uint32_t group;
};
constexpr ListedConstant listed[] = {
#include "script/catalogue/constants.inc"
};

constexpr auto texts = []
{
    constexpr auto size = [] (std::size_t sum, const ListedConstant& one)
    { return sum + one.name.size () + one.value.text.size () + 2; };
    std::array<char, std::accumulate (std::begin (listed), std::end (listed), std::size_t (), size)> all {};
    auto end = all.begin ();
    for (const ListedConstant& one : listed)
        for (const std::string_view text : {one.name, one.value.text})
            end = std::ranges::copy (text, end).out + 1;
    return all;
}();

// As the program has them.
struct StoredName
{
    std::uint32_t at;

    constexpr operator std::string_view () const noexcept { return texts.data () + at; }
};
struct StoredConstant
{
    StoredName name; // the text of the value follows
    CwSType type;
    std::uint32_t group;
    std::int64_t bits;
};
constexpr auto stored = []
{
    std::array<StoredConstant, std::size (listed)> all {};
    std::uint32_t at = 0;
    for (std::size_t i = 0; i < all.size (); ++i)
    {
        const ListedConstant& one = listed[i];
        all[i] = {{at}, one.value.type, one.group, one.value.bits};
        at += one.name.size () + one.value.text.size () + 2;
    }
    return all;
}();

constexpr auto computed = []
{
    std::array<std::pair<std::uint32_t, ListedConstant::Compute>,
               std::ranges::count_if (listed, &ListedConstant::isComputed)>
        all {};
    auto next = all.begin ();
    for (std::uint32_t i = 0; i < std::size (listed); ++i)
        if (listed[i].isComputed)
            *next++ = {i, listed[i].compute};
    return all;
}();

CwSFixedValue valueOf (const StoredConstant& constant)
{
    switch (constant.type)
    {
    case CwSType::Void: return nullptr;
    case CwSType::Bool: return constant.bits != 0;
    case CwSType::Integer: return constant.bits;
    case CwSType::Float: return std::bit_cast<double> (constant.bits);
    default: break;
    }
    const std::string_view name = constant.name;
    return {name.data () + name.size () + 1, constant.type};
}

std::vector<CwSConstDef> makeConstants ()
{
    std::vector<CwSConstDef> all;
    all.reserve (stored.size ());
    for (const StoredConstant& one : stored)
        all.push_back ({std::string_view (one.name).data (), valueOf (one), nullptr, one.group});
    for (const auto& [place, compute] : computed)
        all[place].compute = compute;
    return all;
}
}

std::span<const CwSConstDef> BuiltinConstants () noexcept
{
    static const std::vector<CwSConstDef>& all = *new std::vector<CwSConstDef> (makeConstants ());
    return all;
}

const CwSConstDef* FindBuiltinConstant (std::string_view name)
{
    static constexpr CwSNameIndex<StoredConstant, stored.size ()> index (stored);
    const StoredConstant* const found = index.Find (name);
    return found ? &BuiltinConstants ()[found - stored.data ()] : nullptr;
}
