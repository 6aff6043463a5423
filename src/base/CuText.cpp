#include "base/CuText.h"

#include "base/CuStr.h"
#include "platform/error.h"
#include "platform/locale.h"
#include "system/CuSettings.h"

#include <atomic>
#include <charconv>
#include <string>

namespace
{
std::atomic<int> language = -1;
std::atomic<int> userLanguage = CuEnglish;

// While the language is being determined, texts that are needed on the way are English.
thread_local bool determining = false;

int determineLanguage ()
{
    const std::string setting =
        CuStuff::GetConfigValue ("Language", CuStuff::ConfigUser | CuStuff::ConfigMachine).value_or ("");
    const std::string_view digits = CuSkipWhite (setting);
    int chosen = 0;
    std::from_chars (digits.data (), digits.data () + digits.size (), chosen);
    return chosen != 0 ? chosen : platform::uiLanguage () & 0x3FF;
}
}

int CuGetLanguage ()
{
    if (const int known = language.load (std::memory_order_relaxed); known >= 0)
        return known;
    if (determining)
        return CuEnglish;

    // Whoever reports a failure picks its text first; the failure must still be there afterwards.
    const platform::ErrorCode failure = platform::lastError ();
    determining = true;
    userLanguage = determineLanguage ();
    const int found = userLanguage == CuGerman ? CuGerman : CuEnglish;
    determining = false;
    platform::setLastError (failure);
    language = found;
    return found;
}

int CuGetUserLanguage ()
{
    CuGetLanguage ();
    return userLanguage;
}

void CuSetLanguage (int chosen) noexcept
{
    userLanguage = chosen;
    language = chosen == CuGerman ? CuGerman : CuEnglish;
}

std::string_view CuPickText (const CuText& text)
{
    return CuGetLanguage () == CuGerman || text.english == "!?!" ? text.german : text.english;
}
