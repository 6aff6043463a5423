#include "base/CuStr.h"

#include "base/CuNameHash.h"
#include "platform/names.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

namespace
{
constexpr std::size_t guidLength = 38;

// A place up to which both are the same byte for byte, so that a comparison needs the table only behind it.
std::size_t sameBytes (const char* a, const char* b, std::size_t n) noexcept
{
    std::size_t i = 0;
    for (std::uint64_t x, y; i + sizeof (x) <= n; i += sizeof (x))
    {
        std::memcpy (&x, a + i, sizeof (x));
        std::memcpy (&y, b + i, sizeof (y));
        if (x != y)
            return i + std::countr_zero (x ^ y) / 8;
    }
    return i;
}

bool isEqual (const char* a, const char* b, std::size_t n) noexcept
{
    return std::memcmp (a, b, n) == 0;
}

using Weights = std::array<std::uint8_t, 256>;

template <const Weights& weights = CuCharTables::weights>
bool sameWeights (const char* a, const char* b, std::size_t n) noexcept
{
    const auto weightOf = [] (char c) { return weights[static_cast<unsigned char> (c)]; };
    for (std::size_t i = sameBytes (a, b, n); i < n; ++i)
        if (weightOf (a[i]) != weightOf (b[i]))
            return false;
    return true;
}

// What a search takes for the same character. The old codes of the umlauts are quotation marks and other languages'
// letters as well: whoever replaces a closing quotation mark must not lose a trade mark sign.
constexpr Weights searchWeights = []
{
    Weights weights = CuCharTables::weights;
    weights[0x81] = 253, weights[0x84] = 254, weights[0x94] = 255; // no other character has these
    return weights;
}();

// The characters of each weight, two at most; the first one again where there is only one.
constexpr auto charactersOfWeight = []
{
    std::array<std::array<std::uint8_t, 2>, 256> characters {};
    std::array<std::size_t, 256> counts {};
    for (int code = 255; code >= 0; --code)
    {
        const std::uint8_t weight = searchWeights[code];
        if (counts[weight]++ == 0)
            characters[weight].fill (code);
        else
            characters[weight][counts[weight] - 1] = code;
    }
    return characters;
}();

// Sixteen characters at once; the compiler knows what to make of them.
using Block = std::uint8_t __attribute__ ((vector_size (16)));

Block blockAt (const char* at) noexcept
{
    Block block;
    std::memcpy (&block, at, sizeof (block));
    return block;
}

// Four bits for each of the places that are marked in a block, in their order.
std::uint64_t bitsOf (Block places) noexcept
{
    using Pairs = std::uint16_t __attribute__ ((vector_size (16)));
    using Bytes = std::uint8_t __attribute__ ((vector_size (8)));
    return std::bit_cast<std::uint64_t> (__builtin_convertvector(std::bit_cast<Pairs> (places) >> 4, Bytes));
}

// The places in a block that hold one character.
class Places
{
public:
    explicit Places (char c) noexcept : wanted_ (Block {} + static_cast<std::uint8_t> (c)) {}
    Block operator() (const char* at) const noexcept { return Block (blockAt (at) == wanted_); }

private:
    Block wanted_;
};

// The same for all characters of its weight.
class PlacesOfWeight
{
public:
    explicit PlacesOfWeight (char c) noexcept
    {
        for (std::size_t i = 0; i < wanted_.size (); ++i)
            wanted_[i] = Block {} + charactersOfWeight[searchWeights[static_cast<unsigned char> (c)]][i];
    }
    Block operator() (const char* at) const noexcept
    {
        const Block block = blockAt (at);
        return Block ((block == wanted_[0]) | (block == wanted_[1]));
    }

private:
    std::array<Block, 2> wanted_;
};

template <class Skipped>
std::string_view skip (std::string_view text, Skipped skipped) noexcept
{
    const auto start = std::find_if_not (text.begin (), text.end (), skipped);
    return text.substr (start - text.begin ());
}

// Looks at the first and the last character of the part only, for many places at once, before it compares the rest.
template <class FoundPlaces, bool isSame (const char*, const char*, std::size_t) noexcept>
std::size_t findPart (std::string_view text, std::string_view part, std::size_t from) noexcept
{
    if (from >= text.size () || part.size () > text.size () - from)
        return std::string_view::npos;
    if (part.empty ())
        return from;
    const std::size_t behind = part.size () - 1;
    const FoundPlaces first (part[0]), last (part[behind]);
    const auto both = [&] (const char* at) { return first (at) & last (at + behind); };
    constexpr std::ptrdiff_t size = sizeof (Block), many = 4 * size;
    const char* at = text.data () + from;
    const char* const end = text.data () + text.size () - behind;
    if (end - at < size)
    {
        for (; at < end; ++at)
            if (isSame (at, part.data (), part.size ()))
                return at - text.data ();
        return std::string_view::npos;
    }
    for (const char* since = at;; at += size)
    {
        if (at - since >= many) // without a hit: the next one may be far away
        {
            while (end - at >= many &&
                   bitsOf (both (at) | both (at + size) | both (at + 2 * size) | both (at + 3 * size)) == 0)
                at += many;
            since = at;
        }
        if (end - at < size)
        {
            if (at >= end)
                return std::string_view::npos;
            at = end - size; // some places once more
        }
        for (std::uint64_t hits = bitsOf (both (at)); hits != 0;)
        {
            const int place = std::countr_zero (hits) / 4;
            if (isSame (at + place, part.data (), part.size ()))
                return at + place - text.data ();
            hits &= ~(std::uint64_t (0xF) << 4 * place);
        }
    }
}

std::size_t findAnyCase (std::string_view text, std::string_view part, std::size_t from) noexcept
{
    return findPart<PlacesOfWeight, sameWeights<searchWeights>> (text, part, from);
}

// Letters that code page 1252 lacks stand in a text with their numbers, in which nobody looks for digits.
bool mayBeInNumber (std::string_view part) noexcept
{
    const char first = part.empty () ? ' ' : CuToUpper (part[0]);
    return CuIsDigit (first) || (first >= 'A' && first <= 'F');
}

[[gnu::noinline]] std::size_t findOutsideNumbers (std::string_view text, std::string_view part, std::size_t from,
                                                  auto find) noexcept
{
    std::size_t at = find (text, part, from);
    while (at != text.npos && platform::isInsideEncoded (text, at))
        at = find (text, part, at + 1);
    return at;
}
}

int CuStrICmp (std::string_view a, std::string_view b) noexcept
{
    const std::size_t common = std::min (a.size (), b.size ());
    for (std::size_t i = sameBytes (a.data (), b.data (), common); i < common; ++i)
        if (const int difference = CuWeight (a[i]) - CuWeight (b[i]))
            return difference < 0 ? -1 : 1;
    return a.size () == b.size () ? 0 : a.size () < b.size () ? -1 : 1;
}

int CuStrNICmp (std::string_view a, std::string_view b, std::size_t n) noexcept
{
    return CuStrICmp (a.substr (0, n), b.substr (0, n));
}

bool CuStrIEqual (std::string_view a, std::string_view b) noexcept
{
    return a.size () == b.size () && sameWeights (a.data (), b.data (), a.size ());
}

bool CuStartsWith (std::string_view text, std::string_view start) noexcept
{
    return text.size () >= start.size () && sameWeights (text.data (), start.data (), start.size ());
}

bool CuEndsWith (std::string_view text, std::string_view end) noexcept
{
    return text.size () >= end.size () &&
           sameWeights (text.data () + text.size () - end.size (), end.data (), end.size ());
}

std::size_t CuStrIStr (std::string_view text, std::string_view part, std::size_t from) noexcept
{
    return mayBeInNumber (part) ? findOutsideNumbers (text, part, from, findAnyCase) : findAnyCase (text, part, from);
}

std::size_t CuStrStr (std::string_view text, std::string_view part, std::size_t from) noexcept
{
    const auto find = [] (std::string_view all, std::string_view wanted, std::size_t at)
    { return all.find (wanted, at); };
    return mayBeInNumber (part) ? findOutsideNumbers (text, part, from, find) : find (text, part, from);
}

std::size_t CuFindBytes (std::string_view bytes, std::string_view part) noexcept
{
    constexpr std::size_t fewBytes = 64;
    if (part.size () < 2 || bytes.size () < fewBytes) // the library begins faster
        return bytes.find (part);
    return findPart<Places, isEqual> (bytes, part, 0);
}

std::string_view CuSkipWhite (std::string_view text) noexcept
{
    return skip (text, CuIsWhite);
}

std::string_view CuSkipBlanks (std::string_view text) noexcept
{
    return skip (text, CuIsBlank);
}

std::string_view CuTrimRight (std::string_view text) noexcept
{
    while (!text.empty () && CuIsWhite (text.back ()))
        text.remove_suffix (1);
    return text;
}

std::string_view CuTrim (std::string_view text) noexcept
{
    return CuTrimRight (CuSkipWhite (text));
}

bool CuIsUrl (std::string_view text) noexcept
{
    return CuStartsWith (text, "http://") || CuStartsWith (text, "https://") || CuStartsWith (text, "file://");
}

bool CuIsInteger (std::string_view text) noexcept
{
    text = CuTrim (text);
    if (!text.empty () && (text[0] == '+' || text[0] == '-'))
        text = CuSkipWhite (text.substr (1));
    return !text.empty () && std::all_of (text.begin (), text.end (), CuIsDigit);
}

bool CuStartsWithGuid (std::string_view text) noexcept
{
    return text.size () >= guidLength && text[0] == '{' && text[9] == '-' && text[14] == '-' && text[19] == '-' &&
           text[24] == '-' && text[37] == '}';
}

std::size_t CuNameHash::operator() (std::string_view name) const noexcept
{
    return CuHashName (name);
}
