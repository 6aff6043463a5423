// How far away a moment is, in words: "In 2 days, 3 hours", "5 minutes ago", "Now".
#pragma once

#include <cstdint>
#include <optional>
#include <string>

// Seconds are told only when `secondsUpTo` is given: for spans of at most so many minutes, and for all spans when it is
// 0. With `inSentence` the text begins with a small letter.
std::string CuRelativeTimeText (std::int64_t seconds, std::optional<std::uint32_t> secondsUpTo = std::nullopt,
                                bool inSentence = false);
