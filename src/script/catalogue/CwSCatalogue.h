// All that scripts can use without declaring it: functions, methods of values, constants, reserved names.
//
// The tables stand in functions.tsv, methods.tsv and constants.tsv, beside this file, and are constant data of the
// program; only the indexes over their names are built, when the first name is looked up.
#pragma once

#include "script/catalogue/CwSConstDef.h"
#include "script/catalogue/CwSFuncDef.h"

#include <span>
#include <string_view>

std::span<const CwSFuncDef> BuiltinFunctions () noexcept;
std::span<const CwSFuncDef> BuiltinMethods () noexcept;
std::span<const CwSConstDef> BuiltinConstants () noexcept;

// Null for an unknown name.
const CwSFuncDef* FindBuiltinFunction (std::string_view name);
const CwSConstDef* FindBuiltinConstant (std::string_view name);

// Several types can have a method of one name: the next one follows `after`.
const CwSFuncDef* FindBuiltinMethod (std::string_view name, const CwSFuncDef* after = nullptr);

// What a name can be taken by.
enum CwSReserved : unsigned
{
    ReservedKeywords = 1,
    ReservedSystemVariables = 2,
    ReservedConstants = 4,
    ReservedFunctions = 8,
    ReservedAny = 0xFFFF
};
bool IsReservedName (std::string_view name, unsigned classes = ReservedAny);
