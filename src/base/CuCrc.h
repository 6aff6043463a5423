// Checksums: CRC-32 as in zip files, CRC-64 as in xz files.
//
// Each takes the checksum of the data before as its seed, 0 at first, so that data may come in pieces.
#pragma once

#include <cstdint>
#include <string_view>

std::uint32_t CuCrc32 (std::uint32_t seed, std::string_view data);

// Over the text in small letters: names that differ in case only have the same checksum.
std::uint32_t CuCrc32NoCase (std::uint32_t seed, std::string_view text);

// Over the text in UTF-16, two bytes for each character, the lower one first.
std::uint32_t CuCrc32Wide (std::uint32_t seed, std::string_view text);
std::uint32_t CuCrc32WideLower (std::uint32_t seed, std::string_view text);

std::uint64_t CuCrc64 (std::uint64_t seed, std::string_view data);
std::uint64_t CuCrc64Wide (std::uint64_t seed, std::string_view text);
std::uint64_t CuCrc64WideLower (std::uint64_t seed, std::string_view text);
