// Where functions may look for the variables that a text names.
#pragma once

#include "script/catalogue/CwSFuncDef.h"

// Of the wanted sources, those that the call may read. While system access is denied, these are the built-in names.
unsigned CwSVariableSources (const CwSCall& call, std::int64_t wanted);
