// What a value is, and copies of values.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSTable.h"

#include <algorithm>

bool Func_GetType (CwSCall& call)
{
    return call.Return (static_cast<std::int64_t> (call[0].GetEffectiveType ()));
}

bool Func_Clone (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    CwSValue source = call[0], copy;
    source.UnwrapAll ();
    if (!copy.CopyFrom (source, CwSCopyFor::ThisThread))
        return false;
    call.result.SetAny (copy);
    return true;
}

bool Func_GetContainerType (CwSCall& call)
{
    const CwSTypeDesc type = [&]
    {
        CwSValue value = call[0];
        value.UnwrapAll ();
        return CwSTypeDesc::InitFromValue (value);
    }();
    CwSTypeDesc base, value;
    CwSTypeDesc::Sizes sizes {};
    std::string structName;
    switch (type.Type ())
    {
    case CwSType::Array:
    case CwSType::Table: sizes = type.Detail ().sizes; [[fallthrough]];
    case CwSType::List: base = type.GetElementType (); break;
    case CwSType::Map:
        base = type.GetKeyType ();
        value = type.GetElementType ();
        break;
    case CwSType::Struct: structName = StripStructNameSuffix (type.Detail ().name); break;
    case CwSType::Tree: break;
    default:
        return CuFail (14720, {"Diese Funktion kann nur für Container aufgerufen werden.",
                               "This function can only be called for containers."});
    }
    const auto nameOf = [] (CwSTypeDesc part)
    { return part.Type () == CwSType::Struct ? StripStructNameSuffix (part.Detail ().name) : std::string_view (); };
    const auto number = [] (auto code) { return CwSValue::Integer (static_cast<std::int64_t> (code)); };
    call.result =
        CwSMakeStruct ("ccContainerType",
                       {number (base.Type ()), CwSValue::String (structName.empty () ? nameOf (base) : structName),
                        number (value.Type ()), CwSValue::String (nameOf (value)), number (sizes[0]),
                        number (sizes[1]), number (sizes[2])});
    return true;
}

// Whether the value could be assigned to a variable of a type. The extended form also reads texts.
bool Func_IsCompatible (CwSCall& call)
{
    const auto code = call.Int32 (1);
    if (!code || call.checkOnly)
        return code.has_value ();
    if (!CheckTypeCode (*code))
        return false;

    const auto type = static_cast<CwSType> (*code);
    CwSValue value = call[0];
    value.UnwrapAll ();
    if (IsContainerTypeCode (type))
        return call.ReturnBool (value.Is (type));
    constexpr CwSType readable[] = {CwSType::Integer, CwSType::Float, CwSType::Date,    CwSType::Time,
                                    CwSType::Version, CwSType::Bool,  CwSType::DateTime};
    const bool reads =
        call.Bool (2) && value.Is (CwSType::String) && std::ranges::find (readable, type) != std::end (readable);
    const CuMsgSuppress quiet;
    return call.ReturnBool (CwSValue::ConvertToType (reads ? ConvParseText : 0, value, type));
}
