// New content for files that are plain, and against which nothing stands, like most of them: it takes half the host calls of
// one that needs care.
#pragma once

#include <string_view>

namespace platform
{
// Puts the content in place of a file, or makes the file, in one step; rights stay. False, and nothing has changed, for
// whatever is not a plain file with a single name and no marks that can be replaced at once: replaceFile, or whoever writes
// it, tells what is wrong. Without `flushes`, the disk may get the new content a moment later.
bool replacePlain (std::string_view path, std::string_view content, bool flushes);
}
