/*
 * Words the messages for numbers out of range, in German and English, and hands on the result of
 * CuFail, so that callers can report and fail in one step.
 */
#include "script/value/CwSRange.h"

#include "base/CuFail.h"

bool CwSFailRange (std::int64_t value, int messageId)
{
    return CuFail (messageId,
                   {"Der Wert \"[*]\" überschreitet den an dieser Stelle zulässigen Bereich.",
                    "Value of \"[*]\" exceeds the valid range."},
                   value);
}

bool CwSFailParameter (std::string_view parameter, std::int64_t value)
{
    return CuFail (14761,
                   {"Ungültiger Wert für den Parameter \"[*]\": [*]", "Invalid value for parameter \"[*]\": [*]"},
                   parameter, value);
}
