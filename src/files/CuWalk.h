// What all walks through directories share, whether they search, list, copy or pack.
//
// A real directory is entered once, whatever links lead to it, so every walk ends and meets nothing twice. What
// disappears meanwhile is taken for empty. A request to end the program ends the walk as an error does, and so does a
// tree that goes down without end.
#pragma once

#include "platform/files/files.h"

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

class CuWalk
{
public:
    // Paths as CuPath::FullPath gives them.
    explicit CuWalk (const platform::Path& base);

    // Whether to go into a directory that the walk has found at this path. A link to one that the walk comes to by
    // itself is not followed.
    bool Enters (const platform::FileInfo& directory, std::string_view path);

    // Nothing after a failure, whose number is the thread's last error. Links of the desktop have the names that
    // scripts gave them, "Name.lnk", where these fit the mask.
    static std::optional<std::vector<platform::FileInfo>> Read (const platform::Path& directory, bool mayBeGone,
                                                                platform::Detail detail,
                                                                std::string_view linkMask = {});

private:
    const platform::Path base_;
    std::set<platform::FileId> entered_;
};
