// Texts between the program's code page, Unicode and other code pages, with the messages that go with a failure.
//
// Where nothing can fail, platform/text.h does the same without a message.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
inline constexpr int Utf8CodePage = 65001;

// From the program's code page to another one, and back. What has no place there becomes "?".
std::optional<std::string> ConvertToCodePage (std::string_view text, int codePage);
std::optional<std::string> ConvertCodePage (std::string_view text, int codePage);

// The same for UTF-8, which has a place for everything: what the program's code page lacks is held as in names of
// files, see platform/names.h.
std::string ConvertUtf8 (std::string_view text);
std::string ConvertFromUtf8 (std::string_view text);

std::optional<std::u16string> MultiByteToWide (std::string_view text, int codePage);

// With `check`, a character that the code page lacks is a failure, and the message names it.
std::optional<std::string> WideToMultiByte (std::u16string_view text, bool check, int codePage);

// The text at the start of a list whose texts end with a NUL; moves the list behind it.
std::string NextListText (std::string_view& list);
std::string NextListText (std::u16string_view& list);
}
