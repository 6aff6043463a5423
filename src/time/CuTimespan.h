// Time spans as people write them: "1d 2h 5s", or "1:2:0:5" for days, hours, minutes and seconds.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct CuTimespan
{
    std::uint32_t days = 0, hours = 0, minutes = 0, seconds = 0;
};

// The first form is the extended one. An empty text is no time at all. Nothing for a text that is no time span, and
// then `error` says what is wrong with it.
std::optional<CuTimespan> ParseTimespan (std::string_view text, bool isExtended, std::string& error);

// Leaves out what is 0: the last parts in the short form, which always has the days, and any in the extended one.
std::string FormatTimespan (std::uint64_t seconds, bool isExtended);

std::uint64_t DhmsToSeconds (const CuTimespan& span) noexcept;
