// Calculating: rounding, functions of real numbers, bits, colours and random numbers.
//
// A FLOAT function gives what mathematics gives, "not a number" and infinity included. Only rounding never makes an
// infinity out of a number.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "platform/random.h"
#include "script/engine/CwSCalculation.h"
#include "script/engine/CwSNumericConstant.h"

#include <cmath>

namespace
{
bool returnFunction (CwSCall& call, double function (double))
{
    return CwSReturnFloat (call, function (CwSFloat (call, 0)));
}

// A part of a colour, which has red in its lowest byte.
bool returnColor (CwSCall& call, int shift)
{
    const auto color = call.UInt32 (0);
    return color && call.Return (*color >> shift & 0xFF);
}
}

// ---- Rounding

bool Func_Ceiling (CwSCall& call)
{
    return call.Return (CwSToInteger (std::ceil (CwSFloat (call, 0))));
}

bool Func_Floor (CwSCall& call)
{
    return call.Return (CwSToInteger (std::floor (CwSFloat (call, 0))));
}

bool Func_Round (CwSCall& call)
{
    return call.Return (CwSToInteger (std::round (CwSFloat (call, 0))));
}

bool Func_MathRound (CwSCall& call)
{
    const double value = CwSFloat (call, 0);
    const auto places = call.Int32 (1);
    if (!places)
        return false;
    const double factor = std::copysign (std::pow (10.0, static_cast<double> (*places)), value);
    if (factor == 0)
        return CwSReturnFloat (call, 0.0);
    constexpr double firstWithoutPlaces = 0x1p52;
    const double shifted = factor * value, rounded = std::round (shifted) / factor;
    return CwSReturnFloat (call, shifted < firstWithoutPlaces && std::isfinite (rounded) ? rounded + 0.0 : value);
}

bool Func_GetIntegralPart (CwSCall& call)
{
    return returnFunction (call, std::trunc);
}

bool Func_GetFractionalPart (CwSCall& call)
{
    double whole;
    return CwSReturnFloat (call, std::modf (CwSFloat (call, 0), &whole));
}

// ---- Functions

bool Func_MathAbs (CwSCall& call)
{
    CwSValue value = call[0];
    value.UnwrapAll ();
    if (value.Is (CwSType::Float))
        value.SetFloat (std::fabs (value.GetFloat ()));
    else if (value.Is (CwSType::Integer))
    {
        if (const std::int64_t number = value.GetInteger (); number < 0)
            value.SetInteger (static_cast<std::int64_t> (0 - static_cast<std::uint64_t> (number)));
    }
    else
        return CuFail (14757, {"Diese Funktion kann nur mit einem Ganzzahl- oder Fließkommawert als Parameter "
                               "aufgerufen werden.",
                               "This function may only be called with an integer or float value as parameter."});
    call.result.SetAny (value);
    return true;
}

bool Func_MathACos (CwSCall& call)
{
    return returnFunction (call, std::acos);
}

bool Func_MathASin (CwSCall& call)
{
    return returnFunction (call, std::asin);
}

bool Func_MathATan (CwSCall& call)
{
    return returnFunction (call, std::atan);
}

bool Func_MathCos (CwSCall& call)
{
    return returnFunction (call, std::cos);
}

bool Func_MathCosH (CwSCall& call)
{
    return returnFunction (call, std::cosh);
}

bool Func_MathExp (CwSCall& call)
{
    return returnFunction (call, std::exp);
}

bool Func_MathLog (CwSCall& call)
{
    return returnFunction (call, std::log);
}

bool Func_MathLog10 (CwSCall& call)
{
    return returnFunction (call, std::log10);
}

bool Func_MathSin (CwSCall& call)
{
    return returnFunction (call, std::sin);
}

bool Func_MathSinH (CwSCall& call)
{
    return returnFunction (call, std::sinh);
}

bool Func_MathSqrt (CwSCall& call)
{
    return returnFunction (call, std::sqrt);
}

bool Func_MathTan (CwSCall& call)
{
    return returnFunction (call, std::tan);
}

bool Func_MathTanH (CwSCall& call)
{
    return returnFunction (call, std::tanh);
}

bool Func_MathPow (CwSCall& call)
{
    return CwSReturnFloat (call, std::pow (CwSFloat (call, 0), CwSFloat (call, 1)));
}

bool Func_MathRoot (CwSCall& call)
{
    return CwSReturnFloat (call, std::exp (std::log (CwSFloat (call, 0)) / CwSFloat (call, 1)));
}

// ---- Bits

bool Func_GetBits (CwSCall& call)
{
    return call.Return (call.Integer (0) & call.Integer (1));
}

bool Func_SetBits (CwSCall& call)
{
    return call.Return (call.Integer (0) | call.Integer (1));
}

bool Func_ClearBits (CwSCall& call)
{
    return call.Return (call.Integer (0) & ~call.Integer (1));
}

bool Func_TestBits (CwSCall& call)
{
    enum
    {
        AllSet = 1,
        AllClear,
        SomeSet,
        SomeClear
    };
    const std::int64_t mask = call.Integer (1), bits = call.Integer (0) & mask;
    const auto mode = call.UInt32 (2, AllSet);
    if (!mode)
        return false;
    switch (*mode)
    {
    case AllSet: return call.ReturnBool (bits == mask);
    case AllClear: return call.ReturnBool (bits == 0);
    case SomeSet: return call.ReturnBool (bits != 0);
    case SomeClear: return call.ReturnBool (bits != mask);
    default: return call.ReturnBool (false);
    }
}

// Bits count from 1.
bool Func_ExtractNumber (CwSCall& call)
{
    const std::int64_t first = call.Integer (1), last = call.Integer (2);
    if (first < 1 || first > 64)
        return CwSFailParameter ("iFirstBit", first);
    if (last < first || last > 64)
        return CwSFailParameter ("iLastBit", last);
    const std::uint64_t mask = ~std::uint64_t (0) >> (63 - (last - first));
    return call.Return (
        static_cast<std::int64_t> (static_cast<std::uint64_t> (call.Integer (0) >> (first - 1)) & mask));
}

// A sum of numbers and names of constants.
bool Func_CalcConstIntExpr (CwSCall& call)
{
    return call.checkOnly || call.Return (GetNumericConstant (call.Text (0), call.engine));
}

// ---- Colours

bool Func_RGB (CwSCall& call)
{
    std::int64_t color = 0;
    for (std::size_t i = 0; i < 3; ++i)
        if (!call.UInt32 (i))
            return false;
    for (std::size_t i = 0; i < 3; ++i)
    {
        if (call.Integer (i) > 0xFF)
            return CwSFailRange (call.Integer (i), 14679);
        color |= call.Integer (i) << 8 * i;
    }
    return call.Return (color);
}

bool Func_GetRgbRed (CwSCall& call)
{
    return returnColor (call, 0);
}

bool Func_GetRgbGreen (CwSCall& call)
{
    return returnColor (call, 8);
}

bool Func_GetRgbBlue (CwSCall& call)
{
    return returnColor (call, 16);
}

// ---- Random numbers

// Of a wide range only the lower 32768 numbers come up.
bool Func_Random (CwSCall& call)
{
    const auto first = call.UInt32 (0), last = call.UInt32 (1, 32767);
    if (!first || !last)
        return false;
    const auto count = static_cast<std::int32_t> (static_cast<std::uint32_t> (*last - *first + 1));
    return call.Return (count > 0 ? *first + platform::randomNumber () % count : 0);
}

bool Func_RandomSeed (CwSCall& call)
{
    if (!call.checkOnly)
        platform::seedRandom (static_cast<std::uint32_t> (call.Integer (0)));
    return true;
}
