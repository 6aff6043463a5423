#include "base/CuCrc.h"

#include "base/CuBytes.h"
#include "base/CuChars.h"
#include "platform/text.h"

#include <array>

#include <libdeflate.h>
#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace
{
constexpr std::uint64_t polynomial = 0xC96C5795D7870F42;

// Eight bytes at a time: table k holds what a byte does to the register k bytes later.
constexpr auto crc64Tables = []
{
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

std::uint64_t addToCrc64 (std::uint64_t value, std::string_view data)
{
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
    return value;
}

#ifdef __x86_64__
// Most processors multiply polynomials. A block that stands some way in front of another can be added to that one,
// multiplied by x to the power of their distance: the checksum stays the same. So a long text shrinks to its last
// block, several lanes side by side.
constexpr std::size_t LaneCount = 4, LaneSize = sizeof (__m128i), StepSize = LaneCount * LaneSize;

// The rest of such a power, as the register holds it.
constexpr long long restOfPower (std::size_t exponent)
{
    std::uint64_t value = std::uint64_t {1} << 63;
    for (; exponent > 0; --exponent)
        value = value >> 1 ^ (value & 1 ? polynomial : 0);
    return static_cast<long long> (value);
}

template <std::size_t Distance>
[[gnu::target ("pclmul")]] __m128i moveTo (__m128i next, __m128i block)
{
    // The first half stands 64 bits further away. A product comes out one bit too high.
    constexpr long long first = restOfPower (8 * Distance + 64 - 1), second = restOfPower (8 * Distance - 1);
    const __m128i powers = _mm_set_epi64x (second, first);
    return _mm_xor_si128 (
        next, _mm_xor_si128 (_mm_clmulepi64_si128 (block, powers, 0x00), _mm_clmulepi64_si128 (block, powers, 0x11)));
}

// Takes as many whole steps from the data as there are, at least one.
[[gnu::target ("pclmul")]] std::uint64_t addStepsToCrc64 (std::uint64_t value, std::string_view& data)
{
    const auto load = [&] (std::size_t lane)
    { return _mm_loadu_si128 (reinterpret_cast<const __m128i*> (data.data () + lane * LaneSize)); };
    __m128i lanes[LaneCount];
    for (std::size_t i = 0; i < LaneCount; ++i)
        lanes[i] = load (i);
    lanes[0] = _mm_xor_si128 (lanes[0], _mm_set_epi64x (0, static_cast<long long> (value)));
    for (data.remove_prefix (StepSize); data.size () >= StepSize; data.remove_prefix (StepSize))
        for (std::size_t i = 0; i < LaneCount; ++i)
            lanes[i] = moveTo<StepSize> (load (i), lanes[i]);
    for (std::size_t i = 1; i < LaneCount; ++i)
        lanes[i] = moveTo<LaneSize> (lanes[i], lanes[i - 1]);
    std::array<char, LaneSize> last;
    _mm_storeu_si128 (reinterpret_cast<__m128i*> (last.data ()), lanes[LaneCount - 1]);
    return addToCrc64 (0, {last.data (), last.size ()});
}
#endif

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
#ifdef __x86_64__
    if (data.size () >= StepSize && __builtin_cpu_supports ("pclmul"))
        value = addStepsToCrc64 (value, data);
#endif
    return ~addToCrc64 (value, data);
}

std::uint64_t CuCrc64Wide (std::uint64_t seed, std::string_view text)
{
    return CuCrc64 (seed, wide (text));
}

std::uint64_t CuCrc64WideLower (std::uint64_t seed, std::string_view text)
{
    return CuCrc64 (seed, wide (CuStrLowerCopy (text)));
}
