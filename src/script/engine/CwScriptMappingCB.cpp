#include "script/engine/CwScriptMappingCB.h"

#include "base/CuFail.h"
#include "script/engine/CwSCallTexts.h"
#include "script/engine/CwSMachine.h"
#include "script/value/CwSBinary.h"
#include "script/value/CwSDynStruct.h"
#include "script/value/CwSRegValue.h"

namespace
{
constexpr int messageId = 14674;

// False after a message for a value that does not go with the type.
bool fromScript (const CwSValue& value, std::int64_t type, CwRegValue& result)
{
    const auto code = static_cast<std::uint32_t> (type);
    if (value.Is (CwSType::String) && (type == CwReg::Sz || type == CwReg::ExpandSz))
        result = CwRegValue::FromText (value.GetString (), code);
    else if (value.Is (CwSType::Integer) && (type == CwReg::DWord || type == CwReg::DWordBigEndian))
        result = CwRegValue::FromNumber (static_cast<std::uint32_t> (value.GetInteger ()), code);
    else if (value.Is (CwSType::Integer) && type == CwReg::QWord)
        result = CwRegValue::FromNumber (static_cast<std::uint64_t> (value.GetInteger ()), code);
    else if (value.Is (CwSType::List) && value.Get<CwSList> ().GetElementType ().Type () == CwSType::String)
        result = CwSToMultiString (value.Get<CwSList> ());
    else if (value.Is (CwSType::Binary))
        return result.SetFromRaw (code, value.Get<CwSBinary> ().Data ());
    else if (value.Is (CwSType::String) || value.Is (CwSType::Integer))
        return CuFail (messageId,
                       {"Das Element \"[*]\" der Struktur gibt den unerwarteten Registry-Typ [*] zurück.",
                        "Element \"[*]\" of Struct returns unexpected Registry type [*]."},
                       "Value", type);
    else
        return CuFail (messageId,
                       {"Das Element \"[*]\" der Struktur hat den unerwarteten Datentyp [*].",
                        "Element \"[*]\" of Struct has unexpected data type [*]."},
                       "Value", CwSTypeDesc::InitFromValue (value).GetName ());
    return true;
}
}

CwScriptMappingCB::CwScriptMappingCB (CwScript& engine, CwSValue argument) : engine_ (engine)
{
    arguments_[0].Create<CwSDynStruct> ();
    arguments_[1] = std::move (argument);
}

void CwScriptMappingCB::operator() (CwRegMapRequest& request)
{
    request.ok = Ask (request);
    if (!request.ok)
        CuFail (messageId,
                {"Beim Ausführen der Callback-Funktion \"[*]\" ist ein Fehler aufgetreten:",
                 "An error occurred while executing callback function \"[*]\":"},
                request.function);
}

bool CwScriptMappingCB::Ask (CwRegMapRequest& request)
{
    const CwSScriptFunction* const function = engine_.FindFunction (request.function);
    if (!function)
        return CuFail (messageId, CwSUndefinedFunction, request.function);
    if (!function->node->isCallback)
        return CuFail (messageId, CwSNoCallback, request.function);
    Fill (request);
    CwSValue ignored;
    return engine_.CallScriptFunction (*function, arguments_, ignored) && Read (request);
}

void CwScriptMappingCB::Fill (const CwRegMapRequest& request)
{
    static const CwSMember members[] = {
        {"Key", CwSType::String}, {"Entry", CwSType::String}, {"Value", CwSType::Any}, {"Type", CwSType::Integer}};
    CwSDynStruct& structure = arguments_[0].Get<CwSDynStruct> ();
    structure.InitMembers ({members, request.entry ? std::size (members) : 1});
    structure.SetMemberRaw ("Key", CwSValue::String (request.key));
    if (!request.entry)
        return;
    CwSValue value;
    value.SetAny (CwSFromRegValue (request.value));
    structure.SetMemberRaw ("Entry", CwSValue::String (*request.entry));
    structure.SetMemberRaw ("Value", value);
    structure.SetMemberRaw ("Type", CwSValue::Integer (request.value.Type ()));
}

bool CwScriptMappingCB::Read (CwRegMapRequest& request) const
{
    const CwSDynStruct& structure = arguments_[0].Get<CwSDynStruct> ();
    CwSValue key, entry, value, type;
    if (!structure.GetMember ("Key", key, CwSType::String))
        return false;
    if (request.entry)
    {
        if (!structure.GetMember ("Entry", entry, CwSType::String) ||
            !structure.GetMember ("Value", value, CwSType::Any) ||
            !structure.GetMember ("Type", type, CwSType::Integer))
            return false;
        value.UnwrapAll ();
        const bool isKept = request.entry->empty () || !entry.GetString ().empty (); // the default value has no name
        request.entry = entry.GetString ();
        if (!key.GetString ().empty () && isKept && !fromScript (value, type.GetInteger (), request.value))
            return false;
    }
    request.key = key.GetString ();
    return true;
}
