// Cuts a text into tokens by a list of numbered regular expressions.
#pragma once

#include "text/CuRegex.h"

#include <span>

struct CuRegexRule
{
    CuRegex regex;
    int id = 0;

    // In ECMAScript syntax only, with a positive id; what is wrong is reported.
    bool Set (std::string_view pattern, unsigned flags, int newId);
    bool Set (const CuRegex& compiled, int newId); // an expression in that syntax
};

struct CuRegexToken
{
    int id; // of the rule, or 0 for text that none of them matches
    std::string text;

    bool operator== (const CuRegexToken&) const = default;
};

// The rule that matches first in the rest of the text makes the next token; of several at the same place the first rule
// in the list. Empty matches make none. Nothing when an expression could not be executed.
std::optional<std::vector<CuRegexToken>> CuRegexTokenize (std::string_view text, std::span<const CuRegexRule> rules);
