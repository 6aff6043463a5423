#include "script/value/CwSRange.h"

#include "base/CuMsgSink.h"

void CwSReportRange (std::int64_t value)
{
    CuFail (14608,
            {"Der Wert \"[*]\" überschreitet den gültigen Bereich.", "Value of \"[*]\" exceeds the valid range."},
            value);
}

bool CwSFailParameter (std::string_view parameter, std::int64_t value)
{
    return CuFail (14761,
                   {"Ungültiger Wert für den Parameter \"[*]\": [*]", "Invalid value for parameter \"[*]\": [*]"},
                   parameter, value);
}
