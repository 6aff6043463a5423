// Files and directories that are of no use to anybody but the run of the program that makes them, such as what is not
// complete yet.
//
// Whoever makes one takes it away again. But when the display has gone, the toolkit ends the program where it stands;
// then the exit does it. A killed program leaves it behind: the name tells that, so that others neither copy nor keep
// it.
#pragma once

#include "platform/files/path.h"

#include <string>
#include <string_view>
#include <vector>

namespace platform
{
void removeAtExit (const Path& path);
void keepAtExit (const Path& path); // it is complete

// What their names begin with in this run.
std::string passingName ();

// Whether a name is one of those, of any run.
bool isPassing (std::string_view name);

// The same, and its program has gone or runs on another machine or in another container.
bool isLeftover (std::string_view name);

// The names of those in a directory that nobody can need any more. Where programs that know nothing of each other share
// it, that is a directory which nobody holds, or a file which nobody has written for a week.
std::vector<std::string> leftoversIn (const Path& directory);

// Removes those that are files, the first time that this run asks for a directory, which is open.
void removeLeftFiles (int directory);

void holdUntilExit (const Path& directory);
}
