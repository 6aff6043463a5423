// Whether something is there, how large, and when it was changed, for whoever needs to know nothing else about it.
#pragma once

#include "platform/files/files.h"

#include <cstdint>
#include <optional>

namespace platform
{
enum class Presence
{
    None,
    File, // also a link that leads nowhere
    Directory
};

Presence presenceOf (const Path& path);

// Makes one level, and leaves the reason why not as createDirectory does.
enum class Making
{
    Done,
    WasThere,
    Failed
};

Making makeDirectory (const Path& path);

// Of a plain file that can be read. Whoever gets nothing opens the file, which tells why.
std::optional<std::uint64_t> sizeOf (const Path& path);

// Whether nothing may take the place of what is there: a pipe, a device, or what the program itself has open, as
// /dev/stdout; also behind links.
bool isStream (const Path& path);

// Of a link, its own. That of the creation may be another one, which only this program notes.
std::optional<FileTimes> timesOf (const Path& path);
}
