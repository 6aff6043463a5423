/*
 * Reads JSON text in one pass from left to right and appends a node for each value as soon as it
 * is met. ParseDocument sets the cursor, which the other methods share and move forward. ScanToken
 * chooses by the first character how to read a value, and brackets lead through ScanNested back to
 * ScanToken. SkipWhite keeps the line count on the way, which the messages need. When a Scan
 * method returns false the message has already been given, so callers just pass the false on.
 */
#include "script/value/CwSValueScanner.h"

#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "platform/names.h"
#include "script/value/CwSContainer.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace
{
constexpr int invalidJson = 15934;
constexpr std::size_t longestExcerpt = 31;
}

bool CwSValueScanner::ParseDocument (std::string_view text)
{
    at_ = lineStart_ = text.data ();
    end_ = at_ + text.size ();
    line_ = 1;
    // The root is there before anything is read, and nodes made before an error are not taken
    // back.
    const Place root = nodes_.Append (CwSTreeNodes::top, false, nodes_.StoreName ("root"));
    SkipWhite ();
    if (at_ == end_)
        return true;
    if (!ScanToken (root))
        return false;
    SkipWhite ();
    // Only one value may stand at the top: in "1 2" the cursor stops at the 2, which is then
    // quoted in the message.
    return at_ == end_ || CuFail (invalidJson,
                                  {"Fehler in Zeile [*]: Unerwartete Daten hinter dem Ende des JSON-Codes ([*])",
                                   "Error in line [*]: Unexpected data after the end of the JSON code ([*])"},
                                  line_, Excerpt ());
}

// --- positions and messages ---

inline void CwSValueScanner::SkipWhite () noexcept
{
    for (; at_ != end_ && CuIsWhite (*at_); ++at_)
        if (*at_ == '\n')
        {
            ++line_;
            // The line starts behind the break, so its first character gets column 1.
            lineStart_ = at_ + 1;
        }
}

// White space is skipped even if the character is not found. Either way the cursor then stands at
// the next token or at the end, and ScanNested relies on that when it compares with end_.
inline bool CwSValueScanner::Take (char c) noexcept
{
    SkipWhite ();
    const bool isHere = at_ != end_ && *at_ == c;
    at_ += isHere;
    return isHere;
}

// Columns count bytes, beginning with 1.
inline CwSValueScanner::Location CwSValueScanner::Here () const noexcept
{
    return {line_, static_cast<std::size_t> (at_ - lineStart_) + 1};
}

// At most 31 bytes from the cursor on. If that many are there, the last three give way to dots,
// which leaves 28 bytes of the text. Line breaks become blanks, so that the quotation stays on one
// line.
std::string CwSValueScanner::Excerpt () const
{
    std::string text (at_, std::min<std::size_t> (end_ - at_, longestExcerpt));
    if (text.size () == longestExcerpt)
        text.replace (longestExcerpt - 3, 3, "...");
    text.resize (CuTrimRight (text).size ());
    std::ranges::replace (text, '\n', ' ');
    return text;
}

// Reports the reason and then the place. The place is the cursor, so callers must not move past
// the offending character before they call this.
bool CwSValueScanner::Fail (const CuText& reason)
{
    const Location here = Here ();
    CuFail (invalidJson, reason);
    return CuFail (invalidJson,
                   {"Fehler in Zeile [*], Spalte [*] bei \"[*]\":", "Error in line [*], column [*] at \"[*]\":"},
                   here.line, here.column, Excerpt ());
}

// For what began earlier and went wrong later: with an unclosed string the cursor is already at
// the end, which would not help to find it.
bool CwSValueScanner::FailSince (const Location& start, const CuText& reason)
{
    CuFail (invalidJson, reason);
    return CuFail (invalidJson, {"Fehler in Zeile [*], Spalte [*]:", "Error in line [*], column [*]:"}, start.line,
                   start.column);
}

// --- values ---

bool CwSValueScanner::ScanToken (Place element)
{
    SkipWhite ();
    // At the end of the data, as after "[" or a colon, the zero character fits none of the cases
    // below, and ScanWord reports it as an unknown token.
    const char c = at_ == end_ ? '\0' : *at_;
    if (c == '"')
    {
        std::string_view text;
        if (!ParseString (text))
            return false;
        // The text may lie in unescaped_, which a later string overwrites, so it is handed over
        // before reading goes on. A string sets no JSON type, unlike the other values.
        nodes_.HoldText (element, text);
        return true;
    }
    if (c == '-' || CuIsDigit (c))
        return ScanNumber (element);
    if (c != '[' && c != '{')
        return ScanWord (element);
    // Lives until ScanNested returns, so it counts the brackets that are open at the same time and
    // bounds the recursion. Values without brackets take no level.
    const CuDepthGuard depth;
    if (!depth)
    {
        CwSFailDepth (invalidJson);
        return CuFail (invalidJson, {"Fehler in Zeile [*], Spalte [*]:", "Error in line [*], column [*]:"}, line_,
                       Here ().column);
    }
    return ScanNested (element, c == '[' ? Type::Array : Type::Object);
}

// An object or an array.
bool CwSValueScanner::ScanNested (Place element, Type type)
{
    const char close = type == Type::Object ? '}' : ']';
    // Taken before the bracket is passed, so that a message about a missing end points at the
    // bracket itself.
    const Location start = Here ();
    ++at_;
    nodes_.SetJsonType (element, type);
    // The closing bracket is looked for at the start of each turn. This admits "[]" as well as
    // "[1,]", where the comma leads back here.
    while (!Take (close))
    {
        // Take has skipped the white space, so this is reached if the data end after the opening
        // bracket or after a comma. If they end after a value, the message about the comma is
        // given instead.
        if (at_ == end_)
            return FailSince (
                start,
                type == Type::Object
                    ? CuText (
                          "Das Objekt, das an dieser Stelle beginnt, wird bis zum Ende der Daten nicht geschlossen.",
                          "The object starting at this position is not closed until the end of the data.")
                    : CuText (
                          "Das Array, das an dieser Stelle beginnt, wird bis zum Ende der Daten nicht geschlossen.",
                          "The array starting at this position is not closed until the end of the data."));
        // The elements of an array share the name stored by the constructor; for an object it is
        // replaced by the member's own.
        CwSTreeNodes::Text name = elementName_;
        if (type == Type::Object && !ScanMemberName (name))
            return false;
        // The node is made before its value is read, so nodes follow the order of the text. Nobody
        // looks for an equal name here: a repeated member is appended again.
        if (!ScanToken (nodes_.Append (element, false, name)))
            return false;
        if (Take (','))
            continue;
        return Take (close) ||
               Fail (CuFormat ({"Erwarte ein Komma oder das Zeichen [*].", "Expecting a comma or the [*] character."},
                               close));
    }
    return true;
}

bool CwSValueScanner::ScanMemberName (CwSTreeNodes::Text& name)
{
    std::string_view text;
    if (!ParseString (text))
        return false;
    // Stored at once, since the view holds only until the next string is parsed.
    name = nodes_.StoreName (text);
    return Take (':') || Fail ({"Erwarte einen Doppelpunkt (:).", "Expecting a colon (:)."});
}

// Tries a 64-bit integer first and falls back to a floating point number. The cursor moves only on
// success, so a message points at the first character of the number.
bool CwSValueScanner::ScanNumber (Place element)
{
    const char* const digits = at_ + (*at_ == '-');
    const char* after = digits;
    while (after != end_ && CuIsDigit (*after))
        ++after;
    // The way of writing decides, not the value: 2.0 and 1e3 become FLOAT although they are whole.
    const bool isFraction = after != end_ && (*after == '.' || *after == 'e' || *after == 'E');
    std::int64_t whole = 0;
    // 9223372036854775808 is one too large for 64 bits with a sign; from_chars then reports an
    // error and the number is read below. So is a lone "-", which has no digits.
    if (!isFraction && after != digits && std::from_chars (at_, after, whole).ec == std::errc ())
    {
        // Most numbers are written as they are stored.
        const bool isPlain = *digits != '0' || after - at_ == 1;
        // 007 is rewritten as 7 and -0 as 0, while a single 0 stays as it is. The string made by
        // to_string lives until the end of this statement.
        nodes_.HoldText (element,
                         isPlain ? std::string_view (at_, after) : std::string_view (std::to_string (whole)));
        nodes_.SetJsonType (element, Type::Integer);
        at_ = after;
        return true;
    }

    // Takes whatever could belong to a number. CuReadDouble tells how much of it does, and the
    // cursor moves only that far, so the caller meets the rest.
    while (after != end_ &&
           (CuIsDigit (*after) || std::string_view (".eE+-").find (*after) != std::string_view::npos))
        ++after;
    std::size_t used = 0;
    const std::optional<double> number = CuReadDouble ({at_, after}, &used);
    // An infinite result is refused too.
    if (!number || !std::isfinite (*number))
        return Fail ({"Ungültige Zahl.", "Invalid number."});
    if (isFraction)
        nodes_.HoldNumber (element, *number);
    else // written back as it stands: a FLOAT would change the last digits of an identifier
        nodes_.HoldText (element, {at_, used});
    nodes_.SetJsonType (element, Type::Float);
    at_ += used;
    return true;
}

bool CwSValueScanner::ScanWord (Place element)
{
    struct Word
    {
        std::string_view text;
        Type type;
    };
    for (const Word& word : {Word {"true", Type::Bool}, Word {"false", Type::Bool}, Word {"null", Type::Null}})
    {
        // Only the beginning is compared. In "nullx" the x is left to the caller, which finds
        // neither a comma, a closing bracket nor the end there.
        if (!CuStartsWith ({at_, end_}, word.text))
            continue;
        // Null gets its type but no text.
        if (word.type == Type::Bool)
            nodes_.HoldText (element, word.text);
        nodes_.SetJsonType (element, word.type);
        at_ += word.text.size ();
        return true;
    }
    return Fail ({"Unbekanntes Element.", "Unknown token."});
}

// --- strings ---

bool CwSValueScanner::ParseString (std::string_view& text)
{
    SkipWhite ();
    if (at_ == end_ || *at_ != '"')
        return Fail ({"Erwarte einen String (wie \"String\").", "Expecting a string (like \"string\")."});
    const Location start = Here ();
    const char* const first = ++at_;
    while (at_ != end_ && *at_ != '"' && *at_ != '\\')
        ++at_;
    text = {first, at_};
    if (at_ != end_ && *at_ == '\\')
    {
        // What stands before the first backslash is copied, and ParseEscapes appends the rest: for
        // "a\tb" it begins with a, then come the tab and b.
        unescaped_ = text;
        if (!ParseEscapes (start))
            return false;
        // Taken only now, since appending may have moved the memory of unescaped_.
        text = unescaped_;
    }
    if (at_ == end_)
        return FailSince (start, {"Der String, der an dieser Stelle beginnt, wird bis zum Ende der Daten nicht "
                                  "geschlossen.",
                                  "The string starting at this position is not closed until the end of the data."});
    ++at_;
    return true;
}

// Up to the closing quote, or the end.
bool CwSValueScanner::ParseEscapes (const Location& start)
{
    while (at_ != end_ && *at_ != '"')
    {
        const char* const plain = at_;
        while (at_ != end_ && *at_ != '"' && *at_ != '\\')
            ++at_;
        unescaped_.append (plain, at_);
        if (at_ == end_ || *at_ == '"')
            return true;
        if (end_ - at_ < 2)
        {
            // A backslash as the last character has nothing to escape. Going to the end lets
            // ParseString report the string as unclosed.
            at_ = end_;
            return true;
        }
        const std::size_t length = at_[1] == 'u' ? 6 : 2;
        if (!ParseEscape (at_[1]))
        {
            const std::string_view written (at_, std::min<std::size_t> (length, end_ - at_));
            return FailSince (
                {start.line, Here ().column},
                length == 6
                    ? CuFormat ({"Ungültiges Unicode-Zeichen \"[*]\".", "Invalid unicode character \"[*]\"."},
                                written)
                    : CuFormat ({"Ungültige Escape-Sequenz \"[*]\".", "Invalid escape sequence \"[*]\"."}, written));
        }
        at_ += length;
    }
    return true;
}

// Appends what the escape stands for but leaves the cursor alone; ParseEscapes moves it on, or
// gives the message after a false.
bool CwSValueScanner::ParseEscape (char c)
{
    switch (c)
    {
    case '"':
    case '/':
    case '\\': unescaped_ += c; return true;
    case 'b': unescaped_ += '\b'; return true;
    case 'f': unescaped_ += '\f'; return true;
    case 'n': unescaped_ += '\n'; return true;
    case 'r': unescaped_ += '\r'; return true;
    case 't': unescaped_ += '\t'; return true;
    case 'u': break;
    default: return false;
    }
    unsigned code = 0;
    const char* const digits = at_ + 2;
    if (end_ - digits < 4 || std::from_chars (digits, digits + 4, code, 16).ptr != digits + 4)
        return false;
    if (code != 0) // which no text can hold
        platform::appendCharacter (unescaped_, code);
    return true;
}
