#include "files/CuFileMask.h"

#include "base/CuChars.h"
#include "platform/names.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <optional>

namespace
{
// Characters that the code page lacks stand in names as sequences, which count as one.
std::string_view firstCharacter (std::string_view text)
{
    const bool isPlain = !text.empty () && static_cast<unsigned char> (text.front ()) < 0x80; // nearly all are
    return text.substr (0, isPlain ? 1 : platform::nameCharLength (text));
}

bool isSame (std::string_view a, std::string_view b, bool caseSensitive)
{
    if (caseSensitive || a.size () != b.size ())
        return a == b;
    if (a.size () == 1)
        return CuToUpper (a[0]) == CuToUpper (b[0]);
    return platform::isSameName (a, b);
}

// The end of most masks, as in "*.txt": nothing in it needs a search. Nothing is said of texts that may hold sequences.
std::optional<bool> matchPlainEnd (std::string_view mask, std::string_view text, bool caseSensitive)
{
    const auto isPlain = [] (char c) { return static_cast<unsigned char> (c) < 0x80; };
    if (CuHasWildcards (mask) || !std::all_of (text.begin (), text.end (), isPlain))
        return std::nullopt;
    const auto fits = [=] (char a, char b) { return caseSensitive ? a == b : CuToUpper (a) == CuToUpper (b); };
    return text.size () >= mask.size () && std::equal (mask.rbegin (), mask.rend (), text.rbegin (), fits);
}

bool isAllowed (char c, bool allowWildcards)
{
    switch (c)
    {
    case '/':
    case '"':
    case '<':
    case '>':
    case '|': return false;
    case '*':
    case '?': return allowWildcards;
    default: return true;
    }
}
}

bool CuWildcardMatch (std::string_view mask, std::string_view text, bool caseSensitive)
{
    // Where to go on when the rest does not fit: behind the last "*", one character further in the text.
    std::string_view maskBehindStar, textAtStar;
    while (!mask.empty () || !text.empty ())
    {
        if (mask.starts_with ('*'))
        {
            mask.remove_prefix (1);
            if (mask.empty ())
                return true;
            if (text.empty ())
                return false;
            if (const auto result = matchPlainEnd (mask, text, caseSensitive))
                return *result;
            maskBehindStar = mask;
            textAtStar = text;
            continue;
        }
        const std::string_view wanted = firstCharacter (mask), found = firstCharacter (text);
        if (!wanted.empty () && !found.empty () && (wanted == "?" || isSame (wanted, found, caseSensitive)))
        {
            mask.remove_prefix (wanted.size ());
            text.remove_prefix (found.size ());
            continue;
        }
        textAtStar.remove_prefix (firstCharacter (textAtStar).size ());
        if (textAtStar.empty ())
            return false;
        mask = maskBehindStar;
        text = textAtStar;
    }
    return true;
}

bool CuMatchFileMask (std::string_view mask, std::string_view name)
{
    if (mask == "*.*")
        return true;
    if (mask.ends_with ("*.*"))
        mask.remove_suffix (2);
    else if (mask.ends_with ('.') && CuWildcardMatch (mask.substr (0, mask.size () - 1), name))
        return true;
    return CuWildcardMatch (mask, name); // some names do end with a dot
}

bool CuMatchSearch (std::string_view mask, std::string_view name)
{
    return CuMatchFileMask (mask, name) &&
           !(mask.ends_with ('.') && !CuStuff::GetExtension (name).value_or ("").empty ());
}

bool CuHasWildcards (std::string_view text) noexcept
{
    return text.find ('*') != text.npos || text.find ('?') != text.npos;
}

bool CuIsValidPathText (std::string_view text, bool allowWildcards) noexcept
{
    return std::all_of (text.begin (), text.end (), [=] (char c) { return isAllowed (c, allowWildcards); });
}

std::string_view CuForbiddenPathChars (bool allowWildcards) noexcept
{
    return allowWildcards ? "/ \" < > |" : "/ * ? \" < > |";
}
