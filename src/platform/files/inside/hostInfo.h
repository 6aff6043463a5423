// What the host knows about a file, and the little that the program must remember beside it.
//
// The host has no hidden or system mark, no archive bit and no creation time that can be set. Files that have such a
// record carry it as an extended attribute, which ordinary tools neither show nor lose. Where a volume keeps none, and
// for links, the record is a small file in the program's home.
#pragma once

#include "platform/files/files.h"

#include <array>
#include <cstdint>
#include <ctime>
#include <optional>
#include <string>

namespace platform
{
struct HostInfo
{
    std::uint64_t device, inode, size;
    std::uint32_t mode, links, owner, group;
    bool isMountPoint, knowsBirth;
    FileTimes times; // created: when it was written last, where the volume does not know its birth

    bool isDirectory () const noexcept;
    bool isLink () const noexcept;
    bool isFile () const noexcept;     // a plain one, no device or pipe
    bool isReadOnly () const noexcept; // nobody may write
    bool isSameFile (const HostInfo& other) const noexcept { return device == other.device && inode == other.inode; }
};

timespec hostTime (FileTime time);

// For the host's calls that set the times of a file: when it was read, and written last. 0 stays as it is.
std::array<timespec, 2> hostTimesToSet (const FileTimes& times);

// Of an entry of an open directory, of a path, of an open file. Leaves errno.
std::optional<HostInfo> hostInfo (int directory, const char* name);
std::optional<HostInfo> hostInfo (const std::string& path, bool followLinks = false);
std::optional<HostInfo> hostInfo (int handle);

// Behind links, as it is now: the host may remember for a while what the server of a network volume has said.
std::optional<HostInfo> latestHostInfo (const std::string& path);

// Whether a file belongs to the machine's administrator, who is not number 0 everywhere: a container may have its own.
bool isAdministrator (std::uint32_t owner);

// Whether the administrator may follow a link: traps.h tells why.
bool isTrusted (const HostInfo& link, const HostInfo& target);

struct FileRecord
{
    std::uint32_t marks = 0; // hidden and system; read-only for directories
    FileTime created = 0;    // in place of the host's, unless 0
    FileTime saved = 0;      // the archive bit was taken away; it is back when the file was written later

    bool operator== (const FileRecord&) const = default;
};

// A file by its path, or by its handle if it is open for more than its place; that takes the host half the time. With
// the open directory that holds it, newer hosts need not go the whole way.
class RecordPlace
{
public:
    RecordPlace (const std::string& path) noexcept : path_ (path.c_str ()) {}
    RecordPlace (int handle) noexcept : handle_ (handle) {}
    RecordPlace (int directory, const char* name, const std::string& path) noexcept
        : path_ (path.c_str ()), name_ (name), directory_ (directory)
    {
    }

    // As the host's calls do it.
    long get (char* value, std::size_t size) const noexcept;
    int set (const std::string& value) const noexcept; // an empty one is removed
    int setMode (std::uint32_t mode) const noexcept;
    std::optional<HostInfo> info (bool isLink) const; // the path may lead to an open file by a link of the host's

private:
    const char *path_ = nullptr, *name_ = nullptr;
    int handle_ = -1, directory_ = -1;
};

// Reads and writes the records. One object serves a whole directory.
class FileRecords
{
public:
    FileRecord read (const HostInfo& info, RecordPlace place) const;
    bool write (const HostInfo& info, RecordPlace place, const FileRecord& record); // the mode is enough

    // Everything that the program sees of an entry, but its name.
    FileInfo describe (const HostInfo& info, const std::string& path) const;
    static FileInfo describe (const HostInfo& info, const std::string& path, const FileRecord& record);

private:
    bool areBeside () const; // some are in the program's home
    mutable std::optional<bool> areBeside_;
};

// Whether an open file has no attributes but that record: no list of rights, nothing of other programs.
bool hasOnlyRecord (int handle);
}
