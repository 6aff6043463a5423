// Who else on this machine has to do with a file: whether he could read it, and whether he may have put it there.
#pragma once

#include "platform/files/path.h"

namespace platform
{
// Whether others may do less with a file or directory than with a new one of the user. False where there is none.
bool isClosedToOthers (const Path& path);

// The same for any directory above it, where the administrator has come to a file by a link; to others, links show
// nothing that they could not see anyway.
bool isInClosedDirectory (const Path& path);

// Whether a program that lies there, in a directory that nobody has named, is the user's own or the administrator's.
// Root also wants that nobody else could have written it.
bool isOwnProgram (const Path& path);
}
