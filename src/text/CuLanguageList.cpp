#include "text/CuLanguageList.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuStr.h"

#include <algorithm>

namespace
{
constexpr int primaryLanguage = 0x3FF;
}

const CuLanguage* CuStuff::FindLanguage (int id) noexcept
{
    const auto found = std::ranges::find (CuLanguages (), id & primaryLanguage, &CuLanguage::id);
    return found != CuLanguages ().end () ? &*found : nullptr;
}

const CuLanguage* CuStuff::FindLanguageByCode (std::string_view code) noexcept
{
    if (CuStrIEqual (code, "UK") || CuStrIEqual (code, "GB"))
        code = "EN";
    const auto found = std::ranges::find_if (CuLanguages (), [&] (const CuLanguage& language)
                                             { return CuStrIEqual (language.code, code); });
    return found != CuLanguages ().end () ? &*found : nullptr;
}

bool CuStuff::LanguageInList (std::span<const int> ids, int id) noexcept
{
    return ids.empty () || std::ranges::find (ids, id & primaryLanguage) != ids.end ();
}

std::optional<std::vector<int>> CuStuff::ParseLanguageList (std::string_view text)
{
    std::vector<int> ids;
    if (text.empty () || text == "*")
        return ids;
    for (const std::string& part : CuSplit (text, '|'))
    {
        const std::string_view item = CuTrim (part);
        if (!item.empty () && CuIsDigit (item[0]))
        {
            ids.push_back (static_cast<int> (CuStrToSInt64 (item)));
            continue;
        }
        const CuLanguage* const language = FindLanguageByCode (item);
        if (!language)
        {
            CuFail (10656, {"Unbekanntes Länder-Kürzel \"[*]\".", "Unknown language name \"[*]\"."}, item);
            return std::nullopt;
        }
        ids.push_back (language->id);
    }
    return ids;
}

std::string CuStuff::FormatLanguageList (std::span<const int> ids, bool readable)
{
    if (ids.empty ())
        return readable ? CuFormat ({"Alle", "All"}) : "*";
    std::vector<std::string> items;
    for (const int id : ids)
    {
        const CuLanguage* const language = FindLanguage (id);
        if (readable)
            items.push_back (language
                                 ? std::string (CuPickText (language->name))
                                 : CuFormat ({"Unbekannte Sprache (Code [*])", "Unknown language (code [*])"}, id));
        else
            items.push_back (language ? std::string (language->code) : std::to_string (id));
    }
    if (readable)
        return JoinReadable (items);
    std::string text = items[0];
    for (std::size_t i = 1; i < items.size (); ++i)
        text += " | " + items[i];
    return text;
}

std::string CuStuff::JoinReadable (std::span<const std::string> items)
{
    std::string text;
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        if (i > 0)
            text += i + 1 < items.size () ? std::string (", ") : CuFormat ({" und ", " and "});
        text += items[i];
    }
    return text;
}
