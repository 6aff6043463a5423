#include "text/CuMultiLangText.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "text/CuLanguageList.h"

namespace
{
constexpr int messageId = 10690;
constexpr char separator = '|', escape = '\\';

bool namesLanguage (std::string_view item)
{
    const auto isLetter = [] (char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
    return item.size () >= 3 && isLetter (item[0]) && isLetter (item[1]) && item[2] == ':';
}
}

std::string CuStuff::JoinMultiLangText (std::optional<std::string_view> german,
                                        std::optional<std::string_view> english)
{
    std::vector<std::string> items;
    if (german)
        items.push_back ("de:" + std::string (*german));
    if (english)
        items.push_back ("en:" + std::string (*english));
    return CuJoinEscaped (items, separator, escape);
}

std::string CuStuff::JoinNamedValue (std::string_view value, std::optional<std::string_view> german,
                                     std::optional<std::string_view> english)
{
    return CuJoinEscaped ({JoinMultiLangText (german, english), value}, separator, escape);
}

std::optional<CuMultiLangText> CuStuff::SplitMultiLangText (std::string_view text, std::string_view defaultLanguage)
{
    if (!defaultLanguage.empty () && !FindLanguageByCode (defaultLanguage))
    {
        CuFail (messageId,
                {"\"[*]\" ist kein gültiges Sprachkürzel.", "\"[*]\" is not a valid language abbreviation."},
                defaultLanguage);
        return std::nullopt;
    }

    CuMultiLangText result;
    const auto items = CuSplitEscaped (text, separator, escape, true);
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        const std::string_view item = items[i];
        const bool named = namesLanguage (item);
        if (!named && (items.size () > 1 || defaultLanguage.empty ()))
        {
            CuFail (messageId,
                    {"Der [*]. Teilstring enthält kein gültiges Sprachkürzel.",
                     "The [*]. substring does not contain a valid language abbreviation."},
                    i + 1);
            return std::nullopt;
        }
        const std::string_view found = named ? item.substr (3) : item;
        if (i == 0)
            result.best = found;
        result.texts.Set (named ? item.substr (0, 2) : defaultLanguage, std::string (found));
    }
    const CuLanguage* const own = FindLanguage (CuGetLanguage ());
    for (const std::string_view code : {own ? own->code : "EN", std::string_view ("EN")})
        if (const std::string* const found = result.texts.Find (code))
        {
            result.best = *found;
            break;
        }
    return result;
}

std::optional<CuMultiLangText> CuStuff::SplitNamedValue (std::string_view text)
{
    const auto items = CuSplitEscaped (text, separator, escape, true);
    if (items.size () != 2)
    {
        CuFail (messageId,
                {"Der Eingabestring muß genau zwei Teilstrings enthalten, er enthält aber [*].",
                 "The input string must be composed of exactly two string parts, but it contains [*]."},
                items.size ());
        return std::nullopt;
    }
    auto result = SplitMultiLangText (items[0]);
    if (result)
        result->value = items[1];
    return result;
}
