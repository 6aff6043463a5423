#include "forms/fields/CmCompoDataLiteral.h"

#include "base/CuFail.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"

bool CmCompoDataLiteral::convert (const char* key, std::string_view text, CwSTypeDesc type, CwSValue& value)
{
    value.SetString (text);
    return CwSValue::ConvertToType (ConvParseText, value, type) ||
           CuFail (0,
                   {"Das Attribut \"[*]\" des Eingabefeldes enthält einen ungültigen Wert:",
                    "The control's attribute \"[*]\" contains an invalid value:"},
                   key);
}

namespace
{
template <class Item, class Read>
bool convertList (const char* key, std::string_view text, CwSType type, std::vector<Item>& items, const Read& read)
{
    CwSValue list;
    if (text.empty ())
        return true;
    if (!CmCompoDataLiteral::convert (key, text, CwSTypeDesc::InitList (type), list))
        return false;
    for (const CwSValue& item : list.Get<CwSList> ().Values ())
        items.push_back (read (item));
    return true;
}
}

bool CmCompoDataLiteral::readTexts (const char* key, std::string_view text, std::vector<std::string>& texts)
{
    return convertList (key, text, CwSType::String, texts,
                        [] (const CwSValue& item) { return std::string (item.GetString ()); });
}

bool CmCompoDataLiteral::readNumbers (const char* key, std::string_view text, std::vector<int>& numbers)
{
    return convertList (key, text, CwSType::Integer, numbers,
                        [] (const CwSValue& item) { return static_cast<int> (item.GetInteger ()); });
}

bool CmCompoDataLiteral::readNamedTexts (const char* key, std::string_view text, CuNameValueList& texts)
{
    CwSValue map;
    if (text.empty ())
        return true;
    if (!convert (key, text, CwSTypeDesc::InitMap (CwSType::String, CwSType::String), map))
        return false;
    texts = map.Get<CwSMap> ().ToNameValueList ();
    return true;
}

CwSValue CmCompoDataLiteral::valueOf (std::string_view text, CwSTypeDesc type)
{
    const CuMsgSuppress quiet;
    CwSValue value = CwSValue::String (text);
    const bool isOne = !text.empty () && CwSValue::ConvertToType (ConvParseText, value, type);
    return isOne ? value : CwSValue::Default (type);
}

std::string CmCompoDataLiteral::textOf (CwSValue value)
{
    const CuMsgSuppress quiet;
    return CwSValue::ConvertToType (ConvParseText, value, CwSType::String) ? std::string (value.GetString ())
                                                                           : std::string ();
}
