// Masks for file names, with "*" and "?", and the characters that names and paths may hold.
#pragma once

#include <string_view>

// "?" is one character, "*" any number of them.
bool CuWildcardMatch (std::string_view mask, std::string_view text, bool caseSensitive = false);

// As people mean it: "*.*" fits every name, and "read*.*" fits "readme".
bool CuMatchFileMask (std::string_view mask, std::string_view name);

// The same for a search that looks into one directory: "*." fits only names without an extension.
bool CuMatchSearch (std::string_view mask, std::string_view name);

bool CuHasWildcards (std::string_view text) noexcept;

bool CuIsValidPathText (std::string_view text, bool allowWildcards = false) noexcept;

// The characters that no path may hold, as messages list them.
std::string_view CuForbiddenPathChars (bool allowWildcards = false) noexcept;
