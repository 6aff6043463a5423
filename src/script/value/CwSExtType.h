// How extension libraries describe types: one record for each version of their interface.
//
// Each becomes a type, or nothing after a message. Texts end with a NUL; a type number of 0 means VOID.
#pragma once

#include "script/value/CwSTypeDesc.h"

#include <cstdint>
#include <optional>

class CwSStructMan;

struct CwSExtTypeV2
{
    std::uint16_t type;
    std::uint16_t element; // of ARRAY, LIST and TABLE; the key of a MAP
    union
    {
        std::uint32_t size; // the first size of an ARRAY, the columns of a TABLE, the value type of a MAP
        const char* name;   // of a STRUCT
    };
    std::uint32_t size2, size3;
};

struct CwSExtTypeV3
{
    std::uint16_t type;
    std::uint16_t element;
    union
    {
        std::uint32_t size;
        const char* name;
    };
    std::uint64_t size2, size3;
};

struct CwSExtTypeV4 // and version 5
{
    std::uint16_t type;
    const char* name; // of a STRUCT
    std::uint16_t element;
    const char* elementName; // where the element or key is a STRUCT
    std::uint16_t value;     // of a MAP
    const char* valueName;
    std::uint32_t size, size2, size3;
};

std::optional<CwSTypeDesc> InitFromExtDesc (const CwSExtTypeV2& record, const CwSStructMan& structs);
std::optional<CwSTypeDesc> InitFromExtDesc (const CwSExtTypeV3& record, const CwSStructMan& structs);
std::optional<CwSTypeDesc> InitFromExtDesc (const CwSExtTypeV4& record, const CwSStructMan& structs);
