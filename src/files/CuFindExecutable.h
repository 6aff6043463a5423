// Which file a program's name means, and where the program ends in a command line.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
// A search takes three steps. In each, the first of these places that is selected is looked at: the program's own
// directory (1), the given or else the current one (0x10), the directories of the system and of PATH (0x100). The bits
// of the second step are twice, those of the third four times as high.
enum FindFlags : unsigned
{
    FindDefault = 0x210,     // the current directory, then the system's
    FindOwnFirst = 0x421,    // the program's own directory before them
    Find64 = 0x20000000,     // in the 64-bit system directory, where that is searched
    FindQuietly = 0x40000000 // an empty result for a program that is not there, which is a failure otherwise
};

// A name without an extension gets those of PATHEXT, one after the other. One with a directory counts from the given
// one, else from the current one. What others may have put into the current directory is no program that a mere name
// means.
std::optional<std::string> FindExecutable (std::string_view name, unsigned flags = FindDefault,
                                           std::string_view directory = {});

struct CmdLineParts
{
    std::string program, parameters;
    bool found = false; // the program is a file
};

// Finds the program at the start of a command line, also where blanks in its path have no quotes around them.
CmdLineParts SplitCmdLine (std::string_view commandLine);
}
