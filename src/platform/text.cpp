#include "platform/text.h"

#include "platform/ascii.h"
#include "platform/names.h"

#include <algorithm>
#include <array>

namespace platform
{
namespace
{
// 80 to 9F; all other codes are the characters of the same number.
constexpr std::array<char16_t, 32> upperControls = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                                    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                                    0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                                    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// The unit of a letter that code page 1252 lacks, where the text begins with its code.
std::optional<char16_t> otherLetter (std::string_view text) noexcept
{
    const auto unit = readEncodedUnit (text);
    return unit && !byteOf (*unit) ? unit : std::nullopt;
}

constexpr bool isHalf (char16_t unit, char16_t kind) noexcept
{
    return (unit & 0xFC00) == kind;
}

// Moves behind the character at the start of the text. Half a character has none in UTF-8, and stays a code.
char32_t takeCharacter (std::string_view& text) noexcept
{
    constexpr char16_t firstHalf = 0xD800, secondHalf = 0xDC00;
    char32_t character = unicodeOf (text[0]);
    std::size_t length = 1;
    if (const auto unit = otherLetter (text); unit && !isHalf (*unit, firstHalf) && !isHalf (*unit, secondHalf))
    {
        character = *unit;
        length = encodedLength;
    }
    else if (unit && isHalf (*unit, firstHalf))
        if (const auto second = otherLetter (text.substr (encodedLength)); second && isHalf (*second, secondHalf))
        {
            character = 0x10000 + ((*unit - firstHalf) << 10) + (*second - secondHalf);
            length = 2 * encodedLength;
        }
    text.remove_prefix (length);
    return character;
}
}

char16_t unicodeOf (char byte) noexcept
{
    const auto code = static_cast<unsigned char> (byte);
    return code >= 0x80 && code < 0xA0 ? upperControls[code - 0x80] : code;
}

std::optional<char> byteOf (char32_t character) noexcept
{
    if (character < 0x80 || (character >= 0xA0 && character < 0x100))
        return static_cast<char> (character);
    const auto found = std::find (upperControls.begin (), upperControls.end (), character);
    if (found == upperControls.end ())
        return std::nullopt;
    return static_cast<char> (0x80 + (found - upperControls.begin ()));
}

std::u16string toUtf16 (std::string_view text)
{
    std::u16string result;
    result.reserve (text.size ());
    while (!text.empty ())
    {
        const auto letter = text[0] < 0x80 ? std::nullopt : otherLetter (text);
        result += letter.value_or (unicodeOf (text[0]));
        text.remove_prefix (letter ? encodedLength : 1);
    }
    return result;
}

std::string toUtf8 (std::string_view text)
{
    std::string result;
    result.reserve (text.size () + text.size () / 8);
    while (true)
    {
        const std::size_t plain = asciiLength (text);
        result.append (text, 0, plain);
        text.remove_prefix (plain);
        if (text.empty ())
            return result;
        appendUtf8 (result, takeCharacter (text));
    }
}

std::string fromUtf16 (std::u16string_view text)
{
    std::string result;
    result.reserve (text.size ());
    for (const char16_t unit : text)
        appendCharacter (result, unit);
    return result;
}

std::string fromUtf8 (std::string_view text, char replacement)
{
    std::string result;
    result.reserve (text.size ());
    for (std::size_t position = 0;;)
    {
        const std::size_t plain = asciiLength (text.substr (position));
        result.append (text, position, plain);
        position += plain;
        if (position == text.size ())
            return result;
        if (const auto character = nextUtf8 (text, position))
            appendCharacter (result, *character);
        else
            result += replacement;
    }
}

bool hasOtherLetters (std::string_view text) noexcept
{
    for (std::size_t at = 0; (at = text.find ('\x8F', at)) != text.npos; ++at)
        if (otherLetter (text.substr (at)))
            return true;
    return false;
}

std::optional<char32_t> nextUtf8 (std::string_view text, std::size_t& position) noexcept
{
    const auto first = static_cast<unsigned char> (text[position++]);
    if (first < 0x80)
        return first;
    const int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    if (first < 0xC2 || first > 0xF4 || text.size () - position < static_cast<std::size_t> (more))
        return std::nullopt;

    char32_t character = first & (0x3F >> more);
    for (int i = 0; i < more; ++i)
    {
        const auto next = static_cast<unsigned char> (text[position + i]);
        if ((next & 0xC0) != 0x80)
            return std::nullopt;
        character = character << 6 | (next & 0x3F);
    }
    constexpr std::array<char32_t, 4> smallest = {0, 0x80, 0x800, 0x10000};
    if (character < smallest[more] || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000))
        return std::nullopt;
    position += more;
    return character;
}

void appendUtf8 (std::string& text, char32_t character)
{
    if (character < 0x80)
    {
        text += static_cast<char> (character);
        return;
    }
    const int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    text += static_cast<char> (0xF0u << (3 - more) | character >> (6 * more));
    for (int i = more - 1; i >= 0; --i)
        text += static_cast<char> (0x80 | (character >> (6 * i) & 0x3F));
}

bool isUtf8 (std::string_view text) noexcept
{
    for (std::size_t position = 0; position < text.size ();)
        if (!nextUtf8 (text, position))
            return false;
    return true;
}
}
