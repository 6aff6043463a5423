// The methods that scripts call on arrays and structures.
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSStruct.h"

#include "base/CuFail.h"

bool Func_Array_Clone (CwSCall& call)
{
    return call.receiver->Get<CwSArray> ().CopyFrom (call[0].Get<CwSArray> (), CwSCopyFor::ThisThread);
}

bool Func_Array_PlainString (CwSCall& call)
{
    return call.Return (call.receiver->Get<CwSArray> ().PlainString (call.Text (0, "\n")));
}

bool Func_DynStruct_Clone (CwSCall& call)
{
    return call.receiver->Get<CwSDynStruct> ().CopyFrom (call[0].Get<CwSDynStruct> (), CwSCopyFor::ThisThread);
}

// Pairs of a name and a type code. On an error the old members stay.
bool Func_DynStruct_Init (CwSCall& call)
{
    const std::span<const CwSValue> arguments = call.From (0);
    if (arguments.size () % 2 != 0)
        return CuFail (14701,
                       {"Erwarte eine gerade Anzahl von Parametern; der erste Wert jedes Parameter-Paares muß ein "
                        "String, der zweite ein gültiger Datentyp sein",
                        "Expecting an even number of parameters; the first value of each pair of parameters must be "
                        "a string, the second must be a valid data type"});
    std::vector<CwSValue> names;
    std::vector<CwSMember> members;
    names.reserve (arguments.size ()); // the members point at them
    for (std::size_t i = 0; i < arguments.size (); i += 2)
    {
        CwSValue& name = names.emplace_back (arguments[i]);
        CwSValue type = arguments[i + 1];
        if (!CwSValue::ConvertToType (0, name, CwSType::String) ||
            !CwSValue::ConvertToType (0, type, CwSType::Integer) || !CheckTypeCode (type.GetInteger ()))
            return false;
        const CwSType code = static_cast<CwSType> (type.GetInteger ());
        if (IsContainerTypeCode (code))
            return CuFail (14702, {"Eine DynStruct kann keine Container-Datentypen enthalten.",
                                   "A DynStruct cannot contain container data types."});
        members.push_back ({name.GetString (), code});
    }
    call.receiver->Get<CwSDynStruct> ().InitMembers (members);
    return true;
}

bool Func_DynStruct_PlainString (CwSCall& call)
{
    return call.Return (call.receiver->Get<CwSDynStruct> ().PlainString (call.Text (0, "="), call.Text (1, "\n")));
}

bool Func_Struct_Clone (CwSCall& call)
{
    return call.receiver->Get<CwSStruct> ().CopyFrom (call[0].Get<CwSStruct> (), CwSCopyFor::ThisThread);
}

bool Func_Struct_PlainString (CwSCall& call)
{
    return Func_DynStruct_PlainString (call);
}
