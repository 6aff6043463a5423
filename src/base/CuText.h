// Texts that users see: each exists in German and in English, and the language of the program decides.
//
// A text is a plain pair. An English text "!?!" marks a missing translation; then the German one is shown. A single
// text serves where there is nothing to translate, such as the pattern of a path.
#pragma once

#include <concepts>
#include <string>
#include <string_view>

struct CuText
{
    constexpr CuText (const char* german, const char* english) : german (german), english (english) {}
    constexpr CuText (const char* text) : german (text), english (text) {}
    template <std::convertible_to<std::string_view> Text>
    constexpr CuText (const Text& text) : german (text), english (text)
    {
    }

    std::string_view german, english;
};

inline constexpr int CuGerman = 7, CuEnglish = 9;

// The number that the setting `Language` holds, 0 without one. The settings, which need texts themselves, put it here.
using CuLanguageSource = int (*) ();
inline CuLanguageSource CuLanguageSetting = nullptr;

// The language of the program, determined at the first call: that setting, else the language of the host.
int CuGetLanguage ();

// The same for somebody who cannot wait for that: English until then.
int CuKnownLanguage () noexcept;

// The language before the program had to choose: 12 for somebody who reads French. For texts in more than two
// languages.
int CuGetUserLanguage ();

// From now on the program speaks this language.
void CuSetLanguage (int language) noexcept;

std::string_view CuPickText (const CuText& text);

// On labels and buttons "&" marks the letter that leads there, and two of them are the letter itself. This is how a
// text is written to be shown there as it is,
std::string CuAsLabel (std::string_view text);

// and this is what people read there.
std::string CuWithoutMnemonic (std::string_view label);

// The same without a colon at the end.
std::string CuPlainTitle (std::string_view label);
