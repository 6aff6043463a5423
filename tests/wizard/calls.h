// What tests of the wizard and the scripts of their definitions tell each other.
#pragma once

#include "places.h"
#include "plan/CDataExt.h"
#include "platform/files/drives.h"

#include <string>
#include <string_view>

inline void tell (std::string_view name, std::string_view value)
{
    CDataExt::Globals ().Set (name, std::string (value));
}

// What the script was called for since the last look.
inline std::string calls ()
{
    const std::string all = CDataExt::Globals ().Get ("Calls").value_or ("");
    tell ("Calls", "");
    return all;
}

inline std::string definition (const std::string& name)
{
    return platform::programPath (VELANTIS_TESTS "/wizard/definitions/" + name + ".cfg");
}
