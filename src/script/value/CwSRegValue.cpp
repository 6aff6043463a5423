/*
 * Translates registry values into script values, and lists of texts back into registry values.
 */
#include "script/value/CwSRegValue.h"

#include "script/value/CwSBinary.h"

CwSValue CwSFromRegValue (const CwRegValue& value)
{
    switch (value.Type ())
    {
    case CwReg::Sz:
    case CwReg::ExpandSz: return CwSValue::String (value.Text ());
    // Script integers have a sign: a QWord with all bits set becomes -1.
    case CwReg::DWord:
    case CwReg::DWordBigEndian:
    case CwReg::QWord: return CwSValue::Integer (static_cast<std::int64_t> (value.Number ()));
    default: break;
    }
    CwSValue result;
    if (value.Type () != CwReg::MultiSz)
        result.Create<CwSBinary> (value.GetRawData ());
    else
        for (CwSMultiSz& list = result.Create<CwSMultiSz> (); const std::string& text : value.MultiString ())
            list.AddString (text);
    return result;
}

CwRegValue CwSToMultiString (const CwSList& texts)
{
    CwRegValue::Texts result;
    for (const CwSValue& text : texts.Values ())
        result.emplace_back (text.GetString ());
    return CwRegValue::FromTexts (std::move (result));
}
