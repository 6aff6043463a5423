// The kinds of values that a script can hold, and what each is called.
//
// The numbers are known to scripts (`GetType`), to extension libraries and to stored files.
#pragma once

#include <cstdint>
#include <string_view>

enum class CwSType : std::uint8_t
{
    Void,
    String,
    Integer,
    Float,
    Date,
    Time,
    Version,
    Bool,
    Binary,
    DynStruct,
    IpAddress,
    DateTime,
    Array,
    List,
    Map,
    Table,
    Struct,
    Tree,
    Any,
    IpAddress6,
    Timerule,
    FFind,
    RFind,
    Wmi,
    ValueList,
    BinFile,
    Ini,
    Graphic,
    RepoLink,
    NotGiven, // an optional argument that a call left out; never a declared type
    Hidden    // an object of the engine's own that no script sees
};

inline constexpr int CwSTypeCount = 30;

constexpr bool IsContainerTypeCode (CwSType type) noexcept
{
    return (type >= CwSType::Array && type <= CwSType::Tree) || type == CwSType::ValueList;
}

// Assignment shares values of these types, where it copies the others.
constexpr bool IsRefTypeCode (CwSType type) noexcept
{
    return type == CwSType::Binary || type == CwSType::DynStruct ||
           (type >= CwSType::Array && type <= CwSType::Tree) ||
           (type >= CwSType::Timerule && type <= CwSType::RepoLink);
}

// Variables of these types hold the number itself.
constexpr bool CwSIsNumber (CwSType type) noexcept
{
    return type == CwSType::Integer || type == CwSType::Float || type == CwSType::Bool;
}

// For numbers that come from scripts and libraries.
constexpr bool IsTypeCodeOrVoid (std::int64_t code) noexcept
{
    return code >= 0 && code < static_cast<int> (CwSType::NotGiven);
}

// What an extension library may name as the type of an element, a key or a value.
constexpr bool IsExtElementTypeCode (std::int64_t code) noexcept
{
    return IsTypeCodeOrVoid (code) && code != 0 &&
           (!IsContainerTypeCode (CwSType (code)) || CwSType (code) == CwSType::Struct ||
            CwSType (code) == CwSType::Tree);
}

// False, after a message, for a number that is no type.
bool CheckTypeCode (std::int64_t code);

// The word of the language; "???" for containers, whose text needs more than a word, and for numbers that are no type.
std::string_view GetTypeCodeName (CwSType type) noexcept;

// The word of the language, containers included.
std::string_view GetContainerKeyword (CwSType type) noexcept;
