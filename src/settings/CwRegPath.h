// Registry paths, taken apart for the calls that work on them.
#pragma once

#include "settings/CwReg.h"

namespace CwReg
{
struct RootName
{
    std::string_view name, shortName;
};
std::vector<RootName> RootNames ();

// A key for one call. Its texts lie in the path that it was made from.
struct Key
{
    platform::registry::Place place;
    std::string_view rootName; // as messages show it, with a backslash
};

struct KeyAndEntry : Key
{
    std::string_view entry;
};

// The root and the view that the path names; reached over the network where it names a computer.
std::optional<Key> OpenRoot (std::string_view path);

// Without an entry, the last piece of the path is its name.
std::optional<KeyAndEntry> SplitEntryPath (std::string_view path, Entry entry);
}
