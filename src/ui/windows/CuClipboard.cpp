#include "ui/windows/CuClipboard.h"

#include "base/CuFail.h"
#include "platform/desktop/desktop.h"

bool CuStuff::CopyToClipboard (std::string_view text)
{
    return CopyFormatsToClipboard (text, {});
}

bool CuStuff::CopyFormatsToClipboard (std::string_view text, std::span<const platform::ClipboardFormat> formats)
{
    return platform::setClipboard (text, formats) ||
           CuFail (10643,
                   {"Fehler beim Kopieren eines Textes in die Zwischenablage: [*]",
                    "Error occurred while copying text to the clipboard: [*]"},
                   CuSysError (platform::error::noDesktop, "OpenClipboard"));
}

std::optional<std::string> CuStuff::GetClipboardText ()
{
    return platform::clipboardText ();
}
