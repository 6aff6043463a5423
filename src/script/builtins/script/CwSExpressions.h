// The regular expressions that a script has used, compiled: loops use the same ones for every line of a text, and some
// know hundreds of kinds of lines.
#pragma once

#include "script/engine/CwScript.h"
#include "text/CuRegex.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>

class CwSExpressions : public CwSState
{
public:
    // Null, after a message, for a wrong pattern. Good until the next call.
    const CuRegex* Compile (std::string_view pattern, unsigned flags);

private:
    std::map<unsigned, std::map<std::string, CuRegex, std::less<>>> expressions_; // by flags and pattern
};
