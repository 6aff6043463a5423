// Numbers, dates and times as texts, in the form that the script asks for.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "script/value/CwSValueText.h"
#include "time/CuDateNames.h"
#include "time/CuFileTime.h"

#include <charconv>
#include <cmath>
#include <cstdio>

namespace
{
struct Moment : platform::CalendarTime
{
    explicit Moment (FileTime time)
        : CalendarTime (platform::calendarOf (time).value_or (CalendarTime ())), weekday (platform::weekdayOf (time))
    {
    }

    int weekday; // 0 is Sunday
};

struct Token
{
    std::string_view letters;
    std::string (*write) (const Moment& moment);
};

std::string plain (int number)
{
    return std::to_string (number);
}

std::string twoDigits (int number)
{
    return CuFormat ("[*]", CuSpec {2, CuSpec::ZeroFill}, number);
}

std::string nameOf (const CuText& name)
{
    return std::string (CuPickText (name));
}

std::string shortDate (const Moment& m)
{
    return twoDigits (m.day) + '.' + twoDigits (m.month) + '.' + plain (m.year);
}

std::string longDate (const Moment& m)
{
    return CuFormat ("[*], [*]. [*] [*]", CuWeekdayNames[m.weekday], m.day, CuMonthNames[m.month - 1], m.year);
}

// The first token that fits counts, so longer ones stand before shorter ones.
constexpr Token dateTokens[] {
    {"dddddd", longDate},
    {"ddddd", shortDate},
    {"c", shortDate},
    {"dddd", [] (const Moment& m) { return nameOf (CuWeekdayNames[m.weekday]); }},
    {"ddd", [] (const Moment& m) { return nameOf (CuWeekdayShortNames[m.weekday]); }},
    {"dd", [] (const Moment& m) { return twoDigits (m.day); }},
    {"d", [] (const Moment& m) { return plain (m.day); }},
    {"f", [] (const Moment& m) { return plain (m.year) + '_' + twoDigits (m.month) + '_' + twoDigits (m.day); }},
    {"mmmm", [] (const Moment& m) { return nameOf (CuMonthNames[m.month - 1]); }},
    {"mmm", [] (const Moment& m) { return nameOf (CuMonthShortNames[m.month - 1]); }},
    {"mm", [] (const Moment& m) { return twoDigits (m.month); }},
    {"m", [] (const Moment& m) { return plain (m.month); }},
    {"w", [] (const Moment& m) { return plain (m.weekday + 1); }},
    {"yyy", [] (const Moment& m) { return plain (m.year); }},
    {"yy", [] (const Moment& m) { return twoDigits (m.year % 100); }},
};

constexpr Token timeTokens[] {
    {"c",
     [] (const Moment& m) { return twoDigits (m.hour) + ':' + twoDigits (m.minute) + ':' + twoDigits (m.second); }},
    {"f",
     [] (const Moment& m) { return twoDigits (m.hour) + '_' + twoDigits (m.minute) + '_' + twoDigits (m.second); }},
    {"hh", [] (const Moment& m) { return twoDigits (m.hour); }},
    {"h", [] (const Moment& m) { return plain (m.hour); }},
    {"mm", [] (const Moment& m) { return twoDigits (m.minute); }},
    {"m", [] (const Moment& m) { return plain (m.minute); }},
    {"ss", [] (const Moment& m) { return twoDigits (m.second); }},
    {"s", [] (const Moment& m) { return plain (m.second); }},
};

std::string fillIn (std::string_view format, std::span<const Token> tokens, FileTime time)
{
    const Moment moment (time);
    std::string text;
    while (!format.empty ())
    {
        const auto token =
            std::ranges::find_if (tokens, [&] (const Token& known) { return format.starts_with (known.letters); });
        if (token == tokens.end ())
            text += format[0];
        else
            text += token->write (moment);
        format.remove_prefix (token == tokens.end () ? 1 : token->letters.size ());
    }
    return text;
}

// Flags, width, precision and one of the conversions, as the C library writes them.
struct Format
{
    std::string_view flags, width, precision;
    bool hasPoint = false;
    char conversion = 0;
};

// Nothing else may stand there; nothing after a message.
std::optional<Format> readFormat (std::string_view format, std::string_view conversions)
{
    constexpr std::uint64_t widest = 100;
    std::string_view rest = format;
    const auto take = [&] (auto isWanted)
    {
        std::size_t length = 0;
        while (length < rest.size () && isWanted (rest[length]))
            ++length;
        const std::string_view taken = rest.substr (0, length);
        rest.remove_prefix (length);
        return taken;
    };
    Format result;
    result.flags = take ([] (char c) { return c == ' ' || c == '#' || c == '+' || c == '-' || c == '0'; });
    result.width = take (CuIsDigit);
    if (rest.starts_with ('.'))
    {
        result.hasPoint = true;
        rest.remove_prefix (1);
        result.precision = take (CuIsDigit);
    }
    const auto isFine = [] (std::string_view number)
    { return number.empty () || CuStrToInt64 (std::string (number)) <= widest; };
    if (rest.size () == 1 && conversions.find (rest[0]) != std::string_view::npos && isFine (result.width) &&
        isFine (result.precision))
    {
        result.conversion = rest[0];
        return result;
    }
    CuFail (14653,
            {"Die Formatangabe \"[*]\" ist ungültig oder kann hier nicht verwendet werden. Sie endet mit einem der "
             "Zeichen [*], davor steht kein %.",
             "Format specifier  \"[*]\" is invalid or cannot be used at this position. It ends with one of the "
             "characters [*], without a % in front."},
            format, conversions);
    return std::nullopt;
}

int numberOf (std::string_view digits) noexcept
{
    int number = 0;
    for (const char c : digits)
        number = 10 * number + (c - '0');
    return number;
}

// The widest number is one of 309 digits with 100 more behind the point.
template <class Number>
bool returnPrinted (CwSCall& call, const Format& format, std::string_view size, Number value)
{
    char text[500], pattern[300];
    char* at = pattern;
    const auto put = [&] (std::string_view part) { at += part.copy (at, part.size ()); };
    put ("%");
    put (format.flags.substr (0, 20));
    put (format.width);
    put (format.hasPoint ? "." : "");
    put (format.precision);
    put (size);
    *at++ = format.conversion;
    *at = 0;
    call.result.SetString ({text, static_cast<std::size_t> (std::snprintf (text, sizeof (text), pattern, value))});
    return true;
}

bool returnCharacter (CwSCall& call, std::int64_t code)
{
    if (code < 1 || code > 0xFF)
        return CwSFailRange (code, 14733);
    return call.Return (std::string (1, static_cast<char> (code)));
}
}

bool Func_CnvD2S (CwSCall& call)
{
    const FileTime date = call[0].GetTime ();
    const std::string_view format = call.Text (1);
    return call.Return (format.empty () ? FormatDateValue (date) : fillIn (format, dateTokens, date));
}

bool Func_CnvT2S (CwSCall& call)
{
    const FileTime time = call[0].GetTime ();
    const std::string_view format = call.Text (1);
    return call.Return (format.empty () ? FormatTimeValue (time) : fillIn (format, timeTokens, time));
}

bool Func_CnvF2S (CwSCall& call)
{
    if (call.Text (1).empty ())
        return call.Return (CuDoubleText (call[0].GetFloat ()));
    const std::optional<Format> format = readFormat (call.Text (1), "eEfg");
    const double value = call[0].GetFloat ();
    if (format && format->conversion == 'f' && format->flags.empty () && format->width.empty () &&
        std::isfinite (value))
    {
        char text[500];
        const int precision = format->hasPoint ? numberOf (format->precision) : 6;
        const auto end = std::to_chars (text, std::end (text), value, std::chars_format::fixed, precision).ptr;
        call.result.SetString ({text, end});
        return true;
    }
    return format && returnPrinted (call, *format, "", value);
}

bool Func_CnvI2S (CwSCall& call)
{
    const std::int64_t value = call[0].GetInteger ();
    const std::string_view format = call.Text (1);
    if (format.empty ())
    {
        char digits[24];
        call.result.SetString ({digits, std::to_chars (digits, std::end (digits), value).ptr});
        return true;
    }
    if (format.ends_with ('c') || format.ends_with ('C'))
        return returnCharacter (call, value);
    const std::optional<Format> checked = readFormat (format, "iouxX");
    const bool isHex = checked && (checked->conversion == 'x' || checked->conversion == 'X');
    if (isHex && !checked->hasPoint && (checked->flags.empty () || checked->flags == "0"))
    {
        char text[130];
        const bool isUpper = checked->conversion == 'X';
        const std::size_t width = numberOf (checked->width);
        std::size_t length = 0;
        for (auto rest = static_cast<std::uint64_t> (value); rest != 0 || length == 0; rest >>= 4)
            text[sizeof (text) - ++length] = (isUpper ? "0123456789ABCDEF" : "0123456789abcdef")[rest & 15];
        while (length < width)
            text[sizeof (text) - ++length] = checked->flags.empty () ? ' ' : '0';
        call.result.SetString ({text + sizeof (text) - length, length});
        return true;
    }
    return checked && returnPrinted (call, *checked, "ll", static_cast<long long> (value));
}
