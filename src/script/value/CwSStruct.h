// STRUCT: a structure of a declared type.
//
// Scripts make and drop structures all the time, and to register those with members ANY takes longest. So when nobody
// holds one any more, it gets its default values again and rests, ready to be the next one of its type.
#pragma once

#include "script/value/CwSDynStruct.h"

#include <new>

class CwSStruct final : public CwSDynStruct
{
public:
    static constexpr CwSType type = CwSType::Struct;

    // All members get the default values of their types.
    static CwSStruct* New (CwSTypeDesc structType)
    {
        const CwSTypeDetail& type = structType.Detail ();
        CwSStruct* const rested = type.resting ? Wake (type) : nullptr;
        return rested ? rested : new (Members {type.members.size ()}) CwSStruct (structType);
    }
    // For a copy that fills all members at once.
    static CwSStruct* New (const CwSStruct& model)
    {
        CwSStruct* const rested = model.Layout ().resting ? Wake (model.Layout ()) : nullptr;
        return rested ? rested
                      : new (Members {model.Values ().size ()}) CwSStruct (model.GetValueType (), Unfilled {});
    }
    static void operator delete (CwSStruct* structure, std::destroying_delete_t) noexcept;

    std::string_view GetTypeName () const noexcept { return Layout ().name; }
    CwSTypeDesc GetValueType () const noexcept { return GetLayoutType (); }

    bool CopyFrom (const CwSStruct& source, CwSCopyFor whom = CwSCopyFor::AnyThread); // of the same type only

private:
    struct Members
    {
        std::size_t count;
    };
    static std::size_t SizeWith (std::size_t members) noexcept;
    static void* operator new (std::size_t size, Members members);
    static void operator delete (void* memory, Members members) noexcept; // after a failure

    static CwSStruct* Wake (const CwSTypeDetail& type) noexcept; // one that rests; null where that is not safe
    bool Rest () noexcept;                                       // false where it has to go

    explicit CwSStruct (CwSTypeDesc structType) : CwSDynStruct (structType) {}
    CwSStruct (CwSTypeDesc structType, Unfilled unfilled) : CwSDynStruct (structType, unfilled) {}
};

// Reads the text of a structure: its type's name, then type code, name and text of each member.
bool ParseStructValue (unsigned flags, std::string_view text, CwSValue& result, bool dynamic);
