// Searching, cutting, changing and testing texts.
//
// Positions count from 1, and 0 is nowhere. A position one before the first is taken as one behind the last: scripts
// that search with a start of 0 count on that.
#include "script/builtins/common.h"
#include "script/builtins/script/CwSExpressions.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFileMask.h"
#include "platform/names.h"
#include "script/value/CwSPiece.h"
#include "script/value/CwSRange.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <charconv>

namespace
{
// Where an argument says to begin in a text of this length; nothing after a message.
std::optional<std::size_t> offsetOf (const CwSCall& call, std::size_t i, std::size_t length)
{
    const std::optional<std::int64_t> position = call.UInt32 (i, 1);
    if (!position)
        return std::nullopt;
    return std::min<std::size_t> (static_cast<std::uint32_t> (*position - 1), length);
}

// A piece of the first argument, which is shared when all of it is left.
bool returnPiece (CwSCall& call, std::string_view piece)
{
    if (piece.size () == call.Text (0).size ())
        call.result = call[0];
    else
        call.result = CwSPieceOf (piece);
    return true;
}

bool returnCut (CwSCall& call, std::size_t start, std::size_t length)
{
    const std::string_view text = call.Text (0);
    return returnPiece (call, CwSCut (text, start, start + std::min (length, text.size () - start)));
}

template <char Change (char) noexcept>
bool returnChanged (CwSCall& call)
{
    const std::string_view text = call.Text (0);
    CwSText* const changed = CwSText::NewRoom (text.size ());
    std::ranges::transform (text, changed->Data (), CuChangeCase<Change>);
    // Letters that code page 1252 lacks stay as they are, and so do their codes.
    for (std::size_t at = 0, length = 0; (at = text.find ('\x8F', at)) != text.npos; at += length)
    {
        length = platform::nameCharLength (text.substr (at));
        std::ranges::copy (text.substr (at, length), changed->Data () + at);
    }
    call.result = CwSValue (changed);
    return true;
}

bool returnTest (CwSCall& call, bool passes (char))
{
    const std::string_view text = call.Text (0);
    call.result.SetBool (!text.empty () && std::ranges::all_of (text, passes));
    return true;
}

constexpr bool isAsciiLetter (char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

enum PatternMode
{
    Simple = 0,
    RegExp = 1,
    File = 2,
    RegExpAtl = 32,
    RegExpEcma = 64
};

bool matchesExpression (CwSCall& call, unsigned syntax)
{
    const CuRegex* const regex = call.engine->State<CwSExpressions> ().Compile (
        call.Text (1), syntax | (call.Bool (3) ? CuRegex::CaseSensitive : 0u));
    bool matches = false;
    return regex && regex->Match (call.Text (0), matches) && call.ReturnBool (matches);
}
}

// ---- Searching

bool Func_InStr (CwSCall& call)
{
    const std::string_view text = call.Text (0), part = call.Text (1);
    const std::optional<std::size_t> start = offsetOf (call, 2, text.size ());
    if (!start)
        return false;
    const std::size_t found = part.empty () ? *start : CuStrIStr (text, part, *start);
    return call.Return (static_cast<std::int64_t> (found + 1)); // npos gives 0
}

// The start counts from the end. Nothing is found nowhere, except behind the end of a text.
bool Func_InStrRev (CwSCall& call)
{
    const std::string_view text = call.Text (0), part = call.Text (1);
    const std::int64_t length = std::ssize (text);
    const std::optional<std::int64_t> start = call.UInt32 (2, 1);
    if (!start)
        return false;
    if (part.empty ())
        return call.Return (call.Has (2) && *start == 0 && length > 0 ? length + 1 : 0);
    std::int64_t at =
        std::min (*start > 0 && *start < length ? length - *start : length - 1, length - std::ssize (part));
    while (at >= 0 && (!CuStartsWith (text.substr (at), part) ||
                       CuStrIStr (text.substr (at, part.size ()), part) != 0 || platform::isInsideEncoded (text, at)))
        --at;
    return call.Return (std::max<std::int64_t> (at, -1) + 1);
}

bool Func_CmpStringExact (CwSCall& call)
{
    return call.ReturnBool (call.Text (0) == call.Text (1));
}

bool Func_CmpStringPattern (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.UInt32 (2);
    if (!mode)
        return false;
    switch (*mode)
    {
    case Simple: return call.ReturnBool (CuWildcardMatch (call.Text (1), call.Text (0)));
    case File: return call.ReturnBool (CuMatchFileMask (call.Text (1), call.Text (0)));
    case RegExp:
    case RegExpAtl: return matchesExpression (call, CuRegex::Atl);
    case RegExpEcma: return matchesExpression (call, CuRegex::Ecma);
    default: return CwSFailParameter ("iMode", *mode);
    }
}

// ---- Cutting

bool Func_Left (CwSCall& call)
{
    const std::optional<std::int64_t> length = call.UInt32 (1);
    return length && returnCut (call, 0, *length);
}

bool Func_Right (CwSCall& call)
{
    const std::size_t size = call.Text (0).size ();
    const std::optional<std::int64_t> length = call.UInt32 (1);
    return length && returnCut (call, size - std::min<std::size_t> (*length, size), size);
}

bool Func_Mid (CwSCall& call)
{
    const std::string_view text = call.Text (0);
    const std::optional<std::size_t> start = offsetOf (call, 1, text.size ());
    const std::optional<std::int64_t> length = call.UInt32 (2, 0xFFFFFFFF);
    return start && length && returnCut (call, *start, *length);
}

bool Func_Len (CwSCall& call)
{
    return call.Return (std::ssize (call.Text (0)));
}

bool Func_LTrim (CwSCall& call)
{
    return returnPiece (call, CuSkipWhite (call.Text (0)));
}

bool Func_RTrim (CwSCall& call)
{
    return returnPiece (call, CuTrimRight (call.Text (0)));
}

bool Func_Trim (CwSCall& call)
{
    return returnPiece (call, CuTrim (call.Text (0)));
}

bool Func_GetCharCode (CwSCall& call)
{
    const std::string_view text = call.Text (0);
    return call.Return (text.empty () ? 0 : static_cast<std::int64_t> (text[0]));
}

// ---- Changing

bool Func_ToLower (CwSCall& call)
{
    return returnChanged<CuToLower> (call);
}

bool Func_ToUpper (CwSCall& call)
{
    return returnChanged<CuToUpper> (call);
}

bool Func_Replace (CwSCall& call)
{
    constexpr std::int64_t ignoreCase = 2;
    const std::optional<std::int64_t> mode = call.UInt32 (3, ignoreCase);
    if (!mode)
        return false;
    const std::string_view text = call.Text (0), find = call.Text (1), replacement = call.Text (2);
    const auto next = [&] (std::size_t from)
    { return *mode == ignoreCase ? CuStrIStr (text, find, from) : CuStrStr (text, find, from); };
    std::uint64_t count = 0;
    std::array<std::size_t, 16> places;
    if (!find.empty ())
        for (std::size_t at = next (0); at != text.npos; at = next (at + find.size ()))
        {
            if (count < places.size ())
                places[count] = at;
            ++count;
        }
    const std::uint64_t length = text.size () - count * find.size () + count * replacement.size ();
    if (count == 0 || !CwSCheckTextLength (length))
    {
        call.result = call[0];
        return count == 0;
    }

    CwSText* const replaced = CwSText::NewRoom (length);
    call.result = CwSValue (replaced);
    char* to = replaced->Data ();
    std::size_t done = 0;
    for (std::size_t from = 0; from < text.size (); from += find.size (), ++done)
    {
        const std::size_t at = done == count           ? text.size ()
                               : done < places.size () ? places[done]
                                                       : std::min (next (from), text.size ());
        to += text.copy (to, at - from, from);
        if (at < text.size ())
            to += replacement.copy (to, replacement.size ());
        from = at;
    }
    return true;
}

bool Func_Duplicate (CwSCall& call)
{
    const std::optional<std::int64_t> length = call.UInt32 (0);
    if (!length)
        return false;
    const std::string_view given = call.Text (1), fill = given.empty () ? " " : given;
    std::size_t letters = 0; // of the filling: some take several bytes
    for (std::size_t at = 0; at < fill.size (); at += platform::nameCharLength (fill.substr (at)))
        ++letters;
    const std::size_t size = *length / letters * fill.size () + platform::nameCharsLength (fill, *length % letters);
    if (!CwSCheckTextLength (size))
        return false;
    CwSText* const text = CwSText::NewRoom (size);
    call.result = CwSValue (text);
    for (std::size_t done = 0; done < text->Length ();)
        done += fill.copy (text->Data () + done, text->Length () - done);
    return true;
}

bool Func_FilterStr (CwSCall& call)
{
    const std::string_view listed = call.Text (1);
    std::bitset<256> isListed;
    for (std::size_t at = 0; at < listed.size (); at += platform::nameCharLength (listed.substr (at)))
        isListed.set (static_cast<unsigned char> (listed[at]));
    const bool keepsListed = !call.Bool (2);
    std::string text;
    for (std::string_view rest = call.Text (0); !rest.empty ();)
    {
        // Letters that code page 1252 lacks take several bytes, and stay whole.
        const std::string_view letter = rest.substr (0, platform::nameCharLength (rest));
        const bool isIn = letter.size () == 1 ? isListed[static_cast<unsigned char> (letter.front ())]
                                              : listed.find (letter) != std::string_view::npos;
        if (isIn == keepsListed)
            text += letter;
        rest.remove_prefix (letter.size ());
    }
    return call.Return (text);
}

// "{*}" takes the next argument, "{1}" to "{9}" a given one, and "\n" is a line feed.
bool Func_FormatString (CwSCall& call)
{
    const std::span<const CwSValue> given = call.From (1);
    std::vector<CwSValue> converted (given.begin (), given.end ());
    for (CwSValue& argument : converted)
        if (!argument.Is (CwSType::Integer) && !CwSValue::ConvertToType (0, argument, CwSType::String))
            return false;

    std::string text;
    std::size_t next = 0;
    for (std::string_view rest = call.Text (0); !rest.empty ();)
    {
        std::size_t plain = 0;
        while (plain < rest.size () && rest[plain] != '{' && rest[plain] != '\\')
            ++plain;
        text.append (rest, 0, plain);
        rest.remove_prefix (plain);
        if (rest.empty ())
            break;
        const bool isNext = rest.starts_with ("{*}");
        if (isNext || (rest.size () >= 3 && rest[0] == '{' && rest[1] >= '1' && rest[1] <= '9' && rest[2] == '}'))
        {
            const std::size_t number = isNext ? ++next : rest[1] - '0';
            if (number > converted.size ())
                return CuFail (
                    14670,
                    {"Fehlender Parameter [*] im Funktionsaufruf.", "Missing parameter [*] in the function call."},
                    number);
            rest.remove_prefix (3);
            const CwSValue& argument = converted[number - 1];
            if (argument.Is (CwSType::Integer))
            {
                char digits[24];
                text.append (digits, std::to_chars (digits, std::end (digits), argument.GetInteger ()).ptr);
                continue;
            }
            if (!CwSCheckTextLength (text.size () + argument.GetString ().size ()))
                return false;
            text += argument.GetString ();
            continue;
        }
        const bool isLineFeed = rest.starts_with ("\\n");
        text += isLineFeed ? '\n' : rest[0];
        rest.remove_prefix (isLineFeed ? 2 : 1);
    }
    call.result.SetString (text);
    return true;
}

// ---- Testing all characters of a text

bool Func_StrIsAlNum (CwSCall& call)
{
    return returnTest (call, CuIsWordChar);
}

bool Func_StrIsId (CwSCall& call)
{
    return returnTest (call, CuIsWordChar);
}

bool Func_StrIsAlpha (CwSCall& call)
{
    return returnTest (call, CuIsLetter);
}

bool Func_StrIsIdStart (CwSCall& call)
{
    return returnTest (call, CuIsLetter);
}

bool Func_StrIsLetter (CwSCall& call)
{
    return returnTest (call, isAsciiLetter);
}

bool Func_StrIsDLetter (CwSCall& call)
{
    return returnTest (call, [] (char c) { return isAsciiLetter (c) || CuIsDigit (c); });
}

bool Func_StrIsDigit (CwSCall& call)
{
    return returnTest (call, CuIsDigit);
}

bool Func_StrIsXDigit (CwSCall& call)
{
    return returnTest (call, [] (char c) { return CuIsDigit (c) || (CuToLower (c) >= 'a' && CuToLower (c) <= 'f'); });
}

bool Func_StrIsLower (CwSCall& call)
{
    return returnTest (call, [] (char c) { return CuChangeCase<CuToLower> (c) == c; });
}

bool Func_StrIsUpper (CwSCall& call)
{
    return returnTest (call, [] (char c) { return CuChangeCase<CuToUpper> (c) == c; });
}

bool Func_StrIsSpace (CwSCall& call)
{
    return returnTest (call, CuIsWhite);
}

bool Func_StrIsLSpace (CwSCall& call)
{
    return returnTest (call, CuIsBlank);
}

bool Func_StrIsPrint (CwSCall& call)
{
    return returnTest (call, CuIsNameChar);
}
