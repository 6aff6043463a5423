// DYNSTRUCT: named members that the script defines while it runs. The names and types lie in a layout that all
// structures with the same members share; the object itself holds the values only.
//
// A member answers to its full name and to the part behind its type prefix: sFile is also File.
#pragma once

#include "script/value/CwSTextPool.h"
#include "script/value/CwSValue.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

// The values of a structure. A few lie in the object itself, where the processor finds them with it.
class CwSMemberValues
{
public:
    explicit CwSMemberValues (std::size_t count = 0) : count_ (count)
    {
        if (count > few)
            more_ = static_cast<CwSValue*> (CwSTextPool::TakeAny (count * sizeof (CwSValue)));
        std::uninitialized_default_construct_n (data (), count);
    }
    ~CwSMemberValues ()
    {
        std::destroy_n (data (), count_);
        if (count_ > few)
            CwSTextPool::GiveAny (more_, count_ * sizeof (CwSValue));
    }
    CwSMemberValues (const CwSMemberValues&) = delete;
    CwSMemberValues& operator= (const CwSMemberValues&) = delete;

    // A value may move as its bytes: nothing points into it.
    void swap (CwSMemberValues& other) noexcept
    {
        std::swap (count_, other.count_);
        std::swap (room_, other.room_);
    }

    CwSValue* data () noexcept { return count_ > few ? more_ : reinterpret_cast<CwSValue*> (&room_); }
    const CwSValue* data () const noexcept { return const_cast<CwSMemberValues*> (this)->data (); }
    std::size_t size () const noexcept { return count_; }
    CwSValue* begin () noexcept { return data (); }
    CwSValue* end () noexcept { return data () + count_; }
    CwSValue& operator[] (std::size_t i) noexcept { return data ()[i]; }
    const CwSValue& operator[] (std::size_t i) const noexcept { return data ()[i]; }

private:
    static constexpr std::size_t few = 3;
    struct alignas (CwSValue) Room
    {
        std::byte bytes[few * sizeof (CwSValue)];
    };

    std::size_t count_;
    union
    {
        Room room_;
        CwSValue* more_;
    };
};

class CwSDynStruct : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::DynStruct;

    CwSDynStruct () noexcept = default;

    // Replaces all members; each gets the default value of its type.
    void InitMembers (std::span<const CwSMember> members);

    // The names and declared types. Objects with the same address here have the same members in the same places.
    const CwSTypeDetail& Layout () const noexcept { return layout_.Detail (); }
    std::span<CwSValue> Values () noexcept { return {values_.data (), values_.size ()}; }
    std::span<const CwSValue> Values () const noexcept { return {values_.data (), values_.size ()}; }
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
    CwSMemberValues values_;
};
