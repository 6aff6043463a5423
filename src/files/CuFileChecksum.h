// Checksums of whole files.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

struct CuFileChecksumProgress
{
    std::string_view file;
    std::uint64_t total, done;
};

// CRC-64. An empty file has the seed.
std::optional<std::uint64_t> CuFileChecksum (
    std::string_view path, std::uint64_t seed = 0, std::uint64_t* size = nullptr,
    const std::function<void (const CuFileChecksumProgress&)>& progress = {});

// The ways in which stored checksums were made.
struct CuFileCrc32Options
{
    bool isOldForm = false;
    bool ignoreCase = false;
    bool ignoreWhiteSpace = false;
    bool asText = false;     // decoded, whatever it is written in; not in the old form
    std::uint32_t limit = 0; // only so much from the start, and the length of the whole
};
std::optional<std::uint32_t> CuFileCrc32 (std::string_view path, const CuFileCrc32Options& options = {},
                                          std::uint32_t seed = 0);
