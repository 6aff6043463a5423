// What a file is and whether this program can read it; files that somebody else holds open; files that change at the
// next restart.
#pragma once

#include "base/CuVersion4.h"
#include "platform/files/files.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
// The kinds of programs, by the numbers that scripts know.
struct BinaryType
{
    std::uint32_t code;
    std::string description;
};
std::optional<BinaryType> GetBinaryType (std::string_view path);

// The version that a Windows program or library carries inside.
struct FileVersion
{
    CuVersion4 file, product;
};
std::optional<FileVersion> GetFileVersion (std::string_view path);

inline constexpr std::uint32_t NoVersionLimit = 0xFFFFFFFF;

// Whether this program can read data of that version. Reports why not, with the file's name where there is one.
bool CheckFileVersion (std::string_view file, std::uint32_t version, std::uint32_t minimum, std::uint32_t maximum,
                       int messageId);

// Opens a file. For writing it waits up to five seconds for others who have it open.
platform::File CreateFileRetry (const platform::Path& path, const platform::OpenMode& mode);

bool DeleteFileAtReboot (std::string_view file);
bool MoveFileAtReboot (std::string_view file, std::string_view newName);

void Sleep (std::uint32_t milliseconds);
}
