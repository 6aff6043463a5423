// Writes the syntax tree back as source: for messages that quote a script, for listings, and for scripts that are sent
// elsewhere to run there. What is printed in full means the same when it is read again.
#pragma once

#include "script/parser/CwSSyntaxTree.h"

#include <functional>
#include <string>
#include <string_view>

struct CwSFuncDef;

enum CwSPrintFlags : unsigned
{
    PrintOneLine = 1,  // only the head of a construct, without a line end
    PrintFullHead = 2, // with it also parameters and result, members, columns
    PrintNoTexts = 4,  // leaves out strings, file names and documentation
    PrintNoSecrets = 8 // passwords and keys among the arguments of functions read "***"
};

void CwSPrint (std::string& out, const CwSObject& node, unsigned flags = 0);
std::string_view CwSTextOf (CwSOperator op) noexcept;

// What stands between the quotes of a literal, for a text.
std::string QuoteScriptString (std::string_view text);

// As messages quote it. Functions that are not part of the language are looked up for their secrets.
using CwSFindFunction = std::function<const CwSFuncDef*(std::string_view name)>;
std::string CwSPrintLine (const CwSObject& node, const CwSFindFunction& find = {});

// Whether no message may show an argument of a call.
bool CwSIsSecret (const CwSFuncCall& call, std::size_t argument, const CwSFindFunction& find);
