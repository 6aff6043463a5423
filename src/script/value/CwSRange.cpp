#include "script/value/CwSRange.h"

#include "base/CuMsgSink.h"

namespace
{
template <class Number>
std::optional<std::int64_t> check (std::int64_t value)
{
    if (value == static_cast<Number> (value))
        return value;
    CuFail (14608,
            {"Der Wert \"[*]\" überschreitet den gültigen Bereich.", "Value of \"[*]\" exceeds the valid range."},
            value);
    return std::nullopt;
}
}

std::optional<std::int64_t> CheckInt32Range (std::int64_t value)
{
    return check<std::int32_t> (value);
}

std::optional<std::int64_t> CheckUInt32Range (std::int64_t value)
{
    return check<std::uint32_t> (value);
}

bool CwSFailParameter (std::string_view parameter, std::int64_t value)
{
    return CuFail (14761,
                   {"Ungültiger Wert für den Parameter \"[*]\": [*]", "Invalid value for parameter \"[*]\": [*]"},
                   parameter, value);
}
