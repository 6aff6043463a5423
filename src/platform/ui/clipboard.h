// The clipboard. Texts get the line ends that other programs expect, CR LF; further formats go by their names.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform
{
struct ClipboardFormat
{
    std::string name; // "Rich Text Format" is the one that word processors know
    std::string data;
};

// False where there is no screen.
bool setClipboard (std::string_view text, std::span<const ClipboardFormat> more = {});
std::optional<std::string> clipboardText ();
std::optional<std::string> clipboardData (std::string_view format);
}
