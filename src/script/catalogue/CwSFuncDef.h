// A built-in function or method: what the engine knows about it, and the shape of the C++ function behind it.
//
// The same record describes the built-in functions, the methods of the value types, and what extensions of a host and
// extension libraries add. Records are constant data; a signature is read when its function is first called.
#pragma once

#include "script/value/CwSType.h"

#include <atomic>
#include <cstddef>
#include <cstdint>

class CwScript;
class CwSValue;
struct CwSSignature;

// One call of a built-in.
struct CwSCall
{
    CwScript* engine;    // null where a value is worked on outside of any script
    CwSValue* receiver;  // the value that a method is called on; null for a global function
    CwSValue* arguments; // one for each parameter, VOID where the call leaves it out; then the further ones
    std::size_t count;   // of the arguments
    bool checkOnly;      // act on nothing, only give a value of the result's type
    CwSValue& result;    // VOID until the function sets it
};

// False after a reported failure, so that a function can end with `return CuFail (...)`.
using CwSFunction = bool (CwSCall& call);

struct CwSFuncDef
{
    enum Flag : std::uint16_t
    {
        LongRunning = 0x02,  // a host with windows runs it on a thread of its own
        CallsBack = 0x04,    // may call functions of the script
        InLibrary = 0x08,    // exported by an extension library
        Unrestricted = 0x10, // allowed while system access is denied
        Hidden = 0x20,       // not in listings
        Deprecated = 0x40,   // checking a script says so
        PlainTexts = 0x80    // an extension library that takes its arguments as texts
    };

    const char* name;
    const char* result;    // type code, "Vo" where nothing is returned
    const char* receiver;  // type code, "Vo" for a global function
    const char* signature; // see CwSSignature
    CwSFunction* function; // null while nobody has written it; call it through CallBuiltin
    std::uint16_t flags = 0;
    std::uint16_t secret = 0; // bit n: no message may show argument n (from 0)

    mutable std::atomic<const CwSSignature*> compiled {}; // see CwSSignature::Of
};

// Runs a built-in. One that is not part of this build fails with a message that names it.
bool CallBuiltin (const CwSFuncDef& record, CwSCall& call);
