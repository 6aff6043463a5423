#include "system/CuReplaceFromList.h"

#include "base/CuStr.h"

namespace
{
bool isSeparator (char c)
{
    return c == '\\' || c == ':';
}

bool isWholeComponent (std::string_view text, std::size_t at, std::string_view value)
{
    const std::size_t end = at + value.size ();
    const bool begins = at == 0 || isSeparator (text[at - 1]) || isSeparator (value.front ());
    const bool ends = end == text.size () || text[end] == '\\' || isSeparator (value.back ());
    return begins && ends;
}
}

std::size_t CuStuff::ReplaceFromList (std::string& text, const CuNameValueList& list, bool wholeComponents,
                                      char marker)
{
    std::size_t count = 0;
    std::string fixed (text.size (), '\0'); // 1 for each character of a name that was put in
    for (const auto& [name, value] : list)
    {
        if (value.empty ())
            continue;
        const std::string reference = marker + name + marker;
        for (std::size_t at = CuStrIStr (text, value); at != std::string::npos; at = CuStrIStr (text, value, at))
        {
            const bool isFree = fixed.find ('\1', at) >= at + value.size ();
            if (!isFree || (wholeComponents && !isWholeComponent (text, at, value)))
            {
                ++at;
                continue;
            }
            text.replace (at, value.size (), reference);
            fixed.replace (at, value.size (), reference.size (), '\1');
            at += reference.size ();
            ++count;
        }
    }
    return count;
}
