// Writes nodes of the syntax tree back as source, as messages quote them.
#pragma once

#include "script/parser/CwSTree.h"

#include <string>

// One line: an expression in full, of statements and declarations the head. Passwords and keys among the arguments of
// built-ins read "***".
std::string CwSPrintLine (const CwSObject& node);
