// The structure types that an engine knows: the ones that the program brings (their names begin with "cc"), and those
// that libraries and scripts declare. A later one hides an earlier one of the same name.
#pragma once

#include "base/CuStr.h"
#include "script/value/CwSTypeDesc.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class CwSStructMan
{
public:
    struct Record
    {
        std::string origin; // the library that brought the type; empty for the program's own
        CwSTypeDesc type;
    };

    virtual ~CwSStructMan () = default;

    // One of the program's own types, for built-ins that give such a structure: result.Create<CwSStruct> (...).
    static CwSTypeDesc Builtin (std::string_view name) noexcept;

    virtual std::optional<CwSTypeDesc> FindStruct (std::string_view name) const;

    void AddStruct (CwSTypeDesc type, std::string_view origin = {});

    // Newest last.
    std::vector<Record> Structs () const;

private:
    std::vector<Record> added_;
    std::unordered_map<std::string_view, CwSTypeDesc, CuNameHash, CuNameEqual> newest_; // of each name
};
