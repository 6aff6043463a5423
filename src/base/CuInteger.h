// Whole numbers in texts: the one reader of them.
//
// White space and a sign may stand in front. Base 0 takes "0x" as hexadecimal and everything else as decimal: a leading
// zero has no meaning. What is too large becomes the largest value.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

// `used` tells how much was read, 0 where no number stands; the value is 0 then.
std::int64_t CuStrToSInt64 (std::string_view text, std::size_t* used = nullptr, int base = 10);

// "-1" is the largest value, as the bits say.
std::uint64_t CuStrToInt64 (std::string_view text, std::size_t* used = nullptr, int base = 10);

// For texts that hold a number and nothing else. Anything behind it is reported and sets `failed`, which is never
// cleared, so that several numbers can be read before it is looked at. An empty text is 0.
std::int64_t CuParseInt64 (std::string_view text, bool& failed, int base = 10);
std::uint64_t CuParseUInt64 (std::string_view text, bool& failed, int base = 10);

// As the C library reads numbers: with base 0 a leading zero means octal.
std::uint32_t CuParseUInt (std::string_view text, bool& failed, int base = 10);
