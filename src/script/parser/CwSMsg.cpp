#include "script/parser/CwSMsg.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuStr.h"

#include <algorithm>
#include <tuple>

namespace
{
int compare (const CwSMsg& a, const CwSMsg& b)
{
    if (const int order = CuStrICmp (a.file, b.file))
        return order;
    const auto numbers = [] (const CwSMsg& one) { return std::tie (one.line, one.severity, one.category, one.code); };
    if (numbers (a) != numbers (b))
        return numbers (a) < numbers (b) ? -1 : 1;
    return CuStrICmp (a.text, b.text);
}

std::string format (const CwSMsg& message)
{
    const bool isError = message.severity == CwSMsg::Severity::Error;
    const std::string category = message.category == CwSMsg::Category::Qtz ? "QTZ"
                                 : message.category == CwSMsg::Category::Style
                                     ? "STYLE"
                                     : std::to_string (int (message.category));
    const std::string place = message.file.empty () ? "" : CuFormat ("[*] ([*]): ", message.file, message.line);
    return CuFormat ("[*][*]/[*][*]: [*]", place, category, isError ? "E" : "W", message.code, message.text);
}
}

void CwSMsg::SortList (std::vector<CwSMsg>& messages, unsigned flags)
{
    std::ranges::stable_sort (messages, [flags] (const CwSMsg& a, const CwSMsg& b)
                              { return flags & Descending ? compare (b, a) < 0 : compare (a, b) < 0; });
    if (flags & Unique)
    {
        const auto same = [] (const CwSMsg& a, const CwSMsg& b) { return compare (a, b) == 0; };
        messages.erase (std::unique (messages.begin (), messages.end (), same), messages.end ());
    }
}

std::string FormatMessageList (std::span<const CwSMsg> messages, CwSMsg::Severity severity,
                               std::span<const int> excludedCodes)
{
    std::string text;
    for (const CwSMsg& message : messages)
        if (message.severity == severity && std::ranges::find (excludedCodes, message.code) == excludedCodes.end ())
            text += format (message) + '\n';
    return text;
}

bool ReportCheckMessages (std::span<const CwSMsg> messages)
{
    std::string errors = FormatMessageList (messages, CwSMsg::Severity::Error);
    if (errors.empty ())
        return true;
    errors.pop_back ();
    const auto numbered = std::ranges::find_if (messages, [] (const CwSMsg& message) { return message.code != 0; });
    const int pending = CuThreadContext::Get ().LinesId ();
    return CuFail (pending != 0 || numbered == messages.end () ? pending : numbered->code, "[*]", errors);
}
