// The C++ functions behind all built-ins: Func_<Name> for a function, Func_<Type>_<Method> for a method.
//
// To build one, include this header and define the function; the catalogue finds it by its name. The declarations are
// made from functions.tsv and methods.tsv, beside this file.
#pragma once

#include "script/catalogue/CwSFuncDef.h"

#include "catalogue/declarations.inc"
