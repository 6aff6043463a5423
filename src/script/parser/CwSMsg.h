// A finding about a script, as checks collect them instead of stopping at the first.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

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

    enum SortFlags : unsigned
    {
        Unique = 1,
        Descending = 2
    };

    // By file and line, and there the warnings first.
    static void SortList (std::vector<CwSMsg>& messages, unsigned flags = 0);
};

// The messages of one severity as people read them, "C:\a.qtz (12): QTZ/E14766: ...", each with a line feed behind it.
std::string FormatMessageList (std::span<const CwSMsg> messages, CwSMsg::Severity severity,
                               std::span<const int> excludedCodes = {});

// False, after one message with all of them, when there are errors.
bool ReportCheckMessages (std::span<const CwSMsg> messages);
