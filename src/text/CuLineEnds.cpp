#include "text/CuLineEnds.h"

std::string CuWithCrLf (std::string_view text)
{
    std::string lines;
    lines.reserve (text.size () + text.size () / 16);
    for (const char c : text)
    {
        if (c == '\n' && !lines.ends_with ('\r'))
            lines += '\r';
        lines += c;
    }
    return lines;
}
