// What complaints about an input are made of. Each kind of field has its rules; the first one that is broken becomes
// the complaint, in words that tell what to do.
#pragma once

#include "base/CuFormat.h"

#include <string>
#include <string_view>

struct CwSetVarVar;

namespace CwSetVarCheck
{
template <class... Arguments>
std::string say (const CuText& pattern, const Arguments&... arguments)
{
    return CuFormat (pattern, arguments...);
}

// What a reader of texts has reported about one that it cannot read.
std::string takeReport ();

// Readers of texts speak to authors of scripts: people who fill in a form are told first what is wanted.
std::string unreadable (const CuText& wanted);

// About an empty input, where there must be one.
std::string missing (const CwSetVarVar& variable, const CuText& usual);

std::string checkText (const CwSetVarVar& variable, std::string_view text, int max = 0,
                       const CuText& usual = {"Bitte geben Sie einen Text ein.", "Please enter a text."});
}
