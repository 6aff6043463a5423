// STRUCT: a structure of a declared type.
#pragma once

#include "script/value/CwSDynStruct.h"

class CwSStruct : public CwSDynStruct
{
public:
    static constexpr CwSType type = CwSType::Struct;

    // All members get the default values of their types.
    explicit CwSStruct (CwSTypeDesc structType) { SetLayout (structType); }

    std::string_view GetTypeName () const noexcept { return Layout ().name; }
    CwSTypeDesc GetValueType () const noexcept { return GetLayoutType (); }

    bool CopyFrom (const CwSStruct& source); // of the same type only
};

// Reads the text of a structure: its type's name, then type code, name and text of each member.
bool ParseStructValue (unsigned flags, std::string_view text, CwSValue& result, bool dynamic);
