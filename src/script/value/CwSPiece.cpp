/*
 * Cuts texts without splitting a letter of several bytes, and keeps one ready value for each of
 * the 256 single characters.
 */
#include "script/value/CwSPiece.h"

#include "platform/names.h"

#include <algorithm>
#include <array>

namespace
{
std::size_t behindLetter (std::string_view text, std::size_t at) noexcept
{
    // Looks back for the start of a code. If a letter of four bytes begins at 10, a cut at 12
    // moves to 14; one that ended before the cut leaves it alone.
    for (std::size_t back = 1; back <= platform::encodedLength && back <= at; ++back)
        if (text[at - back] == '\x8F')
            return at - back + std::max (back, platform::nameCharLength (text.substr (at - back)));
    return at;
}
}

std::string_view CwSCut (std::string_view text, std::size_t from, std::size_t to) noexcept
{
    from = behindLetter (text, from);
    // An end before the start gives an empty piece.
    return text.substr (from, std::max (from, behindLetter (text, to)) - from);
}

const CwSValue& CwSLetter (char c)
{
    static const std::array<CwSValue, 256> letters = []
    {
        std::array<CwSValue, 256> made;
        for (std::size_t code = 0; code < made.size (); ++code)
        {
            const char letter = static_cast<char> (code);
            made[code].SetString ({&letter, 1});
            made[code].MakePermanent ();
        }
        return made;
    }();
    // Where char has a sign, \x8F would otherwise be index -113, not 143.
    return letters[static_cast<unsigned char> (c)];
}
