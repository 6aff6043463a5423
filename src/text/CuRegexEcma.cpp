// The ECMAScript syntax of regular expressions.
//
//   pattern  := sequence { "|" sequence }
//   sequence := { "^" | "$" | "\b" | "\B" | lookahead | atom [ repeat [ "?" ] ] }
//   repeat   := "?" | "*" | "+" | "{" number [ "," [ number ] ] "}"
//   atom     := "(" [ "?:" ] pattern ")" | "[" ["^"] members "]" | "." | "\" escape | character
//
// Classes such as \w and [:alpha:] know the letters of ASCII only.
#include "text/CuRegexTranslator.h"

#include "base/CuChars.h"
#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "platform/text.h"

#include <algorithm>
#include <array>

using namespace std::string_view_literals;

namespace
{
struct Error
{
    const char* name;
    CuText text;
};

const CuText mismatched {"Der Ausdruck enthält nicht zusammenpassende [*] und [*]",
                         "The expression contained mismatched [*] and [*]"};
const Error errorCollate {"error_collate",
                          {"Der Ausdruck enthält einen ungültiger Sortierungselemente-Namen",
                           "The expression contained an invalid collating element name"}};
const Error errorClass {"error_ctype",
                        {"Der Ausdruck enthält einen ungültigen Zeichenklassen-Namen",
                         "The expression contained an invalid character class name"}};
const Error errorEscape {"error_escape",
                         {"Der Ausdruck enthält ein ungültiges Escapezeichen, oder endet mit Escape",
                          "The expression contained an invalid escaped character, or a trailing escape"}};
const Error errorBackReference {
    "error_backref",
    {"Der Ausdruck enthält einen ungültigen Rückverweis", "The expression contained an invalid back reference"}};
const Error errorBracket {"error_brack", mismatched}, errorParenthesis {"error_paren", mismatched},
    errorBrace {"error_brace", mismatched};
const Error errorBadBrace {"error_badbrace",
                           {"Der Ausdruck enthält einen ungültigen Bereich in einer {}-Angabe",
                            "The expression contained an invalid range in a { expression }"}};
const Error errorRange {"error_range",
                        {"Der Ausdruck enthält einen ungültigen Zeichenbereich (wie z.B. [b-a])",
                         "The expression contained an invalid character range, such as [b-a] in most encodings"}};
const Error errorSpace {"error_space",
                        {"Zu wenig freier Speicher zum Auswerten des Ausdrucks",
                         "There was insufficient memory to convert the expression into a finite state machine"}};
const Error errorBadRepeat {"error_badrepeat",
                            {"Fehlender Ausdruck vor einem der Steuerzeichen \"*?+{\"",
                             "One of \"*?+{\" was not preceded by a valid regular expression"}};
const Error errorSyntax {"error_syntax", {"Unbekannter Fehler", "Unknown error"}};

bool fail (const Error& error, char opening = 0, char closing = 0)
{
    const std::string text = opening ? CuFormat (error.text, opening, closing) : CuFormat (error.text);
    return CuFail (0, "[*] ([*])", text, error.name);
}

constexpr std::string_view digitRanges = "09", wordRanges = "09AZ__az", spaceRanges = "\t\r  ";

struct Class
{
    std::string_view name, ranges;
};

constexpr std::array<Class, 15> classes {{
    {"alnum", "09AZaz"},
    {"alpha", "AZaz"},
    {"blank", "\t\t  "},
    {"cntrl", "\0\x1F\x7F\x7F"sv},
    {"d", digitRanges},
    {"digit", digitRanges},
    {"graph", "!~"},
    {"lower", "az"},
    {"print", " ~"},
    {"punct", "!/:@[`{~"},
    {"s", spaceRanges},
    {"space", spaceRanges},
    {"upper", "AZ"},
    {"w", wordRanges},
    {"xdigit", "09AFaf"},
}};

class Translator : CuRegexTranslator
{
public:
    using CuRegexTranslator::CuRegexTranslator;

    std::optional<std::string> translate ()
    {
        if (!pattern () || (!AtEnd () && !fail (errorParenthesis, '(', ')')))
            return std::nullopt;
        return std::move (out_);
    }

private:
    bool pattern ();
    bool term ();
    bool repeat ();
    bool count ();
    bool parenthesis (bool& canRepeat);
    bool escape (bool& canRepeat);
    bool backReference ();
    bool brackets ();
    bool member (CuRegexMember& read);
    bool namedMember (CuRegexMember& read, char kind);
    bool escapedMember (CuRegexMember& read);
};

bool Translator::pattern ()
{
    const CuDepthGuard depth;
    if (!depth)
        return fail (errorSpace);
    while (!AtEnd () && !NextIs (')'))
        if (Skip ('|'))
            out_ += '|';
        else if (!term ())
            return false;
    return true;
}

bool Translator::term ()
{
    const char32_t c = Take ();
    bool canRepeat = true;
    switch (c)
    {
    case '^': out_ += "\\A"; return true;
    case '$': out_ += "\\z"; return true;
    case '*':
    case '+':
    case '?':
    case '{': return fail (errorBadRepeat);
    case '.': PutSet (CuRegexRanges ("\n\n\r\r"), true); break;
    case '(':
        if (!parenthesis (canRepeat))
            return false;
        break;
    case '[':
        if (!brackets ())
            return false;
        break;
    case '\\':
        if (!escape (canRepeat))
            return false;
        break;
    default: PutCharacter (c);
    }
    return !canRepeat || repeat ();
}

bool Translator::repeat ()
{
    if (NextIsOneOf ("?*+"))
        out_ += static_cast<char> (Take ());
    else if (!Skip ('{'))
        return true;
    else if (!count ())
        return false;
    if (Skip ('?'))
        out_ += '?';
    return true;
}

bool Translator::count ()
{
    constexpr std::uint64_t largest = 65'535;
    const auto number = [&]
    {
        const std::string_view digits = rest_.substr (0, rest_.find_first_not_of ("0123456789"));
        rest_.remove_prefix (digits.size ());
        return digits.empty () ? std::optional<std::uint64_t> () : CuStrToInt64 (digits);
    };
    const auto least = number ();
    const bool open = Skip (',');
    const auto most = open ? number () : least;
    if (AtEnd ())
        return fail (errorBrace, '{', '}');
    if (!least || !Skip ('}') || (most && *most < *least))
        return fail (errorBadBrace);
    if (std::max (*least, most.value_or (0)) > largest)
        return fail (errorSpace);
    CuAppendFormat (out_, "{[*]", *least);
    if (open)
        out_ += ',' + (most ? std::to_string (*most) : std::string ());
    out_ += '}';
    return true;
}

bool Translator::parenthesis (bool& canRepeat)
{
    if (!Skip ('?'))
    {
        ++groups_;
        out_ += '(';
    }
    else if (Skip (':'))
        out_ += "(?:";
    else if (NextIsOneOf ("=!"))
    {
        (out_ += "(?") += static_cast<char> (Take ());
        canRepeat = false;
    }
    else
        return fail (errorSyntax);
    if (!pattern ())
        return false;
    out_ += ')';
    return Skip (')') || fail (errorParenthesis, '(', ')');
}

bool Translator::escape (bool& canRepeat)
{
    if (NextIsOneOf ("bB"))
    {
        (out_ += '\\') += static_cast<char> (Take ());
        canRepeat = false;
        return true;
    }
    if (NextIsOneOf ("123456789"))
        return backReference ();
    CuRegexMember read;
    if (!escapedMember (read))
        return false;
    if (read.single)
        PutCharacter (*read.single);
    else
        PutSet (read.set);
    return true;
}

bool Translator::backReference ()
{
    const std::string_view digits = rest_.substr (0, rest_.find_first_not_of ("0123456789"));
    const std::uint64_t group = CuStrToInt64 (digits);
    if (group > static_cast<std::uint64_t> (groups_))
        return fail (errorBackReference);
    rest_.remove_prefix (digits.size ());
    PutBackReference (static_cast<int> (group));
    return true;
}

bool Translator::brackets ()
{
    const bool negated = Skip ('^');
    CuRegexSet set;
    if (!ReadSet (
            set, [&] (CuRegexMember& read) { return member (read); }, [] { return fail (errorRange); }))
        return false;
    if (!Skip (']'))
        return fail (errorBracket, '[', ']');
    PutSet (set, negated);
    return true;
}

bool Translator::member (CuRegexMember& read)
{
    const char32_t c = Take ();
    if (c == '[' && NextIsOneOf (":.="))
        return namedMember (read, static_cast<char> (Take ()));
    if (c != '\\')
    {
        read = c;
        return true;
    }
    if (Skip ('b'))
    {
        read = '\b';
        return true;
    }
    return escapedMember (read);
}

// [:name:] is a class, [.x.] and [=x=] a character.
bool Translator::namedMember (CuRegexMember& read, char kind)
{
    const std::size_t end = rest_.find (std::string {kind, ']'});
    if (end == std::string_view::npos)
        return fail (errorBracket, '[', ']');
    const std::string_view name = rest_.substr (0, end);
    rest_.remove_prefix (end + 2);
    if (kind != ':')
    {
        if (name.size () != 1)
            return fail (errorCollate);
        read = name[0];
        return true;
    }
    const auto* const found = std::ranges::find (classes, name, &Class::name);
    if (found == classes.end ())
        return fail (errorClass);
    read = CuRegexRanges (found->ranges);
    return true;
}

// What means the same inside of brackets and outside.
bool Translator::escapedMember (CuRegexMember& read)
{
    constexpr std::string_view letters = "fnrtv0", meanings = "\f\n\r\t\v\0"sv;
    if (AtEnd ())
        return fail (errorEscape);
    const char32_t character = Take ();
    const char c = character < 0x100 ? static_cast<char> (character) : '\x8F';
    const auto hexadecimal = [&] (std::size_t count) -> std::optional<char32_t>
    {
        std::size_t used = 0;
        const std::string_view digits = rest_.substr (0, count);
        if (digits.find_first_not_of ("0123456789abcdefABCDEF") != std::string_view::npos)
            return std::nullopt;
        const std::uint64_t value = CuStrToInt64 (digits, &used, 16);
        if (used != count)
            return std::nullopt;
        rest_.remove_prefix (count);
        return static_cast<char32_t> (value);
    };

    if (const std::size_t letter = letters.find (c); letter != std::string_view::npos)
        read = meanings[letter];
    else if (const std::size_t kind = "dwsDWS"sv.find (c); kind != std::string_view::npos)
    {
        const CuRegexSet set = CuRegexRanges (std::array {digitRanges, wordRanges, spaceRanges}[kind % 3]);
        read = kind < 3 ? set : ~set;
    }
    else if (c == 'c' && !AtEnd () && CuToLower (rest_[0]) >= 'a' && CuToLower (rest_[0]) <= 'z')
        read = static_cast<char> (Take () & 31);
    else if (c == 'x' || c == 'u')
    {
        const auto code = hexadecimal (c == 'x' ? 2 : 4);
        if (!code)
            return fail (errorEscape);
        const auto byte = c == 'x' ? std::optional (static_cast<char> (*code)) : platform::byteOf (*code);
        read = byte ? char32_t {static_cast<unsigned char> (*byte)} : *code;
    }
    else if (CuIsWordChar (c))
        return fail (errorEscape);
    else
        read = character;
    return true;
}
}

std::optional<std::string> CuTranslateEcmaRegex (std::string_view pattern, CuRegexOptions options)
{
    return Translator (pattern, options).translate ();
}

bool CuReportEcmaRegexTooLarge ()
{
    return fail (errorSpace);
}
