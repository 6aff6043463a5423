// A directory that stays open from one file to the next. What takes the host long to tell of a single file is asked
// once for all that are in it: which names there are, whatever their letter case, and which files other copies of this
// program use.
//
// Both answers are those of the first question. Whoever makes a file here adds its name, and nobody keeps such an
// object longer than one piece of work takes; what others change meanwhile is met by the calls that make, replace or
// delete a file.
#pragma once

#include "platform/files/path.h"
#include "platform/inside/descriptor.h"

#include <optional>
#include <set>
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

    // Two host calls for a plain file that nobody uses. False, and it is still there, for all else: deleteFile tells
    // what it is.
    bool deletePlain (std::string_view name);

    // For platform alone, by names of the host.
    int get () const noexcept { return directory_.get (); }
    bool hasName (std::string_view name); // true for all where the host does not tell
    void addName (std::string_view name);
    bool isInUse (const std::string& name);

private:
    Descriptor directory_;
    std::optional<std::unordered_set<std::string>> names_; // folded
    std::optional<std::set<std::string>> used_;
};
}
