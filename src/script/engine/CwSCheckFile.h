// What people and forms ask about scripts before they run them.
#pragma once

#include "script/parser/CwSMsg.h"
#include "script/value/CwSTypeDesc.h"

#include <span>
#include <string_view>
#include <vector>

class CwScriptAdd;
struct CwSFunc;
struct CwSProgram;

struct CwSCheckOptions
{
    std::string_view libraries;      // further ones that the script may use, in an escaped list
    bool checkDocumentation = false; // whether it fits the declarations
};

// Looks at the file and all that it uses, with what the host adds to the language. Nothing of it runs. The messages are
// sorted. False when it could not be looked at as a whole; the messages tell why.
bool CheckScriptFile (CwScriptAdd& host, std::string_view path, std::vector<CwSMsg>& messages,
                      const CwSCheckOptions& options = {});

// Adds what documentation says and declarations do not, and the other way round.
void CheckProgramDocumentation (const CwSProgram& program, std::vector<CwSMsg>& messages);

// Whether a function can be called for an event with these arguments; false after a message.
bool CheckHandlerPrototype (const CwSFunc& function, std::span<const CwSTypeDesc> parameters, CwSTypeDesc result);
