// The clipboard. Texts get the line ends that other programs expect, LF; further formats go by their names.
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

// Behind keys that paste it, before the program copies something else or ends.
void letPaste ();

// For the end of the last window: what was copied from its fields can be pasted when the program has ended, too.
void keepCopied ();

// The same for editors, which hand over what they copy, drag and paste themselves.
std::unique_ptr<QMimeData> makeClipboardData (std::string_view text, std::span<const ClipboardFormat> more = {});
std::optional<std::string> clipboardDataIn (const QMimeData& data, std::string_view format);
}
