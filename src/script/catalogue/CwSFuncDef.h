// A built-in function or method: what the engine knows about it, and the shape of the C++ function behind it.
//
// The same record describes the built-in functions, the methods of the value types, and what extensions of a host and
// extension libraries add. Records are constant data; a signature is read when its function is first called.
#pragma once

#include "script/value/CwSRange.h"
#include "script/value/CwSValue.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class CwScript;
struct CwSSignature;

// One call of a built-in. The arguments have the types of the signature; they lie where the engine has them, and are
// read and copied only.
struct CwSCall
{
    CwScript* engine;          // null where a value is worked on outside of any script
    CwSValue* receiver;        // the value that a method is called on; null for a global function
    const CwSValue* arguments; // one for each parameter, VOID where the call leaves it out; then the further ones
    std::size_t count;         // of the arguments
    bool checkOnly;            // act on nothing, only give a value of the result's type
    CwSValue& result;          // VOID until the function sets it

    const CwSValue& operator[] (std::size_t i) const noexcept { return arguments[i]; }
    bool Has (std::size_t i) const noexcept { return i < count && arguments[i].IsGiven (); }

    // An argument by its place, or what holds when the call leaves it out.
    std::string_view Text (std::size_t i, std::string_view otherwise = {}) const noexcept
    {
        return Has (i) ? arguments[i].GetString () : otherwise;
    }
    std::int64_t Integer (std::size_t i, std::int64_t otherwise = 0) const noexcept
    {
        return Has (i) ? arguments[i].GetInteger () : otherwise;
    }
    bool Bool (std::size_t i, bool otherwise = false) const noexcept
    {
        return Has (i) ? arguments[i].GetBool () : otherwise;
    }

    // The same for a number of 32 bits; nothing, after a message, when it does not fit.
    std::optional<std::int64_t> Int32 (std::size_t i, std::int64_t otherwise = 0) const
    {
        return CheckInt32Range (Integer (i, otherwise));
    }
    std::optional<std::int64_t> UInt32 (std::size_t i, std::int64_t otherwise = 0) const
    {
        return CheckUInt32Range (Integer (i, otherwise));
    }

    // A text or an object; nothing when the call leaves it out, which is not the same as an empty one.
    std::optional<std::string_view> GivenText (std::size_t i) const noexcept
    {
        return Has (i) ? std::optional (arguments[i].GetString ()) : std::nullopt;
    }
    template <class Object>
    Object* Given (std::size_t i) const noexcept
    {
        return Has (i) ? &arguments[i].Get<Object> () : nullptr;
    }

    // Ends a function with its result; nothing means a failure that has been reported.
    bool Return (const std::optional<std::string>& text)
    {
        if (text)
            result.SetString (*text);
        return text.has_value ();
    }
    bool Return (const std::optional<std::int64_t>& number)
    {
        if (number)
            result.SetInteger (*number);
        return number.has_value ();
    }
    bool ReturnBool (std::optional<bool> answer)
    {
        if (answer)
            result.SetBool (*answer);
        return answer.has_value ();
    }

    // The further arguments of an open-ended signature, up to the first that is not given.
    std::span<const CwSValue> From (std::size_t first) const noexcept
    {
        std::size_t end = first;
        while (Has (end))
            ++end;
        return {arguments + first, end - first};
    }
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
        PlainTexts = 0x80,   // an extension library that takes its arguments as texts
        InEngine = 0x100     // done by instructions of their own where arguments have the usual types
    };

    const char* name;
    const char* result;    // type code, "Vo" where nothing is returned
    const char* receiver;  // type code, "Vo" for a global function
    const char* signature; // see CwSSignature
    CwSFunction* function; // call it through CallBuiltin
    std::uint16_t flags = 0;
    std::uint16_t secret = 0; // bit n: no message may show argument n (from 0)

    mutable std::atomic<const CwSSignature*> compiled {}; // see CwSSignature::Of
};

// Runs a built-in. What it throws becomes a message.
bool CallBuiltin (const CwSFuncDef& record, CwSCall& call);
