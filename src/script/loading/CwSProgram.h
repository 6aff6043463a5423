// A loaded program: the script that was named, all files that it uses and the sources of its libraries, each with its
// syntax tree. All together have one set of names.
#pragma once

#include "script/loading/CwSLibrary.h"
#include "script/parser/CwSSyntaxTree.h"

#include <deque>
#include <string>
#include <vector>

struct CwSLoadedFile
{
    std::string usedBy;  // the path of the file whose USES named this one; empty for the main file and in libraries
    std::string name;    // as written
    std::string path;    // in full; for a source inside a library, its name there
    std::string library; // the path of the library that the source came from
    CwSFileLists lists;
};

// The trees lie in the pool that the program was loaded into.
struct CwSProgram
{
    struct Library
    {
        std::string path, name; // the name without directory and extension
        bool isFromList;        // found by LIBLIST or LIBPAT, so the script does not know its name
    };

    std::deque<CwSLoadedFile> files; // in the order of loading, the main file first
    std::vector<Library> libraries;
    std::vector<std::string> missingLibraries; // those that may be missing (DONTCOMPLAINMISSING)
    std::vector<CwSLibBinFile> binFiles;       // what the libraries brought besides scripts
    bool isEnciphered = false;                 // one of the files was

    // Null for an unknown id. Letter case does not matter.
    const CwSLibBinFile* FindLibraryBinFile (std::string_view id) const;
};
