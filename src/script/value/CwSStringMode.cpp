/*
 * Converts a text in the way that a script's number asks for. ConvertStringByMode picks the
 * conversion; links and URL texts end in percentCoded, which writes each byte as it is or as a
 * percent code, with the digits and plain characters that its caller chooses. Where a URL is to
 * hold UTF-8, the text is converted first, so that the bytes of UTF-8 are what gets encoded.
 */
#include "script/value/CwSStringMode.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "text/CuTextConvert.h"

#include <algorithm>

namespace
{
enum Mode
{
    // These are the numbers that scripts pass, 1 to 10 in this order, so a mode put in between
    // would shift all after it.
    FileLink = 1,
    ToConsole,
    ToWindows,
    ProgressDlgText,
    ToUtf8,
    FromUtf8,
    ToUrlPlain,
    ToUrlUtf8,
    ToWebformPlain,
    ToWebformUtf8
};

template <class IsPlain>
std::string percentCoded (std::string_view text, std::string_view digits, IsPlain isPlain)
{
    std::string coded;
    coded.reserve (text.size ());
    // Unsigned, since a negative char would give an index outside of digits. 0xE9 takes digits 14
    // and 9: "%E9" or "%e9".
    for (const unsigned char c : text)
    {
        if (isPlain (c))
            coded += static_cast<char> (c);
        else
            ((coded += '%') += digits[c >> 4]) += digits[c & 15];
    }
    return coded;
}

// Who follows a link to a path of the host is a program of the host: it reads UTF-8.
std::string fileLink (std::string_view text)
{
    std::string path (text);
    std::ranges::replace (path, '\\', '/'); // one that belongs to a name is still encoded here
    if (text.starts_with ('/'))
        path = CuStuff::ConvertUtf8 (path);
    return "file:///" + percentCoded (path, "0123456789abcdef",
                                      [] (unsigned char c) {
                                          return c > 0x22 && c < 0x7F &&
                                                 std::string_view ("%<>\\^`{|}").find (c) == std::string_view::npos;
                                      });
}

std::string urlText (std::string_view text, bool webform)
{
    std::string coded = percentCoded (text, "0123456789ABCDEF",
                                      [webform] (unsigned char c)
                                      {
                                          return CuIsDigit (c) || (c >= 'A' && c <= 'Z') || (c >= '^' && c <= 'z') ||
                                                 c == '~' || c == 0x7F || (webform && c == ' ');
                                      });
    // A plus of the text is already "%2B" here, so each one made now stands for a blank: for a web
    // form, "a b+c" gives "a+b%2Bc".
    std::ranges::replace (coded, ' ', '+');
    return coded;
}

std::string markupText (std::string_view text)
{
    std::string coded;
    // Goes over the source and not the result, so the ampersand of an entity is not replaced
    // again.
    for (const char c : text)
        switch (c)
        {
        case '&': coded += "&amp;"; break;
        case '<': coded += "&lt;"; break;
        case '>': coded += "&gt;"; break;
        default: coded += c;
        }
    return coded;
}
}

std::optional<std::string> ConvertStringByMode (std::string_view text, std::int64_t mode)
{
    std::string changed (text);
    switch (mode)
    {
    case FileLink: return fileLink (text);
    case ToConsole: CuAnsiToOemInPlace (changed); return changed;
    case ToWindows: CuOemToAnsiInPlace (changed); return changed;
    case ProgressDlgText: return markupText (text);
    case ToUtf8: return CuStuff::ConvertUtf8 (text);
    case FromUtf8: return CuStuff::ConvertFromUtf8 (text);
    case ToUrlPlain: return urlText (text, false);
    case ToUrlUtf8: return urlText (CuStuff::ConvertUtf8 (text), false);
    case ToWebformPlain: return urlText (text, true);
    case ToWebformUtf8: return urlText (CuStuff::ConvertUtf8 (text), true);
    default: break;
    }
    CuFail (14761, {"Unbekannter Modus zur String-Konvertierung: [*]", "Unknown mode for string conversion: [*]"},
            mode);
    return std::nullopt;
}
