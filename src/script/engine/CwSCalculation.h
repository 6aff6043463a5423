// Built-ins that only calculate: from one or two numbers another one, always. Running code calls them with the numbers as
// they stand, without the arguments and the result of a call; the commonest have an instruction of their own.
#pragma once

#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwSBody.h"

#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>

struct CwSCalculation
{
    std::string_view name;
    std::size_t count; // of the arguments
    CwSType argument, result;
    CwSCell (*function) (CwSCell a, CwSCell b) = nullptr;
    CwSOp op = CwSOp::Calculate;
    CwSOp withConstant = CwSOp::Nop; // for a constant as the second argument
    bool givesAny = false;           // as the catalogue says it

    // For a first argument of this type; null where there is none.
    static const CwSCalculation* Find (const CwSFuncDef& record, CwSType type) noexcept;
    bool Takes (CwSType type) const noexcept
    {
        return type == argument || (type == CwSType::Integer && argument == CwSType::Float);
    }
};

// What an operator gives for two numbers, also where one of them is in an ANY. Nothing for all that needs a closer look.
std::optional<CwSValue> CwSCalculate (CwSOperator op, const CwSValue& left,
                                      const CwSValue& right) noexcept; // CwSGeneral.cpp

// The nearest INTEGER there is; 0 for what is not a number.
inline std::int64_t CwSToInteger (double value) noexcept
{
    constexpr double end = 0x1p63;
    if (std::isnan (value))
        return 0;
    if (value >= end)
        return std::numeric_limits<std::int64_t>::max ();
    return value < -end ? std::numeric_limits<std::int64_t>::min () : static_cast<std::int64_t> (value);
}
