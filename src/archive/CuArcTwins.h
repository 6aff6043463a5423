// Names of an archive that differ in letter case only.
//
// The host has room for both. But a name that is missing is looked for in another letter case, so one of them would be
// written over the other.
#pragma once

#include "platform/files/ownNames.h"

#include <string>
#include <string_view>
#include <unordered_map>

class CuArcTwins
{
public:
    explicit CuArcTwins (std::string_view directory) : start_ (directory.size ()) {}

    // Of all paths that it is told of, and of the directories above them, each leads to its own file as long as this
    // lives.
    void KeepApart (const std::string& path);

private:
    const std::size_t start_;
    std::string lastPath_;
    std::unordered_map<std::string, std::string> names_; // without letter case, and as they were spelled first
    platform::OwnNames ownNames_;
};
