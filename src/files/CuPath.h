// Path names in all their forms.
//
// Users, scripts and stored files write paths as they like: relative, with "..", with a drive letter or a share. Every
// operation on files first brings its path into the full form, which always means the same file. A path may carry the
// marker ">64": it asks for the 64-bit view of the system directory, which a 32-bit program does not see otherwise.
#pragma once

#include "platform/files/path.h"

#include <atomic>
#include <optional>
#include <string>
#include <string_view>

enum class CuPathKind
{
    Any,
    Local, // with a drive letter
    Network,
    Full // one of the two
};

// Whether a path can be one; the reason says why not, for the person who typed it.
bool CuCheckPathName (std::string_view path, std::string& reason, CuPathKind kind = CuPathKind::Any,
                      bool allowWildcards = false);

// A directory or a file of that name exists.
bool CuPathExists (std::string_view path);

namespace CuPath
{
// While it is above 0, the program works in the 64-bit view: scripts count it up and down.
extern std::atomic<int> RedirectionOffDepth;

inline constexpr std::string_view Marker64 = ">64";

// Removes that marker; tells whether there was one.
bool Take64Marker (std::string& path);
bool Has64Marker (std::string_view path) noexcept;

// In the form that the platform's calls take, "\\?\X:\..." or "\\?\UNC\server\share\...". Fails with the reason and,
// under the given number, the path that could not be completed. An empty path stays empty.
std::optional<platform::Path> FullPath (std::string_view path, int errorId = 0);

// The same in the form that people know. A marker stays at its end.
std::optional<std::string> FullPathWide (std::string_view path);

// With every name spelled as it is on the disk; the path must exist.
std::optional<std::string> LongPath (std::string_view path);

// Names have no second, short form here, so this is the path itself, if it exists.
std::optional<std::string> ShortPath (std::string_view path);

// The way from a directory to a path. To another drive there is none: the result is then the path itself, or a failure
// when asked for.
std::optional<std::string> RelativePath (std::string_view from, std::string_view to, bool failOnOtherDrive = false);

// What a link to a file means, "file:///C:/a%20b.txt" or "file:///C:\a b.txt", as scripts write it for pages and
// reports; the host knows no drives. Nothing for any other text.
std::optional<std::string> FromFileLink (std::string_view link);

// A path as people of this host write it: /srv/data with a drive, other slashes as backslashes; addresses as they are.
// Whoever takes a path that somebody has typed asks here before looking at it.
std::string FromHostForm (std::string_view path);

// Completes a relative path against a directory, or against the directory of a file.
std::string MakeAbsolute (std::string_view path, std::string_view base, bool baseIsDirectory);
}

// Moves the marker ">64" from one path to another.
void CuMove64Marker (std::string& to, std::string& from);
