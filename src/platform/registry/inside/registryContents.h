// What programs expect to find in the registry of every machine, before anybody has written into it.
#pragma once

#include "platform/registry/inside/registryPaths.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform::registry
{
struct StartValue
{
    std::string key; // as it is kept, see registryPaths.h
    std::string name;
    std::uint32_t type = 0; // 0 for a key without values
    std::string text;
};

std::vector<StartValue> startContents (bool machine);

// Looks for a key, or for a value, among these. Error 2 where there is none.
bool isStartKey (const StoredPath& key);
std::optional<StartValue> findStartValue (const StoredPath& key, std::string_view name);
}
