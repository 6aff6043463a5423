#include "base/CuCrc.h"

#include "base/CuBytes.h"
#include "base/CuChars.h"
#include "platform/text.h"

#include <array>

#include <libdeflate.h>

namespace
{
// Eight bytes at a time: table k holds what a byte does to the register k bytes later.
constexpr auto crc64Tables = []
{
    constexpr std::uint64_t polynomial = 0xC96C5795D7870F42;
    std::array<std::array<std::uint64_t, 256>, 8> tables {};
    for (std::uint64_t byte = 0; byte < 256; ++byte)
    {
        std::uint64_t value = byte;
        for (int bit = 0; bit < 8; ++bit)
            value = value >> 1 ^ (value & 1 ? polynomial : 0);
        tables[0][byte] = value;
    }
    for (std::size_t k = 1; k < 8; ++k)
        for (std::size_t byte = 0; byte < 256; ++byte)
        {
            const std::uint64_t before = tables[k - 1][byte];
            tables[k][byte] = before >> 8 ^ tables[0][before & 0xFF];
        }
    return tables;
}();

std::string wide (std::string_view text)
{
    CuByteWriter bytes;
    bytes.PutWide (platform::toUtf16 (text));
    return std::move (bytes.Data ());
}
}

std::uint32_t CuCrc32 (std::uint32_t seed, std::string_view data)
{
    if (data.empty ())
        return seed; // a piece without an address counts as a request for the first value
    return libdeflate_crc32 (seed, data.data (), data.size ());
}

std::uint32_t CuCrc32NoCase (std::uint32_t seed, std::string_view text)
{
    return CuCrc32 (seed, CuStrLowerCopy (text));
}

std::uint32_t CuCrc32Wide (std::uint32_t seed, std::string_view text)
{
    return CuCrc32 (seed, wide (text));
}

std::uint32_t CuCrc32WideLower (std::uint32_t seed, std::string_view text)
{
    return CuCrc32 (seed, wide (CuStrLowerCopy (text)));
}

std::uint64_t CuCrc64 (std::uint64_t seed, std::string_view data)
{
    std::uint64_t value = ~seed;
    CuByteReader reader (data);
    while (reader.Left () >= 8)
    {
        value ^= reader.Get<std::uint64_t> ();
        std::uint64_t next = 0;
        for (std::size_t k = 0; k < 8; ++k)
            next ^= crc64Tables[7 - k][value >> (8 * k) & 0xFF];
        value = next;
    }
    for (const char byte : reader.GetBytes (reader.Left ()))
        value = crc64Tables[0][(value ^ static_cast<unsigned char> (byte)) & 0xFF] ^ value >> 8;
    return ~value;
}

std::uint64_t CuCrc64Wide (std::uint64_t seed, std::string_view text)
{
    return CuCrc64 (seed, wide (text));
}

std::uint64_t CuCrc64WideLower (std::uint64_t seed, std::string_view text)
{
    return CuCrc64 (seed, wide (CuStrLowerCopy (text)));
}
