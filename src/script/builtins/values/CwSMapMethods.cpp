// The methods that scripts call on maps.
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwScript.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStringMode.h"

#include "base/CuFail.h"

namespace
{
CwSMap& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSMap> ();
}
}

bool Func_Map_AddMap (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.Int32 (1, 1);
    using Mode = CwSMap::AddMode;
    return mode && receiver (call).AddMap (call[0].Get<CwSMap> (), *mode == 1   ? Mode::Replace
                                                                   : *mode == 2 ? Mode::ReplaceAtEnd
                                                                                : Mode::Keep);
}

bool Func_Map_Clear (CwSCall& call)
{
    receiver (call).Clear ();
    return true;
}

bool Func_Map_Clone (CwSCall& call)
{
    return receiver (call).CopyFrom (call[0].Get<CwSMap> (), CwSCopyFor::ThisThread);
}

bool Func_Map_FastAccess (CwSCall& call)
{
    const std::optional<std::int64_t> size = call.UInt32 (0);
    return size && receiver (call).FastAccess (*size);
}

bool Func_Map_Get (CwSCall& call)
{
    bool failed = false;
    const CwSValue* const value = receiver (call).GetValueAddress (CwSElementOf (call[0]), failed);
    if (failed)
        return false;
    if (value)
    {
        call.result = *value;
        if (!value->IsAny ())
            call.result.Wrap ();
    }
    else if (call.Has (1))
        call.result = call[1];
    else if (const std::optional<std::string> text = CwSQuietText (0, call[0]))
        return CuFail (14737, {"Ungültiger Index \"[*]\" in eine Map.", "Invalid Map index \"[*]\"."}, *text);
    else
        return CuFail (14737, {"Ungültiger Index in eine Map.", "Invalid Map index."});
    return true;
}

bool Func_Map_GetKeys (CwSCall& call)
{
    CwSList& keys = call.result.Create<CwSList> (CwSTypeDesc::InitList (CwSType::Any));
    keys.Reserve (receiver (call).GetCount ());
    for (const CwSMap::Entry& entry : receiver (call))
    {
        CwSValue key = entry.key;
        if (!key.IsAny ())
            key.Wrap ();
        keys.Add (std::move (key));
    }
    return true;
}

bool Func_Map_GetNum (CwSCall& call)
{
    return call.Return (receiver (call).GetCount ());
}

bool Func_Map_HasKey (CwSCall& call)
{
    bool failed = false;
    const CwSValue* const value = receiver (call).GetValueAddress (CwSElementOf (call[0]), failed);
    call.result.SetBool (value != nullptr);
    return !failed;
}

bool Func_Map_PlainString (CwSCall& call)
{
    return call.Return (receiver (call).PlainString (call.Text (0, "="), call.Text (1, "\n")));
}

bool Func_Map_Remove (CwSCall& call)
{
    return receiver (call).Remove (CwSElementOf (call[0]));
}

// The constants of the program and of its extensions, so that a script can put their names into texts.
bool Func_StringMap_SetConst (CwSCall& call)
{
    constexpr std::int64_t allGroups = 0xFFFF, keepOrder = 0x80000000;
    std::optional<std::int64_t> groups = call.UInt32 (0, allGroups);
    if (!groups)
        return false;
    if (!(*groups & allGroups))
        *groups |= allGroups;
    const auto mask = static_cast<std::uint32_t> (*groups);
    const auto add = [&] (std::span<const CwSConstDef> constants)
    {
        for (const auto& [name, value] : ExportConstantGroup (constants, call.engine, mask, false))
            receiver (call).SetString (name, value);
    };
    add (BuiltinConstants ());
    if (call.engine)
        for (const CwScriptExt* const extension : call.engine->Host ().extensions.Attached ())
            add (extension->Constants ());
    return *groups & keepOrder || receiver (call).SortByValueLen (false);
}

bool Func_StringMap_SortByValueLen (CwSCall& call)
{
    return receiver (call).SortByValueLen (false);
}

bool Func_StringMap_CnvString (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.UInt32 (0);
    if (!mode)
        return false;
    for (const CwSMap::Entry& entry : receiver (call))
    {
        const std::optional<std::string> text = ConvertStringByMode (entry.value.GetString (), *mode);
        if (!text)
            return false;
        *receiver (call).Find (entry.key) = CwSValue::String (*text);
    }
    return true;
}
