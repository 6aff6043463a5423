// What a program adds to the language for the scripts that it runs: functions, structures and constants, in tables.
#pragma once

#include "script/catalogue/CwSConstDef.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSTypeDesc.h"

#include <span>

struct CwSProgram;

class CwScriptExt
{
public:
    virtual ~CwScriptExt () = default;

    // What the extension brings stays as it is while it is attached to a host.
    virtual std::span<const CwSFuncDef> Functions () const { return {}; }
    virtual std::span<const CwSTypeDesc> Structs () const { return {}; }
    virtual std::span<const CwSConstDef> Constants () const { return {}; }

    // A program is about to be checked, without running: constants that it would bring about itself are to be there.
    // Null when the check is over.
    virtual void OnCheck (const CwSProgram* /*program*/) {}
};
