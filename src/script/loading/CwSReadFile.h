// The files that scripts and libraries are read from.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Nothing after a message.
std::optional<std::string> ReadBytes (std::string_view path);

// A script file, plain or enciphered, in lines that end with LF. Nothing after a message.
std::optional<std::string> ReadScriptFile (std::string_view path, bool& enciphered);
