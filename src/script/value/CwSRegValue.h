// Registry values as scripts see them: texts, numbers, lists of texts, and bytes for all other types.
#pragma once

#include "script/value/CwSList.h"
#include "settings/CwRegValue.h"

CwSValue CwSFromRegValue (const CwRegValue& value);

// REG_MULTI_SZ, from a list of texts.
CwRegValue CwSToMultiString (const CwSList& texts);
