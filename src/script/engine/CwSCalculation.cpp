/*
 * Keeps a table of the built-ins that merely calculate, and finds the entry for a function by its
 * name and the type of its first argument. The functions work on bare cells without a tag, so each
 * must read and write the member that its entry declares. An entry without a function relies on
 * its instruction instead.
 */
#include "script/engine/CwSCalculation.h"

#include <algorithm>

namespace
{
template <double function (double)>
CwSCell real (CwSCell a, CwSCell)
{
    return {.f = function (a.f)};
}

template <double function (double)>
CwSCell whole (CwSCell a, CwSCell)
{
    // CwSToInteger keeps the result in range: the ceiling of 1e300 becomes the largest INTEGER.
    return {.i = CwSToInteger (function (a.f))};
}

CwSCell power (CwSCell a, CwSCell b)
{
    return {.f = std::pow (a.f, b.f)};
}

CwSCell without (CwSCell a, CwSCell b)
{
    return {.i = a.i & ~b.i};
}

CwSCell absolute (CwSCell a, CwSCell)
{
    // Negated as unsigned, the smallest INTEGER wraps round to itself instead of overflowing.
    return {.i = a.i < 0 ? static_cast<std::int64_t> (0 - static_cast<std::uint64_t> (a.i)) : a.i};
}

constexpr CwSType i = CwSType::Integer, f = CwSType::Float;
// The INTEGER form of MathAbs must stand before the FLOAT one: Takes also accepts an INTEGER for
// FLOAT, and Find returns the first match.
constexpr CwSCalculation calculations[] {
    {"GetBits", 2, i, i, nullptr, CwSOp::AndI, CwSOp::AndIK},
    {"SetBits", 2, i, i, nullptr, CwSOp::OrI},
    {"ClearBits", 2, i, i, without},
    {"Ceiling", 1, f, i, whole<std::ceil>},
    {"Floor", 1, f, i, whole<std::floor>},
    {"Round", 1, f, i, whole<std::round>},
    {"GetIntegralPart", 1, f, f, real<std::trunc>},
    {"MathAbs", 1, i, i, absolute, CwSOp::Calculate, CwSOp::Nop, true},
    {"MathAbs", 1, f, f, real<std::fabs>, CwSOp::Calculate, CwSOp::Nop, true},
    {"MathACos", 1, f, f, real<std::acos>},
    {"MathASin", 1, f, f, real<std::asin>},
    {"MathATan", 1, f, f, real<std::atan>},
    {"MathCos", 1, f, f, real<std::cos>},
    {"MathExp", 1, f, f, real<std::exp>},
    {"MathLog", 1, f, f, real<std::log>},
    {"MathLog10", 1, f, f, real<std::log10>},
    {"MathPow", 2, f, f, power},
    {"MathSin", 1, f, f, real<std::sin>},
    {"MathSqrt", 1, f, f, real<std::sqrt>},
    {"MathTan", 1, f, f, real<std::tan>},
};
}

const CwSCalculation* CwSCalculation::Find (const CwSFuncDef& record, CwSType type) noexcept
{
    const auto* const found = std::ranges::find_if (calculations, [&] (const CwSCalculation& one)
                                                    { return one.name == record.name && one.Takes (type); });
    return found == std::end (calculations) ? nullptr : found;
}
