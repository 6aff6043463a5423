// Signature codes, as "MaSI" for MAP STRING TO INTEGER, and the texts of types for people.
#include "script/value/CwSTypeDesc.h"

#include "base/CuChars.h"
#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"

#include <algorithm>
#include <limits>
#include <vector>

namespace
{
struct Code
{
    std::string_view text;
    CwSType type;
};

// In the order of the tests: a longer code before a shorter one that begins it.
constexpr Code codes[] {
    {"Vo", CwSType::Void},        {"Dt", CwSType::DateTime},  {"Ds", CwSType::DynStruct}, {"Ff", CwSType::FFind},
    {"Rf", CwSType::RFind},       {"In", CwSType::Ini},       {"Gr", CwSType::Graphic},   {"Rl", CwSType::RepoLink},
    {"Ar", CwSType::Array},       {"Li", CwSType::List},      {"Vl", CwSType::ValueList}, {"Ma", CwSType::Map},
    {"Ta", CwSType::Table},       {"U", CwSType::Struct},     {"Tim", CwSType::Timerule}, {"Tr", CwSType::Tree},
    {"Ip6", CwSType::IpAddress6}, {"Ip", CwSType::IpAddress}, {"Bf", CwSType::BinFile},   {"A", CwSType::Any},
    {"B", CwSType::Bool},         {"D", CwSType::Date},       {"F", CwSType::Float},      {"I", CwSType::Integer},
    {"S", CwSType::String},       {"T", CwSType::Time},       {"V", CwSType::Version},    {"W", CwSType::Wmi},
    {"X", CwSType::Binary}};

std::string_view codeOf (CwSType type) noexcept
{
    return std::ranges::find (codes, type, &Code::type)->text;
}

using TypeOrNone = std::optional<CwSTypeDesc>;

bool take (std::string_view& text, std::string_view start)
{
    if (!text.starts_with (start))
        return false;
    text.remove_prefix (start.size ());
    return true;
}

std::optional<std::uint32_t> takeNumber (std::string_view& text)
{
    const std::size_t digits = std::ranges::find_if_not (text, CuIsDigit) - text.begin ();
    const std::uint64_t number = CuStrToInt64 (text.substr (0, digits));
    if (digits == 0 || number > std::numeric_limits<std::uint32_t>::max ())
        return std::nullopt;
    text.remove_prefix (digits);
    return static_cast<std::uint32_t> (number);
}

std::string_view takeWord (std::string_view& text)
{
    const std::string_view word = text.substr (0, std::ranges::find_if_not (text, CuIsWordChar) - text.begin ());
    text.remove_prefix (word.size ());
    return word;
}

// Containers do not hold containers, structures and trees apart.
TypeOrNone takeElement (std::string_view& text)
{
    const TypeOrNone element = CwSTypeDesc::ParseCode (text);
    const CwSType type = element ? element->Type () : CwSType::Void;
    if (IsContainerTypeCode (type) && type != CwSType::Struct && type != CwSType::Tree)
        return std::nullopt;
    return element;
}

TypeOrNone takeArray (std::string_view& text)
{
    CwSTypeDesc::Sizes sizes {};
    std::size_t count = 0;
    do
    {
        const std::optional<std::uint32_t> size = takeNumber (text);
        if (!size || *size == 0 || count == sizes.size ())
            return std::nullopt;
        sizes[count++] = *size;
    } while (take (text, ","));
    const TypeOrNone element = takeElement (text);
    return element && CwSTypeDesc::IsValidArray (sizes) ? TypeOrNone (CwSTypeDesc::InitArray (sizes, *element))
                                                        : std::nullopt;
}

TypeOrNone takeStruct (std::string_view& text)
{
    const std::string_view name = takeWord (text);
    if (name.empty () || !take (text, "."))
        return std::nullopt;
    const std::optional<std::uint32_t> count = takeNumber (text);
    std::vector<CwSMember> members;
    for (std::uint32_t i = 0; count && i < *count; ++i)
    {
        if (!take (text, "."))
            return std::nullopt;
        const std::string_view member = text.substr (0, text.find ('.'));
        text.remove_prefix (member.size ());
        const TypeOrNone type = take (text, ".") ? CwSTypeDesc::ParseCode (text) : std::nullopt;
        if (!type)
            return std::nullopt;
        members.push_back ({member, *type});
    }
    return count ? TypeOrNone (CwSTypeDesc::InitStruct (name, members)) : std::nullopt;
}

TypeOrNone takeContainer (CwSType type, std::string_view& text)
{
    if (take (text, "0"))
        return CwSTypeDesc::InitGenericContainer (type);
    if (type == CwSType::Array)
        return takeArray (text);
    if (type == CwSType::Struct)
        return takeStruct (text);

    std::optional<std::uint32_t> columns;
    if (type == CwSType::Table && !(columns = takeNumber (text)))
        return std::nullopt;
    const TypeOrNone first = takeElement (text);
    if (!first)
        return std::nullopt;
    if (type == CwSType::Table)
        return CwSTypeDesc::InitTable (*first, *columns);
    if (type == CwSType::List)
        return CwSTypeDesc::InitList (*first);
    if (type == CwSType::ValueList)
        return CwSTypeDesc::InitValueList (*first);
    const TypeOrNone value = takeElement (text);
    return value ? TypeOrNone (CwSTypeDesc::InitMap (*first, *value)) : std::nullopt;
}

TypeOrNone takeType (std::string_view& text)
{
    const auto code = std::ranges::find_if (codes, [&] (const Code& each) { return text.starts_with (each.text); });
    const CuDepthGuard depth;
    if (code == std::end (codes) || !depth)
        return std::nullopt;
    text.remove_prefix (code->text.size ());
    if (code->type == CwSType::Tree)
        return CwSTypeDesc::InitTree ();
    return IsContainerTypeCode (code->type) ? takeContainer (code->type, text)
                                            : TypeOrNone (CwSTypeDesc (code->type));
}

TypeOrNone failCode (std::string_view text)
{
    // Every level of a code reports; what is too deep must not fill the memory with messages.
    constexpr std::size_t longestQuote = 1000;
    CuFail (15926,
            {"Der Typ-Code \"[*]\" konnte nicht konvertiert werden.", "Could not convert type descriptor \"[*]\"."},
            text.substr (0, longestQuote));
    return std::nullopt;
}

// How many values a new value of the type holds at once, itself included. It may be any number.
double countValues (const CwSTypeDetail& type)
{
    double count = 1;
    if (type.type == CwSType::Array && !type.generic)
    {
        count = countValues (*type.element);
        for (const std::uint32_t size : type.sizes)
            count *= std::max (size, 1U);
    }
    for (const CwSMember& member : type.members)
        count += countValues (member.type.Detail ());
    return count;
}

std::string joinSizes (const CwSTypeDesc::Sizes& sizes, std::string_view separator)
{
    std::string text = std::to_string (sizes[0]);
    for (std::size_t i = 1; i < sizes.size () && sizes[i] != 0; ++i)
        (text += separator) += std::to_string (sizes[i]);
    return text;
}
}

TypeOrNone CwSTypeDesc::ParseCode (std::string_view& text)
{
    const std::string_view start = text;
    const TypeOrNone type = takeType (text);
    if (type)
        return type;
    text = start;
    return failCode (start);
}

TypeOrNone CwSTypeDesc::InitFromCode (std::string_view code)
{
    std::string_view rest = code;
    const TypeOrNone type = ParseCode (rest);
    return type && !rest.empty () ? failCode (code) : type;
}

std::string CwSTypeDesc::GetCode () const
{
    std::string code (codeOf (Type ()));
    if (!IsContainerTypeCode (Type ()) || Type () == CwSType::Tree)
        return code;
    if (detail_->generic)
        return code + "0";
    switch (Type ())
    {
    case CwSType::Array: code += joinSizes (detail_->sizes, ","); break;
    case CwSType::Table: code += std::to_string (detail_->sizes[0]); break;
    case CwSType::Map: code += GetKeyType ().GetCode (); break;
    case CwSType::Struct:
        ((code += StripStructNameSuffix (detail_->name)) += '.') += std::to_string (detail_->members.size ());
        for (const CwSMember& member : detail_->members)
            (((code += '.') += member.name) += '.') += member.type.GetCode ();
        return code;
    default: break;
    }
    return code + GetElementType ().GetCode ();
}

std::string CwSTypeDesc::GetName () const
{
    const std::string keyword (GetContainerKeyword (Type ()));
    if (detail_->generic)
        return keyword;
    switch (Type ())
    {
    case CwSType::Array:
        return CuFormat ("[*] [[*]] OF [*]", keyword, joinSizes (detail_->sizes, ", "), GetElementType ().GetName ());
    case CwSType::Table:
        return CuFormat ("[*] [[*]] OF [*]", keyword, detail_->sizes[0], GetElementType ().GetName ());
    case CwSType::List: return keyword + " OF " + GetElementType ().GetName ();
    case CwSType::Map: return keyword + ' ' + GetKeyType ().GetName () + " TO " + GetElementType ().GetName ();
    case CwSType::Struct: return keyword + ' ' + std::string (StripStructNameSuffix (detail_->name));
    default: return keyword;
    }
}

bool CwSTypeDesc::SuitsText (std::string_view text) const
{
    constexpr double allowance = 100; // texts written by hand may leave elements out
    double count = countValues (*detail_);
    if (count <= allowance && detail_->element && !detail_->generic && !text.empty ())
        if (const double each = countValues (*detail_->element); each > allowance)
            count = each * static_cast<double> (CuSplitEscaped (text, '|', '\\', true).size ());
    return count <= static_cast<double> (text.size ()) + allowance;
}
