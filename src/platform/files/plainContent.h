// New content for files that are plain, and against which nothing stands, like most of them: openDirectory.h tells the
// rules.
#pragma once

#include "platform/files/path.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// Whether the disk must have new content before the file has it. Else it may come there a moment later.
enum class Flush
{
    Never,
    OverOld, // so that a power failure cannot take the old content together with the new one
    Always
};

// Puts the content in place of a file, or makes the file, in one step; rights stay. False, and nothing has changed, for
// whatever is not a plain file with a single name that can be replaced at once: replaceFile, or whoever writes it,
// tells what is wrong.
bool replacePlain (const Path& path, std::string_view content, Flush flush);

// Makes the content from the start of the old file, and its size; 0 for a new one. Nothing: there is none to write.
using ContentOver = std::function<std::optional<std::string> (std::string_view oldStart, std::uint64_t oldSize)>;
bool replacePlain (const Path& path, const ContentOver& contentOver, Flush flush);
}
