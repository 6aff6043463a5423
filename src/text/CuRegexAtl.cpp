// The older syntax of regular expressions.
//
//   pattern  := sequence { "|" sequence }
//   sequence := { element }
//   element  := "!" element | atom [ ("?" | "*" | "+") [ "?" ] ]
//   atom     := "(" pattern ")" | "{" pattern "}" | "[" ["^"] ranges "]" | "." | "\" character | character
//
// Braces capture, parentheses only group, "!" says what must not follow, and a "?" behind a repeat operator makes it
// take as little as it can. "^" and "$" have a meaning at the ends of the pattern only.
#include "text/CuRegexTranslator.h"

#include "base/CuChars.h"
#include "base/CuDepthGuard.h"
#include "base/CuFail.h"

#include <array>

namespace
{
const CuText errorOutOfMemory {"Zu wenig freier Speicher.", "Out of memory."};
const CuText errorBrace {"Erwarte eine schließende geschweifte Klammer '}'.", "A closing brace was expected."};
const CuText errorParenthesis {"Erwarte eine schließende Klammer ')'.", "A closing parenthesis was expected."};
const CuText errorBracket {"Erwarte eine schließende eckige Klammer ']'.", "A closing bracket was expected."};
const CuText errorEmptyRange {"Eine Bereichsangabe war leer.", "A range expression was empty."};
const CuText errorBackReference {"Eine Rückwärts-Referenz bezieht sich auf eine unbekannte Gruppe.",
                                 "A back reference was made to a group that did not exist."};
const CuText errorRange {"Ungültige Bereichsangabe.", "An invalid range was specified."};
const CuText errorEmptyRepeat {
    "Ein Wiederholungsoperator (* oder +) wird auf einen Ausdruck angewendet, der auch leer sein kann.",
    "A repeat operator (* or +) was applied to an expression that could be empty."};
const CuText errorInput {"Ungültiger Eingabestring.", "The input string was invalid."};

struct Abbreviation
{
    char letter;
    std::string_view ranges;
    bool several; // one or more of these characters
};

constexpr std::array<Abbreviation, 7> abbreviations {{
    {'a', "09AZaz", false},
    {'b', "\t\t  ", false},
    {'c', "AZaz", false},
    {'d', "09", false},
    {'h', "09AFaf", false},
    {'w', "AZaz", true},
    {'z', "09", true},
}};

const Abbreviation* findAbbreviation (char32_t letter)
{
    for (const Abbreviation& abbreviation : abbreviations)
        if (abbreviation.letter == letter)
            return &abbreviation;
    return nullptr;
}

class Translator : CuRegexTranslator
{
public:
    using CuRegexTranslator::CuRegexTranslator;

    std::optional<std::string> translate ()
    {
        bool canBeEmpty = false;
        if (!pattern (canBeEmpty) || (!AtEnd () && !fail (errorInput)))
            return std::nullopt;
        return "(?s)" + out_; // a dot is any character
    }

private:
    static bool fail (const CuText& error) { return CuFail (0, error); }

    bool pattern (bool& canBeEmpty);
    bool sequence (bool& canBeEmpty);
    bool element (bool& canBeEmpty);
    bool atom (bool& canBeEmpty, bool& several);
    bool group (const char* opening, char closing, const CuText& error, bool& canBeEmpty);
    bool escape (bool& several);
    bool brackets ();
    CuRegexMember member ();
};

bool Translator::pattern (bool& canBeEmpty)
{
    const CuDepthGuard depth;
    if (!depth)
        return fail (errorOutOfMemory);
    canBeEmpty = false;
    while (true)
    {
        bool empty = true;
        if (!sequence (empty))
            return false;
        canBeEmpty |= empty;
        if (!Skip ('|'))
            return true;
        out_ += '|';
    }
}

bool Translator::sequence (bool& canBeEmpty)
{
    canBeEmpty = true;
    while (!AtEnd () && !NextIsOneOf ("|)}"))
    {
        bool empty = false;
        if (!element (empty))
            return false;
        canBeEmpty &= empty;
    }
    return true;
}

bool Translator::element (bool& canBeEmpty)
{
    if (Skip ('!'))
    {
        out_ += "(?!";
        const bool ok = AtEnd () ? fail (errorInput) : element (canBeEmpty);
        out_ += ')';
        canBeEmpty = true;
        return ok;
    }

    bool several = false;
    if (!atom (canBeEmpty, several))
        return false;
    if (!NextIsOneOf ("?*+"))
    {
        out_ += several ? "+" : "";
        return true;
    }
    const char32_t repeat = Take ();
    if (canBeEmpty && repeat != '?')
        return fail (errorEmptyRepeat);
    // A repeat of "one or more" would try the same split of a word in countless ways.
    out_ += several && repeat == '?' ? '*' : static_cast<char> (repeat);
    if (Skip ('?'))
        out_ += '?';
    canBeEmpty |= repeat != '+';
    return true;
}

bool Translator::atom (bool& canBeEmpty, bool& several)
{
    canBeEmpty = false;
    const char32_t c = Take ();
    switch (c)
    {
    case '(': return group ("(?:", ')', errorParenthesis, canBeEmpty);
    case '{': ++groups_; return group ("(", '}', errorBrace, canBeEmpty);
    case '[': return brackets ();
    case '.': PutAny (); return true;
    case '\\': return escape (several);
    default: PutCharacter (c); return true;
    }
}

bool Translator::group (const char* opening, char closing, const CuText& error, bool& canBeEmpty)
{
    out_ += opening;
    if (!pattern (canBeEmpty))
        return false;
    out_ += ')';
    return Skip (closing) || fail (error);
}

bool Translator::escape (bool& several)
{
    if (AtEnd ())
        return fail (errorInput);
    const char32_t c = Take ();
    if (c >= '0' && c <= '9')
    {
        const int group = static_cast<int> (c - '0');
        if (group >= groups_)
            return fail (errorBackReference);
        PutBackReference (group + 1);
    }
    else if (const Abbreviation* const known = findAbbreviation (c))
    {
        PutSet (CuRegexRanges (known->ranges));
        several = known->several;
    }
    else if (c == 'n')
        out_ += "(?:\\r\\n?|\\n)";
    else if (c == 'q')
        out_ += "(?:\"[^\"]*\"|'[^']*')";
    else
        PutCharacter (c == 't' ? U'\t' : c);
    return true;
}

CuRegexMember Translator::member ()
{
    char32_t c = Take ();
    if (c == '\\' && !AtEnd ())
    {
        c = Take ();
        if (const Abbreviation* const known = findAbbreviation (c))
            return CuRegexRanges (known->ranges);
        c = c == 't' ? U'\t' : c == 'n' ? U'\n' : c;
    }
    return c;
}

bool Translator::brackets ()
{
    const bool negated = Skip ('^');
    CuRegexSet set;
    const auto readMember = [&] (CuRegexMember& read)
    {
        read = member ();
        return true;
    };
    if (!ReadSet (set, readMember, [] { return fail (errorRange); }))
        return false;
    if (!Skip (']'))
        return fail (errorBracket);
    if (set.none () && !HasLetters ())
        return fail (errorEmptyRange);
    PutSet (set, negated);
    return true;
}

// A dollar behind an odd number of backslashes is only a character.
bool endsWithAnchor (std::string_view pattern)
{
    if (!pattern.ends_with ('$'))
        return false;
    pattern.remove_suffix (1);
    return (pattern.size () - (pattern.find_last_not_of ('\\') + 1)) % 2 == 0;
}
}

// The engine is asked for whole texts only, which is what the anchors say.
std::optional<std::string> CuTranslateAtlRegex (std::string_view pattern, CuRegexOptions options)
{
    if (endsWithAnchor (pattern))
        pattern.remove_suffix (1);
    if (pattern.starts_with ('^'))
        pattern.remove_prefix (1);
    return Translator (pattern, options).translate ();
}

bool CuReportAtlRegexTooLarge ()
{
    return CuFail (0, errorOutOfMemory);
}
