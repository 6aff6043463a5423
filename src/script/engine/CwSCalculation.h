// Built-ins that only calculate: from one or two numbers another one, always. Running code calls them with the numbers
// as they stand, without the arguments and the result of a call; the commonest have an instruction of their own.
#pragma once

#include "base/CuStr.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwSBody.h"
#include "script/parser/CwSSyntaxTree.h"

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

// + - * / MOD
constexpr bool CwSIsArithmetic (CwSOperator op) noexcept
{
    return op >= CwSOperator::Add && op <= CwSOperator::Mod;
}

// One of these. The divisor is neither 0 nor, for whole numbers, -1.
constexpr std::int64_t CwSApply (CwSOperator op, std::int64_t a, std::int64_t b) noexcept
{
    const std::uint64_t x = a, y = b; // which wrap around
    return op == CwSOperator::Divide ? a / b
           : op == CwSOperator::Mod  ? a % b
                                     : static_cast<std::int64_t> (op == CwSOperator::Add        ? x + y
                                                                  : op == CwSOperator::Subtract ? x - y
                                                                                                : x * y);
}
inline double CwSApply (CwSOperator op, double a, double b) noexcept
{
    return op == CwSOperator::Add        ? a + b
           : op == CwSOperator::Subtract ? a - b
           : op == CwSOperator::Multiply ? a * b
           : op == CwSOperator::Divide   ? a / b
                                         : std::fmod (a, b);
}

// The same for a value, which may be in an ANY, and a number. The result goes to a place without a value, or over one
// that holds nothing to release. False, and nothing there, for all that needs a closer look.
template <class Number>
[[gnu::always_inline]] inline bool CwSCalculate (CwSOperator op, const CwSValue& left, Number right,
                                                 void* result) noexcept
{
    const bool isDivision = op == CwSOperator::Divide || op == CwSOperator::Mod;
    const CwSType type = left.GetEffectiveType ();
    if constexpr (std::is_same_v<Number, std::int64_t>)
        if (type == CwSType::Integer) [[likely]]
        {
            if (isDivision && static_cast<std::uint64_t> (right) + 1 <= 1)
                return false;
            new (result) CwSValue (CwSValue::Integer (CwSApply (op, left.GetInteger (), right)));
            return true;
        }
    double number = left.GetFloat ();
    if (type != CwSType::Float) [[unlikely]]
    {
        if (type != CwSType::Integer)
            return false;
        number = static_cast<double> (left.GetInteger ());
    }
    if (isDivision && right == 0)
        return false;
    new (result) CwSValue (CwSValue::Float (CwSApply (op, number, static_cast<double> (right))));
    return true;
}
inline bool CwSCalculate (CwSOperator op, const CwSValue& left, const CwSValue& right, void* result) noexcept
{
    const CwSType type = right.GetEffectiveType ();
    return type == CwSType::Integer ? CwSCalculate (op, left, right.GetInteger (), result)
                                    : type == CwSType::Float && CwSCalculate (op, left, right.GetFloat (), result);
}

// How two values stand to each other; of a relation, all ways in which it holds.
enum CwSOrder : unsigned
{
    CwSBefore = 1,
    CwSSame = 2,
    CwSBehind = 4,
    CwSOwned = 8 // in an instruction: texts are to be released afterwards, which only the general one does
};
constexpr unsigned CwSOrdersOf (CwSOperator relation) noexcept
{
    switch (relation)
    {
    case CwSOperator::Less: return CwSBefore;
    case CwSOperator::LessEqual: return CwSBefore | CwSSame;
    case CwSOperator::Greater: return CwSBehind;
    case CwSOperator::GreaterEqual: return CwSBehind | CwSSame;
    case CwSOperator::Equal: return CwSSame;
    default: return CwSBefore | CwSBehind;
    }
}

// "Not a number" is neither less nor greater than anything, so it counts as the same.
template <class Number>
constexpr unsigned CwSOrderOf (Number a, Number b) noexcept
{
    return 1u << ((a > b) + !(a < b)); // without a jump that nobody can foresee
}

// Without regard to case. Texts of one length mostly differ at their end.
inline bool CwSAreEqual (const CwSText& a, const CwSText& b) noexcept
{
    const std::size_t length = a.Length ();
    return &a == &b ||
           (length == b.Length () &&
            (length == 0 || (CuWeight (a.Data ()[length - 1]) == CuWeight (b.Data ()[length - 1]) && a.Equals (b))));
}

// The order of two texts, as far as a relation needs it; 0 where they are none.
inline unsigned CwSTextOrder (const CwSValue& left, const CwSValue& right, unsigned wanted) noexcept
{
    if (left.GetEffectiveType () != CwSType::String || right.GetEffectiveType () != CwSType::String)
        return 0;
    if (wanted == CwSSame || wanted == (CwSBefore | CwSBehind))
        return CwSAreEqual (left.GetText (), right.GetText ()) ? CwSSame : CwSBefore;
    return CwSOrderOf (CuStrICmp (left.GetString (), right.GetString ()), 0);
}

// The same for a value, which may be in an ANY, and a number; 0 for all that needs a closer look.
template <class Number>
[[gnu::always_inline]] inline unsigned CwSNumberOrder (const CwSValue& left, Number right) noexcept
{
    const CwSType type = left.GetEffectiveType ();
    if constexpr (std::is_same_v<Number, std::int64_t>)
        if (type == CwSType::Integer) [[likely]]
            return CwSOrderOf (left.GetInteger (), right);
    if (type == CwSType::Float) [[likely]]
        return CwSOrderOf (left.GetFloat (), static_cast<double> (right));
    return type == CwSType::Integer
               ? CwSOrderOf (static_cast<double> (left.GetInteger ()), static_cast<double> (right))
               : 0;
}
inline unsigned CwSNumberOrder (const CwSValue& left, const CwSValue& right) noexcept
{
    const CwSType type = right.GetEffectiveType ();
    if (left.IsAny () && right.IsAny () && left.GetEffectiveType () != type)
        return 0;
    return type == CwSType::Integer ? CwSNumberOrder (left, right.GetInteger ())
           : type == CwSType::Float ? CwSNumberOrder (left, right.GetFloat ())
                                    : 0;
}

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
