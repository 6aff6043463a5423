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
    std::string text (CuBase64Length (bytes.size ()), '\0');
    CuBase64Encode (bytes, text.data ());
    return text;
}

void CuBase64Encode (std::string_view bytes, char* to) noexcept
{
    const auto byteAt = [bytes] (std::size_t at) -> std::uint32_t
    { return at < bytes.size () ? static_cast<unsigned char> (bytes[at]) : 0; };
    for (std::size_t at = 0; at < bytes.size (); at += 3, to += 4)
    {
        const std::uint32_t bits = byteAt (at) << 16 | byteAt (at + 1) << 8 | byteAt (at + 2);
        to[0] = alphabet[bits >> 18];
        to[1] = alphabet[bits >> 12 & 63];
        to[2] = at + 1 < bytes.size () ? alphabet[bits >> 6 & 63] : '=';
        to[3] = at + 2 < bytes.size () ? alphabet[bits & 63] : '=';
    }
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
