#include "base/CuChars.h"

#include <algorithm>

namespace
{
constexpr std::string_view oemLetters = "\x81\x84\x8E\x94\x99\x9A\xE1\xF5";
constexpr std::string_view ansiLetters = "\xFC\xE4\xC4\xF6\xD6\xDC\xDF\xA7";

void exchange (std::string& text, std::string_view from, std::string_view to) noexcept
{
    for (char& c : text)
        if (const auto at = c < '\x80' ? std::string_view::npos : from.find (c); at != std::string_view::npos)
            c = to[at];
}

std::string mapped (std::string_view text, char (*map) (char) noexcept)
{
    std::string result (text);
    std::transform (result.begin (), result.end (), result.begin (), map);
    return result;
}
}

std::string CuStrLowerCopy (std::string_view text)
{
    return mapped (text, CuToLower);
}

std::string CuStrUpperCopy (std::string_view text)
{
    return mapped (text, CuToUpper);
}

void CuOemToAnsiInPlace (std::string& text) noexcept
{
    exchange (text, oemLetters, ansiLetters);
}

void CuAnsiToOemInPlace (std::string& text) noexcept
{
    exchange (text, ansiLetters, oemLetters);
}
