// Identifiers as texts: GUIDs, and the security identifiers (SIDs) of accounts.
//
// Both exist as bytes too, in stored files and in the registry, in the layout that is laid down for them.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
using Guid = std::array<char, 16>;

// "{...}" with dashes, or 32 digits only; always in capitals.
std::string GuidToString (const Guid& guid, bool braces);

// Takes what GuidToString gives, and the form with dashes but without braces.
std::optional<Guid> StringToGuid (std::string_view text);

// A new one, which nobody else has.
std::string NewGuidString (bool braces);

// "S-1-5-32-544". Nothing for bytes that are no SID.
std::optional<std::string> SidToText (std::string_view sid);
std::optional<std::string> TextToSid (std::string_view text, bool report);

enum class BinaryKind
{
    Guid = 0,
    Sid = 1
};
std::optional<std::string> BinaryToString (std::string_view bytes, BinaryKind kind);
std::optional<std::string> StringToBinary (std::string_view text, BinaryKind kind);
}
