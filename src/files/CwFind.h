// Searches for files, and keeps what it has read of the disk as a tree.
//
// Each directory is read once, so many searches in the same places are fast; what changes there is not seen until the
// search engine is cleared. A search marks the files that it has found with its tag.
#pragma once

#include "files/CwExclude.h"
#include "platform/files/files.h"

#include <cstdint>
#include <limits>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct CwFindNode : platform::FileInfo
{
    CwFindNode () { attributes = platform::attribute::directory; }

    bool IsDirectory () const noexcept { return attributes & platform::attribute::directory; }
    bool HasMark (std::uint32_t tag) const noexcept;

    std::string path;
    std::vector<std::uint32_t> marks;

    // Directories before files, each by name.
    std::vector<std::unique_ptr<CwFindNode>> children;
    CwFindNode* parent = nullptr;
    bool isUnread = false;

    // Of a directory, with everything below it.
    struct Totals
    {
        std::int64_t unreadDirectories = 0, files = 0, markedFiles = 0, markedBytes = 0;
    } totals;
};

struct CwFindRequest
{
    enum Flags : unsigned
    {
        Recursive = 1,
        Quiet = 2,           // a missing directory, or nothing in it, is no failure
        SkipDenied = 4,      // directories that may not be listed
        WithoutRules = 8,    // nothing is left out
        OnlyOwnRules = 0x10, // the engine's rules do not count
        OnlyArchive = 0x20,  // files that were changed since their last backup
        Once = 0x40 // the only search of its engine: nothing of the tree is kept, so OnFound tells what was found
    };
    enum class Time
    {
        Created,
        Written,
        Accessed
    };

    std::string_view path; // a file, a directory, or a pattern in one
    unsigned flags = 0;
    std::uint32_t tag = 0;
    std::span<const CwExcludeRule> exclusions; // beside those of the engine

    std::uint64_t minimumSize = 0, maximumSize = std::numeric_limits<std::uint64_t>::max ();
    Time time = Time::Created;
    platform::FileTime from = 0, to = std::numeric_limits<platform::FileTime>::max ();
};

class CwFind
{
public:
    CwFind () = default;
    virtual ~CwFind () = default;
    CwFind (const CwFind&) = delete;
    CwFind& operator= (const CwFind&) = delete;

    bool Search (const CwFindRequest& request);

    // Without tags, all marks go.
    void ClearMarks (std::span<const std::uint32_t> tags = {});

    // Forgets everything, the rules as well.
    void Clear ();

    const CwFindNode& Root () const noexcept { return root_; } // its children are the drives
    std::vector<CwExcludeRule>& Exclusions () noexcept { return exclusions_; }

protected:
    // Without a name, a directory is searched now; with one, a file in it was read. `isReading` tells whether the disk
    // is asked.
    virtual void OnProgress (std::string_view directory, std::string_view name, bool isReading);

    // In the order of the tree: what is in subdirectories comes before the files beside them.
    virtual void OnFound (const CwFindNode& file);

private:
    struct Run;

    bool SearchPath (Run& run);
    bool SearchDirectory (Run& run, std::string_view directory);
    bool Walk (Run& run, CwFindNode& node);
    bool Read (Run& run, CwFindNode& node);

    CwFindNode root_;
    std::vector<CwExcludeRule> exclusions_;
};
