#include "script/value/CwSPiece.h"

#include <array>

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
    return letters[static_cast<unsigned char> (c)];
}
