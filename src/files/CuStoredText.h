// Text files that are kept in memory or inside other files.
#pragma once

#include "text/CuBom.h"

#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
// A text without a mark: UTF-8, as this host's editors write, wherever it can be; else in the program's code page. The
// OEM codes of German letters are meant only in a text that has none of these letters in the other code.
std::string DecodeUnmarked (std::string_view bytes, bool mayBeOem);

// The text of a file's bytes, in the program's code page and with plain line feeds. The name is for messages.
std::optional<std::string> LoadStoredFile (std::string_view bytes, std::string_view name = {},
                                           CuBom* encoding = nullptr, bool mayBeOem = false);
}
