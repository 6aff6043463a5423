// Texts for other programs, and from them, through the clipboard.
#pragma once

#include "platform/ui/clipboard.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace CuStuff
{
// Line feeds alone become CR LF. Failures are added to the thread's messages.
bool CopyToClipboard (std::string_view text);
bool CopyFormatsToClipboard (std::string_view text, std::span<const platform::ClipboardFormat> formats);

// Those of the named formats that the clipboard has.
std::vector<platform::ClipboardFormat> ReadClipboardFormats (std::span<const std::string> names);
std::optional<std::string> GetClipboardText ();
}
