// The keys and values in one of the registry's files. Their paths are as registryPaths.h tells.
#pragma once

#include "platform/registry/inside/registryStore.h"

namespace platform::registry
{
std::optional<std::int64_t> findKey (Store& store, std::string_view folded);

// Notes that something about the key changes now.
bool touchKey (Store& store, std::int64_t key);

// The key of this path, with every level that is missing.
std::optional<std::int64_t> makeKey (Store& store, std::string_view name, std::string_view folded, bool& created);

bool putValue (Store& store, std::int64_t key, std::string_view name, std::uint32_t type, std::string_view data);

// Writes what every registry starts with.
bool fillWithStart (Store& store, bool machine);
}
