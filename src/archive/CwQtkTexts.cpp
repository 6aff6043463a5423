#include "archive/CwQtkTexts.h"

#include "base/CuInteger.h"
#include "text/CuLanguageList.h"

#include <algorithm>

namespace
{
using CwQtk::LanguageTexts;

constexpr std::string_view English = "EN";

auto find (auto& texts, std::string_view code)
{
    return std::ranges::find_if (texts, [&] (const auto& text) { return CuStrIEqual (text.code, code); });
}

std::string_view codeOf (int language)
{
    const CuLanguage* const known = CuStuff::FindLanguage (language);
    return known ? known->code : English;
}
}

CwQtk::LanguageText CwQtk::PickLanguageText (const LanguageTexts& texts, std::string_view code, bool exact)
{
    auto found = find (texts, code);
    if (found == texts.end () && !exact)
        found = find (texts, English);
    if (found == texts.end () && !exact)
        found = texts.begin ();
    return found == texts.end () ? LanguageText () : *found;
}

CwQtk::LanguageText CwQtk::PickLanguageTextById (const LanguageTexts& texts, int language, bool exact)
{
    return PickLanguageText (texts, codeOf (language), exact);
}

void CwQtk::BuildLanguageList (LanguageTexts& texts, const CuNameValueList& others)
{
    for (const auto& [name, text] : others)
    {
        const std::string code (CuIsInteger (name) ? codeOf (static_cast<int> (CuStrToSInt64 (name))) : name);
        const auto known = find (texts, code);
        if (known == texts.end ())
            texts.push_back ({.code = code, .text = text});
        else
            known->text = text;
    }
}
