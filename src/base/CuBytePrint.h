// Bytes as texts, with two characters for each.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// In hexadecimal, with small letters.
std::string CuHexBytes (std::string_view bytes, std::string_view separator = {});

// The byte whose digits begin the text.
std::optional<char> CuReadHexByte (std::string_view text) noexcept;

// In capital letters from A to P, the lower half first: enciphered texts are stored like this. A character in front can
// carry one yes or no; it is picked at random among several that mean the same.
std::string CuBytesToLetters (std::string_view bytes, std::optional<bool> marker = std::nullopt);

struct CuLetterBytes
{
    std::string bytes;
    std::optional<bool> marker;
};

// Nothing for an odd number of letters.
std::optional<CuLetterBytes> CuLettersToBytes (std::string_view text);
