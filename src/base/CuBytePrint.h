// Bytes as capital letters from A to P, two for each, the lower half first. Enciphered texts are stored like this.
//
// A character in front can carry one yes or no; it is picked at random among several that mean the same.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::string CuBytesToLetters (std::string_view bytes, std::optional<bool> marker = std::nullopt);

struct CuLetterBytes
{
    std::string bytes;
    std::optional<bool> marker;
};

// Nothing for an odd number of letters.
std::optional<CuLetterBytes> CuLettersToBytes (std::string_view text);
