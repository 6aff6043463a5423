// Where the keys that programs name are really kept.
//
// There are two trees: the machine's, and the one of this user's registry, which holds what HKEY_USERS shows. The other
// roots are places in them, and so is the software of 32-bit programs on the machine. Two names are the same when
// they are equal after folding, which knows every letter of code page 1252.
#pragma once

#include "platform/registry/registry.h"

#include <span>

namespace platform::registry
{
struct StoredPath
{
    bool machine = false;
    std::string name;   // as the caller wrote it: each level with a backslash before it, the tree itself empty
    std::string folded; // the same, in the form that is compared

    // How much of `name` is the level above; 0 for the tree's own keys.
    std::size_t parentLength () const noexcept;
};

StoredPath storedPath (const Place& place);

// Roots that programs know by name cannot be deleted.
bool isRoot (const StoredPath& path);

std::string foldName (std::string_view name);

// The user's own keys are kept under this name, so that they stay his when his home moves to another machine.
inline constexpr std::string_view ownHive = "S-1-5-21";

// Keys that 32-bit programs share with the others, although they lie below the tree of their own that is given: their
// folded paths.
std::vector<std::string> sharedSubkeys (const StoredPath& path);
}
