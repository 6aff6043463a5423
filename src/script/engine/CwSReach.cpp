// Steps on the way to a stored value that the loop does not take itself, and all that can be wrong with a step.
#include "script/catalogue/CwSCatalogue.h"
#include "script/engine/CwSMachine.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSRange.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSTable.h"

namespace
{
std::string_view variableOf (const CwSStep& step) noexcept
{
    return StripStructNameSuffix (step.access->elements[0].name);
}

std::string_view nameAt (const CwSStep& step, std::size_t element) noexcept
{
    return step.access->elements[element].name;
}

const CwSExpr* firstIndex (const CwSStep& step) noexcept
{
    return step.access->elements[step.element].indices[0];
}

// Two texts: for the variable itself, and for an element of it.
void addLine (const CwSStep& step, std::size_t reached, const CuText& variable, const CuText& element)
{
    if (reached == 0)
        CuFail (0, variable, variableOf (step));
    else
        CuFail (0, element, nameAt (step, reached), variableOf (step));
}
}

CwSValue* CwSMachine::ReachMember (CwSValue& base, const CwSStep& step)
{
    const std::string_view name = nameAt (step, step.element);
    const std::size_t reached = step.element - 1;
    if (!base.Is (CwSType::Struct) && !base.Is (CwSType::DynStruct))
    {
        if (FindBuiltinMethod (name))
            CuFail (0,
                    {"\"[*]\" ist eine Methode und hat Klammern, auch ohne Argumente.",
                     "\"[*]\" is a method and has brackets, even without arguments."},
                    name);
        addLine (step, reached, {"Die Variable \"[*]\" ist keine Struktur.", "Variable \"[*]\" is not a struct."},
                 {"Das Element \"[*]\" der Variablen \"[*]\" ist keine Struktur.",
                  "Element \"[*]\" of variable \"[*]\" is not a struct."});
        Fail (14641,
              {"Der Struktur-Operator \".\" kann nur auf Variablen vom Typ STRUCT oder DYNSTRUCT angewendet werden",
               "Structure operator \".\" is only applicable to variables of type STRUCT or DYNSTRUCT"});
        return nullptr;
    }
    if (CwSValue* const member = base.Get<CwSDynStruct> ().GetMemberAddress (name))
    {
        // A structure that came from a text may hold something else than its declaration, on which all that follows
        // relies.
        const CwSTypeDetail& declared = step.type.Detail ();
        if (declared.members.empty () || member->HasType (declared.members[step.member].type))
            return member;
        CwSValue converted = *member;
        if (!Convert (converted, {declared.members[step.member].type, {}}))
            return nullptr;
        *member = std::move (converted);
        return member;
    }
    if (reached == 0)
        Fail (14641,
              {"Die Variable \"[*]\" enthält kein Element mit Namen \"[*]\".",
               "Variable \"[*]\" does not contain an element named \"[*]\"."},
              variableOf (step), name);
    else
        Fail (14641,
              {"Das Element \"[*]\" der Variablen \"[*]\" enthält kein Unterelement mit Namen \"[*]\".",
               "Element \"[*]\" of variable \"[*]\" does not contain a sub element named \"[*]\"."},
              nameAt (step, reached), variableOf (step), name);
    return nullptr;
}

CwSValue* CwSMachine::ReachNumbers (CwSValue& base, const CwSStep& step, const CwSCell* numbers, std::size_t count)
{
    if (base.Is (CwSType::List))
    {
        const std::uint64_t position = static_cast<std::uint64_t> (numbers[0].i) - 1;
        if (CwSValue* const piece = base.Get<CwSList> ().FindPiece (static_cast<std::int64_t> (position)))
            return piece;
    }
    if (base.Is (CwSType::Table))
    {
        CwSTable& table = base.Get<CwSTable> ();
        const std::uint64_t row = static_cast<std::uint64_t> (numbers[0].i) - 1,
                            column = static_cast<std::uint64_t> (numbers[1].i) - 1;
        if (std::cmp_less (row, table.GetRowCount ()) && column < table.GetColumnCount ())
            return &table.Row (static_cast<std::int64_t> (row))[column];
    }
    if (base.Is (CwSType::Array) && count > 1)
    {
        const CwSArray& array = base.Get<CwSArray> ();
        const CwSTypeDesc::Sizes& sizes = array.GetSizes ();
        std::uint64_t place = 0;
        bool isInside = true;
        for (std::size_t i = 0; i < count; ++i)
        {
            const std::uint64_t index = static_cast<std::uint64_t> (numbers[i].i) - 1;
            isInside = isInside && index < sizes[i];
            place = place * sizes[i] + index;
        }
        if (isInside)
            return array.Find (static_cast<std::int64_t> (place));
    }
    CwSValue keys[3];
    for (std::size_t i = 0; i < count; ++i)
        keys[i].SetInteger (numbers[i].i);
    return ReachIndex (base, step, keys, count);
}

CwSValue* CwSMachine::ReachPair (CwSValue& base, const CwSStep& step, CwSCell row, CwSCell column)
{
    const CwSCell numbers[] {row, column};
    return ReachNumbers (base, step, numbers, std::size (numbers));
}

// For a key that has just been looked for.
CwSValue* CwSMachine::ReachEntry (CwSMap& map, const CwSStep& step, const CwSValue& key)
{
    if (step.create)
        return &map.Add (key, CwSValue::Default (map.GetElementType ()));
    const std::optional<std::string> text = CwSQuietText (0, key);
    Report (14641,
            text ? CuFormat ({"Ungültiger Index \"[*]\" in eine Map.", "Invalid Map index \"[*]\"."}, *text)
                 : CuFormat ({"Ungültiger Index in eine Map.", "Invalid Map index."}),
            firstIndex (step), true);
    return nullptr;
}

CwSValue* CwSMachine::ReachEntry (CwSMap& map, const CwSStep& step, CwSCell number)
{
    CwSValue key = CwSValue::Default (map.GetKeyType ());
    key.PutInteger (number.i);
    if (step.create)
        return &map.Add (std::move (key), CwSValue::Default (map.GetElementType ()));
    return ReachEntry (map, step, key);
}

CwSValue* CwSMachine::ReachIndex (CwSValue& base, const CwSStep& step, CwSValue* keys, std::size_t count)
{
    const auto fail = [&] (bool isCatchable, const CuText& pattern, auto&&... arguments) -> CwSValue*
    {
        Report (14641, CuFormat (pattern, arguments...), firstIndex (step), isCatchable);
        return nullptr;
    };
    constexpr CuText oneIndex {"Der [*]-Index darf nur eine Dimension haben",
                               "[*] index must have one dimension only"};
    constexpr CuText manyIndexes {"Der [*]-Index muss [*] Dimensionen haben", "[*] index must have [*] dimensions"};

    const CwSType type = base.GetType ();
    const std::string_view word = GetContainerKeyword (type);
    switch (type)
    {
    case CwSType::Array:
        if (const int dimensions = base.Get<CwSArray> ().GetDimCount (); std::cmp_not_equal (dimensions, count))
            return dimensions == 1 ? fail (false, oneIndex, word) : fail (false, manyIndexes, word, dimensions);
        break;
    case CwSType::List:
    case CwSType::ValueList:
    case CwSType::Map:
        if (count != 1)
            return fail (false, oneIndex, type == CwSType::ValueList ? "LIST" : word);
        break;
    case CwSType::Table:
        if (count != 2)
            return fail (false, manyIndexes, word, 2);
        break;
    default:
        addLine (step, step.element,
                 {"Die Variable \"[*]\" ist kein Container.", "Variable \"[*]\" is not a container."},
                 {"Das Element \"[*]\" der Variablen \"[*]\" ist kein Container.",
                  "Element \"[*]\" of variable \"[*]\" is not a container."});
        return fail (false, {"Indizes können nur auf Container-Variablen angewendet werden",
                             "Indexes are only applicable to cntainer variables"});
    }

    if (type == CwSType::Map)
    {
        CwSMap& map = base.Get<CwSMap> ();
        CwSValue key = keys[0];
        if (!CwSValue::ConvertToType (0, key, map.GetKeyType ()))
        {
            ReportNested (nullptr, CwSNotAssigned);
            CuFail (0, {"Der Map-Index hat einen ungültigen Datentyp.", "Map index has invalid data type."});
            return nullptr;
        }
        bool hasFailed = false;
        if (CwSValue* const value = map.Find (key, &hasFailed))
            return value;
        if (!hasFailed)
            return ReachEntry (map, step, key);
        ReportNested (firstIndex (step));
        return nullptr;
    }

    std::int64_t places[3] {};
    for (std::size_t i = 0; i < count; ++i)
    {
        CwSValue key = keys[i];
        if (!Convert (key, {CwSType::Integer, {}}))
            return nullptr;
        if (!CheckUInt32Range (key.GetInteger ()))
        {
            ReportNested (firstIndex (step));
            return nullptr;
        }
        if (key.GetInteger () == 0)
            return fail (true, {"0 ist kein gültiger Wert für einen Container-Index",
                                "0 is an invalid value when used as container index"});
        places[i] = key.GetInteger () - 1;
    }
    CwSValue* const element = type == CwSType::Array
                                  ? base.Get<CwSArray> ().GetElementAddress (places[0], places[1], places[2])
                              : type == CwSType::Table ? base.Get<CwSTable> ().GetCellAddress (places[0], places[1])
                                                       : base.Get<CwSList> ().GetValueAddress (places[0]);
    if (!element)
    {
        const CwSMessage message = CwSMessage::Take ();
        Report (14641, message.text, firstIndex (step), true);
    }
    return element;
}
