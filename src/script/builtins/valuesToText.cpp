// Numbers, dates and times as texts, in the form that the script asks for.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuNumber.h"
#include "script/value/CwSValueText.h"
#include "time/CuDateNames.h"
#include "time/CuFileTime.h"

#include <charconv>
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

// The first one that fits counts, so longer ones stand before shorter ones.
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

// Makes a format of the C library from flags, width, precision and one of the conversions. Nothing else may stand
// there; nothing after a message.
std::optional<std::string> readFormat (std::string_view format, std::string_view size, std::string_view conversions)
{
    constexpr std::uint64_t widest = 100;
    std::string_view rest = format;
    const auto take = [&] (std::string_view characters)
    {
        const std::string_view taken = rest.substr (0, rest.find_first_not_of (characters));
        rest.remove_prefix (taken.size ());
        return std::string (taken);
    };
    std::string result = '%' + take (" #+-0");
    const std::string width = take ("0123456789");
    const std::string point = rest.starts_with ('.') ? take (".") : std::string ();
    const std::string precision = point.empty () ? std::string () : take ("0123456789");
    if (rest.size () == 1 && conversions.find (rest[0]) != std::string_view::npos && point.size () <= 1 &&
        CuStrToInt64 (width) <= widest && CuStrToInt64 (precision) <= widest)
        return result.append (width).append (point).append (precision).append (size) + rest[0];
    CuFail (14653,
            {"Die Formatangabe \"[*]\" ist ungültig oder kann hier nicht verwendet werden.",
             "Format specifier  \"[*]\" is invalid or cannot be used at this position."},
            format);
    return std::nullopt;
}

// The widest number is one of 309 digits with 100 more behind the point.
template <class Number>
std::string print (const std::string& format, Number value)
{
    std::string text (500, '\0');
    text.resize (std::snprintf (text.data (), text.size (), format.c_str (), value));
    return text;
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
    const std::optional<std::string> format = readFormat (call.Text (1), "", "eEfg");
    return format && call.Return (print (*format, call[0].GetFloat ()));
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
    const std::optional<std::string> checked = readFormat (format, "ll", "iouxX");
    return checked && call.Return (print (*checked, static_cast<long long> (value)));
}
