// A finding about a script, as checks collect them instead of stopping at the first.
#pragma once

#include <cstdint>
#include <string>

struct CwSMsg
{
    enum class Category
    {
        Qtz = 1,
        Style = 2
    };
    enum class Severity
    {
        Warning,
        Error
    };

    std::string file;
    std::uint32_t line = 0;
    Category category = Category::Qtz;
    Severity severity = Severity::Error;
    int code = 0;
    std::string text;
};
