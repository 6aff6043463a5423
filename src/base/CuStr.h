// Comparing and searching texts as people do: without regard to case, umlauts beside their letters.
//
// Two texts are equal here exactly when their folded hashes can be equal, so that maps and name lists may use either.
#pragma once

#include "base/CuChars.h"

#include <cstddef>
#include <string>
#include <string_view>

// Less than, equal to or greater than 0, as the first text stands before, beside or behind the second.
int CuStrICmp (std::string_view a, std::string_view b) noexcept;

// The same, looking at the first `n` characters only.
int CuStrNICmp (std::string_view a, std::string_view b, std::size_t n) noexcept;

bool CuStrIEqual (std::string_view a, std::string_view b) noexcept;
bool CuStartsWith (std::string_view text, std::string_view start) noexcept;
bool CuEndsWith (std::string_view text, std::string_view end) noexcept;

// The place of the first occurrence at or behind `from`, or npos. An empty part stands at once in a text that is not
// empty. Letters that code page 1252 lacks stand there with their numbers: those are passed over.
std::size_t CuStrIStr (std::string_view text, std::string_view part, std::size_t from = 0) noexcept;
std::size_t CuStrStr (std::string_view text, std::string_view part, std::size_t from = 0) noexcept; // with its case

// In bytes of any kind. Made for many of them, whatever the part begins with.
std::size_t CuFindBytes (std::string_view bytes, std::string_view part) noexcept;

std::string_view CuSkipWhite (std::string_view text) noexcept;
std::string_view CuSkipBlanks (std::string_view text) noexcept;
std::string_view CuTrimRight (std::string_view text) noexcept;
std::string_view CuTrim (std::string_view text) noexcept;

// "http://", "https://" or "file://" at the start.
bool CuIsUrl (std::string_view text) noexcept;

// Digits with an optional sign, white space around either.
bool CuIsInteger (std::string_view text) noexcept;

// An identifier in its text form, {xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx}, perhaps with more behind it. Only the
// punctuation is looked at.
bool CuStartsWithGuid (std::string_view text) noexcept;

// Hash and equality for containers keyed by names.
struct CuNameHash
{
    using is_transparent = void;
    std::size_t operator() (std::string_view name) const noexcept;
};

struct CuNameEqual
{
    using is_transparent = void;
    bool operator() (std::string_view a, std::string_view b) const noexcept { return CuStrIEqual (a, b); }
};

struct CuNameLess
{
    using is_transparent = void;
    bool operator() (std::string_view a, std::string_view b) const noexcept { return CuStrICmp (a, b) < 0; }
};
