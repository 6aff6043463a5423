#include "base/CuSysError.h"

#include "base/CuFormat.h"

std::string CuSysErrorText (platform::ErrorCode code, std::string_view function)
{
    if (code == platform::error::none)
        return {};
    const CuText label {"System-Fehlercode", "system error code"};
    const CuText unknown {"für den Fehler existiert keine Beschreibung", "there is no description for this error"};
    const auto description = platform::describeError (code);
    std::string text = CuFormat ("[*] [*] ([*])", label, code, description ? *description : CuPickText (unknown));
    if (!function.empty ())
        CuAppendFormat (text, {" (in Windows-Funktion \"[*]\")", " (in Windows function \"[*]\")"}, function);
    return text;
}
