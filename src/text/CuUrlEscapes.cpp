#include "text/CuUrlEscapes.h"

#include "platform/text.h"

#include <charconv>
#include <cstdint>

static std::string bytesOf (std::string_view text)
{
    std::string result;
    for (std::size_t at = 0; at < text.size (); ++at)
    {
        const std::string_view digits = text.substr (at + 1, 2);
        std::uint8_t code = 0;
        const bool isEscape =
            text[at] == '%' && digits.size () == 2 &&
            std::from_chars (digits.data (), digits.data () + 2, code, 16).ptr == digits.data () + 2;
        result += isEscape ? static_cast<char> (code) : text[at];
        at += isEscape ? 2 : 0;
    }
    return result;
}

std::string CuWithoutUrlEscapes (std::string_view text)
{
    const std::string utf8 = bytesOf (platform::toUtf8 (text));
    return platform::isUtf8 (utf8) ? platform::fromUtf8 (utf8) : bytesOf (text);
}
