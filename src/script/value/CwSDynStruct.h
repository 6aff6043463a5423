// DYNSTRUCT: named members that the script defines while it runs. The names and types lie in a layout that all
// structures with the same members share; the object itself holds the values only.
//
// A member answers to its full name and to the part behind its type prefix: sFile is also File.
#pragma once

#include "script/value/CwSValue.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

class CwSDynStruct : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::DynStruct;

    CwSDynStruct () noexcept = default;

    // Replaces all members; each gets the default value of its type.
    void InitMembers (std::span<const CwSMember> members);

    // The names and declared types. Objects with the same address here have the same members in the same places.
    const CwSTypeDetail& Layout () const noexcept { return layout_.Detail (); }
    std::span<CwSValue> Values () noexcept { return values_; }
    std::span<const CwSValue> Values () const noexcept { return values_; }
    std::int64_t GetCount () const noexcept { return static_cast<std::int64_t> (values_.size ()); }

    CwSValue* GetMemberAddress (std::string_view name) noexcept; // null without a message
    bool GetMember (std::string_view name, CwSValue& result, CwSTypeDesc wanted) const;
    bool SetMember (std::string_view name, const CwSValue& value);    // which must have the member's type
    bool SetMemberRaw (std::string_view name, const CwSValue& value); // unchecked; false when there is none

    bool CopyFrom (const CwSDynStruct& source);
    std::optional<std::string> PlainString (std::string_view equal, std::string_view delimiter) const;
    void VisitValues (Visitor& visitor) override;

protected:
    void SetLayout (CwSTypeDesc layout);
    CwSTypeDesc GetLayoutType () const noexcept { return layout_; }

private:
    CwSTypeDesc layout_ {CwSTypeDesc::InitGenericContainer (CwSType::Struct)};
    std::vector<CwSValue> values_;
};
