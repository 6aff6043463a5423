// Values of data-entry forms by the names of their variables: what forms, wizard pages and scripts hand each other.
#pragma once

#include "base/CuNamedList.h"

#include <optional>
#include <string>

// Scripts see it as ccDataVar.
struct CwDataVar
{
    std::string value;
    bool isNull = false;
    std::optional<std::string> extended; // what some fields keep beside their value
    bool isTyped = false;                // by people, before their form was built anew

    bool operator== (const CwDataVar&) const = default;
};

using CuDataVarList = CuNamedList<CwDataVar>;
