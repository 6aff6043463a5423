#include "script/catalogue/CwSConstDef.h"

#include "base/CuFail.h"

CwSValue CwSFixedValue::Get () const
{
    switch (type_)
    {
    case CwSType::Void: return {};
    case CwSType::Bool: return CwSValue::Bool (integer_);
    case CwSType::Integer: return CwSValue::Integer (integer_);
    case CwSType::Float: return CwSValue::Float (number_);
    default: break;
    }
    CwSValue value = CwSValue::String (text_);
    CwSValue::ConvertToType (ConvParseText, value, type_);
    return value;
}

bool EvaluateConstant (const CwSConstDef& constant, CwScript* engine, CwSValue& result)
{
    if (!constant.compute)
    {
        result = constant.value.Get ();
        return true;
    }
    if (!constant.compute (engine, result))
        return false;
    if (result.GetType () == constant.value.Type ())
        return true;
    return CuFail (14641,
                   {"Die Konstante \"[*]\" hat den Typ [*], aber einen Wert vom Typ [*].",
                    "The constant \"[*]\" is of type [*] but has a value of type [*]."},
                   constant.name, CwSTypeDesc (constant.value.Type ()).GetName (),
                   CwSTypeDesc::InitFromValue (result).GetName ());
}

std::vector<std::pair<std::string, std::string>> ExportConstantGroup (std::span<const CwSConstDef> constants,
                                                                      CwScript* engine, std::uint32_t mask,
                                                                      bool keepPrefix)
{
    const CuMsgSuppress quiet;
    const bool withoutGroup = (mask & 0xFFFF) == 0xFFFF;
    std::vector<std::pair<std::string, std::string>> result;
    for (const CwSConstDef& constant : constants)
    {
        if (!(constant.group & mask) && !(withoutGroup && constant.group == 0))
            continue;
        CwSValue value;
        if (!EvaluateConstant (constant, engine, value) || !CwSValue::ConvertToType (0, value, CwSType::String) ||
            value.GetString ().empty ())
            continue;
        std::string_view name = constant.name;
        if (!keepPrefix && name.starts_with ("cc"))
            name.remove_prefix (2);
        result.emplace_back (name, value.GetString ());
    }
    return result;
}
