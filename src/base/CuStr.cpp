#include "base/CuStr.h"

#include <algorithm>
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

bool sameWeights (const char* a, const char* b, std::size_t n) noexcept
{
    for (std::size_t i = sameBytes (a, b, n); i < n; ++i)
        if (CuWeight (a[i]) != CuWeight (b[i]))
            return false;
    return true;
}

template <class Skipped>
std::string_view skip (std::string_view text, Skipped skipped) noexcept
{
    const auto start = std::find_if_not (text.begin (), text.end (), skipped);
    return text.substr (start - text.begin ());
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
    if (from >= text.size () || part.size () > text.size () - from)
        return std::string_view::npos;
    if (part.empty ())
        return from;
    const std::uint8_t first = CuWeight (part[0]);
    const char* const last = text.data () + text.size () - part.size ();
    for (const char* at = text.data () + from; at <= last; ++at)
        if (CuWeight (*at) == first && sameWeights (at + 1, part.data () + 1, part.size () - 1))
            return at - text.data ();
    return std::string_view::npos;
}

std::size_t CuStrIChr (std::string_view text, char c, std::size_t from) noexcept
{
    const char lower = CuToLower (c);
    for (std::size_t i = from; i < text.size (); ++i)
        if (CuToLower (text[i]) == lower)
            return i;
    return std::string_view::npos;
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

bool CuIsGuidText (std::string_view text) noexcept
{
    return text.size () == guidLength && CuStartsWithGuid (text);
}

bool CuStartsWithGuid (std::string_view text) noexcept
{
    return text.size () >= guidLength && text[0] == '{' && text[9] == '-' && text[14] == '-' && text[19] == '-' &&
           text[24] == '-' && text[37] == '}';
}

std::string CuTidyLine (std::string_view text)
{
    while (!text.empty () && (CuIsWhite (text.back ()) || text.back () == '.'))
        text.remove_suffix (1);
    std::string line (text);
    std::replace_if (line.begin (), line.end (), CuIsWhite, ' ');
    return line;
}

std::size_t CuNameHash::operator() (std::string_view name) const noexcept
{
    std::uint64_t hash = name.size ();
    for (std::size_t i = 0; i < name.size (); i += 8)
    {
        std::uint64_t letters = 0;
        for (const char c : name.substr (i, 8))
            letters = letters << 8 | CuWeight (c);
        hash = (hash ^ letters) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    }
    return hash;
}
