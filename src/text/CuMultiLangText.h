// One text in several languages within a single text, "de:Ja|en:Yes", and such a text together with the value that it
// stands for. Scripts keep the choices of their lists like this.
#pragma once

#include "base/CuNamedList.h"

#include <optional>
#include <string>
#include <string_view>

struct CuMultiLangText
{
    std::string best;      // in the language of the program, else in English, else the first one
    CuNameValueList texts; // by the code of the language, as it was written
    std::string value;     // of a named value
};

namespace CuStuff
{
std::string JoinMultiLangText (std::optional<std::string_view> german, std::optional<std::string_view> english);
std::string JoinNamedValue (std::string_view value, std::optional<std::string_view> german,
                            std::optional<std::string_view> english);

// A text without any language is taken for one in the default language, if there is one. Nothing for other texts; why
// is reported.
std::optional<CuMultiLangText> SplitMultiLangText (std::string_view text, std::string_view defaultLanguage = {});
std::optional<CuMultiLangText> SplitNamedValue (std::string_view text);
}
