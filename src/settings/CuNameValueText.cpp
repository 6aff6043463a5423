#include "settings/CuNameValueText.h"

#include "base/CuListText.h"
#include "platform/random.h"
#include "settings/CuCrypt.h"

#include <algorithm>
#include <vector>

namespace
{
constexpr char separator = '|', escape = '\\';

std::string filler ()
{
    std::string text (std::max (platform::randomNumber () % 50, 10), ' ');
    for (char& c : text)
        c += platform::randomNumber () % 96;
    return text;
}
}

std::string CuStuff::EncryptNameValues (const CuNameValueList& list, std::string_view key)
{
    std::vector<std::string> items {filler ()};
    for (const auto& [name, value] : list)
    {
        items.push_back (name);
        items.push_back (value);
    }
    return CuCrypt::EncryptString (CuJoinEscaped (items, separator, escape), key, CuEnvelope::With);
}

std::optional<CuNameValueList> CuStuff::DecryptNameValues (std::string_view text, std::string_view key)
{
    const auto plain = CuCrypt::DecryptString (text, key);
    const std::vector<std::string> items =
        plain ? CuSplitEscaped (*plain, separator, escape) : std::vector<std::string> ();
    if (items.size () % 2 == 0)
        return std::nullopt;
    CuNameValueList list;
    for (std::size_t i = 1; i < items.size (); i += 2)
        list.Set (items[i], items[i + 1]);
    return list;
}
