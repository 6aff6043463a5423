// The order of two values, as operators, searches and sorts use it.
#include "script/value/CwSValue.h"

#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSTable.h"

#include <algorithm>

namespace
{
using Order = std::optional<int>; // nothing after a message

// "Not a number" is neither less nor greater, so it counts as equal to everything.
template <class Number>
int orderOf (const Number& a, const Number& b) noexcept
{
    return a < b ? -1 : b < a ? 1 : 0;
}

// The first difference decides, then the number of values.
Order compareAll (std::span<const CwSValue> a, std::span<const CwSValue> b)
{
    // An element that cannot be compared ends the comparison with nothing; it does not count as a
    // difference.
    for (std::size_t i = 0; i < std::min (a.size (), b.size ()); ++i)
        if (const Order order = a[i].Compare (b[i]); !order || *order != 0)
            return order;
    // With equal beginnings the shorter one is less: 1, 2 comes before 1, 2, 0.
    return orderOf (a.size (), b.size ());
}

Order compareStructs (const CwSDynStruct& a, const CwSDynStruct& b)
{
    const std::size_t common = std::min (a.Values ().size (), b.Values ().size ());
    for (std::size_t i = 0; i < common; ++i)
    {
        // Names go before values at each place: dynamic structures may have different members, and
        // their values are only worth comparing under the same name.
        if (const int order = CuStrICmp (a.Layout ().members[i].name, b.Layout ().members[i].name))
            return order;
        if (const Order order = a.Values ()[i].Compare (b.Values ()[i]); !order || *order != 0)
            return order;
    }
    return orderOf (a.Values ().size (), b.Values ().size ());
}

Order compareMaps (const CwSMap& a, const CwSMap& b)
{
    // Both maps are walked side by side, so the result depends on the order in which they give
    // their entries. A:1, B:2 is less than A:1, C:0, because the second keys decide before the
    // values are looked at.
    for (auto x = a.begin (), y = b.begin (); x != a.end () && y != b.end (); ++x, ++y)
    {
        if (const Order order = x->key.Compare (y->key); !order || *order != 0)
            return order;
        if (const Order order = x->value.Compare (y->value); !order || *order != 0)
            return order;
    }
    return orderOf (a.GetCount (), b.GetCount ());
}

// The columns are the same: tables with different ones have different types.
Order compareTables (const CwSTable& a, const CwSTable& b)
{
    // Rows decide from the top, cell by cell; the number of rows counts only when all common rows
    // are equal.
    for (std::int64_t row = 0; row < std::min (a.GetRowCount (), b.GetRowCount ()); ++row)
        if (const Order order = compareAll (a.Row (row), b.Row (row)); !order || *order != 0)
            return order;
    return orderOf (a.GetRowCount (), b.GetRowCount ());
}

// Both values must have the same type, elements included: only the first one's type is looked at,
// and the second is read the same way.
Order compareSameType (const CwSValue& a, const CwSValue& b)
{
    switch (const CwSType type = a.GetEffectiveType ())
    {
    case CwSType::String: return CuStrICmp (a.GetString (), b.GetString ());
    case CwSType::Integer:
    case CwSType::Bool: return orderOf (a.GetInteger (), b.GetInteger ());
    case CwSType::Float: return orderOf (a.GetFloat (), b.GetFloat ());
    case CwSType::Date:
    case CwSType::Time:
    case CwSType::DateTime: return orderOf (a.GetTime (), b.GetTime ());
    case CwSType::Version: return orderOf (a.GetVersion (), b.GetVersion ());
    case CwSType::IpAddress: return orderOf (a.GetIpAddress (), b.GetIpAddress ());
    case CwSType::IpAddress6: return orderOf (a.GetIpAddress6 (), b.GetIpAddress6 ());
    case CwSType::DynStruct:
    case CwSType::Struct: return compareStructs (a.Get<CwSDynStruct> (), b.Get<CwSDynStruct> ());
    case CwSType::Array: return compareAll (a.Get<CwSArray> ().Values (), b.Get<CwSArray> ().Values ());
    case CwSType::List:
    case CwSType::ValueList: return compareAll (a.Get<CwSList> ().Values (), b.Get<CwSList> ().Values ());
    case CwSType::Map: return compareMaps (a.Get<CwSMap> (), b.Get<CwSMap> ());
    case CwSType::Table: return compareTables (a.Get<CwSTable> (), b.Get<CwSTable> ());
    default:
        // An object whose CompareTo gives nothing ends in the message below, as does a type
        // without a case here, so CompareTo needs no message of its own.
        if (IsRefTypeCode (type))
            if (const Order order = a.GetObject ().CompareTo (b.GetObject ()))
                return order;
        CuFail (15930,
                {"Werte vom Typ \"[*]\" können nicht als Operanden von Vergleichsoperatoren verwendet werden.",
                 "Values of type \"[*]\" cannot be used as operands of relational operators."},
                GetContainerKeyword (type));
        return std::nullopt;
    }
}
}

std::optional<int> CwSValue::Compare (const CwSValue& other) const
{
    const CwSType type = GetEffectiveType ();
    // Simple values of one type are compared without making copies. Containers and dynamic
    // structures must go the long way, because their type code does not tell the element types:
    // LIST OF STRING and LIST OF INTEGER share one.
    if (type == other.GetEffectiveType () && !IsContainerTypeCode (type) && type != CwSType::DynStruct)
        return compareSameType (*this, other);

    // Comparing elements comes back to this method, and a container of ANY can hold itself. The
    // guard turns endless nesting into a message before the stack runs out.
    const CuDepthGuard depth;
    if (!depth)
    {
        CwSFailDepth (15930);
        return std::nullopt;
    }
    // Unwrapping changes a value, and the operands must stay as they are, so it is done on copies.
    // The types are taken only afterwards, which lets the content of an ANY compare with a plain
    // value.
    CwSValue a = *this, b = other;
    a.UnwrapAll ();
    b.UnwrapAll ();
    const CwSTypeDesc aType = CwSTypeDesc::InitFromValue (a), bType = CwSTypeDesc::InitFromValue (b);
    // Nothing is converted here: an INTEGER 1 and a FLOAT 1.0 end in the message, so a caller that
    // wants them compared must convert one first.
    if (aType.IsIdentical (bType))
        return compareSameType (a, b);
    CuFail (15930,
            {"Dieser Wert vom Typ \"[*]\" kann nicht mit einem Wert vom Typ \"[*]\" verglichen werden.",
             "This value of type \"[*]\" cannot be compared with a value of type \"[*]\"."},
            aType.GetName (), bType.GetName ());
    return std::nullopt;
}
