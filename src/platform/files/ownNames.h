// Names that stand for themselves only.
//
// A name that is missing is otherwise looked for under another letter case. Whoever copies a directory in which two
// names differ in nothing else would then find the copy of the first one in place of the second, and write over it.
#pragma once

#include "platform/files/path.h"

#include <set>
#include <string>

namespace platform
{
// While it lives, each of its paths leads to what has exactly this name, or to nothing. Where a volume has only one
// file for two of them, the one that was added later is an error (183).
class OwnNames
{
public:
    OwnNames () = default;
    ~OwnNames ();
    OwnNames (const OwnNames&) = delete;
    OwnNames& operator= (const OwnNames&) = delete;

    void add (const Path& path);

private:
    std::set<std::string> hostPaths_;
};

// For whoever looks a host path up.
bool isOwnName (const std::string& hostPath);
bool isTakenByTwin (const std::string& hostPath); // or a directory that it goes through
}
