#include "base/CuBlowFish.h"

#include "base/CuBlowFishDigits.h"
#include "platform/random.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr std::size_t BlockSize = 8;

// Each block waits for its own table look-ups, so several are worked on side by side.
constexpr std::size_t SideBySide = 4;

using Words = std::array<std::uint32_t, 18>;
using Boxes = std::array<std::array<std::uint32_t, 256>, 4>;

constexpr std::uint32_t reversed (std::uint32_t word) noexcept
{
    return word >> 24 | (word >> 8 & 0xFF00) | (word << 8 & 0xFF0000) | word << 24;
}

std::uint32_t loadHalf (const char* bytes) noexcept
{
    std::uint32_t half = 0;
    for (int i = 0; i < 4; ++i)
        half |= static_cast<std::uint32_t> (static_cast<unsigned char> (bytes[i])) << (8 * i);
    return half;
}

void storeHalf (char* bytes, std::uint32_t half) noexcept
{
    for (int i = 0; i < 4; ++i)
        bytes[i] = static_cast<char> (half >> (8 * i));
}

// The sixteen rounds. Enciphering takes the words of `p` upwards, deciphering downwards. The blocks are told apart at
// compile time, so that their halves stay in registers.
template <bool Encrypt, std::size_t... Block>
void runRounds (const Words& p, const Boxes& s, std::uint32_t* left, std::uint32_t* right,
                std::index_sequence<Block...>) noexcept
{
    const auto word = [&p] (std::size_t i) { return Encrypt ? p[i] : p[17 - i]; };
    const auto mix = [&s] (std::uint32_t& x, std::uint32_t& y, std::uint32_t word)
    {
        x ^= word;
        y ^= ((s[0][x >> 24] + s[1][x >> 16 & 0xFF]) ^ s[2][x >> 8 & 0xFF]) + s[3][x & 0xFF];
    };
    for (std::size_t i = 0; i < 16; i += 2)
    {
        (mix (left[Block], right[Block], word (i)), ...);
        (mix (right[Block], left[Block], word (i + 1)), ...);
    }
    ((left[Block] ^= word (16), right[Block] ^= word (17), std::swap (left[Block], right[Block])), ...);
}

template <bool Encrypt, std::size_t... Block>
void convertBlocks (const Words& p, const Boxes& s, char* bytes, std::index_sequence<Block...> blocks) noexcept
{
    std::uint32_t left[] = {loadHalf (bytes + Block * BlockSize)...};
    std::uint32_t right[] = {loadHalf (bytes + Block * BlockSize + 4)...};
    runRounds<Encrypt> (p, s, left, right, blocks);
    ((storeHalf (bytes + Block * BlockSize, left[Block]), storeHalf (bytes + Block * BlockSize + 4, right[Block])),
     ...);
}

// In place; the length is a multiple of the block size.
template <bool Encrypt>
void convert (const Words& p, const Boxes& s, std::string& data) noexcept
{
    std::size_t i = 0;
    for (; i + SideBySide * BlockSize <= data.size (); i += SideBySide * BlockSize)
        convertBlocks<Encrypt> (p, s, data.data () + i, std::make_index_sequence<SideBySide> ());
    for (; i < data.size (); i += BlockSize)
        convertBlocks<Encrypt> (p, s, data.data () + i, std::index_sequence<0> ());
}

constexpr std::string_view Trailer {"\0\0\0", 3};
}

void CuBlowFish::SetKey (std::string_view key)
{
    auto digit = CuBlowFishDigits.begin ();
    for (std::uint32_t& word : p_)
        word = reversed (*digit++);
    for (auto& box : s_)
        for (std::uint32_t& word : box)
            word = reversed (*digit++);

    if (!key.empty ())
    {
        std::size_t next = 0;
        for (std::uint32_t& word : p_)
        {
            std::uint32_t part = 0;
            for (int i = 0; i < 4; ++i, next = (next + 1) % key.size ())
                part = part << 8 | static_cast<unsigned char> (key[next]);
            word ^= part;
        }
    }

    std::uint32_t left = 0, right = 0;
    const auto replace = [&] (auto& words)
    {
        for (std::size_t i = 0; i < words.size (); i += 2)
        {
            EncryptBlock (left, right);
            words[i] = left;
            words[i + 1] = right;
        }
    };
    replace (p_);
    for (auto& box : s_)
        replace (box);
}

void CuBlowFish::EncryptBlock (std::uint32_t& left, std::uint32_t& right) const noexcept
{
    runRounds<true> (p_, s_, &left, &right, std::index_sequence<0> ());
}

// The envelope: three random bytes, the complement of the first, then the data and three zeros, the bytes masked in
// turn with the second and the third random byte.
std::string CuBlowFish::Pack (std::string_view data, CuEnvelope envelope) const
{
    const std::size_t length = data.size () + (envelope == CuEnvelope::With ? 4 + Trailer.size () : 0);
    const std::size_t filledUp = (length + BlockSize - 1) / BlockSize * BlockSize;
    std::string result;
    result.reserve (filledUp);
    if (envelope == CuEnvelope::With)
    {
        const std::string random = platform::randomBytes (3);
        const std::array<char, 2> mask {random[1], random[2]};
        result.append (random).append (1, static_cast<char> (~random[0]));
        result.append (data).append (Trailer);
        for (std::size_t i = 4; i < result.size (); ++i)
            result[i] ^= mask[i % 2];
    }
    else
        result.append (data);
    result.resize (filledUp);
    convert<true> (p_, s_, result);
    return result;
}

std::optional<std::string> CuBlowFish::Unpack (std::string_view data, CuEnvelope envelope) const
{
    if (data.size () % BlockSize != 0)
        return std::nullopt;
    std::string result (data);
    convert<false> (p_, s_, result);
    if (envelope == CuEnvelope::Without)
        return result;

    if (result.empty () || result[0] + result[3] != 0xFF)
        return std::nullopt;
    const std::array<char, 2> mask {result[1], result[2]};
    result.erase (0, 4);
    for (std::size_t i = 0; i < result.size (); ++i)
        result[i] ^= mask[i % 2];
    const std::string_view end =
        std::string_view (result).substr (result.size () - std::min<std::size_t> (result.size (), 10));
    if (end.find (Trailer) == std::string_view::npos)
        return std::nullopt;
    return result;
}
