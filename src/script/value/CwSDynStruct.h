// DYNSTRUCT: named members that the script defines while it runs. The names and types lie in a layout that all
// structures with the same members share; the object itself holds the values only.
//
// A member answers to its full name and to the part behind its type prefix: sFile is also File.
//
// A STRUCT is made with its members, so their values lie right behind the object, where the processor finds them with
// it. A DYNSTRUCT gets them later, in memory of their own; so does a STRUCT that becomes a copy of one with other
// members.
#pragma once

#include "script/value/CwSValueRow.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

class CwSDynStruct : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::DynStruct;

    CwSDynStruct () noexcept = default;
    ~CwSDynStruct () override { FreeValues (); }

    // Replaces all members; each gets the default value of its type.
    void InitMembers (std::span<const CwSMember> members);

    // The names and declared types. Objects with the same address here have the same members in the same places.
    const CwSTypeDetail& Layout () const noexcept { return layout_.Detail (); }
    std::span<CwSValue> Values () noexcept { return {values_, Layout ().members.size ()}; }
    std::span<const CwSValue> Values () const noexcept { return {values_, Layout ().members.size ()}; }
    std::int64_t GetCount () const noexcept { return static_cast<std::int64_t> (Values ().size ()); }

    CwSValue* GetMemberAddress (std::string_view name) noexcept; // null without a message
    bool GetMember (std::string_view name, CwSValue& result, CwSTypeDesc wanted) const;
    bool SetMember (std::string_view name, const CwSValue& value);    // which must have the member's type
    bool SetMemberRaw (std::string_view name, const CwSValue& value); // unchecked; false when there is none

    bool CopyFrom (const CwSDynStruct& source, CwSCopyFor whom = CwSCopyFor::AnyThread);
    std::optional<std::string> PlainString (std::string_view equal, std::string_view delimiter) const;
    void VisitValues (Visitor& visitor) override;

protected:
    // With the default values of all members, in the room behind the object.
    explicit CwSDynStruct (CwSTypeDesc layout);
    struct Unfilled
    {
    };
    CwSDynStruct (CwSTypeDesc layout, Unfilled);

    CwSTypeDesc GetLayoutType () const noexcept { return layout_; }
    // For how many values there is room behind the object.
    std::size_t Room () const noexcept
    {
        return !values_ ? 0 : values_ == BehindThis () ? Values ().size () : values_[-1].GetInteger ();
    }

private:
    CwSValue* BehindThis () const noexcept
    {
        return reinterpret_cast<CwSValue*> (const_cast<CwSDynStruct*> (this) + 1);
    }
    void Replace (CwSTypeDesc layout, CwSValueRow& values);
    void FreeValues () noexcept
    {
        std::ranges::destroy (Values ());
        if (values_ && values_ != BehindThis ())
            CwSTextPool::GiveAny (values_ - 1, (Values ().size () + 1) * sizeof (CwSValue));
    }

    CwSTypeDesc layout_ {CwSTypeDesc::InitGenericContainer (CwSType::Struct)};
    CwSValue* values_ = nullptr; // in memory of their own, one more stands in front: what Room gives
};
