#include "base/CuText.h"

#include "platform/error.h"
#include "platform/locale.h"

#include <atomic>

namespace
{
std::atomic<int> language = -1;
std::atomic<int> userLanguage = CuEnglish;

// While the language is being determined, texts that are needed on the way are English.
thread_local bool determining = false;

int determineLanguage ()
{
    const int chosen = CuLanguageSetting ? CuLanguageSetting () : 0;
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

int CuKnownLanguage () noexcept
{
    return language == CuGerman ? CuGerman : CuEnglish;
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
    if (text.german.data () == text.english.data ()) // a single text, as for paths: the setting need not be read
        return text.german;
    return CuGetLanguage () == CuGerman || text.english == "!?!" ? text.german : text.english;
}

std::string CuAsLabel (std::string_view text)
{
    std::string label;
    for (const char letter : text)
        label.append (letter == '&' ? 2 : 1, letter);
    return label;
}

std::string CuWithoutMnemonic (std::string_view label)
{
    std::string plain;
    for (std::size_t i = 0; i < label.size (); ++i)
        if (label[i] != '&' || ++i < label.size ())
            plain += label[i];
    return plain;
}

std::string CuPlainTitle (std::string_view label)
{
    std::string plain = CuWithoutMnemonic (label);
    if (plain.ends_with (':'))
        plain.pop_back ();
    return plain;
}
