// Texts for other programs, and from them, through the clipboard.
#pragma once

#include "platform/ui/clipboard.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace CuStuff
{
// Failures are added to the thread's messages.
bool CopyToClipboard (std::string_view text);
bool CopyFormatsToClipboard (std::string_view text, std::span<const platform::ClipboardFormat> formats);

std::optional<std::string> GetClipboardText ();
}
