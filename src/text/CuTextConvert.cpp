/*
 * Converts texts between code pages, UTF-8 and UTF-16 and takes zero-separated lists of texts
 * apart. Conversions to or from a code page report a failure under the caller's message number and
 * return nothing. With a check asked for, the message can name the characters that do not fit.
 * ConvertFromUtf8 reports nothing and gives back its input instead.
 */
#include "text/CuTextConvert.h"

#include "base/CuFail.h"
#include "platform/names.h"
#include "platform/text.h"

namespace
{
constexpr CuText toUnicodeFailed {"Fehler bei der Konvertierung eines Textes nach Unicode: [*]",
                                  "Couldn't convert a text to Unicode: [*]"};
constexpr CuText fromUnicodeFailed {"Fehler bei der Konvertierung eines Textes aus Unicode: [*]",
                                    "Couldn't convert a text from Unicode: [*]"};

std::optional<std::u16string> decode (std::string_view text, int codePage, int messageId)
{
    auto result = platform::decodeText (text, codePage);
    if (!result)
        CuFail (messageId, toUnicodeFailed, CuSysError ("MultiByteToWideChar"));
    return result;
}

std::optional<std::string> encode (std::u16string_view text, int codePage, int messageId)
{
    auto result = platform::encodeText (text, codePage);
    if (!result)
        CuFail (messageId, fromUnicodeFailed, CuSysError ("WideCharToMultiByte"));
    return result;
}

// Which characters of a text have no place in a code page.
std::string describeLost (std::u16string_view text, int codePage)
{
    std::string codes;
    int count = 0;
    // Each unit is tried alone, which turns the failure of the whole text into a list. One that
    // occurs twice is listed and counted twice. If each passes alone, count stays 0 and the
    // general message is used.
    for (const char16_t& character : text)
        if (!platform::encodeText ({&character, 1}, codePage, true))
        {
            // count++ still yields 0 for the first code, so only later ones get a blank before
            // them: "0x0416 0x0436".
            CuAppendFormat (codes, count++ ? " 0x[*]" : "0x[*]", CuSpec {4, CuSpec::Hexadecimal | CuSpec::ZeroFill},
                            static_cast<std::uint16_t> (character));
        }
    if (count == 0)
        return CuFormat ({"Ein oder mehrere Zeichen können nicht in die vom Programm verwendete Ansi-Darstellung "
                          "konvertiert werden.",
                          "One or more characters cannot be transformed into the program's Ansi format."});
    if (count == 1)
        return CuFormat ({"Das Zeichen [*] kann nicht in die vom Programm verwendete Ansi-Darstellung konvertiert "
                          "werden.",
                          "The character [*] cannot be transformed into the program's Ansi format."},
                         codes);
    return CuFormat ({"Die folgenden [*] Zeichen können nicht in die vom Programm verwendete Ansi-Darstellung "
                      "konvertiert werden: [*]",
                      "The following [*] characters cannot be transformed into the program's Ansi format: [*]"},
                     count, codes);
}

// Takes the text before the first zero and moves list behind that zero. "ab\0cd" gives "ab" and
// leaves "cd"; there find returns npos, the text is all of it, and min keeps remove_prefix within
// the list. An empty list gives an empty text just as an empty entry does. The result still points
// to the characters of the list.
template <class Character>
std::basic_string_view<Character> nextText (std::basic_string_view<Character>& list)
{
    const auto text = list.substr (0, list.find (Character {}));
    list.remove_prefix (std::min (text.size () + 1, list.size ()));
    return text;
}
}

std::optional<std::string> CuStuff::ConvertToCodePage (std::string_view text, int codePage)
{
    return encode (platform::toUtf16 (text), codePage, 10682);
}

std::optional<std::string> CuStuff::ConvertCodePage (std::string_view text, int codePage)
{
    // Goes through UTF-16. Both steps report under the same number, and the second is left out if
    // the first has failed.
    const auto wide = decode (text, codePage, 10668);
    return wide ? encode (*wide, 0, 10668) : std::nullopt;
}

std::string CuStuff::ConvertUtf8 (std::string_view text)
{
    return platform::toHostText (text);
}

// What is no UTF-8 stays as it is: text files are converted when they are read, and scripts that do it again, as was
// once necessary, must not lose their umlauts.
std::string CuStuff::ConvertFromUtf8 (std::string_view text)
{
    std::string converted;
    converted.reserve (text.size ());
    // The loop has no step of its own: a single byte moves position below, a longer character
    // leaves that to nextUtf8.
    for (std::size_t position = 0; position < text.size ();)
    {
        const char byte = text[position];
        if (byte < 0x80)
        {
            converted += byte;
            ++position;
        }
        else if (const auto character = platform::nextUtf8 (text, position))
            platform::appendCharacter (converted, *character);
        else
            return std::string (text);
    }
    // Reached only when the whole text could be read; otherwise the part converted so far was
    // dropped.
    return converted;
}

std::optional<std::u16string> CuStuff::MultiByteToWide (std::string_view text, int codePage)
{
    return decode (text, codePage, 10613);
}

std::optional<std::string> CuStuff::WideToMultiByte (std::u16string_view text, bool check, int codePage)
{
    if (!check)
        return encode (text, codePage, 10612);
    if (auto result = platform::encodeText (text, codePage, true))
        return result;
    // The error is asked for before describeLost runs, as its own conversions may change it. For
    // UTF-8 a list of characters without a place would not help, so the system's error is given.
    if (platform::lastError () == platform::error::noUnicodeTranslation && codePage != Utf8CodePage)
        CuFail (10612, fromUnicodeFailed, describeLost (text, codePage));
    else
        CuFail (10612, fromUnicodeFailed, CuSysError ("WideCharToMultiByte"));
    return std::nullopt;
}

std::string CuStuff::NextListText (std::string_view& list)
{
    return std::string (nextText (list));
}

std::string CuStuff::NextListText (std::u16string_view& list)
{
    return platform::fromUtf16 (nextText (list));
}
