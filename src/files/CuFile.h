// Whole text files at once.
#pragma once

#include "base/CuNamedList.h"
#include "files/CuTextEncoding.h"

#include <optional>
#include <string>
#include <string_view>

namespace CuFile
{
struct ReadOptions
{
    bool lenient = false; // letters that code page 1252 lacks become "?"

    // The values of the list replace their names between the two marks.
    std::string_view open, close;
    const CuNameValueList* variables = nullptr;
    bool spacing = false; // keeps a value that begins with "=" apart from an assignment's own
};

// Every line, each with a line feed behind it. The encoding is Default when the file could not be opened.
std::optional<std::string> ReadAllLines (std::string_view path, const ReadOptions& options = {},
                                         CuTextEncoding* encoding = nullptr);

// Written as CuTextForm tells.
bool WriteAllText (std::string_view path, std::string_view text);
}
