// The texts of a cabinet (see CwQtk.h), each in one or more languages.
#pragma once

#include "base/CuNamedList.h"

#include <string>
#include <string_view>
#include <vector>

namespace CwQtk
{
struct LanguageText
{
    std::string code; // "EN"
    char letter = 'A';
    std::string text;
};
using LanguageTexts = std::vector<LanguageText>;

// In that language; else, unless it must be exact, in English or whatever there is. Empty when there is none.
LanguageText PickLanguageText (const LanguageTexts& texts, std::string_view code, bool exact = false);
LanguageText PickLanguageTextById (const LanguageTexts& texts, int language, bool exact = false);

// Takes over texts, each named by the code or the number of its language.
void BuildLanguageList (LanguageTexts& texts, const CuNameValueList& others);
}
