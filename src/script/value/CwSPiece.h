// Parts of texts as values, and texts taken eight characters at a time.
//
// Most texts that scripts cut out of others are short, and those of one character exist already.
#pragma once

#include "script/value/CwSValue.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

// A value that lives for ever, and costs nothing to copy.
const CwSValue& CwSLetter (char c);

inline CwSValue CwSPieceOf (std::string_view text)
{
    if (text.size () == 1)
        return CwSLetter (text[0]);
    return text.empty () ? CwSValue::String ({}) : CwSValue (CwSText::NewPiece (text));
}

// From one place of a text to another, neither behind its end. A letter that code page 1252 lacks takes several bytes:
// a cut within it goes behind it, so that it stays whole and the pieces of a text make up the text.
std::string_view CwSCut (std::string_view text, std::size_t from, std::size_t to) noexcept;

// Up to eight characters as a number, the first one in the lowest bits.
inline std::uint64_t CwSWordOf (const char* start, std::size_t length) noexcept
{
    const auto read = [start] (auto word, std::size_t from)
    {
        std::memcpy (&word, start + from, sizeof (word));
        return std::uint64_t (word) << 8 * from;
    };
    if (length >= 8)
        return read (std::uint64_t (), 0);
    if (length >= 4)
        return read (std::uint32_t (), 0) | read (std::uint32_t (), length - 4);
    return length == 0
               ? 0
               : read (std::uint8_t (), 0) | read (std::uint8_t (), length / 2) | read (std::uint8_t (), length - 1);
}

// Whether such a letter may be near enough to a place for that to matter. Nearly all texts have no byte beyond ASCII
// there: the last eight are looked at together, of which some may stand in the head of the text.
inline bool CwSIsNearOther (const CwSText& text, std::size_t at) noexcept
{
    constexpr std::uint64_t ones = 0x0101010101010101, highest = ones * 0x80;
    if (at >= text.Length ())
        return false;
    std::uint64_t word;
    std::memcpy (&word, text.Data () + at - 7, sizeof (word));
    if (!(word & highest))
        return false;
    word ^= ones * 0x8F; // 0 where a code begins
    return (word - ones) & ~word & highest;
}

// With regard to case.
inline bool CwSIsSameText (const CwSText& a, const CwSText& b) noexcept
{
    const std::size_t length = a.Length ();
    if (&a == &b || length != b.Length ())
        return &a == &b;
    std::size_t i = 0;
    for (; i + 8 < length; i += 8)
        if (CwSWordOf (a.Data () + i, 8) != CwSWordOf (b.Data () + i, 8))
            return false;
    return CwSWordOf (a.Data () + i, length - i) == CwSWordOf (b.Data () + i, length - i);
}
