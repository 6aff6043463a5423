// Reads a member of a script's structure into a value of the program; false after a message where it does not fit.
#pragma once

#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStruct.h"

#include <string>
#include <string_view>
#include <vector>

// The overloads below all go through this one. They name the script's type and touch the caller's
// variable only after success, so a default set before the call survives a failed read.
// `structure` has to hold a CwSStruct.
inline bool ReadMember (const CwSValue& structure, std::string_view name, CwSTypeDesc type, CwSValue& value)
{
    return structure.Get<CwSStruct> ().GetMember (name, value, type);
}

inline bool ReadMember (const CwSValue& structure, std::string_view name, std::string& text)
{
    CwSValue value;
    if (!ReadMember (structure, name, CwSType::String, value))
        return false;
    text = value.GetString ();
    return true;
}

// A plain reference takes no conversion, so the type of the caller's variable alone chooses the
// overload and with it the type that is asked of the script.
inline bool ReadMember (const CwSValue& structure, std::string_view name, bool& flag)
{
    CwSValue value;
    if (!ReadMember (structure, name, CwSType::Bool, value))
        return false;
    flag = value.GetBool ();
    return true;
}

// The low 32 bits of an INTEGER.
inline bool ReadMember (const CwSValue& structure, std::string_view name, int& number)
{
    CwSValue value;
    if (!ReadMember (structure, name, CwSType::Integer, value))
        return false;
    // A larger value is cut without a message and the result is still true: 4294967301 becomes 5.
    number = static_cast<int> (value.GetInteger ());
    return true;
}

inline bool ReadMember (const CwSValue& structure, std::string_view name, std::vector<std::string>& texts)
{
    CwSValue value;
    if (!ReadMember (structure, name, CwSTypeDesc::InitList (CwSType::String), value))
        return false;
    // Appends to what the vector already holds: "a" with the list "b", "c" gives "a", "b", "c".
    for (const CwSValue& text : value.Get<CwSList> ().Values ())
        texts.emplace_back (text.GetString ());
    return true;
}

inline bool ReadMember (const CwSValue& structure, std::string_view name, CuNameValueList& values)
{
    CwSValue value;
    if (!ReadMember (structure, name, CwSTypeDesc::InitMap (CwSType::String, CwSType::String), value))
        return false;
    // Replaces the former contents, unlike the overload for lists.
    values = value.Get<CwSMap> ().ToNameValueList ();
    return true;
}
