/*
 * Writes the standard line for a failed system call and reads the number back out of a text that
 * holds such a line. Both directions share systemLabel and the form of the number, decimal or "$"
 * with hexadecimal digits, with a bracket behind it. A change to the line in CuSysErrorLine needs
 * its match in codeBehindLabel, or the numbers are no longer found.
 */
#include "base/CuSysError.h"

#include "base/CuFormat.h"
#include "base/CuServiceErrorTexts.h"
#include "base/CuStr.h"

#include <algorithm>
#include <charconv>

namespace
{
constexpr CuText systemLabel {"System-Fehlercode", "system error code"};

// With less_equal, two equal codes fail this check just as a wrong order does, so the binary
// search in describe has one entry at most for a code.
static_assert (std::ranges::is_sorted (CuServiceErrorTexts, std::ranges::less_equal (), &CuServiceErrorText::code));

std::string describe (platform::ErrorCode code)
{
    if (auto description = platform::describeError (code))
        return *description;
    const auto found = std::ranges::lower_bound (CuServiceErrorTexts, code, {}, &CuServiceErrorText::code);
    if (found == std::end (CuServiceErrorTexts) || found->code != code)
        return {};
    return std::string (CuPickText (found->text));
}

// Numbers with the highest bit are known in their hexadecimal form.
std::string numberText (platform::ErrorCode code)
{
    // 5 stays "5", while 0x80070005 is negative as a signed number and becomes "$80070005".
    if (static_cast<std::int32_t> (code) >= 0)
        return CuFormat ("[*]", code);
    return CuFormat ("$[*]", CuSpec {0, CuSpec::Hexadecimal}, code);
}

// The number behind a label: digits, after "$" hexadecimal ones, and then the bracket of the description.
platform::ErrorCode codeBehindLabel (std::string_view text)
{
    text = CuSkipWhite (text);
    const bool hexadecimal = text.starts_with ('$');
    text.remove_prefix (hexadecimal);
    platform::ErrorCode code = 0;
    const auto [end, failure] =
        std::from_chars (text.data (), text.data () + text.size (), code, hexadecimal ? 16 : 10);
    text.remove_prefix (end - text.data ());
    // A number too large for the type, or one without the bracket, gives 0, and CuFindErrorCode
    // then goes on searching.
    return failure == std::errc () && CuSkipWhite (text).starts_with ('(') ? code : 0;
}
}

std::string CuSysErrorLine (platform::ErrorCode code, std::string_view description, std::string_view function)
{
    const CuText unknown {"für den Fehler existiert keine Beschreibung", "there is no description for this error"};
    std::string line = CuFormat ("[*] [*] ([*])", systemLabel, numberText (code),
                                 description.empty () ? CuPickText (unknown) : description);
    if (!function.empty ())
        CuAppendFormat (line, {" (in Windows-Funktion \"[*]\")", " (in Windows function \"[*]\")"}, function);
    return line;
}

std::string CuSysErrorText (platform::ErrorCode code, std::string_view function)
{
    return code == platform::error::none ? std::string () : CuSysErrorLine (code, describe (code), function);
}

platform::ErrorCode CuFindErrorCode (std::string_view text, std::string_view label, std::string_view otherLabel)
{
    // All places of the first label are tried before the second label, so its number wins even
    // where the other one stands earlier in the text.
    for (std::string_view wanted : {label, otherLabel})
        for (std::size_t at = CuStrIStr (text, wanted); at != std::string_view::npos;
             at = CuStrIStr (text, wanted, at + 1))
            if (const platform::ErrorCode code = codeBehindLabel (text.substr (at + wanted.size ())))
                return code;
    return platform::error::none;
}

platform::ErrorCode CuSysErrorCodeOf (std::string_view text)
{
    return CuFindErrorCode (text, systemLabel.german, systemLabel.english);
}
