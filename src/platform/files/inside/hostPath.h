// From paths of the program to paths of the host and back, for the files of this room.
//
// The way of a call to its file:
// - `plainHostPath` tells what the path means as it is spelled, without a look at the disk.
// - `onHost` makes the call there, and only where nothing has that name looks for another letter case (nameSearch.h).
//   `findEntry` (place.h) does the same for whoever wants to know that nothing is there.
// - Who then changes something goes through a `Place`, and who works on many files of a directory keeps it open
//   (openDirectory.h).
//
// From one call to the next, the room remembers three things: what the path of a directory means, which does not change
// (hostPath.cpp); which names are in it, with the rule that keeps them true (nameSearch.h); and which files were
// written last, as these are no pipes (file.cpp).
#pragma once

#include "platform/error.h"
#include "platform/files/drives.h"
#include "platform/files/inside/nameSearch.h"
#include "platform/files/pinned.h"

#include <cerrno>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// Whether a path begins with a letter and a colon.
bool hasDrive (std::string_view path) noexcept;
char upperLetter (char letter) noexcept;

// Any form of a path as "X:\..." or "\\server\share\...". Only behind the prefix "\\?\" are dots names like others,
// which no file has.
std::string fullPath (std::string_view path);

// The host's path as the names are spelled, without a look at the disk.
std::optional<std::string> plainHostPath (const Path& path);

// The plain path as calls take it; nothing where a call would find nothing.
std::optional<std::string> exactHostPath (const std::string& plain);

// The same for names that are not there as they are spelled.
std::optional<std::string> otherHostPath (const std::string& plain);

// Where the current directory has been deleted, a relative path leads nowhere.
std::filesystem::path absoluteHostPath (const std::filesystem::path& hostPath);

// The program's path for a host path without links: as programPath, but under any letter or network path.
std::string finalPathOf (const std::string& hostPath);

// The directory of the host that is C:. It is made, with what every system has in it, at the first call.
const std::string& systemTree ();

// A little less than the host takes at once.
inline constexpr std::size_t longestHostPath = 4000;

// Makes a host call on a path. Nearly all callers spell a name as it is, so the exact one is tried first, and letter
// case is thought of only when that is missing. `call` tells whether it succeeded and leaves errno. Not for calls that
// make a file: they would make a second spelling of it. `isQuestion`: the file may well be missing.
template <class Call>
bool onHost (const Path& path, Call call, bool isQuestion = false)
{
    const auto plain = plainHostPath (path);
    const bool isDirect = plain && !PinnedDirectory::isThere () && plain->size () < longestHostPath;
    const auto reached = plain && !isDirect ? exactHostPath (*plain) : std::nullopt;
    if (!isDirect && !reached)
        return false;
    const std::string& exact = reached ? *reached : *plain;
    if (isQuestion && isKnownToMiss (exact))
        return fail (error::fileNotFound);
    if (call (exact))
        return true;
    const int reason = errno;
    if (reason != ENOENT && reason != ENOTDIR)
        return failHost ();
    const auto found = otherHostPath (*plain);
    if (!found)
        return false;
    return *found == exact ? fail (errorOf (reason)) : call (*found) || failHost ();
}
}
