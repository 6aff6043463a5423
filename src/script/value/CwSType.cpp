#include "script/value/CwSType.h"

#include "base/CuFail.h"

#include <array>

namespace
{
constexpr std::array<std::string_view, CwSTypeCount> keywords {
    "VOID",      "STRING",    "INTEGER",   "FLOAT",      "DATE",           "TIME",  "VERSION", "BOOL",
    "BINARY",    "DYNSTRUCT", "IPADDRESS", "DATETIME",   "ARRAY",          "LIST",  "MAP",     "TABLE",
    "STRUCT",    "TREE",      "ANY",       "IPADDRESS6", "TIMERULE",       "FFIND", "RFIND",   "WMI",
    "VALUELIST", "BINFILE",   "INIFILE",   "GRAPHIC",    "REPOSITORYLINK", "???"};
}

bool CheckTypeCode (std::int64_t code)
{
    if (code != 0 && IsTypeCodeOrVoid (code))
        return true;
    return CuFail (15911, {"[*] ist kein gültiger Datentyp.", "[*] is no valid data type."}, code);
}

std::string_view GetTypeCodeName (CwSType type) noexcept
{
    return IsContainerTypeCode (type) ? keywords.back () : GetContainerKeyword (type);
}

std::string_view GetContainerKeyword (CwSType type) noexcept
{
    return static_cast<std::size_t> (type) < keywords.size () ? keywords[static_cast<std::size_t> (type)]
                                                              : keywords.back ();
}
