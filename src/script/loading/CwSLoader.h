// Loading: from the name of a script to a program that can run.
//
// A script names further files (USES) and libraries (LIB), these name more. Each is read once, however often it is
// named, in whatever letter case and by whatever link or drive. Messages tell the file and the line; for a file that
// was reached through others, the file that named it as well.
#pragma once

#include "base/CuMemPool.h"
#include "base/CuStr.h"
#include "script/loading/CwSLoadHost.h"
#include "script/loading/CwSProgram.h"
#include "script/parser/CwSMsg.h"

#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

class CwSLoader
{
public:
    // The syntax trees go into the pool. `messages` collects errors of syntax and missing libraries; else the first are
    // the thread's messages, and the others are reported at once, since the program may do without them.
    CwSLoader (CuMemPool& pool, CwSLoadHost& host, std::vector<CwSMsg>* messages = nullptr)
        : pool_ (pool), host_ (host), messages_ (messages)
    {
    }

    // After a failure, the program holds the files that were read so far.
    bool LoadScriptFile (std::string_view path, CwSProgram& program);

private:
    // A library that the program needs. Without filters all of its sources are taken.
    struct Library
    {
        std::string path, place;
        bool complainIfMissing;
        std::vector<std::string> filters;
        bool isFromList;
        std::optional<CwSLibContent> content;

        bool Takes (std::string_view source) const;
    };

    static std::string PlaceOf (std::string_view path);
    bool LoadFiles (CwSProgram& program);
    bool ParseFile (CwSLoadedFile& file, std::string_view text);
    bool AddUsedFiles (CwSProgram& program, const CwSLoadedFile& user);

    // ---- CwSLoadLibraries.cpp
    void FindLibraries (CwSProgram& program, const CwSLoadedFile& file);
    bool FindLibrary (std::string_view name, bool complainIfMissing, std::vector<std::string> filters,
                      std::string_view directory, bool isFromList = false);
    void Miss (CwSProgram& program, std::string_view library, std::string_view user, std::uint32_t line);
    bool LoadLibraries (CwSProgram& program);
    bool AddSources (CwSProgram& program, const Library& library);
    bool AddBinFiles (CwSProgram& program, Library& library);

    CuMemPool& pool_;
    CwSLoadHost& host_;
    std::vector<CwSMsg>* const messages_;
    std::unordered_set<std::string, CuNameHash, CuNameEqual> places_; // of the files read, and paths to them
    std::vector<Library> libraries_;                                  // in the order in which they were first named
};
