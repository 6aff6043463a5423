// Data types, as declarations name them.
#include "base/CuDepthGuard.h"
#include "base/CuMemPool.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/parser/CwSParseTexts.h"
#include "script/parser/CwSParser.h"

#include <limits>

namespace
{
CwSType baseTypeOf (CwSKeyword keyword) noexcept
{
    switch (keyword)
    {
    case CwSKeyword::STRING: return CwSType::String;
    case CwSKeyword::INTEGER: return CwSType::Integer;
    case CwSKeyword::FLOAT: return CwSType::Float;
    case CwSKeyword::BOOL: return CwSType::Bool;
    case CwSKeyword::BINARY: return CwSType::Binary;
    case CwSKeyword::FFIND: return CwSType::FFind;
    case CwSKeyword::RFIND: return CwSType::RFind;
    case CwSKeyword::WMI: return CwSType::Wmi;
    case CwSKeyword::BINFILE: return CwSType::BinFile;
    case CwSKeyword::INIFILE: return CwSType::Ini;
    case CwSKeyword::GRAPHIC: return CwSType::Graphic;
    case CwSKeyword::DYNSTRUCT: return CwSType::DynStruct;
    case CwSKeyword::ANY: return CwSType::Any;
    case CwSKeyword::VERSION: return CwSType::Version;
    case CwSKeyword::IPADDRESS: return CwSType::IpAddress;
    case CwSKeyword::IPADDRESS6: return CwSType::IpAddress6;
    case CwSKeyword::REPOSITORYLINK: return CwSType::RepoLink;
    case CwSKeyword::DATE: return CwSType::Date;
    case CwSKeyword::TIME: return CwSType::Time;
    case CwSKeyword::DATETIME: return CwSType::DateTime;
    case CwSKeyword::TIMERULE: return CwSType::Timerule;
    default: return CwSType::Void;
    }
}

// Containers and objects of the system do not lie in containers.
bool canBeElement (CwSType type) noexcept
{
    return !(type >= CwSType::Array && type <= CwSType::Table) && !(type >= CwSType::FFind && type <= CwSType::Wmi) &&
           !(type >= CwSType::BinFile && type <= CwSType::Graphic);
}
}

bool CwSParser::IsTypeWord (CwSKeyword keyword) noexcept
{
    switch (keyword)
    {
    case CwSKeyword::ARRAY:
    case CwSKeyword::LIST:
    case CwSKeyword::MAP:
    case CwSKeyword::TABLE:
    case CwSKeyword::STRUCT:
    case CwSKeyword::TREE: return true;
    default: return baseTypeOf (keyword) != CwSType::Void;
    }
}

// type = ARRAY sizes OF element-type | LIST OF element-type | MAP element-type TO element-type
//      | TABLE sizes OF element-type | STRUCT name | TREE | a word for any other type
std::optional<CwSTypeDesc> CwSParser::ParseDataType (bool isOptional)
{
    const CwSKeyword keyword = Peek ().keyword;
    if (const CwSType base = baseTypeOf (keyword); base != CwSType::Void)
    {
        Take (keyword);
        return base;
    }

    switch (keyword)
    {
    case CwSKeyword::TREE: Take (keyword); return CwSTypeDesc::InitTree ();
    case CwSKeyword::STRUCT: Take (keyword); return ParseStructType ();
    case CwSKeyword::LIST:
    {
        Take (keyword);
        const auto element = ParseElementType (true);
        return element ? std::optional (CwSTypeDesc::InitList (*element)) : std::nullopt;
    }
    case CwSKeyword::MAP:
    {
        Take (keyword);
        const auto key = ParseElementType (false);
        if (!key)
            return std::nullopt;
        if (!Take (CwSKeyword::TO))
            return Fail (14618, CwSParseTexts::missingTo);
        const auto value = ParseElementType (false);
        return value ? std::optional (CwSTypeDesc::InitMap (*key, *value)) : std::nullopt;
    }
    case CwSKeyword::ARRAY:
    case CwSKeyword::TABLE: Take (keyword); return ParseSizedType (keyword == CwSKeyword::TABLE);
    default: break;
    }
    if (!isOptional)
        Fail (14618, {"Erwarte einen Datentyp", "Expecting a data type"});
    return std::nullopt;
}

std::optional<CwSTypeDesc> CwSParser::ParseSizedType (bool isTable)
{
    const Place start = Here ();
    CwSTypeDesc::Sizes sizes {};
    if (!ParseArrayDims (sizes))
        return std::nullopt;
    if (isTable && sizes[1] != 0)
        return Fail (start, 14718,
                     {"Tabellen müssen mit nur einem Index (der Anzahl der Spalten) definiert werden",
                      "Tables must be defined with a single index (specifying the number of columns) only"});
    const auto element = ParseElementType (true);
    if (!element)
        return std::nullopt;
    return isTable ? CwSTypeDesc::InitTable (*element, sizes[0]) : CwSTypeDesc::InitArray (sizes, *element);
}

// [ OF ] type
std::optional<CwSTypeDesc> CwSParser::ParseElementType (bool afterOf)
{
    if (afterOf && !Take (CwSKeyword::OF))
        return Fail (14618, {"Erwarte das Schlüsselwort \"OF\"", "Expecting keyword \"OF\""});
    const Place start = Here ();
    const CuDepthGuard depth;
    if (!depth)
        return Fail (14618, CwSParseTexts::tooDeep);
    const auto type = ParseDataType (false);
    if (!type || canBeElement (type->Type ()))
        return type;
    Fail (start, 14618,
          {"Erwarte einen Basis-Datentyp oder eine Struktur (Container und System-Datentypen können hier nicht "
           "verwendet werden)",
           "Expecting a base data type or a struct (containers and system data types can not be used here)"});
    return std::nullopt;
}

std::optional<CwSTypeDesc> CwSParser::ParseStructType ()
{
    const Place start = Here ();
    const std::string_view name = TakeName ();
    if (name.empty ())
        return Fail (14718, CwSParseTexts::missingStructName);
    if (!CheckName (start, 14718, name))
        return std::nullopt;
    return CwSTypeDesc::InitStructName (name);
}

// sizes = "[" number { "," number } "]"
bool CwSParser::ParseArrayDims (CwSTypeDesc::Sizes& sizes)
{
    constexpr CuText expectingMore {"Erwarte die Größe des Arrays oder das Zeichen ']'",
                                    "Expecting array size or character ']'"};
    if (!Take ('['))
        return Fail (14603, {"Fehlende öffnende Klammer '[' am Anfang des Ausdrucks",
                             "Missing opening bracket '[' at expression start"});
    std::size_t count = 0;
    do
    {
        const Place place = Here ();
        if (count == sizes.size ())
            return Fail (14603, {"Arrays haben höchstens [*] Dimensionen", "Arrays have a maximum of [*] dimensions"},
                         sizes.size ());
        const CwSLit* const size = ParseNumber ();
        if (!size || size->type != CwSLitKind::Integer)
            return count ? Fail (place, 14603, expectingMore)
                         : Fail (place, 14603, {"Erwarte die Größe des Arrays", "Expecting the array size"});
        sizes[count++] = size->integer > std::numeric_limits<std::int32_t>::max ()
                             ? 0
                             : static_cast<std::uint32_t> (std::max<std::int64_t> (size->integer, 0));
        // All elements together must be countable, too.
        if (sizes[count - 1] == 0 || !CwSTypeDesc::IsValidArray (sizes))
            return Fail (place, 14603, {"Ungültige Größe des Arrays", "Invalid array size"});
    } while (Take (','));
    return Take (']') || Fail (14603, expectingMore);
}
