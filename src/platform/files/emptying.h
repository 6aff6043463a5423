// Deleting all that is in a directory, however deep it goes, by one open handle and the names on the way down. Somebody
// else can make more levels than there are handles, stack, and memory for the path of each.
#pragma once

#include "platform/files/path.h"

namespace platform
{
// Follows no link, and asks nobody who uses a file. What was deleted before a failure stays deleted.
bool emptyDirectory (const Path& path);
}
