// Files and directories of the host, as the program knows them.
//
// Paths are texts of the program (drives.h says which forms). This room keeps the rules that callers rely on and the
// host does not have: letter case, attributes, share modes and a read-only mark that holds for the administrator too.
// Share modes hold between all running copies of this program; other programs do not know them. Links are followed
// when a file is opened, and stand for themselves everywhere else.
//
// A call that fails gives false or nothing and leaves its number in lastError ().
#pragma once

#include "platform/error.h"
#include "platform/files/drives.h"
#include "platform/files/folders.h"
#include "platform/files/path.h"
#include "platform/time.h"

#include <compare>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
namespace attribute
{
inline constexpr std::uint32_t readOnly = 1;
inline constexpr std::uint32_t hidden = 2;
inline constexpr std::uint32_t system = 4;
inline constexpr std::uint32_t directory = 0x10;
inline constexpr std::uint32_t archive = 0x20;
inline constexpr std::uint32_t normal = 0x80; // alone: none of the others
inline constexpr std::uint32_t link = 0x400;
}

enum class LinkKind : std::uint32_t
{
    None = 0,
    MountPoint = 0xA0000003,
    SymbolicLink = 0xA000000C
};

// In UTC.
struct FileTimes
{
    FileTime created = 0, accessed = 0, written = 0;
};

// Tells files and directories apart, whatever path leads to them.
struct FileId
{
    std::uint64_t device = 0, inode = 0;

    auto operator<=> (const FileId&) const = default;
};

struct FileInfo
{
    std::string name; // without its directory
    std::uint32_t attributes = 0;
    LinkKind link = LinkKind::None;
    FileTimes times;
    std::uint64_t size = 0; // 0 for directories
    FileId id;              // behind a link: of what it leads to
    // Nothing that is searched or copied along with others: a pipe, a socket or a device, whose reading may never end;
    // a link that leads nowhere, as programs make them for locks; and, for the administrator, a link that somebody else
    // has made to what is not his.
    bool isStream = false;
};

enum class Access
{
    Read,
    Write,
    ReadWrite
};

// What others may do meanwhile.
enum class Share
{
    None,
    Read,
    Write,
    ReadWrite
};

enum class Disposition
{
    OpenExisting,
    OpenAlways,   // made when it is missing
    CreateAlways, // made, or emptied
    CreateNew     // error 80 when it exists
};

struct OpenMode
{
    Access access = Access::Read;
    Share share = Share::ReadWrite;
    Disposition disposition = Disposition::OpenExisting;
    bool appendOnly = false;  // every write goes behind what is there then, whoever wrote it
    bool directories = false; // opens these too, for their times and their final path
    bool isPrivate = false;   // nobody else may use a new file, until takeRights tells who may

    // What is read goes on to where others may read it: the administrator follows no link of somebody who could not.
    bool isCopied = false;

    // Whether one waits for whoever writes to a pipe. It is refused where a file is meant that was found in a
    // directory: somebody has put a pipe in its place, and nobody may ever write to it.
    bool waits = true;
};

enum class Origin
{
    Begin,
    Current,
    End
};

// An open file, closed at the end of its life. One that could not be opened is false.
class File
{
public:
    File () noexcept = default;
    explicit File (const Path& path, const OpenMode& mode = {});

    // For reading, and reads what it begins with. When that is less than there is room for, it is all, and took half
    // the host calls. No count, but an open file: it cannot be read.
    File (const Path& path, std::span<char> start, std::optional<std::size_t>& count);
    File (File&& other) noexcept;
    File& operator= (File&& other) noexcept;
    ~File ();

    explicit operator bool () const noexcept { return handle_ >= 0; }

    // Some hosts tell only here that earlier data could not be written.
    bool close ();

    // How many bytes were read or written; fewer than asked for at the end of the file or on a full disk.
    std::optional<std::size_t> read (void* data, std::size_t size);
    std::optional<std::size_t> write (std::string_view data);

    // Lets the host copy from where the other file stands to where this one does. May do less, even nothing, without a
    // reason: whoever goes on with read and write meets it.
    std::size_t copyFrom (File& source, std::size_t size);

    std::optional<std::uint64_t> seek (std::int64_t distance, Origin origin = Origin::Begin);
    std::optional<std::uint64_t> tell () { return seek (0, Origin::Current); }
    std::optional<std::uint64_t> size () const; // 0 also for files of the host that do not know it
    bool truncate ();                           // at the present position
    bool flush ();                              // down to the disk

    // What `size` told when the file was opened, without asking again.
    std::uint64_t openedSize () const noexcept { return openedSize_; }

    std::optional<FileTimes> times () const;
    bool setTimes (const FileTimes& times); // a time of 0 stays as it is

    // For a file or directory that was just made as a copy: nobody may do more with it than with the original, except
    // that its owner may write it.
    bool takeRights (const File& original);

    // For a new file that will take the place of another one: the same owner, and all rights.
    bool takeAllRights (const Path& replaced);

    // For a new file with a program in it: who may read it may run it.
    bool letRun ();

    // The path behind all links and assigned letters, "\\?\X:\..." or "\\?\UNC\...".
    std::optional<Path> finalPath () const;

private:
    friend class NewFile;
    explicit File (int handle) noexcept : handle_ (handle) {}

    int handle_ = -1;
    std::uint64_t openedSize_ = 0;
};

// One file, directory or link; error 2 when there is none, 3 when its directory is missing.
std::optional<FileInfo> fileInfo (const Path& path);

// How much a list tells about its entries. The less, the fewer calls it takes.
enum class Detail
{
    Names, // of a plain file nothing else
    Host,  // all but what only this program notes, such as the hidden mark and another time of creation
    All
};

// The entries of a directory in the order of their names, without "." and "..".
std::optional<std::vector<FileInfo>> listDirectory (const Path& path, Detail detail = Detail::Host);

std::optional<std::uint32_t> fileAttributes (const Path& path);
bool setFileAttributes (const Path& path, std::uint32_t attributes);

// One level; error 183 when the name is taken.
bool createDirectory (const Path& path);

// Error 145 while something is in it. Of a link to a directory, only the link goes.
bool removeDirectory (const Path& path);

// Error 5 for directories and read-only files, 32 while somebody has it open.
bool deleteFile (const Path& path);

// Never replaces anything (error 183). What is no file moves to another volume of its own drive only (error 17).
bool moveFile (const Path& from, const Path& to);

// Whether two paths lead to one and the same file or directory.
bool isSameFile (const Path& a, const Path& b);

// Puts new content in place of a file, or makes the file, in one step: whatever happens, the old content is there or
// the new one. Attributes and access rights stay. Directories must exist.
bool replaceFile (const Path& path, std::string_view content);

// The same with content that has been written to a file beside it; that file is gone afterwards.
bool replaceFileBy (const Path& path, const Path& fresh);

// Where a file is, or would be, if its path is that of a link; else the path itself.
Path behindLinks (const Path& path);

// The whole content of a file. For files that are known to be small.
std::optional<std::string> readFile (const Path& path);

// Noted now, done when the program runs first after the next start of the machine. What has the new name now makes way.
// Without a new name the file, or the empty directory, is deleted, a read-only one too. Error 5 for who may not do that
// now.
bool moveAtRestart (const Path& from, const std::optional<Path>& to = std::nullopt);

// Nothing of that befalls the file of this name any more. For one that stays the same, but has new content.
void keepAtRestart (const Path& path);

// Does what was noted before the machine started. For the program's start.
void finishDelayedMoves ();
}
