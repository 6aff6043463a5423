// The text of a cell of a script's table; nothing where it has none.
#pragma once

#include "script/value/CwSValue.h"

#include <string>

inline std::string CuCellText (CwSValue value)
{
    return CwSValue::ConvertToType (0, value, CwSType::String) ? std::string (value.GetString ()) : std::string ();
}
