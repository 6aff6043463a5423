// The entries of a directory for whoever asks little. Of a plain file, only the name is told; of others, not what only this
// program notes about them: the hidden and the system mark, another time of creation. That saves nearly all host calls.
#pragma once

#include "platform/files.h"

namespace platform
{
std::optional<std::vector<FileInfo>> listNames (std::string_view path);
}
