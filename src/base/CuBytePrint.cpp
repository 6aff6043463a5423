#include "base/CuBytePrint.h"

#include "platform/random.h"

#include <charconv>
#include <cstdint>

namespace
{
constexpr std::string_view yes = "/(--%=", no = "*)~$&";
constexpr int drawn = 5; // "=" is understood, but never written
}

std::string CuHexBytes (std::string_view bytes, std::string_view separator)
{
    constexpr std::string_view digits = "0123456789abcdef";
    std::string text;
    text.reserve (bytes.size () * (2 + separator.size ()));
    for (const unsigned char byte : bytes)
        text.append (text.empty () ? "" : separator).append ({digits[byte >> 4], digits[byte & 15]});
    return text;
}

std::optional<char> CuReadHexByte (std::string_view text) noexcept
{
    std::uint8_t byte = 0;
    if (text.size () < 2 || std::from_chars (text.data (), text.data () + 2, byte, 16).ptr != text.data () + 2)
        return std::nullopt;
    return static_cast<char> (byte);
}

std::string CuBytesToLetters (std::string_view bytes, std::optional<bool> marker)
{
    std::string text;
    text.reserve (2 * bytes.size () + 1);
    if (marker)
        text += (*marker ? yes : no)[platform::randomNumber () % drawn];
    for (const char byte : bytes)
    {
        text += static_cast<char> ('A' + (byte & 15));
        text += static_cast<char> ('A' + (byte >> 4));
    }
    return text;
}

std::optional<CuLetterBytes> CuLettersToBytes (std::string_view text)
{
    CuLetterBytes result;
    if (!text.empty ())
    {
        const bool isYes = yes.find (text[0]) != std::string_view::npos;
        if (isYes || no.find (text[0]) != std::string_view::npos)
        {
            result.marker = isYes;
            text.remove_prefix (1);
        }
    }
    if (text.size () % 2 != 0)
        return std::nullopt;
    for (std::size_t i = 0; i < text.size (); i += 2)
        result.bytes += static_cast<char> (((text[i] - 'A') & 15) | (text[i + 1] - 'A') << 4);
    return result;
}
