// For messages about a registry that cannot be used: where it lies, and what people can do about it.
#pragma once

#include "platform/error.h"
#include "platform/registry/registry.h"

// Adds a line where the reason is the file that holds the key: it is damaged, or may not be read.
void CuExplainRegistry (const platform::registry::Place& key, platform::ErrorCode reason);
