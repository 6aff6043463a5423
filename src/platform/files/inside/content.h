// The content of files, by the host's handle, and whole files that come from elsewhere.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <ctime>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// What others may do with a new file, as the user has set it.
std::uint32_t newFileMode ();

// Nobody may do more with a copy than with the original, except that its owner may write it.
constexpr std::uint32_t modeOfCopy (std::uint32_t original, std::uint32_t usual) noexcept
{
    const std::uint32_t allowed = usual | (usual & 0444) >> 2; // who may read a new file may run it
    return ((original & allowed) | 0200) & 0777;
}

// Everything that was asked for, unless the file or the disk ends before. Nothing when it fails at once.
std::optional<std::size_t> readFrom (int handle, void* data, std::size_t size);
std::optional<std::size_t> writeTo (int handle, std::string_view data);

// For whoever copies piece by piece: where the source has never been written, and the target ends, both go on behind
// that hole, which takes no room in the target either. Then so much is to be copied before there may be another one.
struct Stretch
{
    std::uint64_t hole = 0, data = 0;
};
Stretch skipHole (int from, int to, std::uint64_t most);

// Copies a piece, where the host does not do it by itself. What could not be written is read again next time.
std::size_t copyPiece (int from, int to, std::uint64_t most);

// Whether the volume of the original refuses what that of the copy heeds: programs with rights of their own
// (ST_NOSUID), or devices (ST_NODEV). Anybody may have made these, on a stick of his.
bool isHeededOnlyThere (const std::string& hostFrom, int to, unsigned long refusal);

// Owner, rights and attributes, for a file that takes the place of another one. False when it cannot be given to the
// owner; then nobody else gains by that.
bool copyRights (const std::string& hostFrom, int to);

// What the program has noted about a file. Not every volume keeps that as an attribute, or knows when a file was made:
// there a note holds until the next change, so it comes last.
bool copyRecord (const std::string& hostFrom, int to, bool isMoved);

// Gives a copy the times of its original. The host lets only the owner of a file choose them; on network volumes that
// is often nobody who works there, or they cannot be chosen, and then they stay.
bool copyTimes (int to, const std::array<timespec, 2>& times);

// Renames, unless the new name is taken. Leaves errno. The names are in open directories, or paths beside AT_FDCWD.
bool renameToNew (int fromDirectory, const char* from, int toDirectory, const char* to);

// Renames from one volume to another, where the host can only copy. Never replaces anything. Of a directory, all that
// is in it goes along.
bool moveToVolume (const std::string& hostFrom, const std::string& hostTo);
bool moveTreeToVolume (const std::string& hostFrom, const std::string& hostTo);

// How both copy a file, with all that belongs to it, and what belongs to a directory. With `flushes`, the disk has the
// copy.
bool copyToVolume (int from, int directory, const char* name, bool flushes);
void copyAllRights (int from, int to);
}
