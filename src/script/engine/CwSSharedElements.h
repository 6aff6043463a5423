// Finds loops that put one structure into a list again and again.
//
// A variable keeps its structure for the whole function. So the list holds the same one as often as the loop has
// passed, with what the last pass has put there, unless the variable has got another meanwhile.
#pragma once

#include "script/parser/CwSSyntaxTree.h"

#include <string_view>
#include <vector>

struct CwSSharedElement
{
    const CwSObject* node; // the call or the assignment
    std::string_view variable;
};

std::vector<CwSSharedElement> CwSFindSharedElements (const CwSFunc& function);
