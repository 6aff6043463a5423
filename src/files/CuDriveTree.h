// Whole directories: deleting them with all that is in them, and listing them in the order that people expect.
//
// A link is a thing of its own here: it is deleted or listed, and what it leads to stays untouched.
#pragma once

#include "files/CuDriveCopy.h"
#include "platform/files/openDirectory.h"
#include "platform/files/pinned.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct CuDirEntry
{
    std::string name, path;
    std::uint32_t attributes = 0;     // directory or link
    std::vector<CuDirEntry> children; // in a tree
};

// Deletes what is in one directory. As long as it lives, the administrator meets what was in there, and nothing that a
// link put in its place leads to.
class CuEmptying
{
public:
    // False, with the system's error, for what is no directory, or no longer.
    explicit CuEmptying (const platform::Path& directory, bool mayBeLink = false);
    explicit operator bool () const noexcept { return static_cast<bool> (pinned_); }

    // A plain file that nobody uses. False, and it is still there, for all else: deleting it by its path tells what it
    // is.
    bool Delete (std::string_view name, std::uint32_t attributes);

private:
    const platform::PinnedDirectory pinned_;
    std::optional<platform::OpenDirectory> files_;
};

namespace CuDrive
{
// Somebody else can make more levels than there are handles, stack and memory for. So far down, nobody looks at single
// files: a tree is listed without them, and DeleteTree deletes them as a whole.
bool IsFarDown (std::string_view directory);

// A directory that is not there counts as deleted. Whatever was deleted before a failure stays deleted. The receiver of
// the progress is told each file and may end the work behind it.
bool DeleteTree (std::string_view directory, const CbCopy& progress = {}, bool keepRoot = false);

// A directory or a file. With `report`, it is a failure when there is neither.
bool Delete (std::string_view path, bool report = true);

using DirEntryNotice = std::function<void (const CuDirEntry& entry)>;

// The path ends with a pattern. Without `report`, a directory that cannot be read is empty.
std::optional<std::vector<CuDirEntry>> ListDirectory (std::string_view path, const DirEntryNotice& progress = {},
                                                      bool report = true);
std::optional<std::vector<CuDirEntry>> ListTree (std::string_view directory, const DirEntryNotice& progress = {},
                                                 bool report = true);

// Directories before files, each by name.
void SortFindResults (std::vector<CuDirEntry>& entries);
}
