#include "text/CuUrlEscapes.h"

#include "base/CuBytePrint.h"
#include "platform/text.h"

static std::string bytesOf (std::string_view text)
{
    std::string result;
    for (std::size_t at = 0; at < text.size (); ++at)
    {
        const auto escaped = text[at] == '%' ? CuReadHexByte (text.substr (at + 1)) : std::nullopt;
        result += escaped.value_or (text[at]);
        at += escaped ? 2 : 0;
    }
    return result;
}

std::string CuWithoutUrlEscapes (std::string_view text)
{
    const std::string utf8 = bytesOf (platform::toUtf8 (text));
    return platform::isUtf8 (utf8) ? platform::fromUtf8 (utf8) : bytesOf (text);
}
