#include "text/CuLanguageTable.h"

#include <algorithm>

namespace
{
constexpr CuLanguage languages[] = {
    {"DE", {"Deutsch", "German"}, 7},           {"EN", {"Englisch", "English"}, 9},
    {"BG", {"Bulgarisch", "Bulgarian"}, 2},     {"CZ", {"Tschechisch", "Czech"}, 5},
    {"DK", {"Dänisch", "Danish"}, 6},           {"EE", {"Estnisch", "Estonian"}, 37},
    {"ES", {"Spanisch", "Spanish"}, 10},        {"FI", {"Finnisch", "Finish"}, 11},
    {"FR", {"Französisch", "French"}, 12},      {"GR", {"Griechisch", "Greek"}, 8},
    {"HU", {"Ungarisch", "Hungarian"}, 14},     {"IT", {"Italienisch", "Italian"}, 16},
    {"LT", {"Litauisch", "Lithuanian"}, 39},    {"LV", {"Lettisch", "Latvian"}, 38},
    {"NL", {"Holländisch", "Dutch"}, 19},       {"PL", {"Polnisch", "Polish"}, 21},
    {"PT", {"Portugiesisch", "Portugese"}, 22}, {"RO", {"Rumänisch", "Romanian"}, 24},
    {"SE", {"Schwedisch", "Swedish"}, 29},      {"SI", {"Slowenisch", "Slovenian"}, 36},
    {"SK", {"Slowakisch", "Slovak"}, 27},       {"TR", {"Türkisch", "Turkish"}, 31},
};
}

std::span<const CuLanguage> CuLanguages () noexcept
{
    return languages;
}

std::string_view CuLanguageCodeOf (int id) noexcept
{
    const auto* const found = std::ranges::find (languages, id, &CuLanguage::id);
    return found != std::end (languages) ? found->code : std::string_view ();
}
