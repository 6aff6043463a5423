// Texts that are the same in every encoding.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace platform
{
// How many characters at the start are. Most texts are long stretches of them, so it looks at eight at a time.
inline std::size_t asciiLength (std::string_view text) noexcept
{
    constexpr std::uint64_t highBits = 0x8080808080808080;
    std::size_t length = 0;
    for (std::uint64_t word = 0; length + sizeof word <= text.size (); length += sizeof word)
    {
        std::memcpy (&word, text.data () + length, sizeof word);
        if (word & highBits)
            break;
    }
    while (length < text.size () && static_cast<unsigned char> (text[length]) < 0x80)
        ++length;
    return length;
}

inline bool isAscii (std::string_view text) noexcept
{
    return asciiLength (text) == text.size ();
}
}
