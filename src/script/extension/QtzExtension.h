// What an extension library and the program exchange. A library is a shared object that exports QtzGetInfo; it brings
// functions, structures and constants for scripts. This header is all that its author needs.
//
// Texts are in code page 1252 and end with a NUL. What QtzGetInfo gives stays as it is while the library is loaded.
// Blocks that a library hands over come from malloc. Type numbers and signatures are those of the program's own
// functions.
#pragma once

#include <cstdint>

// ---- Types, one record for each version of the interface. A type number of 0 means that nothing is returned.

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

// ---- What the library brings

template <class Type>
struct QtzExtFunction
{
    const char* name; // in scripts
    Type result;
    const char* signature; // "MS'sFile'OI'iFlags'"
    std::uint16_t flags;
    const char* exportName; // null: the name in scripts
};

template <class Type>
struct QtzExtConstant
{
    const char* name;
    Type type;
    const char* getter; // exported: gives the value as a text, for the constant's name; null: has the constant's name
};

struct QtzExtStruct
{
    const char* name;
    const char* members; // "S'sName'I'iCount'"
};

struct QtzExtInfo
{
    enum Flags : std::uint32_t
    {
        WideTexts = 1, // constants are UTF-16 texts, and their getters' names end with a W
        Is64Bit = 2,   // required from version 4 on
        HasEncoding = 0x10000
    };
    static constexpr std::uint32_t Magic = 0x4D51747A;

    std::uint32_t size; // of this record
    std::uint32_t magic;
    std::uint32_t version; // 2 to 5: which type records the library uses
    const void* functions; // QtzExtFunction
    std::uint32_t functionCount;
    const QtzExtStruct* structs;
    std::uint32_t structCount;
    const void* constants; // QtzExtConstant
    std::uint32_t constantCount;
    std::uint32_t flags;    // from version 4 on
    std::uint8_t* encoding; // gets the encoding in which the program writes text files, before each call
};

// ---- A call. An exported function takes the address of this record and gives 0 when it has failed.

struct QtzCallInfo
{
    std::uint32_t size;
    const char* function;  // its name in scripts
    std::uintptr_t window; // the number of the program's window, for dialogs
    std::uint32_t logFilter;
    const char* logFile;          // the host's path, in UTF-8; null for none
    std::uint32_t isSilent;       // nobody can answer a dialog
    const char* const* arguments; // as texts, null where the call leaves one out; a null at the end
    char* result;                 // set by the library: the result, or why it failed
    CwSExtTypeV3 resultTypeV3;    // the result's type, where the function is declared with ANY
    void (*servesMessages) ();    // lets the program's windows work meanwhile; may be null
    std::uintptr_t progressWindow, progressWindow2;
    std::uint32_t reserved1;
    std::uint32_t messageId; // of the failure
    CwSExtTypeV4 resultType; // in place of resultTypeV3 where its first field is not 0
    std::uint32_t flags;     // the function's own; the library may take 0x80 away
    std::uint32_t reserved2[3];
    void* secondBlock; // freed by the program, too
    std::uint32_t reserved3;
    void* threadGlobals;
    std::uint8_t engineVersion[4];
    void* progressResult;
    std::uint32_t reserved4;
};

using QtzGetInfoFunction = const QtzExtInfo*();
using QtzCallFunction = std::uint32_t (QtzCallInfo* info); // also QtzPreDetach, called before the library is released
using QtzConstantFunction = void*(const char* name);
