// Named values as one enciphered text, for settings and for other programs of the house.
#pragma once

#include "base/CuNamedList.h"

#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
// Never the same text twice, so that it does not tell whether a value has changed.
std::string EncryptNameValues (const CuNameValueList& list, std::string_view key);

// Nothing for a wrong key or another text.
std::optional<CuNameValueList> DecryptNameValues (std::string_view text, std::string_view key);
}
