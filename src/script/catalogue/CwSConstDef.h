// A constant that scripts know without declaring it.
//
// Most have a fixed value. The others are computed whenever a script reads them, since directories and variables of the
// environment can change; their fixed value only tells the type.
#pragma once

#include "script/value/CwSValue.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CwScript;

// A value as constant data; a version is written as its text.
class CwSFixedValue
{
public:
    constexpr CwSFixedValue (std::nullptr_t) noexcept : type_ (CwSType::Void), integer_ (0) {}
    constexpr CwSFixedValue (bool value) noexcept : type_ (CwSType::Bool), integer_ (value) {}
    constexpr CwSFixedValue (std::int64_t value) noexcept : type_ (CwSType::Integer), integer_ (value) {}
    constexpr CwSFixedValue (double value) noexcept : type_ (CwSType::Float), number_ (value) {}
    constexpr CwSFixedValue (const char* text, CwSType type = CwSType::String) noexcept : type_ (type), text_ (text)
    {
    }

    constexpr CwSType Type () const noexcept { return type_; }
    CwSValue Get () const;

private:
    CwSType type_;
    union
    {
        std::int64_t integer_;
        double number_;
        const char* text_;
    };
};

struct CwSConstDef
{
    enum Group : std::uint32_t
    {
        Directories = 1,
        Languages = 2,
        SubLanguages = 4
    };

    const char* name;
    CwSFixedValue value;
    bool (*compute) (CwScript* engine, CwSValue& result); // null for a fixed value; false after a message
    std::uint32_t group;                                  // 0: none
};

// The value that a script reads.
bool EvaluateConstant (const CwSConstDef& constant, CwScript* engine, CwSValue& result);

// The constants of some groups as pairs of texts, for lists that people see: a mask with all of the low 16 bits takes
// those without a group as well. Constants without a value are left out, and so is the "cc" in front of the names
// unless `keepPrefix` is set.
std::vector<std::pair<std::string, std::string>> ExportConstantGroup (std::span<const CwSConstDef> constants,
                                                                      CwScript* engine, std::uint32_t mask,
                                                                      bool keepPrefix);
