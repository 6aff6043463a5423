#include "platform/locale.h"

#include "platform/bootLines.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace platform
{
namespace
{
struct Language
{
    std::string_view locale;
    int id;
};

// Countries whose variant of a language has an id of its own, then the languages as such.
constexpr Language languages[] = {
    {"de_CH", 0x0807}, {"de_AT", 0x0C07}, {"de_LU", 0x1007}, {"de_LI", 0x1407}, {"en_GB", 0x0809}, {"en_AU", 0x0C09},
    {"en_CA", 0x1009}, {"en_NZ", 0x1409}, {"en_IE", 0x1809}, {"en_ZA", 0x1C09}, {"es_MX", 0x080A}, {"fr_BE", 0x080C},
    {"fr_CA", 0x0C0C}, {"fr_CH", 0x100C}, {"fr_LU", 0x140C}, {"it_CH", 0x0810}, {"nl_BE", 0x0813}, {"pt_PT", 0x0816},
    {"sv_FI", 0x081D}, {"zh_CN", 0x0804}, {"ar", 0x0401},    {"bg", 0x0402},    {"ca", 0x0403},    {"zh", 0x0404},
    {"cs", 0x0405},    {"da", 0x0406},    {"de", 0x0407},    {"el", 0x0408},    {"en", 0x0409},    {"es", 0x0C0A},
    {"fi", 0x040B},    {"fr", 0x040C},    {"he", 0x040D},    {"hu", 0x040E},    {"is", 0x040F},    {"it", 0x0410},
    {"ja", 0x0411},    {"ko", 0x0412},    {"nl", 0x0413},    {"nb", 0x0414},    {"no", 0x0414},    {"pl", 0x0415},
    {"pt", 0x0416},    {"ro", 0x0418},    {"ru", 0x0419},    {"hr", 0x041A},    {"sk", 0x041B},    {"sq", 0x041C},
    {"sv", 0x041D},    {"th", 0x041E},    {"tr", 0x041F},    {"id", 0x0421},    {"uk", 0x0422},    {"sl", 0x0424},
    {"et", 0x0425},    {"lv", 0x0426},    {"lt", 0x0427},    {"vi", 0x042A},    {"eu", 0x042D}};

constexpr int english = 0x0409;

// Of a name such as "de_AT.UTF-8".
int idOf (std::string_view locale)
{
    const std::string_view country = locale.substr (0, locale.find_first_of (".@"));
    const std::string_view language = country.substr (0, country.find ('_'));
    for (std::string_view wanted : {country, language})
        if (const auto found = std::ranges::find (languages, wanted, &Language::locale);
            found != std::end (languages))
            return found->id;
    return english;
}
}

int uiLanguage ()
{
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* value = std::getenv (name); value && *value)
            return idOf (value);
    return english;
}

int systemLanguage ()
{
    // LANG=de_DE.UTF-8, with or without quotation marks.
    constexpr std::string_view setting = "LANG=";
    for (const char* const file : {"/etc/locale.conf", "/etc/default/locale"})
        for (const std::string& line : readLines (file))
            if (line.starts_with (setting))
            {
                const std::size_t start = line.find_first_not_of ("\"'", setting.size ());
                return idOf (std::string_view (line).substr (std::min (start, line.size ())));
            }
    return uiLanguage ();
}
}
