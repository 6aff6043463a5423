#include "script/value/CwSBinary.h"

#include "script/value/CwSValueText.h"

namespace
{
const CwSObjectKind kind (
    CwSType::Binary, [] () -> CwSRefVar* { return new CwSBinary; },
    [] (std::string_view text) -> CwSRefVar*
    {
        std::optional<std::string> bytes = ParseBinaryValue (text);
        return bytes ? new CwSBinary (std::move (*bytes)) : nullptr;
    });
}

std::optional<int> CwSBinary::CompareTo (const CwSRefVar& other) const
{
    return data_.compare (static_cast<const CwSBinary&> (other).data_);
}

std::optional<std::string> CwSBinary::GetText () const
{
    return FormatBinaryValue (data_);
}
