// Lets the user choose a directory, or make a new one, in the tree of his drives.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class QWidget;

namespace CuStuff
{
struct FolderChoice
{
    std::string title;   // above the tree; empty: a plain request
    std::string initial; // selected at the start
    std::string root;    // only what lies below it; empty: all drives
    bool drivesOnly = false;
};

// The full path, "X:\" for a drive; nothing when the user has cancelled.
std::optional<std::string> BrowseForFolder (QWidget* owner, const FolderChoice& choice = {});
}
