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
    return {.i = CwSToInteger (function (a.f))};
}

CwSCell power (CwSCell a, CwSCell b)
{
    return {.f = std::pow (a.f, b.f)};
}

constexpr CwSType i = CwSType::Integer, f = CwSType::Float;
constexpr CwSCalculation calculations[] {
    {"GetBits", 2, i, i, nullptr, CwSOp::AndI, CwSOp::AndIK},
    {"SetBits", 2, i, i, nullptr, CwSOp::OrI, CwSOp::OrIK},
    {"ClearBits", 2, i, i, nullptr, CwSOp::ClearI, CwSOp::ClearIK},
    {"Ceiling", 1, f, i, whole<std::ceil>},
    {"Floor", 1, f, i, whole<std::floor>},
    {"Round", 1, f, i, whole<std::round>},
    {"GetIntegralPart", 1, f, f, real<std::trunc>},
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

const CwSCalculation* CwSCalculation::Find (const CwSFuncDef& record) noexcept
{
    const auto* const found = std::ranges::find (calculations, std::string_view (record.name), &CwSCalculation::name);
    return found == std::end (calculations) ? nullptr : found;
}
