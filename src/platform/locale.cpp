#include "platform/locale.h"

#include "platform/inside/hostText.h"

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
    {"ar_DZ", 0x1401}, {"ar_BH", 0x3C01}, {"ar_EG", 0x0C01}, {"ar_IQ", 0x0801}, {"ar_JO", 0x2C01}, {"ar_KW", 0x3401},
    {"ar_LB", 0x3001}, {"ar_LY", 0x1001}, {"ar_MA", 0x1801}, {"ar_OM", 0x2001}, {"ar_QA", 0x4001}, {"ar_SY", 0x2801},
    {"ar_TN", 0x1C01}, {"ar_AE", 0x3801}, {"ar_YE", 0x2401}, {"de_CH", 0x0807}, {"de_AT", 0x0C07}, {"de_LU", 0x1007},
    {"de_LI", 0x1407}, {"en_GB", 0x0809}, {"en_AU", 0x0C09}, {"en_CA", 0x1009}, {"en_NZ", 0x1409}, {"en_IE", 0x1809},
    {"en_ZA", 0x1C09}, {"en_JM", 0x2009}, {"en_BZ", 0x2809}, {"en_TT", 0x2C09}, {"en_ZW", 0x3009}, {"en_PH", 0x3409},
    {"es_MX", 0x080A}, {"es_GT", 0x100A}, {"es_CR", 0x140A}, {"es_PA", 0x180A}, {"es_DO", 0x1C0A}, {"es_VE", 0x200A},
    {"es_CO", 0x240A}, {"es_PE", 0x280A}, {"es_AR", 0x2C0A}, {"es_EC", 0x300A}, {"es_CL", 0x340A}, {"es_UY", 0x380A},
    {"es_PY", 0x3C0A}, {"es_BO", 0x400A}, {"es_SV", 0x440A}, {"es_HN", 0x480A}, {"es_NI", 0x4C0A}, {"es_PR", 0x500A},
    {"fr_BE", 0x080C}, {"fr_CA", 0x0C0C}, {"fr_CH", 0x100C}, {"fr_LU", 0x140C}, {"fr_MC", 0x180C}, {"it_CH", 0x0810},
    {"ms_BN", 0x083E}, {"ne_IN", 0x0861}, {"nl_BE", 0x0813}, {"pt_PT", 0x0816}, {"sv_FI", 0x081D}, {"ur_IN", 0x0820},
    {"zh_CN", 0x0804}, {"zh_HK", 0x0C04}, {"zh_SG", 0x1004}, {"zh_MO", 0x1404}, {"af", 0x0436},    {"ar", 0x0401},
    {"as", 0x044D},    {"az", 0x042C},    {"be", 0x0423},    {"bg", 0x0402},    {"bn", 0x0445},    {"ca", 0x0403},
    {"cs", 0x0405},    {"da", 0x0406},    {"de", 0x0407},    {"el", 0x0408},    {"en", 0x0409},    {"es", 0x0C0A},
    {"et", 0x0425},    {"eu", 0x042D},    {"fa", 0x0429},    {"fi", 0x040B},    {"fo", 0x0438},    {"fr", 0x040C},
    {"gu", 0x0447},    {"he", 0x040D},    {"hi", 0x0439},    {"hr", 0x041A},    {"hu", 0x040E},    {"hy", 0x042B},
    {"id", 0x0421},    {"is", 0x040F},    {"it", 0x0410},    {"ja", 0x0411},    {"ka", 0x0437},    {"kk", 0x043F},
    {"kn", 0x044B},    {"ko", 0x0412},    {"kok", 0x0457},   {"ks", 0x0460},    {"lt", 0x0427},    {"lv", 0x0426},
    {"mk", 0x042F},    {"ml", 0x044C},    {"mni", 0x0458},   {"mr", 0x044E},    {"ms", 0x043E},    {"nb", 0x0414},
    {"ne", 0x0461},    {"nl", 0x0413},    {"nn", 0x0814},    {"no", 0x0414},    {"or", 0x0448},    {"pa", 0x0446},
    {"pl", 0x0415},    {"pt", 0x0416},    {"ro", 0x0418},    {"ru", 0x0419},    {"sa", 0x044F},    {"sd", 0x0459},
    {"sk", 0x041B},    {"sl", 0x0424},    {"sq", 0x041C},    {"sr", 0x0C1A},    {"sv", 0x041D},    {"sw", 0x0441},
    {"ta", 0x0449},    {"te", 0x044A},    {"th", 0x041E},    {"tr", 0x041F},    {"tt", 0x0444},    {"uk", 0x0422},
    {"ur", 0x0420},    {"uz", 0x0443},    {"vi", 0x042A},    {"zh", 0x0404}};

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
