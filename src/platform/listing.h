// The entries of a directory for whoever does not ask for what only this program notes about files: the hidden and the system
// mark, another time of creation, the archive bit. That saves half the host calls.
#pragma once

#include "platform/files.h"

namespace platform
{
std::optional<std::vector<FileInfo>> listWithoutRecords (std::string_view path);
}
