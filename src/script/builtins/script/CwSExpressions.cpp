#include "script/builtins/script/CwSExpressions.h"

const CuRegex* CwSExpressions::Compile (std::string_view pattern, unsigned flags)
{
    constexpr std::size_t most = 1000;
    auto& expressions = expressions_[flags];
    if (const auto known = expressions.find (pattern); known != expressions.end ())
        return &known->second;
    CuRegex regex;
    if (!regex.Compile (pattern, flags))
        return nullptr;
    if (expressions.size () == most)
        expressions.clear ();
    return &expressions.emplace (pattern, std::move (regex)).first->second;
}
