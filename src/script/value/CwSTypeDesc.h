// The declared type of a variable, a parameter, an element or a member: STRING, LIST OF STRING, STRUCT Point.
//
// A type is one pointer. Equal types are stored once, for the life of the process, and never change: copies cost
// nothing, any thread may read them, and comparing two is comparing their addresses. STRUCT types count as equal by
// name alone, since each engine brings its own declaration of a structure; `identity` leads to what they share.
#pragma once

#include "script/value/CwSType.h"

#include <array>
#include <atomic>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

class CwSStruct;
class CwSStructMan;
class CwSValue;
struct CwSMember;
struct CwSTypeDetail;

class CwSTypeDesc
{
public:
    using Sizes = std::array<std::uint32_t, 3>; // of an array; unused ones, behind the others, are 0

    // How far two types agree. A generic container, as in the prototypes of built-ins, takes any elements.
    enum class Match
    {
        Different,
        Generic,
        Identical
    };

    constexpr CwSTypeDesc () noexcept;
    CwSTypeDesc (CwSType type) noexcept; // a container needs more than its code: VOID

    static CwSTypeDesc InitGenericContainer (CwSType type) noexcept;
    static CwSTypeDesc InitArray (const Sizes& sizes, CwSTypeDesc element); // VOID for sizes that are not valid
    static CwSTypeDesc InitList (CwSTypeDesc element);
    static CwSTypeDesc InitMap (CwSTypeDesc key, CwSTypeDesc value);
    static CwSTypeDesc InitTable (CwSTypeDesc element, std::uint32_t columns);
    static CwSTypeDesc InitStructName (std::string_view name); // its members are not known yet
    static CwSTypeDesc InitStruct (std::string_view name, std::span<const CwSMember> members);
    static CwSTypeDesc InitTree () noexcept;
    static CwSTypeDesc InitValueList (CwSTypeDesc element = CwSType::Any);
    static CwSTypeDesc InitFromValue (const CwSValue& value);

    // True when the array can exist: a first size that is not 0, and no more than 2^31 - 1 elements.
    static bool IsValidArray (const Sizes& sizes) noexcept;

    CwSType Type () const noexcept;
    const CwSTypeDetail& Detail () const noexcept { return *detail_; }
    CwSTypeDesc GetElementType () const noexcept; // of LIST, VALUELIST, TABLE and ARRAY, and the values of a MAP
    CwSTypeDesc GetKeyType () const noexcept;     // of a MAP
    bool IsGenericContainer () const noexcept;

    // What a generic container is when there has to be one: with ANY elements, and room for so many.
    CwSTypeDesc WithAnyElements (std::size_t count = 1) const;

    Match Compare (CwSTypeDesc other) const noexcept;
    bool IsIdentical (CwSTypeDesc other) const noexcept { return Compare (other) == Match::Identical; }

    // Fills in the members of structures that are known by name only; false after a message.
    bool Resolve (const CwSStructMan& structs);

    // Gives structures new names: of each pair, the second for the first.
    void RenameStructs (std::span<const std::pair<std::string, std::string>> names);

    // Signature codes: "LiS" is LIST OF STRING. Reading reports what it cannot read; ParseCode takes one code from the
    // front of the text.
    static std::optional<CwSTypeDesc> InitFromCode (std::string_view code);
    static std::optional<CwSTypeDesc> ParseCode (std::string_view& text);
    std::string GetCode () const;

    // For a type that came with a value's text from outside: whether that text is long enough for all elements that the
    // type promises. Without this, a few bytes could fill the memory.
    bool SuitsText (std::string_view text) const;

    // As messages show it: LIST OF STRING.
    std::string GetName () const;

private:
    friend class CwSTypeTable;
    constexpr explicit CwSTypeDesc (const CwSTypeDetail* detail) noexcept : detail_ (detail) {}
    void ReplaceParts (CwSTypeDesc key, CwSTypeDesc element);

    const CwSTypeDetail* detail_;
};

struct CwSMember
{
    std::string_view name;
    CwSTypeDesc type;
    std::string_view shortName {}; // the name without its small letters in front; filled in by the type that keeps it
};

struct CwSTypeDetail
{
    CwSType type = CwSType::Void;
    bool generic = false;        // a container without details
    bool neverIdentical = false; // generic, or with generic elements
    bool holdsAny = false;       // its elements or members are ANY
    CwSTypeDesc::Sizes sizes {}; // of an ARRAY; the columns of a TABLE come first
    const CwSTypeDetail* element = nullptr;
    const CwSTypeDetail* key = nullptr;
    std::string_view name {};              // of a STRUCT
    std::span<const CwSMember> members {}; // of a STRUCT
    const CwSValue* defaults = nullptr;    // of its members, to be copied; objects among them are made anew
    bool holdsObjects = false;             // some member is such an object
    const CwSTypeDetail* identity = nullptr;
    mutable std::atomic<const CwSTypeDetail*> listOfThis = nullptr;
    mutable CwSStruct* resting = nullptr; // of this type, with others behind it

    // The place of a member, by its name or its short name; -1 for none.
    int FindMember (std::string_view member) const noexcept;
};

// The plain types and the generic containers, by code.
extern const std::array<CwSTypeDetail, 2 * CwSTypeCount> CwSPlainTypes;

constexpr CwSTypeDesc::CwSTypeDesc () noexcept : detail_ (&CwSPlainTypes[0]) {}

inline CwSTypeDesc::CwSTypeDesc (CwSType type) noexcept
    : detail_ (&CwSPlainTypes[IsContainerTypeCode (type) || type >= CwSType::NotGiven ? 0 : static_cast<int> (type)])
{
}

inline CwSType CwSTypeDesc::Type () const noexcept
{
    return detail_->type;
}

inline bool CwSTypeDesc::IsGenericContainer () const noexcept
{
    return detail_->generic;
}

inline CwSTypeDesc::Match CwSTypeDesc::Compare (CwSTypeDesc other) const noexcept
{
    if (detail_->identity == other.detail_->identity)
        return detail_->neverIdentical ? Match::Different : Match::Identical;
    return detail_->type == other.detail_->type && detail_->generic != other.detail_->generic ? Match::Generic
                                                                                              : Match::Different;
}

// A name that was made unique inside the program carries "#" and a number, which nobody sees.
constexpr std::string_view StripStructNameSuffix (std::string_view name) noexcept
{
    return name.substr (0, name.find ('#'));
}
