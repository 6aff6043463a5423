/*
 * Sets LC_ALL to host locale names and checks the Windows language number, and the language of
 * error texts, that follow from it.
 */
#include "platform/locale.h"
#include "platform/error.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST (Locale, languageOfTheUser)
{
    // The low ten bits name the language, so 0x0407 and 0x0C07 are both German. "fil" must not
    // pass for "fi".
    const std::pair<const char*, int> cases[] = {{"de_DE.UTF-8", 0x0407}, {"de_AT@euro", 0x0C07}, {"de", 0x0407},
                                                 {"en_US.UTF-8", 0x0409}, {"fr_FR", 0x040C},      {"fil_PH", 0x0409},
                                                 {"hi_IN", 0x0439},       {"es_AR", 0x2C0A},      {"sr_RS", 0x0C1A},
                                                 {"C.UTF-8", 0x0409}};
    for (const auto& [name, id] : cases)
    {
        setenv ("LC_ALL", name, 1);
        EXPECT_EQ (platform::uiLanguage (), id) << name;
    }
    setenv ("LC_ALL", "de_CH", 1);
    EXPECT_EQ (platform::describeError (5), "Zugriff verweigert");
}
