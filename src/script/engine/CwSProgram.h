// A loaded program: the script that was named, and all files that it uses, each with its syntax tree.
#pragma once

#include "script/parser/CwSTree.h"

#include <deque>
#include <string>
#include <string_view>

struct CwSLoadedFile
{
    std::string usedBy;  // the path of the file whose USES named this one; empty for the main file
    std::string name;    // as written
    std::string path;    // in full; for a source inside a library, its name there
    std::string library; // the library that the source came from
    CwSFileLists lists;
};

// The trees lie in the pool of the engine that loaded them.
struct CwSProgram
{
    std::deque<CwSLoadedFile> files; // in the order of loading, the main file first
};
