#include "text/CuReplaceFromList.h"

#include "base/CuStr.h"

namespace
{
bool isSeparator (char c)
{
    return c == '\\' || c == ':';
}

bool isWholeComponent (std::string_view value, char before, std::string_view behind)
{
    const bool begins = isSeparator (before) || isSeparator (value.front ());
    const bool ends = behind.empty () || behind[0] == '\\' || isSeparator (value.back ());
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
        std::string changed, changedFixed;
        std::size_t copied = 0;
        const auto copyUpTo = [&] (std::size_t end)
        {
            changed.append (text, copied, end - copied);
            changedFixed.append (fixed, copied, end - copied);
        };
        for (std::size_t at = CuStrIStr (text, value); at != std::string::npos;)
        {
            const std::size_t end = at + value.size ();
            const char before = at == 0 ? '\\' : at == copied ? marker : text[at - 1];
            const bool isFree = std::string_view (fixed).substr (at, value.size ()).find ('\1') == std::string::npos;
            if (!isFree ||
                (wholeComponents && !isWholeComponent (value, before, std::string_view (text).substr (end))))
            {
                at = CuStrIStr (text, value, at + 1);
                continue;
            }
            copyUpTo (at);
            changed += reference;
            changedFixed.append (reference.size (), '\1');
            copied = end;
            at = CuStrIStr (text, value, end);
            ++count;
        }
        if (copied == 0)
            continue;
        copyUpTo (text.size ());
        text = std::move (changed);
        fixed = std::move (changedFixed);
    }
    return count;
}
