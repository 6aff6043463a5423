/*
 * Builds, quotes and edits the text of a buffer. The Append methods write through Writable, which
 * first drops a text that CStr has marked as used; methods that edit what is there go through Text
 * and leave a pending reset as it is. Both first join the lines waiting above the text, which are
 * kept in a list of their own until then. File name encoding and replacing build a second string
 * and move it in when it is complete.
 */
#include "base/CuStrBuf.h"

#include "base/CuChars.h"
#include "base/CuStr.h"
#include "platform/names.h"
#include "platform/text.h"

#include <algorithm>

namespace
{
std::string_view umlautEntity (char c) noexcept
{
    switch (c)
    {
    case '\xE4': return "&auml;";
    case '\xC4': return "&Auml;";
    case '\xF6': return "&ouml;";
    case '\xD6': return "&Ouml;";
    case '\xFC': return "&uuml;";
    case '\xDC': return "&Uuml;";
    case '\xDF': return "&szlig;";
    default: return {};
    }
}

// The number of the character at the start of the text, and how many bytes it has: see names.h for those that code page
// 1252 lacks.
unsigned characterAt (std::string_view text, std::size_t& length)
{
    // `length` is set only when the whole sequence decodes to exactly one character. Otherwise the
    // caller's value, 1, stands and the first byte alone is converted. The text must not be empty.
    const std::size_t encoded = platform::nameCharLength (text);
    if (encoded > 1)
    {
        const std::string character = platform::toHostText (text.substr (0, encoded));
        std::size_t read = 0;
        const auto number = platform::nextUtf8 (character, read);
        if (number && read == character.size ())
        {
            length = encoded;
            return *number;
        }
    }
    return platform::unicodeOf (text[0]);
}

// The second character of the escape for a character that file names may not hold.
char fileNameEscape (char c) noexcept
{
    // Both strings are read with the same index, so an addition to one needs its partner at the
    // same place in the other: "/" is seventh and gives "7", which turns "a/b" into "a_7b". "_" is
    // listed too and becomes "__", or it could be taken for the start of an escape.
    constexpr std::string_view forbidden = "\t\n\r\"*./:<>?\\_|", escapes = "tnr'x,7;()2}_!";
    const auto at = forbidden.find (c);
    return at == std::string_view::npos ? '\0' : escapes[at];
}

std::string strictFileName (std::string_view text)
{
    std::string result;
    for (char c : text)
    {
        // With the letter ranges spelled out, umlauts fail the test and are written as numbers, as
        // "/" becomes "_2F".
        const bool plain = c == ' ' || c == '.' || CuIsDigit (c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
        if (plain)
            result += c;
        else if (c == '-' || c == '_')
            result += {'_', c};
        else
            CuAppendFormat (result, "_[*]", CuSpec {2, CuSpec::Hexadecimal | CuSpec::ZeroFill | CuSpec::UpperCase},
                            std::uint8_t (c));
    }
    return result;
}

std::string escapedFileName (std::string_view text)
{
    std::string result;
    for (char c : text)
        if (const char escape = fileNameEscape (c))
            result += {'_', escape};
        else
            result += c;
    return result;
}

// Only a name and an "=" so far, as in "x =": another "=" behind it would make a comparison of it.
bool endsInAssignment (std::string_view text) noexcept
{
    return !text.empty () && text.back () == '=' &&
           std::all_of (text.begin (), text.end () - 1, [] (char c) { return CuIsWhite (c) || CuIsWordChar (c); });
}
}

CuStrBuf::CuStrBuf (Quoting quoting, std::string_view text)
{
    switch (quoting)
    {
    case Quoting::Script: AppendScriptLiteral (text, true, true); break;
    case Quoting::Escaped: AppendEscapedLiteral (text, true, true); break;
    case Quoting::Html: AppendHtml (text, false); break;
    }
}

// The line added last belongs on top, so the list is read backwards: "b" and then "a" added above
// "c" give "a\nb\nc". The line breaks are already in the stored lines. Earlier views of the text
// do not survive this.
void CuStrBuf::JoinLines () const noexcept
{
    std::size_t length = text_.size ();
    for (const std::string& line : linesAbove_)
        length += line.size ();
    std::string joined;
    joined.reserve (length);
    for (auto line = linesAbove_.rbegin (); line != linesAbove_.rend (); ++line)
        joined += *line;
    joined += text_;
    text_ = std::move (joined);
    linesAbove_.clear ();
}

std::string& CuStrBuf::Writable () noexcept
{
    if (resetPending_)
        Clear ();
    return Text ();
}

// On a buffer that resets itself, a second call in a row finds the reset pending and returns an
// empty text.
const char* CuStrBuf::CStr ()
{
    const char* const text = Writable ().c_str ();
    resetPending_ = autoReset_;
    return text;
}

// Writable applies a pending reset here too: after CStr, a buffer that resets itself gives away an
// empty string.
std::string CuStrBuf::Detach ()
{
    std::string text = std::move (Writable ());
    text_.clear ();
    return text;
}

void CuStrBuf::Clear () noexcept
{
    linesAbove_.clear ();
    text_.clear ();
    resetPending_ = false;
}

// The right side is evaluated first, so the copy is complete before Text can join lines and free
// the string that the view points into.
void CuStrBuf::Assign (std::string_view text)
{
    Text () = std::string (text); // may be a part of this buffer
    resetPending_ = false;
}

// An empty text does not count as a write: a pending reset stays pending and the used text can
// still be read with Peek.
void CuStrBuf::Append (std::string_view text)
{
    if (!text.empty ())
        Writable () += text;
}

void CuStrBuf::AppendChar (char c)
{
    Writable () += c;
}

void CuStrBuf::AppendFill (std::size_t n, char c)
{
    if (n > 0)
        Writable ().append (n, c);
}

void CuStrBuf::AddFormattedLine (std::string line)
{
    if (resetPending_)
        Clear ();
    if (text_.empty ())
        text_ = std::move (line);
    else if (!prependLines_)
    {
        if (Text ().back () != '\n')
            text_ += '\n';
        text_ += line;
    }
    else if (!line.empty ())
    {
        // An empty line is dropped here. This branch is reached only with a text in place, so no
        // lines come to wait above an empty one; IsEmpty relies on that and looks at text_ alone.
        if (line.back () != '\n')
            line += '\n';
        linesAbove_.push_back (std::move (line));
    }
}

void CuStrBuf::AppendHtml (std::string_view text, bool umlautEntities)
{
    std::string& out = Writable ();
    while (!text.empty ())
    {
        const char c = text[0];
        std::size_t length = 1;
        if (const std::string_view entity = umlautEntities ? umlautEntity (c) : std::string_view (); !entity.empty ())
            out += entity;
        else if (c == '"')
            out += "&quot;";
        else if (c == '&')
            out += "&amp;";
        else if (c == '<')
            out += "&lt;";
        else if (c == '>')
            out += "&gt;";
        else if (c == '\'' && !umlautEntities)
            out += "&apos;";
        else if (c >= 0x20 && c < 0x80)
            out += c;
        else
            CuAppendFormat (out, "&#[*];", characterAt (text, length));
        text.remove_prefix (length);
    }
}

// In script form a line break closes the literal and opens it again, so that "a", a line break and
// "b" give "a" & ccNewLine & "b". These pieces bring their own quotation marks, so without
// `quotes` the caller has to supply the outer pair.
void CuStrBuf::AppendScriptLiteral (std::string_view text, bool scriptForm, bool quotes)
{
    std::string& out = Writable ();
    if (quotes)
        out += '"';
    for (char c : text)
        if (c == '"')
            out += "\"\"";
        else if (c == '\n')
            out += scriptForm ? "\" & ccNewLine & \"" : "\\n";
        else if (c < 0x20 && scriptForm)
            CuAppendFormat (out, "\" & CnvI2S ([*], \"c\") & \"", static_cast<int> (c));
        else
            out += c;
    if (quotes)
        out += '"';
}

void CuStrBuf::AppendEscapedLiteral (std::string_view text, bool separate, bool quotes)
{
    std::string& out = Writable ();
    if (quotes)
        out += '"';
    // A hexadecimal escape would take in digits behind it: \x01 and "b" would read as \x01b. With
    // `separate` they become "\x01" "b". An escaped character needs no such gap, since its
    // backslash ends the escape before it.
    bool behindEscape = false;
    for (char c : text)
    {
        const bool escaped = c < 0x20;
        if (escaped)
            CuAppendFormat (out, "\\x[*]", CuSpec {2, CuSpec::Hexadecimal | CuSpec::ZeroFill}, static_cast<int> (c));
        else if (c == '"' || c == '\\')
            out += {'\\', c};
        else
        {
            if (behindEscape && separate)
                out += "\" \"";
            out += c;
        }
        behindEscape = escaped;
    }
    if (quotes)
        out += '"';
}

void CuStrBuf::TrimRight () noexcept
{
    std::string& text = Text ();
    text.resize (CuTrimRight (text).size ());
}

bool CuStrBuf::RemoveTrailingChar (char c) noexcept
{
    std::string& text = Text ();
    if (text.empty () || text.back () != c)
        return false;
    text.pop_back ();
    return true;
}

bool CuStrBuf::RemoveTrailingBackslash () noexcept
{
    return !Text ().ends_with (":\\") && RemoveTrailingChar ('\\');
}

std::size_t CuStrBuf::ReplaceChar (char from, char to) noexcept
{
    std::string& text = Text ();
    const auto count = std::count (text.begin (), text.end (), from);
    std::replace (text.begin (), text.end (), from, to);
    return count;
}

void CuStrBuf::ToCrLf ()
{
    std::string& text = Text ();
    std::size_t end = text.find ('\n');
    // A single "\r" is enough to leave the text alone, so a second call does not double the line
    // ends, and mixed ones stay mixed.
    if (end == std::string::npos || text.find ('\r') != std::string::npos)
        return;
    std::string result;
    result.reserve (text.size () + std::count (text.begin (), text.end (), '\n'));
    std::size_t start = 0;
    for (; end != std::string::npos; start = end + 1, end = text.find ('\n', start))
        result.append (text, start, end - start).append ("\r\n");
    text = std::move (result.append (text, start));
}

void CuStrBuf::ToLf ()
{
    std::string& text = Text ();
    // `kept` never runs ahead of `i`, so nothing is overwritten before it is read. Only a "\r"
    // right before a "\n" goes: "\r\r\n" becomes "\r\n".
    std::size_t kept = 0;
    for (std::size_t i = 0; i < text.size (); ++i)
        if (text[i] != '\r' || i + 1 == text.size () || text[i + 1] != '\n')
            text[kept++] = text[i];
    text.resize (kept);
}

// Path separators are changed too, so this takes a single name: "a/b" becomes "a_b", "a_7b" or
// "a_2Fb", depending on the form.
bool CuStrBuf::EncodeFileName (FileNameForm form)
{
    std::string& text = Text ();
    std::string encoded;
    if (form == FileNameForm::Replaced)
    {
        encoded = text;
        std::replace_if (
            encoded.begin (), encoded.end (),
            [] (char c) { return std::string_view ("/\\:*?\"<>|").find (c) != std::string_view::npos; }, '_');
    }
    else
        encoded = form == FileNameForm::Escaped ? escapedFileName (text) : strictFileName (text);
    const bool changed = encoded != text;
    text = std::move (encoded);
    return changed;
}

std::size_t CuStrBuf::ReplaceAll (std::string_view find, std::string_view replacement, bool caseSensitive,
                                  bool spacing)
{
    std::string& text = Text ();
    // An empty part would be found at the same place again and again, and the loop below would not
    // end.
    if (find.empty ())
        return 0;
    spacing = spacing && replacement.starts_with ('=');

    const auto next = [&] (std::size_t from)
    { return caseSensitive ? CuStrStr (text, find, from) : CuStrIStr (text, find, from); };

    std::string result;
    std::size_t count = 0, copied = 0;
    // Each search starts behind the last occurrence in the old text, so replacements are not
    // searched themselves, and "aa" is found only once in "aaa".
    for (std::size_t at = next (0); at != std::string::npos; at = next (copied))
    {
        result.append (text, copied, at - copied);
        if (spacing && endsInAssignment (result))
            result += ' ';
        result += replacement;
        copied = at + find.size ();
        ++count;
    }
    if (count > 0)
    {
        result.append (text, copied);
        text = std::move (result);
    }
    return count;
}
