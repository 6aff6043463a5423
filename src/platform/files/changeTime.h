// When anything about a file was changed last: its content, its name, its rights. The host keeps this time by itself,
// and nobody can set it.
#pragma once

#include "platform/files/path.h"
#include "platform/time.h"

#include <optional>

namespace platform
{
// In UTC. Of a link, its own.
std::optional<FileTime> changeTime (const Path& path);
}
