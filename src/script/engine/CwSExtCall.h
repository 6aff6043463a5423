// Calls of functions in extension libraries. Arguments and results cross the border as texts.
#pragma once

#include "script/catalogue/CwSFuncDef.h"

// The record must be that of a library (CwSFuncDef::InLibrary). False after a message, unless the library has none.
bool CallExtensionFunction (const CwSFuncDef& record, CwSCall& call);
