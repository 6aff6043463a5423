#include "script/extension/CwSExtType.h"

#include "base/CuFail.h"
#include "script/value/CwSStructMan.h"

namespace
{
using TypeOrNone = std::optional<CwSTypeDesc>;

constexpr int invalidContainer = 15937;

// Older interfaces have no names for the structures inside a container, and differ in what they let through.
enum class Elements
{
    NoContainersButStruct,
    NoContainers,
    WithNames
};

TypeOrNone resolved (CwSTypeDesc type, const CwSStructMan& structs)
{
    return type.Resolve (structs) ? TypeOrNone (type) : std::nullopt;
}

TypeOrNone elementType (std::uint16_t code, const char* name, Elements rule, const CwSStructMan& structs)
{
    const CwSType type = static_cast<CwSType> (code);
    const bool known = rule == Elements::WithNames ? IsExtElementTypeCode (code) : CheckTypeCode (code);
    const bool refused = known && rule != Elements::WithNames && IsContainerTypeCode (type) &&
                         !(rule == Elements::NoContainersButStruct && type == CwSType::Struct);
    if (!known || refused)
    {
        CuFail (invalidContainer, {"Ungültiger Basisdatentyp des Containers.", "Invalid container base data type."});
        return std::nullopt;
    }
    if (type == CwSType::Struct && rule == Elements::WithNames)
        return resolved (CwSTypeDesc::InitStructName (name ? name : ""), structs);
    return CwSTypeDesc (type);
}

TypeOrNone read (const CwSExtTypeV4& record, Elements rule, const CwSStructMan& structs)
{
    if (record.type != 0 && !CheckTypeCode (record.type))
        return std::nullopt;
    const CwSType type = static_cast<CwSType> (record.type);
    if (type == CwSType::Struct)
        return resolved (CwSTypeDesc::InitStructName (record.name ? record.name : ""), structs);
    if (type == CwSType::Tree)
        return CwSTypeDesc::InitTree ();
    if (type == CwSType::ValueList)
        return CwSTypeDesc::InitGenericContainer (type);
    if (!IsContainerTypeCode (type))
        return CwSTypeDesc (type);

    const TypeOrNone element = elementType (record.element, record.elementName, rule, structs);
    if (!element)
        return std::nullopt;
    if (type == CwSType::List)
        return CwSTypeDesc::InitList (*element);
    if (type == CwSType::Table)
        return CwSTypeDesc::InitTable (*element, record.size);
    if (type == CwSType::Map)
    {
        const TypeOrNone value = elementType (record.value, record.valueName, rule, structs);
        return value ? TypeOrNone (CwSTypeDesc::InitMap (*element, *value)) : std::nullopt;
    }
    const CwSTypeDesc::Sizes sizes {record.size, record.size2, record.size3};
    if (CwSTypeDesc::IsValidArray (sizes))
        return CwSTypeDesc::InitArray (sizes, *element);
    CuFail (invalidContainer, {"Ungültige Array-Dimensionen.", "Invalid array dimensions."});
    return std::nullopt;
}

// The older records in the form of the newest one.
template <class Record>
CwSExtTypeV4 widened (const Record& record)
{
    CwSExtTypeV4 wide {.type = record.type, .element = record.element};
    if (static_cast<CwSType> (record.type) == CwSType::Struct)
        wide.name = record.name;
    else
        wide.size = record.size;
    wide.value = static_cast<std::uint16_t> (wide.size);
    wide.size2 = static_cast<std::uint32_t> (record.size2);
    wide.size3 = static_cast<std::uint32_t> (record.size3);
    return wide;
}
}

TypeOrNone InitFromExtDesc (const CwSExtTypeV2& record, const CwSStructMan& structs)
{
    return read (widened (record), Elements::NoContainersButStruct, structs);
}

TypeOrNone InitFromExtDesc (const CwSExtTypeV3& record, const CwSStructMan& structs)
{
    return read (widened (record), Elements::NoContainers, structs);
}

TypeOrNone InitFromExtDesc (const CwSExtTypeV4& record, const CwSStructMan& structs)
{
    return read (record, Elements::WithNames, structs);
}
