#include "text/CuRegexTranslator.h"

#include "base/CuChars.h"
#include "base/CuFormat.h"

namespace
{
std::string byNumber (std::size_t code)
{
    return CuFormat ("\\x[*]", CuSpec {2, CuSpec::Hexadecimal | CuSpec::ZeroFill}, code);
}
}

CuRegexSet CuRegexRange (char first, char last)
{
    CuRegexSet set;
    for (std::size_t code = static_cast<unsigned char> (first); code <= static_cast<unsigned char> (last); ++code)
        set.set (code);
    return set;
}

CuRegexSet CuRegexRanges (std::string_view pairs)
{
    CuRegexSet set;
    for (std::size_t i = 0; i + 1 < pairs.size (); i += 2)
        set |= CuRegexRange (pairs[i], pairs[i + 1]);
    return set;
}

char CuRegexTranslator::Take () noexcept
{
    const char c = rest_[0];
    rest_.remove_prefix (1);
    return c;
}

bool CuRegexTranslator::Skip (char c) noexcept
{
    if (!NextIs (c))
        return false;
    rest_.remove_prefix (1);
    return true;
}

void CuRegexTranslator::PutCharacter (char c)
{
    const auto code = static_cast<unsigned char> (c);
    if (code >= 0x80)
        PutSet (CuRegexSet ().set (code));
    else if (CuIsWordChar (c))
        out_ += c;
    else
        out_ += byNumber (code);
}

void CuRegexTranslator::PutSet (CuRegexSet set, bool negated)
{
    if (!caseSensitive_)
        for (std::size_t code = 0; code < set.size (); ++code)
            if (const char c = static_cast<char> (code); set[code])
                set.set (static_cast<unsigned char> (CuChangeCase<CuToLower> (c)))
                    .set (static_cast<unsigned char> (CuChangeCase<CuToUpper> (c)));
    if (negated)
        set.flip ();
    if (set.none ())
    {
        out_ += "(?!)";
        return;
    }
    out_ += '[';
    for (std::size_t first = 0; first < set.size (); ++first)
    {
        if (!set[first])
            continue;
        std::size_t last = first;
        while (last + 1 < set.size () && set[last + 1])
            ++last;
        out_ += byNumber (first);
        if (last > first)
            out_ += '-' + byNumber (last);
        first = last;
    }
    out_ += ']';
}

void CuRegexTranslator::PutBackReference (int group)
{
    CuAppendFormat (out_, "\\g{[*]}", group);
}
