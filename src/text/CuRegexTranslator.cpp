#include "text/CuRegexTranslator.h"

#include "base/CuChars.h"
#include "base/CuFormat.h"
#include "platform/names.h"
#include "platform/text.h"

namespace
{
constexpr char mark = '\x8F'; // of a letter that code page 1252 lacks; in a set, it stands for all of them
constexpr char32_t firstLetter = 0x100, firstHalf = 0xD800, lastHalf = 0xDFFF, firstPair = 0x10000,
                   lastPair = 0x10FFFF;
constexpr std::string_view anyDigit = "[0-9A-Fa-f]",
                           anyLetter =
                               "\\x8f(?>[Dd][89ABab][0-9A-Fa-f]{2}\\x8f[Dd][C-Fc-f][0-9A-Fa-f]{2}|[0-9A-Fa-f]{4})";

std::string byNumber (std::size_t code)
{
    return CuFormat ("\\x[*]", CuSpec {2, CuSpec::Hexadecimal | CuSpec::ZeroFill}, code);
}

std::string textOf (char32_t letter)
{
    std::string text;
    platform::appendCharacter (text, letter);
    return text;
}

// All texts of letters between two, whose digits are as many.
std::string between (std::string_view first, std::string_view last)
{
    const auto filled = [] (std::string_view text, char digit)
    {
        std::string result (text);
        std::ranges::replace_if (
            result, [] (char c) { return c != mark; }, digit);
        return result;
    };
    if (first.empty ())
        return {};
    const std::string_view firstRest = first.substr (1), lastRest = last.substr (1);
    const std::string lowest = filled (firstRest, '0'), highest = filled (firstRest, 'F');
    if (first[0] == last[0])
        return byNumber (first[0]) + between (firstRest, lastRest);
    if (first[0] == '0' && last[0] == 'F' && firstRest == lowest && lastRest == highest)
        return std::string (anyDigit) + between (firstRest, lastRest);
    std::string text = "(?:" + byNumber (first[0]) + between (firstRest, highest);
    if (last[0] - first[0] > 1)
        text += "|[" + byNumber (first[0] + 1) + '-' + byNumber (last[0] - 1) + ']' + between (lowest, highest);
    return text + '|' + byNumber (last[0]) + between (lowest, lastRest) + ')';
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

char32_t CuRegexTranslator::Take () noexcept
{
    const std::size_t length = platform::nameCharLength (rest_);
    const std::u16string units = length > 1 ? platform::toUtf16 (rest_.substr (0, length)) : std::u16string ();
    char32_t character = rest_[0];
    if (units.size () == 1)
        character = units[0];
    else if (units.size () == 2)
        character = firstPair + ((units[0] & 0x3FF) << 10) + (units[1] & 0x3FF);
    rest_.remove_prefix (character < firstLetter ? 1 : length);
    return character;
}

bool CuRegexTranslator::Skip (char c) noexcept
{
    if (!NextIs (c))
        return false;
    rest_.remove_prefix (1);
    return true;
}

void CuRegexTranslator::PutCharacter (char32_t character)
{
    if (character >= firstLetter)
    {
        const std::string text = textOf (character);
        out_ += "(?:" + between (text, text) + ')';
    }
    else if (character >= 0x80 && static_cast<char> (character) != mark)
        PutSet (CuRegexSet ().set (character));
    else if (CuIsWordChar (static_cast<char> (character)))
        out_ += static_cast<char> (character);
    else
        out_ += byNumber (character);
}

void CuRegexTranslator::AddRange (CuRegexSet& set, char32_t first, char32_t last)
{
    if (first < firstLetter)
    {
        CuRegexSet bytes =
            CuRegexRange (static_cast<char> (first), static_cast<char> (std::min<char32_t> (last, 0xFF)));
        if (last >= firstLetter)
            bytes.reset (static_cast<unsigned char> (mark)); // not all letters
        set |= bytes;
        first = firstLetter;
    }
    if (last < firstLetter)
        return;
    // A half of a pair is no letter: whoever takes all halves means the pairs.
    if (first < firstHalf && last > lastHalf)
    {
        letters_.emplace_back (std::exchange (first, lastHalf + 1), firstHalf - 1);
        if (last < firstPair)
            letters_.emplace_back (firstPair, lastPair);
    }
    if (first < firstPair && last >= firstPair)
        letters_.emplace_back (std::exchange (first, firstPair), firstPair - 1);
    letters_.emplace_back (first, last);
}

void CuRegexTranslator::PutAny ()
{
    if (options_.forOtherLetters)
        PutSet ({}, true);
    else
        out_ += '.';
}

void CuRegexTranslator::PutSet (CuRegexSet set, bool negated)
{
    if (!options_.caseSensitive)
        for (std::size_t code = 0; code < set.size (); ++code)
            if (const char c = static_cast<char> (code); set[code])
                set.set (static_cast<unsigned char> (CuChangeCase<CuToLower> (c)))
                    .set (static_cast<unsigned char> (CuChangeCase<CuToUpper> (c)));
    if (negated)
        set.flip ();
    std::string letters;
    for (const auto& [first, last] : std::exchange (letters_, {}))
        (letters += letters.empty () ? "" : "|") += between (textOf (first), textOf (last));
    if (!options_.forOtherLetters || (letters.empty () && !set[static_cast<unsigned char> (mark)]))
        return PutBytes (set);

    // A byte that is no part of a letter is what it always was.
    out_ += "(?:";
    if (!letters.empty ())
        out_ += negated ? "(?!" + letters + ')' : letters + '|';
    if (set[static_cast<unsigned char> (mark)])
        (out_ += anyLetter) += '|';
    ((out_ += "(?!") += anyLetter) += ')';
    PutBytes (set);
    out_ += ')';
}

void CuRegexTranslator::PutBytes (const CuRegexSet& set)
{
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
