#include "base/CuNumber.h"

#include "base/CuStr.h"

#include <array>
#include <charconv>
#include <cmath>

namespace
{
constexpr int significantDigits = 17;

void dropTrailingZeros (std::string& digits)
{
    if (digits.find ('.') == std::string::npos)
        return;
    while (digits.back () == '0')
        digits.pop_back ();
    if (digits.back () == '.')
        digits.pop_back ();
}

std::string written (double value, std::chars_format format, int precision)
{
    std::array<char, 512> buffer;
    const auto end = std::to_chars (buffer.data (), buffer.data () + buffer.size (), value, format, precision).ptr;
    return {buffer.data (), end};
}

// From "-1.25" and the exponent 1 to "-12.5".
std::string withPoint (std::string digits, int exponent)
{
    const std::size_t first = digits[0] == '-';
    digits.erase (first + 1, 1);
    if (exponent < 0)
        digits.insert (first, "0." + std::string (-exponent - 1, '0'));
    else
        digits.insert (first + exponent + 1, 1, '.');
    dropTrailingZeros (digits);
    return digits;
}
}

std::string CuDoubleText (double value, int precision)
{
    if (!std::isfinite (value))
        return std::isnan (value) ? "nan" : value < 0 ? "-inf" : "inf";

    const double magnitude = std::fabs (value);
    if (magnitude < 1e15 && value == std::trunc (value))
        return std::to_string (static_cast<std::int64_t> (value));
    // Quarters, eighths and the like have few digits, and all of them are exact.
    if (magnitude < 1e11 && value * 16 == std::trunc (value * 16) && precision >= 4)
    {
        const std::int64_t scaled = static_cast<std::int64_t> (magnitude * 10000);
        std::array<char, 24> buffer;
        char* at = buffer.data ();
        if (value < 0)
            *at++ = '-';
        at = std::to_chars (at, buffer.data () + buffer.size (), scaled / 10000).ptr;
        *at++ = '.';
        for (int rest = static_cast<int> (scaled % 10000), unit = 1000; rest != 0; rest %= unit, unit /= 10)
            *at++ = static_cast<char> ('0' + rest / unit);
        return {buffer.data (), at};
    }
    std::string text = written (value, std::chars_format::scientific, significantDigits - 1);
    const std::size_t exponentAt = text.find ('e');
    if (magnitude != 0 && (magnitude > 1e20 || magnitude < 1e-20))
    {
        if (precision < significantDigits - 1)
            text = written (value, std::chars_format::scientific, precision);
        const std::string exponent = text.substr (text.find ('e'));
        text.resize (text.size () - exponent.size ());
        dropTrailingZeros (text);
        return text + exponent;
    }

    // The place of the first digit tells how many digits behind the point still belong to the value.
    const int exponent = std::atoi (text.c_str () + exponentAt + 1);
    const int meaningful = std::max (0, significantDigits - 1 - exponent);
    if (exponent < significantDigits && precision >= meaningful)
        return withPoint (text.substr (0, exponentAt), exponent);
    text = written (value, std::chars_format::fixed, std::min (precision, meaningful));
    dropTrailingZeros (text);
    return text == "-0" ? "0" : text;
}

std::optional<double> CuReadDouble (std::string_view text, std::size_t* used)
{
    if (used)
        *used = 0;
    const std::string_view start = CuSkipWhite (text);

    // Almost every number is written as the standard library reads it.
    if (const std::size_t sign = start.starts_with ('-'); sign < start.size () && CuIsDigit (start[sign]))
    {
        double value = 0;
        const char* const end = start.data () + start.size ();
        const auto [after, error] = std::from_chars (start.data (), end, value);
        if (error == std::errc () && (after == end || CuToLower (*after) != 'd'))
        {
            if (used)
                *used = after - text.data ();
            return value;
        }
    }

    std::size_t at = !start.empty () && (start[0] == '+' || start[0] == '-');
    std::string number (start.substr (0, at));
    if (number == "+")
        number.clear ();

    const auto digits = [&]
    {
        const std::size_t first = at;
        while (at < start.size () && CuIsDigit (start[at]))
            number += start[at++];
        return at - first;
    };
    std::size_t count = digits ();
    if (at < start.size () && start[at] == '.')
    {
        number += start[at++];
        count += digits ();
    }
    if (count == 0)
        return std::nullopt;

    if (at < start.size () && std::string_view ("eEdD").find (start[at]) != std::string_view::npos)
    {
        const std::size_t mantissaEnd = at++, mantissaSize = number.size ();
        number += 'e';
        if (at < start.size () && (start[at] == '+' || start[at] == '-'))
            number += start[at++];
        if (digits () == 0)
        {
            at = mantissaEnd;
            number.resize (mantissaSize);
        }
    }
    if (used)
        *used = text.size () - start.size () + at;

    const std::size_t sign = number[0] == '-';
    if (number[sign] == '.')
        number.insert (sign, 1, '0');
    if (const std::size_t exponent = number.find ("e+"); exponent != std::string::npos)
        number.erase (exponent + 1, 1);
    double value = 0;
    const auto result = std::from_chars (number.data (), number.data () + number.size (), value);
    if (result.ec == std::errc::result_out_of_range)
    {
        const std::size_t exponent = number.find ('e');
        const bool tiny = exponent != std::string::npos && number[exponent + 1] == '-';
        value = tiny ? 0.0 : HUGE_VAL;
        if (sign)
            value = -value;
    }
    return value;
}
