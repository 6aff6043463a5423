// Files that a script names, and that may do what it may itself: other scripts, forms, components.
#pragma once

#include <string>
#include <string_view>

class CwScript;

// A relative name counts from the current directory. There, somebody else may have put a file of that name for the
// administrator to find: to him the name then counts from the directory of the script. A text with wildcards names no
// file and stays as it is: a form that DataCurrentDataCfg has packed begins with one.
std::string CwSPathOfCode (const CwScript& engine, std::string_view text);
