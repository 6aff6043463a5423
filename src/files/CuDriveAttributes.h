// The attributes and times of files.
//
// With `context`, a failure also tells which file it was about; without it the caller does.
#pragma once

#include "platform/files/files.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace CuDrive
{
// Many network volumes let only somebody else choose the date of a file or make it read-only, or nobody. A copy does
// without: whoever has written one asks here whether it was only that which has failed.
bool CopyDoesWithout ();

std::optional<std::uint32_t> GetAttributes (std::string_view path, bool context = true);
bool SetAttributes (std::string_view path, std::uint32_t attributes, bool context = true); // of a copy

std::optional<platform::FileTimes> GetFileTimes (std::string_view path, bool context = true);
bool SetFileTimes (std::string_view path, const platform::FileTimes& times, bool context = true); // the same; 0 stays

bool CopyAttributes (std::string_view source, std::string_view target, bool report = true);

// Whoever has copied the content gives the times that the source had before: what it got since then is not in the copy.
bool CopyFileTime (std::string_view source, std::string_view target, bool report = true,
                   std::optional<platform::FileTimes> times = {});
}
