// Letters of the program's texts: case, classes and the order in which people expect words.
//
// The German letters count in their two old codes as well: texts in the OEM code page are still around in scripts
// and stored files, and are folded and sorted like the others.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace CuCharTables
{
struct CaseTables
{
    std::array<char, 256> lower {}, upper {};
};

constexpr CaseTables makeCaseTables ()
{
    CaseTables tables;
    for (int code = 0; code < 256; ++code)
        tables.lower[code] = tables.upper[code] = static_cast<char> (code);
    const auto pair = [&] (int upper, int lower)
    {
        tables.lower[upper] = static_cast<char> (lower);
        tables.upper[lower] = static_cast<char> (upper);
    };
    for (int letter = 'A'; letter <= 'Z'; ++letter)
        pair (letter, letter + 'a' - 'A');
    pair (0x8E, 0x84), pair (0x99, 0x94), pair (0x9A, 0x81); // OEM: Ä Ö Ü
    pair (0xC4, 0xE4), pair (0xD6, 0xF6), pair (0xDC, 0xFC);
    return tables;
}

inline constexpr CaseTables caseTables = makeCaseTables ();

// The place of each character in the order of words: letters without regard to case, umlauts behind their letter.
constexpr std::array<std::uint8_t, 256> makeWeights ()
{
    std::array<std::uint8_t, 256> weights {};
    std::uint8_t next = 0;
    while (next <= 64)
        weights[next] = next, ++next;
    const auto place = [&] (int upper, int lower) { weights[upper] = weights[lower] = next++; };
    for (int letter = 'A'; letter <= 'Z'; ++letter)
    {
        place (letter, letter + 'a' - 'A');
        if (letter == 'A')
            place (0x8E, 0x84), place (0xC4, 0xE4);
        else if (letter == 'O')
            place (0x99, 0x94), place (0xD6, 0xF6);
        else if (letter == 'S')
            place (0xE1, 0xE1), place (0xDF, 0xDF);
        else if (letter == 'U')
            place (0x9A, 0x81), place (0xDC, 0xFC);
    }
    for (int code : {'[', '\\', ']', '^', '_', '`'})
        weights[code] = next++;
    for (int code = '{'; code < 256; ++code)
        if (weights[code] == 0)
            weights[code] = next++;
    return weights;
}

inline constexpr std::array<std::uint8_t, 256> weights = makeWeights ();
}

constexpr char CuToLower (char c) noexcept
{
    return CuCharTables::caseTables.lower[static_cast<unsigned char> (c)];
}
constexpr char CuToUpper (char c) noexcept
{
    return CuCharTables::caseTables.upper[static_cast<unsigned char> (c)];
}

// CuToLower or CuToUpper for a text of its own letters. The old codes of the umlauts are those of quotation marks and
// of other languages' letters there, which stay as they are.
template <char Change (char) noexcept>
constexpr char CuChangeCase (char c) noexcept
{
    return c >= 0x80 && c < 0xA0 ? c : Change (c);
}

constexpr std::uint8_t CuWeight (char c) noexcept
{
    return CuCharTables::weights[static_cast<unsigned char> (c)];
}

constexpr bool CuIsDigit (char c) noexcept
{
    return c >= '0' && c <= '9';
}
constexpr bool CuIsBlank (char c) noexcept
{
    return c == ' ' || c == '\t';
}
constexpr bool CuIsWhite (char c) noexcept
{
    return CuIsBlank (c) || c == '\r' || c == '\n';
}

constexpr bool CuIsLetter (char c) noexcept
{
    return c == '_' || c == '\xDF' || c == '\xE1' || CuToUpper (c) != CuToLower (c);
}

constexpr bool CuIsWordChar (char c) noexcept
{
    return CuIsLetter (c) || CuIsDigit (c);
}

constexpr bool CuIsNameChar (char c) noexcept
{
    return CuIsWordChar (c) ||
           (c != '\0' && std::string_view ("{}()[],_%&$~#'@!+- .|:\\*?/").find (c) != std::string_view::npos);
}

std::string CuStrLowerCopy (std::string_view text);
std::string CuStrUpperCopy (std::string_view text);

// The eight German characters, moved between their OEM and their ANSI codes; everything else stays.
void CuOemToAnsiInPlace (std::string& text) noexcept;
void CuAnsiToOemInPlace (std::string& text) noexcept;
