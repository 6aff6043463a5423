// Prepares the text of a script for the parser: comments go, and every string is sure to end on its line.
//
// Lines keep their places, so that a position in the prepared text tells the line of the file. Documentation blocks and
// scripts in other languages stay as they are written.
#pragma once

#include "base/CuMemPool.h"

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

// The prepared text lies in the pool and ends with a NUL. Nothing after a message, which names the file and the line
// where an open string or comment begins. `tabs` gets the lines of strings with a tab in them.
std::optional<std::string_view> PrepareSource (CuMemPool& pool, std::string_view fileName, std::string_view text,
                                               std::vector<std::uint32_t>* tabs = nullptr);
