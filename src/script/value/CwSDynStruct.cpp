#include "script/value/CwSDynStruct.h"

#include "base/CuDepthGuard.h"
#include "base/CuFail.h"

void CwSDynStruct::SetLayout (CwSTypeDesc layout)
{
    layout_ = layout;
    SetCanHoldItself (Layout ().holdsAny);
    const std::span<const CwSMember> members = Layout ().members;
    CwSMemberValues values (members.size ());
    for (std::size_t i = 0; i < members.size (); ++i)
        values[i].InitFromType (members[i].type);
    values_.swap (values);
}

void CwSDynStruct::InitMembers (std::span<const CwSMember> members)
{
    SetLayout (CwSTypeDesc::InitStruct (Layout ().name, members));
}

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

bool CwSDynStruct::SetMemberRaw (std::string_view name, const CwSValue& value)
{
    CwSValue* const member = GetMemberAddress (name);
    if (!member)
        return false;
    *member = value.IsGiven () ? value : CwSValue::Integer (0);
    return true;
}

bool CwSDynStruct::CopyFrom (const CwSDynStruct& source)
{
    if (&source == this)
        return true;
    CwSMemberValues copies (source.values_.size ());
    for (std::size_t i = 0; i < copies.size (); ++i)
        if (!copies[i].CopyFrom (source.values_[i]))
            return false;
    layout_ = source.layout_;
    SetCanHoldItself (Layout ().holdsAny);
    values_.swap (copies);
    return true;
}

std::optional<std::string> CwSDynStruct::PlainString (std::string_view equal, std::string_view delimiter) const
{
    std::string joined;
    for (std::size_t i = 0; i < values_.size (); ++i)
    {
        const std::string_view name = Layout ().members[i].name;
        const std::optional<std::string> text = values_[i].FormatPlain ();
        if (!text)
        {
            // A structure inside itself fails a thousand levels down: nobody reads a line for each.
            constexpr int shown = 5;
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

void CwSDynStruct::VisitValues (Visitor& visitor)
{
    for (CwSValue& value : values_)
        visitor.Visit (value);
}
