// A finding about a script, as checks collect them instead of stopping at the first.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// The codes of warnings, by which people leave some of them out. Errors have the numbers of their messages.
namespace CwSWarning
{
enum Code
{
    UncheckedCall = 1,
    DefinedTwice = 2,
    UnusedLocal = 3,
    SameCase = 4,
    DeprecatedFunction = 5,
    UnusedParameter = 6,
    UnusedGlobal = 7,
    Documentation = 8,
    UnnamedArgument = 9,
    GivenOtherValue = 10,
    TakenName = 11,
    UnreadEntry = 12, // of a form
    UncalledHandler = 13,
    JoinedEntries = 14,
    TabInText = 15,
    SharedElement = 16,
    ComparedAsText = 17
};
}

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
