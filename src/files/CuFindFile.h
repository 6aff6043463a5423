// Walks through directories. A visitor gets every entry that matches and decides whether the walk goes on.
//
// Directories come in the order of their names. Links are followed as every walk does it.
#pragma once

#include "base/CuText.h"
#include "files/CuWalk.h"

#include <cstdint>
#include <functional>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

using FINDDATA = platform::FileInfo;

// With what was searched, and the reason.
inline constexpr CuText CuSearchFailed = {
    "Bei der Suche nach dem Dateimuster \"[*]\" ist ein Fehler aufgetreten: [*]",
    "An error occurred while searching for the file pattern \"[*]\": [*]"};

class CuFindFile
{
public:
    enum ReturnCode
    {
        Continue,
        Stop, // the whole walk, which has then succeeded
        Abort // the same, but it has failed
    };

    enum Flags : unsigned
    {
        Files = 1,
        Directories = 2,
        Recurse = 4,    // into every directory, whether its name matches or not
        SkipDenied = 8, // directories that may not be listed
    };

    static constexpr std::uint32_t AnyDepth = std::numeric_limits<std::uint32_t>::max ();

    virtual ~CuFindFile () = default;

    // The base directory has depth 0. Entries above the minimum are not handed on, directories below the maximum not
    // looked into.
    bool Find (std::string_view base, std::string_view pattern, unsigned flags, std::uint32_t minimumDepth = 0,
               std::uint32_t maximumDepth = AnyDepth);

    std::uint32_t ReportedCount () const noexcept { return reportedCount_; }
    std::uint32_t DeniedCount () const noexcept { return deniedCount_; }

protected:
    // The directory is given from the base on, and empty there.
    virtual ReturnCode OnFile (std::string_view directory, const FINDDATA& entry);

    // Before and after a directory is listed. Stop leaves it out; it is left nevertheless.
    virtual ReturnCode OnEnterDir (std::string_view path);
    virtual ReturnCode OnLeaveDir (std::string_view path);

    std::string_view Base () const noexcept { return base_; }
    std::uint32_t Depth () const noexcept { return depth_; }

private:
    ReturnCode Walk (const std::string& directory);
    ReturnCode List (const std::string& directory, const std::string& path);
    std::optional<std::vector<FINDDATA>> ReadEntries (const std::string& path);
    bool IsWanted (const FINDDATA& entry) const;

    std::string base_, pattern_;
    std::optional<CuWalk> walk_;
    unsigned flags_ = 0;
    std::uint32_t minimumDepth_ = 0, maximumDepth_ = AnyDepth;
    std::uint32_t reportedCount_ = 0, deniedCount_ = 0;
    std::uint32_t depth_ = 0;
};

// Collects what a walk finds.
class CuFindStore : public CuFindFile
{
public:
    struct Entry
    {
        std::string path;
        platform::FileTimes times;
        std::uint32_t attributes = 0;
        std::uint64_t size = 0;
    };

    const std::vector<Entry>& Entries () const noexcept { return entries_; }

protected:
    ReturnCode OnFile (std::string_view directory, const FINDDATA& entry) override;

private:
    std::vector<Entry> entries_;
};

namespace CuDrive
{
// The files and directories of one directory; the path ends with a pattern.
bool FindFilename (std::string_view path, const std::function<CuFindFile::ReturnCode (const FINDDATA&)>& callback);

// Looks for directories, files or both. Nothing when the directory cannot be read; a missing one is empty.
std::optional<bool> IsDirEmpty (std::string_view directory, bool directories = true, bool files = true);
}

// A directory and a name or path below it, with one backslash between them.
std::string CuJoinPath (std::string_view directory, std::string_view name);

// The directory in which names joined in this way are: behind a drive's letter alone, that is its root, and not the
// current directory there.
std::string CuJoinedDirectory (std::string_view directory);
