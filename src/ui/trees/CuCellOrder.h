// The order of cells in lists whose columns have types.
#pragma once

#include "script/value/CwSValue.h"

// Whether a cell stands above another one. What did not convert to the type of its column has stayed a text, which
// cannot be compared with the rest, and stands behind it in either direction.
inline bool CuIsCellBefore (const CwSValue& a, const CwSValue& b, bool isDescending)
{
    if (a.Is (CwSType::String) != b.Is (CwSType::String))
        return b.Is (CwSType::String);
    const int order = a.Compare (b).value_or (0);
    return isDescending ? order > 0 : order < 0;
}
