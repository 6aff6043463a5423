// The text of a value for people: containers between braces, one element a line.
#include "script/value/CwSValue.h"

#include "base/CuDepthGuard.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSTable.h"

// Containers get their text from their own PlainString and share the braces at the end; the other
// types return from within the switch. Nothing comes back when the nesting is too deep, or when a
// container or a conversion fails.
std::optional<std::string> CwSValue::FormatPlain () const
{
    const CuDepthGuard depth;
    if (!depth)
    {
        CwSFailDepth (15913);
        return std::nullopt;
    }

    std::optional<std::string> text;
    switch (const CwSType type = GetEffectiveType ())
    {
    case CwSType::String: return std::string (GetString ());
    case CwSType::DynStruct:
    case CwSType::Struct: text = Get<CwSDynStruct> ().PlainString ("=", ", "); break;
    case CwSType::Array: text = Get<CwSArray> ().PlainString ("\n"); break;
    case CwSType::List: text = Get<CwSList> ().PlainString ("\n"); break;
    case CwSType::Map: text = Get<CwSMap> ().PlainString ("=", "\n"); break;
    case CwSType::Table: text = Get<CwSTable> ().PlainString ("\n", "|"); break;
    default:
        if (type == CwSType::Tree)
            return GetObject ().GetPlainText ();
        // An empty ANY and an argument not given count as empty text, and are not put through the
        // conversion.
        if (type == CwSType::Void && (IsAny () || Content () == CwSType::NotGiven))
            return std::string ();
        // The conversion changes what it is given, so it works on a copy.
        CwSValue converted = *this;
        converted.UnwrapAll ();
        if (!ConvertToType (0, converted, CwSType::String))
            return std::nullopt;
        return std::string (converted.GetString ());
    }
    // A container that failed has no text, and stays without one.
    if (text)
        text = "{ " + *text + " }";
    return text;
}
