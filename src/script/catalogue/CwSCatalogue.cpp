#include "script/catalogue/CwSCatalogue.h"

#include "base/CuFail.h"
#include "script/catalogue/CwSBuiltins.h"
#include "script/catalogue/CwSKeyword.h"
#include "script/catalogue/CwSNameIndex.h"

#include <algorithm>
#include <exception>
#include <new>
#include <stdexcept>

namespace
{
constexpr CwSFuncDef functions[] = {
#include "script/catalogue/functions.inc"
};
constexpr CwSFuncDef methods[] = {
#include "script/catalogue/methods.inc"
};

constexpr std::string_view systemVariables[] = {"BREAKONERROR", "BREAKONFINISH", "LASTERRORNUM", "LASTERRORTEXT",
                                                "LOGFILE",      "LOGFILTER",     "NEEDSFINISH",  "SILENT"};

bool isKeyword (const std::string& name)
{
    const char* end = name.c_str ();
    return CwSIsReserved (CwSReadWord (end)) && end == name.c_str () + name.size ();
}

bool failMemory (const CwSFuncDef& record)
{
    return CuFail (14761,
                   {"Der Speicher reicht nicht für das Ergebnis der Funktion \"[*]\".",
                    "There is not enough memory for the result of function \"[*]\"."},
                   record.name);
}
}

std::span<const CwSFuncDef> BuiltinFunctions () noexcept
{
    return functions;
}

std::span<const CwSFuncDef> BuiltinMethods () noexcept
{
    return methods;
}

const CwSFuncDef* FindBuiltinFunction (std::string_view name)
{
    static constexpr CwSNameIndex<CwSFuncDef, std::size (functions)> index (functions);
    return index.Find (name);
}

const CwSFuncDef* FindBuiltinMethod (std::string_view name, const CwSFuncDef* after)
{
    static constexpr CwSNameIndex<CwSFuncDef, std::size (methods)> index (methods);
    return index.Find (name, after);
}

bool IsReservedName (std::string_view name, unsigned classes)
{
    return (classes & ReservedKeywords && isKeyword (std::string (name))) ||
           (classes & ReservedSystemVariables &&
            std::ranges::any_of (systemVariables, [&] (auto variable) { return CuStrIEqual (variable, name); })) ||
           (classes & ReservedConstants && FindBuiltinConstant (name)) ||
           (classes & ReservedFunctions && FindBuiltinFunction (name));
}

// Built-ins work with libraries that throw, and a script must never end the program around it.
bool CallBuiltin (const CwSFuncDef& record, CwSCall& call)
{
    try
    {
        return record.function (call);
    }
    catch (const std::bad_alloc&)
    {
        return failMemory (record);
    }
    catch (const std::length_error&)
    {
        return failMemory (record);
    }
    catch (const std::exception& error)
    {
        return CuFail (14761, {"Fehler in der Funktion \"[*]\": [*]", "Error in function \"[*]\": [*]"}, record.name,
                       error.what ());
    }
}
