// The regular expressions that a script has used last, compiled: loops use the same one for every line of a text.
#pragma once

#include "base/CuRegex.h"
#include "script/engine/CwScript.h"

#include <string>
#include <string_view>
#include <vector>

class CwSExpressions : public CwSState
{
public:
    // Null, after a message, for a wrong pattern. Good until the next call.
    const CuRegex* Compile (std::string_view pattern, unsigned flags);

private:
    struct Entry
    {
        std::string pattern;
        unsigned flags;
        CuRegex regex;
    };
    std::vector<Entry> entries_; // the newest last
};
