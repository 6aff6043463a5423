#include "base/CuBase64.h"

#include <array>
#include <cstdint>

namespace
{
constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr auto values = []
{
    std::array<std::int8_t, 256> table;
    table.fill (-1);
    for (std::size_t i = 0; i < alphabet.size (); ++i)
        table[static_cast<unsigned char> (alphabet[i])] = static_cast<std::int8_t> (i);
    return table;
}();
}

std::string CuBase64Encode (std::string_view bytes)
{
    std::string text;
    text.reserve ((bytes.size () + 2) / 3 * 4);
    for (std::size_t start = 0; start < bytes.size (); start += 3)
    {
        const std::string_view group = bytes.substr (start, 3);
        std::uint32_t bits = 0;
        for (std::size_t i = 0; i < 3; ++i)
            bits = bits << 8 | (i < group.size () ? static_cast<unsigned char> (group[i]) : 0);
        for (std::size_t i = 0; i < 4; ++i)
            text += i <= group.size () ? alphabet[bits >> (18 - 6 * i) & 63] : '=';
    }
    return text;
}

std::string CuBase64Decode (std::string_view text)
{
    std::string bytes;
    bytes.reserve (text.size () / 4 * 3 + 2);
    std::uint32_t bits = 0;
    int count = 0;
    for (const char c : text)
    {
        const int value = values[static_cast<unsigned char> (c)];
        if (value < 0)
            break;
        bits = bits << 6 | static_cast<std::uint32_t> (value);
        count += 6;
        if (count < 8)
            continue;
        count -= 8;
        bytes += static_cast<char> (bits >> count);
    }
    return bytes;
}
