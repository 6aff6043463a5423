// The clipboard. Texts get the line ends that other programs expect, CR LF; further formats go by their names.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class QMimeData;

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

// The same for editors, which hand over what they copy, drag and paste themselves.
std::unique_ptr<QMimeData> makeClipboardData (std::string_view text, std::span<const ClipboardFormat> more = {});
std::optional<std::string> clipboardDataIn (const QMimeData& data, std::string_view format);
}
