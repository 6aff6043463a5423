/*
 * Grades a text by two regular expressions: normal if the complete one matches, a warning if only
 * the partial one does, an error if neither. A text is refused here only for a character that is
 * not allowed, which Check tests before the form. SetPredefinedPattern builds both expressions
 * from a table row and hands them to SetPattern; until both compile, Check lets everything pass.
 */
#include "ui/fields/CmVEdit_Pat.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "platform/names.h"

#include <array>

namespace
{
// Rows with an empty `allowed` take every character, so their message is not needed. Rows without
// a `part` have no mark to replace.
struct Predefined
{
    const char *partial, *complete; // "[*]" stands for `part`
    const char* allowed;
    CuText message;
    const char* part = "";
};

// The alternatives cover 250 to 255, 200 to 249, and what is below, also with leading zeros as in
// 007; none covers 256 as a whole.
constexpr char byte[] = "((25[0-5])|(2[0-4]\\d)|([01]?\\d?\\d))";
// The same idea in steps down from 65535: the more leading digits equal those of the limit, the
// narrower the range of the next one.
constexpr char word[] = "((6553[0-5])|(655[0-2]\\d)|(65[0-4]\\d\\d)|(6[0-4]\\d\\d\\d)|([0-5]?\\d?\\d?\\d?\\d))";
// Each number may be missing, so that 192. and even 1..2 pass as unfinished.
constexpr char partialFour[] = "[*]?(\\.[*]?)?(\\.[*]?)?(\\.[*]?)?";
// Here a point needs a number behind it: 4.7 is complete, 4.7. is not.
constexpr char completeVersion[] = "[*](\\.[*])?(\\.[*])?(\\.[*])?";
constexpr CuText versionMessage {"Hier kann nur eine Versionsnummer eingegeben werden (z.B. 4.7.2.9, 2.17 oder 5).",
                                 "You can only enter a version number here (like 4.7.2.9, 2.17, or 5)."};

// In the order of the types.
constexpr std::array predefined {
    Predefined {"[+\\-]?\\d*",
                "[+\\-]?\\d+",
                "0123456789+-",
                {"Hier kann nur eine ganze Zahl eingegeben werden (z.B. 123, -456 oder +789).",
                 "You can only enter an integer value here (like 123, -456 or +789)."}},
    Predefined {"\\d*",
                "\\d+",
                "0123456789",
                {"Hier kann nur eine positive ganze Zahl eingegeben werden (z.B. 123).",
                 "You can only enter a positive integer value hier (like 123)."}},
    Predefined {"[+\\-]?\\d*([,.]\\d*)?([eE][+\\-]?\\d*)?",
                "[+\\-]?((\\d+)|([,.]\\d+)|(\\d+[,.]\\d*))([eE][+\\-]?\\d+)?",
                "0123456789+-.,eE",
                {"Hier kann nur eine Fließkommazahl eingegeben werden (z.B. 3.1415, -12.34 oder .567e-5).",
                 "You can only enter a floating point value here (like 3.1415, -12.34 or .567e-5)."}},
    Predefined {"\\d*([,.]\\d*)?([eE][+\\-]?\\d*)?",
                "((\\d+)|([,.]\\d+)|(\\d+[,.]\\d*))([eE][+\\-]?\\d+)?",
                "0123456789+-.,eE",
                {"Hier kann nur eine positive Fließkommazahl eingegeben werden (z.B. 3.1415 oder 12.34e-5).",
                 "You can only enter a positive floating point value here (like 3.1415 or 12.34e-5)."}},
    Predefined {"[+\\-]?\\d*([,.]\\d*)?",
                "[+\\-]?((\\d+)|([,.]\\d+)|(\\d+[,.]\\d*))",
                "0123456789+-.,",
                {"Hier kann nur eine Fließkommazahl ohne Exponent eingegeben werden (z.B. 12.34, -5.6 oder +.789).",
                 "You can only enter a floating point value without exponent here (like 12.34, -5.6, or +.789)."}},
    Predefined {"\\d*([,.]\\d*)?",
                "(\\d+)|([.,]\\d+)|(\\d+[.,]\\d*)",
                "0123456789.,",
                {"Hier kann nur eine positive Fließkommazahl ohne Exponent eingegeben werden (z.B. 12.34 oder .567).",
                 "You can only enter a positive floating point value without exponent here (like 12.34 or .567)."}},
    Predefined {partialFour,
                "[*]\\.[*]\\.[*]\\.[*]",
                "0123456789.",
                {"Hier kann nur eine IP-Adresse eingegeben werden (z.B. 192.168.0.0).",
                 "You can only enter an IP address here (like 192.168.0.0)."},
                byte},
    Predefined {".*",
                ".*",
                "0123456789abcdefABCDEF.:",
                {"Hier kann nur eine IP-Adresse eingegeben werden (z.B. 2001:db8::57ab:1428 oder ::ffff:127.0.0.1).",
                 "You can only enter an IP address here (like 2001:db8::57ab:1428 or ::ffff:127.0.0.1)."}},
    Predefined {"[hH]([tT]([tT]([pP]([sS]?(:(/(/(.+)?)?)?)?)?)?)?)?", "[hH][tT][tT][pP][sS]?://.+", "", ""},
    Predefined {"[^@]+(@([^@]+(\\.([^@]+)?)?)?)?", "[^@]+@[^@]+\\.[^@]+", "", ""},
    Predefined {partialFour, completeVersion, "0123456789.", versionMessage, byte},
    Predefined {partialFour, completeVersion, "0123456789.", versionMessage, word},
    Predefined {partialFour, completeVersion, "0123456789.", versionMessage, "(\\d+)"},
};

// The search goes on behind the inserted part, so a mark within the part would not be replaced
// again. With (\d+) as the part, [*](\.[*])? becomes (\d+)(\.(\d+))?.
std::string withPart (std::string_view pattern, std::string_view part)
{
    constexpr std::string_view mark = "[*]";
    std::string result (pattern);
    for (std::size_t place = 0; (place = result.find (mark, place)) != std::string::npos; place += part.size ())
        result.replace (place, mark.size (), part);
    return result;
}
}

bool CmVEdit_Pat::SetPattern (std::string_view partial, std::string_view complete, Characters characters,
                              unsigned flags)
{
    // Type and characters are cleared first, so that nothing of the former pattern restricts the
    // field if an expression does not compile. A text already in the field is not checked here,
    // only at its next change.
    type_ = Type::None;
    characters_ = {};
    hasPattern_ = partial_.Compile (partial, flags) && complete_.Compile (complete, flags);
    if (hasPattern_)
        characters_ = std::move (characters);
    return hasPattern_;
}

bool CmVEdit_Pat::SetPredefinedPattern (Type type)
{
    // For None, 0 - 1 wraps around to the largest size, which the comparison below catches.
    // Integer is 1 and gets row 0, so a new type needs its row at the same place in the table.
    const auto place = static_cast<std::size_t> (type) - 1; // None lies behind the last
    if (place >= predefined.size ())
    {
        type_ = Type::None;
        return false;
    }
    const Predefined& pattern = predefined[place];
    if (!SetPattern (withPart (pattern.partial, pattern.part), withPart (pattern.complete, pattern.part),
                     {pattern.allowed, {}, std::string (CuPickText (pattern.message))}))
        return false;
    // Only now, because SetPattern resets the type.
    type_ = type;
    return true;
}

bool CmVEdit_Pat::Matches (const CuRegex& pattern, std::string_view text)
{
    const CuMsgSuppress quiet;
    bool matched = false;
    // A match that fails to run counts as no match.
    return pattern.Match (text, matched) && matched;
}

bool CmVEdit_Pat::IsComplete (std::string_view text) const
{
    // Without a pattern no text is complete, although Check accepts every one.
    return hasPattern_ && Matches (complete_, text);
}

bool CmVEdit_Pat::AreAllowed (std::string_view text) const
{
    const bool isList = !characters_.allowed.empty ();
    const std::string& listed = isList ? characters_.allowed : characters_.forbidden;
    while (!text.empty ())
    {
        // A letter of several bytes is looked up as a whole; byte by byte, parts of different
        // letters could be taken for a match.
        const std::string_view letter = text.substr (0, platform::nameCharLength (text));
        // With an allowed list, a letter that is missing from it is wrong; with a forbidden one, a
        // letter that is found. If both are empty, nothing is found and all pass.
        if ((listed.find (letter) != std::string::npos) != isList)
            return false;
        text.remove_prefix (letter.size ());
    }
    return true;
}

CmVEdit::State CmVEdit_Pat::StateOf (std::string_view text) const
{
    // The complete form must be asked first: 12 matches both expressions of an integer and would
    // else be a warning, as a lone + is.
    return Matches (complete_, text) ? State::Normal : Matches (partial_, text) ? State::Warning : State::Error;
}

CmVEdit::Result CmVEdit_Pat::Check (std::string_view text, std::string_view previous) const
{
    // An empty field is normal even where the complete form needs a digit.
    if (!hasPattern_ || text.empty ())
        return {};
    if (AreAllowed (text))
        return {.state = StateOf (text), .message = {}, .title = {}};
    // The state is that of the previous text, which comes back: after 12, a typed 12x is refused
    // and the field stays normal.
    return {.state = previous.empty () ? State::Normal : StateOf (previous),
            .isRefused = true,
            .message = characters_.message,
            .title = {}};
}
