/*
 * Keeps a structure's values in one row that runs parallel to the members of its layout, so that
 * an index found in the layout also finds the value. A new structure has its row directly behind
 * the object; Replace can move it to storage of its own. InitMembers and CopyFrom build a complete
 * new row first and then hand it to Replace, which changes layout and values together. Access by
 * name goes through the layout's FindMember, and the search for cycles reaches the values through
 * VisitValues.
 */
#include "script/value/CwSDynStruct.h"

#include "base/CuDepthGuard.h"
#include "base/CuFail.h"

#include <algorithm>
#include <memory>

CwSDynStruct::CwSDynStruct (CwSTypeDesc layout) : layout_ (layout), values_ (BehindThis ())
{
    SetCanHoldItself (Layout ().holdsAny);
    const std::span<const CwSMember> members = Layout ().members;
    std::uninitialized_copy_n (Layout ().defaults, members.size (), values_);
    // The defaults copied above are shared by the layout, so members of a reference type are set
    // up again from their type; layouts without objects skip the loop.
    for (std::size_t i = 0; Layout ().holdsObjects && i < members.size (); ++i)
        if (IsRefTypeCode (members[i].type.Type ()))
            values_[i].InitFromType (members[i].type);
}

CwSDynStruct::CwSDynStruct (CwSTypeDesc layout, Unfilled) : layout_ (layout), values_ (BehindThis ())
{
    SetCanHoldItself (Layout ().holdsAny);
    std::uninitialized_default_construct_n (values_, Layout ().members.size ());
}

// The old values go last, with `values`.
void CwSDynStruct::Replace (CwSTypeDesc layout, CwSValueRow& values)
{
    // With an equal count the row stays where it is, and the swap below leaves the old values to
    // the caller's row.
    if (values.size () != Values ().size ())
    {
        const std::size_t room = Room ();
        // One slot more than there are values: for 3 members 4 slots are taken, slot 0 keeps the
        // room as an integer and values_ points to slot 1.
        auto* const place = static_cast<CwSValue*> (CwSTextPool::TakeAny ((values.size () + 1) * sizeof (CwSValue)));
        new (place) CwSValue (CwSValue::Integer (static_cast<std::int64_t> (room)));
        std::uninitialized_default_construct_n (place + 1, values.size ());
        FreeValues ();
        values_ = place + 1;
    }
    layout_ = layout;
    SetCanHoldItself (Layout ().holdsAny);
    std::swap_ranges (values.begin (), values.end (), values_);
}

void CwSDynStruct::InitMembers (std::span<const CwSMember> members)
{
    const CwSTypeDesc layout = CwSTypeDesc::InitStruct (Layout ().name, members);
    CwSValueRow values;
    values.Reserve (members.size ());
    for (const CwSMember& member : layout.Detail ().members)
        values.Add (CwSValue::Default (member.type));
    Replace (layout, values);
}

// The address holds only until Replace, which may free the row or put a value of another type
// there.
CwSValue* CwSDynStruct::GetMemberAddress (std::string_view name) noexcept
{
    const int member = Layout ().FindMember (name);
    return member < 0 ? nullptr : &values_[member];
}

bool CwSDynStruct::GetMember (std::string_view name, CwSValue& result, CwSTypeDesc wanted) const
{
    const int member = Layout ().FindMember (name);
    if (member < 0)
        return CuFail (15909,
                       {"Die Struktur enthält kein Element mit dem Namen \"[*]\"",
                        "The structure does not contain an element named \"[*]\""},
                       name);
    // The conversion works on the caller's copy, so the member keeps its type; after a failure,
    // result no longer has its former value.
    result = values_[member];
    return CwSValue::ConvertToType (0, result, wanted) ||
           CuFail (15910,
                   {"Das Struktur-Element \"[*]\" ist nicht vom benötigten Typ [*]",
                    "Struct element \"[*]\" requires type [*]"},
                   name, wanted.GetName ());
}

bool CwSDynStruct::SetMember (std::string_view name, const CwSValue& value)
{
    CwSValue* const member = GetMemberAddress (name);
    if (!member)
        return CuFail (15966,
                       {"Das Element \"[*]\" der Struktur kann nicht gesetzt werden, da es nicht existiert.",
                        "The structure does not contain the element \"[*]\"."},
                       name);
    // Nothing is converted here: the type of the value now in the member must be identical to that
    // of the new one.
    const CwSTypeDesc own = CwSTypeDesc::InitFromValue (*member), given = CwSTypeDesc::InitFromValue (value);
    if (!own.IsIdentical (given))
        return CuFail (
            15966,
            {"Das Element \"[*]\" der Struktur kann nicht gesetzt werden, da der übergebene Wert vom Type "
             "\"[*]\" ist, das Element aber vom Typ \"[*]\".",
             "Could not set the struct's element \"[*]\" to a value of type \"[*]\", because the element is of "
             "type \"[*]\"."},
            name, given.GetName (), own.GetName ());
    *member = value;
    return true;
}

// Sets without comparing types and without a message; a value that is not given becomes the
// integer 0.
bool CwSDynStruct::SetMemberRaw (std::string_view name, const CwSValue& value)
{
    CwSValue* const member = GetMemberAddress (name);
    if (!member)
        return false;
    *member = value.IsGiven () ? value : CwSValue::Integer (0);
    return true;
}

bool CwSDynStruct::CopyFrom (const CwSDynStruct& source, CwSCopyFor whom)
{
    if (&source == this)
        return true;
    // The copies are collected apart, so a value that fails to copy leaves this structure as it
    // was.
    CwSValueRow copies;
    copies.Reserve (source.Values ().size ());
    for (const CwSValue& value : source.Values ())
    {
        CwSValue copy;
        if (!copy.CopyFrom (value, whom))
            return false;
        copies.Add (std::move (copy));
    }
    Replace (source.layout_, copies);
    return true;
}

std::optional<std::string> CwSDynStruct::PlainString (std::string_view equal, std::string_view delimiter) const
{
    std::string joined;
    for (std::size_t i = 0; i < Values ().size (); ++i)
    {
        const std::string_view name = Layout ().members[i].name;
        const std::optional<std::string> text = values_[i].FormatPlain ();
        if (!text)
        {
            // A structure inside itself fails a thousand levels down: nobody reads a line for each.
            constexpr int shown = 5;
            // Levels deeper than 5 fail silently, and the outer ones each add their line as the
            // failure passes up through them.
            if (CuDepthGuard::Depth () > shown)
                return std::nullopt;
            CuFail (0,
                    {"Das Element \"[*]\" der Struktur kann nicht in einen Wert vom Typ [*] konvertiert werden.",
                     "Struct element \"[*]\" cannot be converted into a value of type [*]."},
                    name, GetTypeCodeName (CwSType::String));
            return std::nullopt;
        }
        if (i != 0)
            joined += delimiter;
        ((joined += name) += equal) += *text;
    }
    return joined;
}

// Must show each value exactly once, and in place. CountInner compares these visits with the
// reference count: an object with 2 references, one from outside, gets 1 and stays, but a slot
// shown twice would make it 2 and the object would count as unused. EmptyValues clears the slots
// themselves, which a copy would not allow.
void CwSDynStruct::VisitValues (Visitor& visitor)
{
    visitor.Visit (Values ());
}
