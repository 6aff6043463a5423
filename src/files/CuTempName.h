// Names for new files: temporary ones and numbered ones.
//
// A name that is only free at this moment may be taken in the next. Whoever wants the file or directory itself has it
// made here: it is then his alone, even in a directory that others write to.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace CuTempName
{
enum Flags : unsigned
{
    InTempDir = 1,
    Create = 2,
    Directory = 4, // also without the extension ".tmp"
    Plain = 8,     // the prefix alone, as long as it is free
    Private = 16,  // a file that only its owner can use
    Passing = 32   // made for this run alone. What killed ones have left beside it goes away
};
}

namespace CuPath
{
std::string TempDir ();

// A name that nothing has in the directory. Where nothing can be made there, whoever uses the name meets the reason.
std::string MakeTempName (unsigned flags, std::string_view directory = {}, std::string_view prefix = {});

struct NumberedName
{
    std::string_view base; // a path up to the number
    std::string_view suffix;
    int width = 0; // filled up to it
    int start = 1;
    char fill = '0';
    bool create = false;
};

// The file behind the last one of its kind: "Report007.txt" where "Report006.txt" is there.
std::optional<std::string> MakeNumberedName (const NumberedName& name);
}
