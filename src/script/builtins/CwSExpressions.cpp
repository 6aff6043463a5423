#include "script/builtins/CwSExpressions.h"

#include <algorithm>

const CuRegex* CwSExpressions::Compile (std::string_view pattern, unsigned flags)
{
    constexpr std::size_t most = 20;
    const auto known = std::ranges::find_if (entries_, [&] (const Entry& entry)
                                             { return entry.flags == flags && entry.pattern == pattern; });
    if (known != entries_.end ())
        return &known->regex;
    CuRegex regex;
    if (!regex.Compile (pattern, flags))
        return nullptr;
    if (entries_.size () == most)
        entries_.erase (entries_.begin ());
    entries_.push_back ({std::string (pattern), flags, std::move (regex)});
    return &entries_.back ().regex;
}
