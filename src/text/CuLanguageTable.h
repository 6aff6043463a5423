// The languages that texts, configuration files and dialogs can name: a code of two letters, a name, and the system's
// number for the language.
#pragma once

#include "base/CuText.h"

#include <cstddef>
#include <span>
#include <string_view>

struct CuLanguage
{
    std::string_view code;
    CuText name;
    int id;
};

std::span<const CuLanguage> CuLanguages () noexcept;

inline std::size_t CuLanguageCount () noexcept
{
    return CuLanguages ().size ();
}

// Empty for a language that the table lacks.
std::string_view CuLanguageCodeOf (int id) noexcept;
