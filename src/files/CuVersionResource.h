// The version that Windows programs and libraries carry inside: numbers, languages and descriptions.
#pragma once

#include "base/CuNamedList.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct CuVersionResource
{
    // Nothing for any other file, or one that is damaged.
    static std::optional<CuVersionResource> Load (std::string_view path);

    // Four numbers of 16 bits, the major one highest.
    std::uint64_t fileVersion = 0, productVersion = 0;

    struct Translation
    {
        std::uint16_t language, codePage;
    };
    std::vector<Translation> translations;

    // The descriptions ("CompanyName", "FileDescription" ...), by language and code page as eight hexadecimal digits.
    CuNamedList<CuNameValueList> texts;
};
