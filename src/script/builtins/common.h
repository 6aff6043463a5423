// What the built-in functions share: arguments that are more than one plain value, and results that are. Texts and
// numbers are read with CwSCall itself. What is not here either is a method of the value classes:
// CwSMap::ToNameValueList, CwSDynStruct::GetMember.
//
// To add a function, give it a row with its name, parameters and result in src/script/catalogue/functions.tsv, and
// write `bool Func_Name (CwSCall& call)` in the folder of the room that it calls. A method has its row in methods.tsv,
// and is `Func_Type_Method` in the folder `values`. No header declares them: the build takes their names from the
// tables. A function reads its arguments from `call`, sets `call.result` with one of `call.Return...`, and answers
// false after it has reported why it failed. A script in tests/scripts shows it at work.
//
// The flag "engine" says that CwSLowerCall.cpp or CwSCalculation.cpp does the same for the commonest arguments: change
// both.
#pragma once

#include "platform/users/accounts.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwScript.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSPathOf.h"
#include "script/value/CwSStruct.h"

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// ---- Arguments

// Notes the drive of a path that the call is about to touch. Every function with a path does so first, also when it
// only checks: who carries out the call for the script connects these drives.
void CwSNoteDrive (CwSCall& call, std::string_view path);

// A path argument as CwSPathOf gives it, noted.
std::string CwSPath (CwSCall& call, std::size_t i);

// The path of a file that may do what the script may itself: see CwSPathOfCode.
std::string CwSCodePath (CwSCall& call, std::size_t i);

// Delimiters, quotes and fillings are the first character of a text; an empty one counts as left out.
char CwSChar (const CwSCall& call, std::size_t i, char otherwise) noexcept;
std::string_view CwSCharText (const CwSCall& call, std::size_t i, std::string_view otherwise); // any letter, whole

double CwSFloat (const CwSCall& call, std::size_t i) noexcept; // 0 when it is left out

// The elements of a LIST OF STRING, none when it is left out. The views last as long as the list stays as it is.
std::vector<std::string_view> CwSTexts (const CwSCall& call, std::size_t i);

// The user that a ccUserSpec asks for; all empty, which is everybody, where it is left out. One that names nobody means
// whoever the script works for. Nothing after a message.
std::optional<platform::Account> CwSUser (const CwSCall& call, std::size_t i);

// ---- Results

// LIST OF STRING.
CwSValue CwSTextList (std::span<const std::string> texts);

// One of the program's own structures, with the values of its members in their order; further members keep their
// defaults. Each value must have its member's type.
CwSValue CwSMakeStruct (std::string_view name, std::initializer_list<CwSValue> members = {});

// The members of a script's structure, in the order of its declaration. One that the script read from a text may lack
// some or hold other types; nothing, after a message, where they do not fit.
std::optional<std::vector<CwSValue>> CwSReadStruct (const CwSValue& structure, CwSTypeDesc declared);
std::optional<std::vector<CwSValue>> CwSReadStruct (const CwSValue& structure, std::string_view name);

// End a function with its result; nothing means a failure that has been reported.
bool CwSReturnFloat (CwSCall& call, std::optional<double> value);
bool CwSReturnTexts (CwSCall& call, const std::optional<std::vector<std::string>>& texts);

// The longest text that a built-in makes. Whoever multiplies texts asks first: false, after a message, for a length
// that would eat up the memory.
inline constexpr std::uint64_t CwSMaxTextLength = 0x40000000;
bool CwSCheckTextLength (std::uint64_t length);
