// Lists of languages as texts: "DE | EN" in definitions, "German and English" for people. An empty list means all.
#pragma once

#include "text/CuLanguageTable.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace CuStuff
{
// Of a language's number only the lower 10 bits count; the others tell the country.
const CuLanguage* FindLanguage (int id) noexcept;

// "UK" and "GB" are English.
const CuLanguage* FindLanguageByCode (std::string_view code) noexcept;

bool LanguageInList (std::span<const int> ids, int id) noexcept;

// Codes and numbers between "|"; nothing for an unknown code, which is reported.
std::optional<std::vector<int>> ParseLanguageList (std::string_view text);
std::string FormatLanguageList (std::span<const int> ids, bool readable);

// "a, b and c"
std::string JoinReadable (std::span<const std::string> items);
}
