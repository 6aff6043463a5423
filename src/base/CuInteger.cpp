#include "base/CuInteger.h"

#include "base/CuFail.h"
#include "base/CuStr.h"

#include <charconv>
#include <limits>

namespace
{
struct Number
{
    std::uint64_t magnitude = 0;
    bool negative = false;
    bool tooLarge = false;
    std::size_t used = 0;
};

bool hasHexadecimalMark (std::string_view text)
{
    return text.size () > 1 && text[0] == '0' && (text[1] == 'x' || text[1] == 'X');
}

Number readNumber (std::string_view text, int base)
{
    Number number;
    std::string_view rest = CuSkipWhite (text);
    if (!rest.empty () && (rest[0] == '+' || rest[0] == '-'))
    {
        number.negative = rest[0] == '-';
        rest.remove_prefix (1);
    }
    if ((base == 0 || base == 16) && hasHexadecimalMark (rest))
    {
        base = 16;
        rest.remove_prefix (2);
    }
    if (base == 0)
        base = 10;
    if (base < 2 || base > 36)
        return {};

    const auto [end, error] = std::from_chars (rest.data (), rest.data () + rest.size (), number.magnitude, base);
    if (error == std::errc::invalid_argument)
        return {};
    number.tooLarge = error == std::errc::result_out_of_range;
    number.used = end - text.data ();
    return number;
}

void checkEnd (std::string_view text, std::size_t used, bool& failed)
{
    if (!CuSkipWhite (text.substr (used)).empty ())
        failed = !CuFail (13401, {"\"[*]\" ist ein ungültiger Zahlenwert.", "\"[*]\" is not a valid number."}, text);
}
}

std::int64_t CuStrToSInt64 (std::string_view text, std::size_t* used, int base)
{
    constexpr std::uint64_t largest = std::numeric_limits<std::int64_t>::max ();
    const Number number = readNumber (text, base);
    if (used)
        *used = number.used;
    if (number.tooLarge || number.magnitude > largest)
        return number.negative ? std::numeric_limits<std::int64_t>::min ()
                               : std::numeric_limits<std::int64_t>::max ();
    const auto value = static_cast<std::int64_t> (number.magnitude);
    return number.negative ? -value : value;
}

std::uint64_t CuStrToInt64 (std::string_view text, std::size_t* used, int base)
{
    const Number number = readNumber (text, base);
    if (used)
        *used = number.used;
    const std::uint64_t value = number.tooLarge ? std::numeric_limits<std::uint64_t>::max () : number.magnitude;
    return number.negative ? -value : value;
}

std::int64_t CuParseInt64 (std::string_view text, bool& failed, int base)
{
    std::size_t used = 0;
    const std::int64_t value = CuStrToSInt64 (text, &used, base);
    checkEnd (text, used, failed);
    return value;
}

std::uint64_t CuParseUInt64 (std::string_view text, bool& failed, int base)
{
    std::size_t used = 0;
    const std::uint64_t value = CuStrToInt64 (text, &used, base);
    checkEnd (text, used, failed);
    return value;
}

std::uint32_t CuParseUInt (std::string_view text, bool& failed, int base)
{
    const std::size_t start = std::min (text.find_first_not_of (" \t\r\n\v\f"), text.size ());
    std::string_view digits = text.substr (start);
    digits.remove_prefix (!digits.empty () && (digits[0] == '+' || digits[0] == '-'));
    if (base == 0 && digits.starts_with ('0') && !hasHexadecimalMark (digits))
        base = 8;

    const Number number = readNumber (text.substr (start), base);
    checkEnd (text, number.used == 0 ? 0 : start + number.used, failed);
    if (number.tooLarge || number.magnitude > std::numeric_limits<std::uint32_t>::max ())
        return std::numeric_limits<std::uint32_t>::max ();
    const auto value = static_cast<std::uint32_t> (number.magnitude);
    return number.negative ? -value : value;
}
