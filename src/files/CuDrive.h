// Single files and directories: whether they are there, making, renaming and deleting them, links and drive letters.
//
// Questions are quiet: what cannot be found out is answered with no. Everything else reports why it failed.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace CuDrive
{
bool FileExists (std::string_view path);
bool DirExists (std::string_view path);
bool LogicalDriveExists (char letter);

// Each directory that had to be made is told, from the top down.
using DirectoryMade = std::function<void (std::string_view path)>;

// With all directories above it.
bool CreateDirectory (std::string_view path, const DirectoryMade& made = {});
bool CreateParentDirectory (std::string_view path, const DirectoryMade& made = {});

// For whoever makes or replaces a file next: nothing of the old one is in the way then.
bool PrepareCreate (std::string_view path, bool createParent);

bool DeleteFile (std::string_view path);
bool DeleteFileForced (std::string_view path); // a read-only one too
bool ClearReadOnly (std::string_view path);

enum RemoveFlags : unsigned
{
    RetryWhileNotEmpty = 1, // for five seconds, while somebody else empties it
    MayStay = 2             // one that is not empty is left alone, which is no failure
};
bool RemoveDirectory (std::string_view path, unsigned flags = 0);

// Never replaces anything. Directories stay on their drive, whatever volumes that has.
bool MoveFile (std::string_view from, std::string_view to);

// Where a file or directory really is, behind links and assigned letters.
std::optional<std::string> GetFinalPath (std::string_view path);

enum class LinkType
{
    None,
    Junction,
    Symbolic
};
std::optional<LinkType> GetLinkType (std::string_view path);
bool IsLink (std::string_view path); // without a message

// Until the machine starts again.
bool SubstDrive (char letter, std::string_view directory);
bool RemoveSubstDrive (char letter);
}
