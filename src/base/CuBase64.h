// Base64, in the standard alphabet and without line breaks.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

std::string CuBase64Encode (std::string_view bytes);

// The same for a caller that has the room. Whoever encodes piece by piece takes multiples of three bytes.
constexpr std::size_t CuBase64Length (std::size_t size) noexcept
{
    return (size + 2) / 3 * 4;
}
void CuBase64Encode (std::string_view bytes, char* to) noexcept;

// Reads up to the first character that is not of the alphabet, "=" and blanks included. What is left of an incomplete
// group still gives its whole bytes.
std::string CuBase64Decode (std::string_view text);
