// The C++ functions behind all built-ins: Func_<Name> for a function, Func_<Type>_<Method> for a method. The
// declarations are made from functions.tsv and methods.tsv, beside this file. Who defines such a function needs none.
#pragma once

#include "script/catalogue/CwSFuncDef.h"

#include "script/catalogue/declarations.inc"
