// The one writer and the one reader of numbers. The locale has no say here: a point is a point on every machine.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// At most `precision` digits behind the point, without trailing zeros; 17 digits tell every double from its
// neighbours, further ones are never made up. Very large and very small values get an exponent.
std::string CuDoubleText (double value, int precision = 40);

// Reads digits with an optional sign, point and exponent (e, E, d or D) from the start of the text, behind white
// space; `used` tells how much was read. Nothing where no number stands; words like "inf" are none.
std::optional<double> CuReadDouble (std::string_view text, std::size_t* used = nullptr);
