// A directory that stays open from one file to the next. What takes the host long to tell of a single file is asked
// once for all that are in it: which names there are, whatever their letter case, and which files other copies of this
// program use.
//
// Both answers are those of the first question. Whoever makes a file here adds its name, and nobody keeps such an
// object longer than one piece of work takes; what others change meanwhile is met by the calls that make, replace or
// delete a file.
//
// Files that are copied, unpacked or written come to their places here, under the same rules, unless something stands
// against that. So most of them take the host a dozen calls, and not the hundred of one that needs care.
#pragma once

#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/sharing.h"
#include "platform/files/path.h"
#include "platform/inside/descriptor.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>

namespace platform
{
class OpenDirectory
{
public:
    OpenDirectory () noexcept = default;
    explicit OpenDirectory (const Path& path);
    explicit OpenDirectory (Descriptor directory) noexcept : directory_ (std::move (directory)) {}

    explicit operator bool () const noexcept { return static_cast<bool> (directory_); }

    // Few host calls for a plain file that nobody uses. False, and it is still there, for all else: deleteFile tells
    // what it is.
    bool deletePlain (std::string_view name);

    // For platform alone, by names of the host.
    int get () const noexcept { return directory_.get (); }
    bool hasName (std::string_view name); // true for all where the host does not tell
    void addName (std::string_view name);
    bool isInUse (const std::string& name) { return isInUse (name, hostInfo (get (), name.c_str ())); } // of a file
    bool isInUse (const std::string& name, const std::optional<HostInfo>& known);

    // A plain file with a single name that may be written and that nobody uses. Nothing for all else.
    struct OldFile
    {
        Descriptor file;
        HostInfo info;
    };
    std::optional<OldFile> findOld (const std::string& name) const
    {
        return findOld (name, hostInfo (get (), name.c_str ()));
    }
    std::optional<OldFile> findOld (const std::string& name, const std::optional<HostInfo>& known) const;

    struct Properties
    {
        FileTimes times;                   // 0 stays as it is; that of the creation as the old file has it
        std::uint32_t marks = 0;           // hidden and system
        FileTime saved = 0;                // see FileRecord
        std::optional<std::uint32_t> mode; // of a new file, instead of the usual one
        bool isProgram = false;            // who may read a new file may run it
        bool isReadOnly = false;
        bool flushes = false; // the disk has the content before the file has its place
    };
    using Fill = std::function<bool (int handle)>;

    // Puts a new file there once it is complete, in place of the old one, whose rights it gets. False, and nothing has
    // changed, when something stands against it.
    bool put (const std::string& name, const std::optional<OldFile>& old, const Properties& properties,
              const Fill& fill);

private:
    Descriptor directory_;
    std::optional<std::unordered_set<std::string>> names_; // folded
    std::optional<MarkedFiles> used_;
    FileRecords records_;

    // In one directory, the host makes the same of the same rights.
    std::uint32_t askedMode_ = 0;
    std::optional<HostInfo> made_;
};

// Where a single new file goes: nothing is there, or one that it can replace.
struct PlainTarget
{
    OpenDirectory directory;
    std::string name; // as it is spelled on the disk
    std::optional<OpenDirectory::OldFile> old;
};
std::optional<PlainTarget> findPlainTarget (const Path& path);
}
