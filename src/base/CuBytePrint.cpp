#include "base/CuBytePrint.h"

#include "platform/random.h"

namespace
{
constexpr std::string_view yes = "/(--%=", no = "*)~$&";
constexpr int drawn = 5; // "=" is understood, but never written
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
