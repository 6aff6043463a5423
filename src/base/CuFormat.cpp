#include "base/CuFormat.h"

#include "base/CuChars.h"
#include "base/CuNumber.h"

#include <algorithm>
#include <charconv>

class CuFormatter
{
public:
    static void append (std::string& out, const CuFmtArg& argument, const CuFmtArg* next, CuSpec spec);

private:
    static std::string_view digits (std::span<char> buffer, const CuFmtArg& argument, CuSpec spec);
    static void appendNumber (std::string& out, const CuFmtArg& argument, CuSpec spec);
    static void appendText (std::string& out, std::string_view text, CuSpec spec);
    static void appendPiece (std::string& out, std::string_view piece, char separator);
    static void appendQuoted (std::string& out, std::string_view text);
};

// Digits in the chosen base; a negative number has its sign in decimal only, else the bits of its own width.
std::string_view CuFormatter::digits (std::span<char> buffer, const CuFmtArg& argument, CuSpec spec)
{
    const int base = spec.flags & CuSpec::Hexadecimal ? 16
                     : spec.flags & CuSpec::Octal     ? 8
                     : spec.flags & CuSpec::Binary    ? 2
                                                      : 10;
    char* const start = buffer.data ();
    char* const end = start + buffer.size ();
    if (base == 10 && argument.kind_ == CuFmtArg::Kind::Signed)
        return {start, std::to_chars (start, end, static_cast<std::int64_t> (argument.number_)).ptr};
    const std::uint64_t bits = argument.number_ & (~std::uint64_t {0} >> (64 - 8 * argument.size_));
    return {start, std::to_chars (start, end, bits, base).ptr};
}

void CuFormatter::appendNumber (std::string& out, const CuFmtArg& argument, CuSpec spec)
{
    char buffer[66];
    const std::string_view plain = digits (buffer, argument, spec);
    if (spec.width <= plain.size () && !(spec.flags & (CuSpec::UpperCase | CuSpec::Grouped)))
    {
        out += plain;
        return;
    }

    constexpr std::size_t widest = 16;
    const std::size_t start = out.size (), sign = plain[0] == '-';
    out += plain;
    if (spec.flags & CuSpec::UpperCase)
        std::transform (out.begin () + start, out.end (), out.begin () + start, CuToUpper);
    if (spec.flags & CuSpec::Grouped)
        for (std::size_t at = out.size (); at > start + sign + 3;)
            out.insert (at -= 3, CuPickText ({".", ","}));

    const std::size_t length = out.size () - start, width = std::min<std::size_t> (spec.width, widest);
    if (length < width)
    {
        const bool zeros = spec.flags & CuSpec::ZeroFill;
        const std::size_t place = spec.flags & CuSpec::Left ? length : zeros ? sign : 0;
        out.insert (start + place, width - length, zeros ? '0' : ' ');
    }
}

void CuFormatter::appendText (std::string& out, std::string_view text, CuSpec spec)
{
    if (spec.width <= text.size ())
    {
        out += text;
        return;
    }
    const std::size_t fill = spec.width - text.size ();
    const char character = spec.flags & CuSpec::ZeroFill ? '0' : ' ';
    if (!(spec.flags & CuSpec::Left))
        out.append (fill, character);
    out += text;
    if (spec.flags & CuSpec::Left)
        out.append (fill, character);
}

// Exactly one separator at each joint. At the start of the text a single leading separator goes, while the two of a
// server name stay.
void CuFormatter::appendPiece (std::string& out, std::string_view piece, char separator)
{
    const bool atStart = out.empty ();
    const bool joined = atStart || out.back () == separator;
    const bool leads = !piece.empty () && piece[0] == separator;
    if (!joined && !leads)
        out += separator;
    const bool server = atStart && piece.size () > 1 && piece[1] == separator;
    out += joined && leads && !server ? piece.substr (1) : piece;
}

// Backslashes before a quotation mark, and one at the end, would change where the argument ends.
void CuFormatter::appendQuoted (std::string& out, std::string_view text)
{
    for (std::size_t i = 0; i < text.size (); ++i)
        if (text[i] != '\\')
            out += text[i];
        else if (i + 1 == text.size ())
            out += "\\\\";
        else if (text[i + 1] == '"')
            out += "\\\\\\\"", ++i;
        else
            out += '\\';
}

void CuFormatter::append (std::string& out, const CuFmtArg& argument, const CuFmtArg* next, CuSpec spec)
{
    using Kind = CuFmtArg::Kind;
    const auto text = [&] (std::string_view written) { appendText (out, written, spec); };
    switch (argument.kind_)
    {
    case Kind::Signed:
    case Kind::Unsigned: return appendNumber (out, argument, spec);
    case Kind::Character: return text (std::string (argument.number_ != 0, static_cast<char> (argument.number_)));
    case Kind::Double:
        out += CuDoubleText (argument.double_, spec.width >= 1 && spec.width <= 40 ? spec.width : 40);
        return;
    case Kind::Text: return text (argument.text_);
    case Kind::SysError: return text (CuSysErrorText (argument.number_, argument.text_));
    case Kind::Spec:
        if (next)
            append (out, *next, nullptr, argument.spec_);
        return;
    case Kind::PathPiece: return appendPiece (out, argument.text_, '\\');
    case Kind::UrlPiece: return appendPiece (out, argument.text_, '/');
    case Kind::QuotedArgument: return appendQuoted (out, argument.text_);
    case Kind::CallError:
        if (argument.number_ != 0)
            return text (CuFormat ({"Fehler Code [*] in Funktion \"[*]\"", "Error code [*] in function \"[*]\""},
                                   argument.number_, argument.text_));
        return text (CuFormat ({"Fehler in Funktion \"[*]\"", "Error in function \"[*]\""}, argument.text_));
    }
}

void CuFormatTo (std::string& out, std::string_view pattern, std::span<const CuFmtArg> arguments)
{
    if (arguments.empty ())
    {
        out += pattern;
        return;
    }
    std::size_t next = 0;
    while (true)
    {
        const std::size_t open = pattern.find ('[');
        out += pattern.substr (0, open);
        if (open == std::string_view::npos)
            return;
        pattern.remove_prefix (open);
        const bool placeholder =
            pattern.size () > 2 && pattern[2] == ']' && (pattern[1] == '*' || CuIsDigit (pattern[1]));
        if (!placeholder)
        {
            out += '[';
            pattern.remove_prefix (1);
            continue;
        }

        // "[0]" wraps to a number that no argument has.
        const std::size_t chosen = pattern[1] == '*' ? next++ : static_cast<std::size_t> (pattern[1] - '0') - 1;
        pattern.remove_prefix (3);
        if (chosen >= arguments.size ())
        {
            out += '!';
            continue;
        }
        const CuFmtArg* const following = chosen + 1 < arguments.size () ? &arguments[chosen + 1] : nullptr;
        CuFormatter::append (out, arguments[chosen], following, {});
        next += arguments[chosen].IsSpec ();
    }
}
