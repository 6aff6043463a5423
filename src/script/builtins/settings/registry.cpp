// Keys and values of the registry, one at a time.
#include "base/CuFail.h"
#include "script/builtins/common.h"
#include "script/value/CwSBinary.h"
#include "script/value/CwSRegValue.h"
#include "settings/CwReg.h"
#include "time/CuFileTime.h"

#include <algorithm>

namespace
{
// Sets the result to what `read` makes of a value. Where the call brings a default behind key and entry, that stands in
// for whatever cannot be read, and nobody hears why.
template <class Read>
bool readValue (CwSCall& call, Read read)
{
    if (call.checkOnly)
        return true;
    if (!call.Has (2))
        return read (call.Text (0), call.Text (1));
    const CuMsgSuppress quiet;
    if (!read (call.Text (0), call.Text (1)))
        call.result = call[2];
    return true;
}

bool writeValue (const CwSCall& call, const CwRegValue& value)
{
    return call.checkOnly || CwReg::WriteValue (call.Text (0), call.Text (1), value);
}

bool writeNumber (const CwSCall& call, std::uint32_t type)
{
    const auto number = call.UInt32 (2);
    return number && writeValue (call, CwRegValue::FromNumber (static_cast<std::uint64_t> (*number), type));
}
}

bool Func_GetRegEntry (CwSCall& call)
{
    return readValue (call,
                      [&] (auto key, auto entry)
                      {
                          const auto value = CwReg::QueryAnyValue (key, entry);
                          if (value)
                              call.result.SetAny (CwSFromRegValue (*value));
                          return value.has_value ();
                      });
}

bool Func_GetRegEntryS (CwSCall& call)
{
    return readValue (call, [&] (auto key, auto entry) { return call.Return (CwReg::GetString (key, entry)); });
}

bool Func_GetRegEntryDW (CwSCall& call)
{
    return call.UInt32 (2) &&
           readValue (call, [&] (auto key, auto entry) { return call.Return (CwReg::GetNumber (key, entry)); });
}

bool Func_GetRegEntryMS (CwSCall& call)
{
    return readValue (call, [&] (auto key, auto entry)
                      { return CwSReturnTexts (call, CwReg::GetMultiString (key, entry)); });
}

bool Func_GetRegEntryBin (CwSCall& call)
{
    return readValue (call,
                      [&] (auto key, auto entry)
                      {
                          const auto value = CwReg::QueryAnyValue (key, entry);
                          if (value)
                              call.result.Create<CwSBinary> (value->GetRawData ());
                          return value.has_value ();
                      });
}

bool Func_GetRegEntryType (CwSCall& call)
{
    const std::string_view key = call.Text (0), entry = call.Text (1);
    std::optional<std::uint32_t> type;
    if (call.checkOnly)
        return true;
    if (!CwReg::ValueInfo (key, entry, type))
        return false;
    if (!type) // reading the value says why
        if (const auto value = CwReg::QueryAnyValue (key, entry))
            type = value->Type ();
    return type && call.Return (type);
}

bool Func_ExistsRegEntry (CwSCall& call)
{
    const std::string_view key = call.Text (0), entry = call.Text (1);
    bool exists = false;
    if (call.checkOnly)
        return true;
    if (!CwReg::ValueExists (key, entry, exists))
        return false;
    if (exists && call.Has (2) && call[2].Get<CwSList> ().GetCount () > 0)
    {
        std::optional<std::uint32_t> type;
        if (!CwReg::ValueInfo (key, entry, type))
            return false;
        exists = std::ranges::any_of (std::as_const (call[2].Get<CwSList> ()).Values (),
                                      [&] (const CwSValue& wanted) { return type && wanted.GetInteger () == *type; });
    }
    return call.ReturnBool (exists);
}

bool Func_ExistsRegKey (CwSCall& call)
{
    bool exists = false;
    return (call.checkOnly || CwReg::KeyExists (call.Text (0), exists)) && call.ReturnBool (exists);
}

bool Func_GetRegKeyLastWrite (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const auto time = CwReg::GetKeyLastWrite (call.Text (0));
    if (time)
        call.result.SetDateTime (CuToLocalFileTime (*time));
    return time.has_value ();
}

bool Func_CreateRegKey (CwSCall& call)
{
    return call.checkOnly || CwReg::CreateKey (call.Text (0));
}

bool Func_CopyRegKey (CwSCall& call)
{
    return call.checkOnly || CwReg::CopyKey (call.Text (0), call.Text (1));
}

bool Func_DeleteRegEntry (CwSCall& call)
{
    return call.checkOnly || CwReg::DeleteValue (call.Text (0), call.Text (1));
}

bool Func_DeleteRegKey (CwSCall& call)
{
    return call.checkOnly || CwReg::DeleteKey (call.Text (0));
}

bool Func_DisableRegRedir (CwSCall& call)
{
    if (!call.checkOnly)
        ++CwReg::RedirectionOffDepth;
    return true;
}

bool Func_EnableRegRedir (CwSCall& call)
{
    int depth = CwReg::RedirectionOffDepth;
    while (!call.checkOnly && depth > 0 &&
           !CwReg::RedirectionOffDepth.compare_exchange_weak (depth, call.Bool (0) ? 0 : depth - 1))
        ;
    return true;
}

// The type follows from the value; what has none of its own in the registry is written as its text.
bool Func_SetRegEntry (CwSCall& call)
{
    CwSValue value = call[2];
    value.UnwrapAll ();
    if (value.Is (CwSType::Integer))
        return writeNumber (call, CwReg::DWord);
    if (value.Is (CwSType::Binary))
        return writeValue (call, CwRegValue::FromBytes (value.Get<CwSBinary> ().Data ()));
    if (value.HasType (CwSTypeDesc::InitList (CwSType::String)))
        return writeValue (call, CwSToMultiString (value.Get<CwSList> ()));

    const std::string type (CwSTypeDesc::InitFromValue (value).GetName ());
    const auto toText = [&]
    {
        const CuMsgSuppress quiet;
        return CwSValue::ConvertToType (0, value, CwSType::String);
    };
    return toText () ? writeValue (call, CwRegValue::FromText (value.GetString ()))
                     : CuFail (14684,
                               {"Werte vom Typ [*] können mit SetRegEntry() nicht in die Registry geschrieben werden",
                                "Values of type [*] cannot be added to the registry using SetRegEntry()"},
                               type);
}

bool Func_SetRegEntryS (CwSCall& call)
{
    return writeValue (call, CwRegValue::FromText (call.Text (2)));
}

bool Func_SetRegEntryES (CwSCall& call)
{
    return writeValue (call, CwRegValue::FromText (call.Text (2), CwReg::ExpandSz));
}

bool Func_SetRegEntryMS (CwSCall& call)
{
    return writeValue (call, CwSToMultiString (call[2].Get<CwSList> ()));
}

bool Func_SetRegEntryDW (CwSCall& call)
{
    return writeNumber (call, CwReg::DWord);
}

bool Func_SetRegEntryDWBig (CwSCall& call)
{
    return writeNumber (call, CwReg::DWordBigEndian);
}

bool Func_SetRegEntryQW (CwSCall& call)
{
    return writeValue (call, CwRegValue::FromNumber (static_cast<std::uint64_t> (call.Integer (2)), CwReg::QWord));
}

// The bytes are written as they are, whatever the type makes of them.
bool Func_SetRegEntryBin (CwSCall& call)
{
    const auto type = call.UInt32 (3, CwReg::Binary);
    return type &&
           (call.checkOnly || CwReg::SetValue (call.Text (0), call.Text (1), call[2].Get<CwSBinary> ().Data (),
                                               static_cast<std::uint32_t> (*type)));
}
