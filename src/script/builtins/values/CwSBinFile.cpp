#include "script/builtins/values/CwSBinFile.h"

#include "archive/CuArcBlock.h"
#include "base/CuBytes.h"
#include "base/CuFail.h"
#include "platform/text.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSPathOf.h"
#include "settings/CuSettings.h"

namespace
{
constexpr std::uint32_t fileKind = 0x42696E46;
constexpr std::uint32_t byteTexts = 1, wideTexts = 2; // versions of the format

const CwSObjectKind kind (CwSType::BinFile, [] () -> CwSRefVar* { return new CwSBinFile; });

CwSBinFile& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSBinFile> ();
}

std::string keyOrOwn (std::string_view key)
{
    return key.empty () ? CuBuiltinKey (CuKey::ItemFile) : std::string (key);
}

// UTF-16 up to its closing NUL.
std::string readWide (CuByteReader& reader)
{
    std::u16string text;
    while (const auto unit = reader.Get<std::uint16_t> ())
        text += static_cast<char16_t> (unit);
    return platform::fromUtf16 (text);
}
}

void CwSBinFile::Clear () noexcept
{
    items_.clear ();
    next_ = 0;
}

bool CwSBinFile::Add (CwSValue value)
{
    value.Unwrap ();
    std::string code = CwSTypeDesc::InitFromValue (value).GetCode ();
    if (!CwSValue::ConvertToType (0, value, CwSType::String))
        return false;
    items_.push_back ({std::move (code), std::string (value.GetString ())});
    return true;
}

bool CwSBinFile::GetItem (std::int64_t position, CwSValue& value) const
{
    if (position < 0 || position >= GetCount ())
        return CuFail (15954, {"Der Listen-Index [*] ist ungültig.", "List index [*] is out of bounds."},
                       position + 1);
    const Item& item = items_[position];
    const std::optional<CwSTypeDesc> itemType = CwSTypeDesc::InitFromCode (item.type);
    CwSValue read = CwSValue::String (item.text);
    if (!itemType || !CwSValue::ConvertToType (ConvParseText, read, *itemType))
        return false;
    value = std::move (read);
    return true;
}

bool CwSBinFile::ReadItems (std::string_view data, std::uint32_t version)
{
    CuByteReader reader (data);
    for (auto left = reader.Get<std::uint32_t> (); left > 0 && reader.Ok (); --left)
    {
        const auto readText = [&]
        { return version == wideTexts ? readWide (reader) : std::string (reader.GetText ()); };
        Item item;
        item.type = readText ();
        item.text = readText ();
        const std::optional<CwSTypeDesc> itemType =
            reader.Ok () ? CwSTypeDesc::InitFromCode (item.type) : std::nullopt;
        if (!itemType || !itemType->SuitsText (item.text))
            return false;
        items_.push_back (std::move (item));
    }
    return reader.Ok ();
}

bool CwSBinFile::ReadFile (std::string_view path, std::string_view key)
{
    Clear ();
    const auto file = CuArc::ReadBinaryFile (
        path, keyOrOwn (key), fileKind, byteTexts, wideTexts,
        {"Die Datei \"[*]\" ist keine QTZ-Binärdatei.", "File \"[*]\" is not a QTZ binary file."});
    if (!file)
        return false;
    if (ReadItems (file->data, file->version))
        return true;
    Clear ();
    return CuFail (13266, CuArc::CorruptBinaryFile, path);
}

bool CwSBinFile::WriteFile (std::string_view path, std::string_view key) const
{
    CuByteWriter data;
    data.Put (static_cast<std::uint32_t> (items_.size ()));
    for (const Item& item : items_)
    {
        data.PutText (item.type);
        data.PutText (item.text);
    }
    return CuArc::WriteBinaryFile (path, data.Data (), keyOrOwn (key), fileKind, byteTexts);
}

bool Func_BinFile_Add (CwSCall& call)
{
    return receiver (call).Add (call[0]);
}

bool Func_BinFile_Clear (CwSCall& call)
{
    receiver (call).Clear ();
    return true;
}

bool Func_BinFile_GetNum (CwSCall& call)
{
    return call.Return (receiver (call).GetCount ());
}

bool Func_BinFile_GetItem (CwSCall& call)
{
    const std::optional<std::int64_t> index = call.UInt32 (0);
    if (!index || !receiver (call).GetItem (*index - 1, call.result))
        return false;
    call.result.Wrap ();
    return true;
}

bool Func_BinFile_GetNextItem (CwSCall& call)
{
    if (!receiver (call).GetNextItem (call.result))
        return false;
    call.result.Wrap ();
    return true;
}

bool Func_BinFile_ReadFile (CwSCall& call)
{
    return receiver (call).ReadFile (CwSPathOf (call.Text (0)), call.Text (1));
}

bool Func_BinFile_WriteFile (CwSCall& call)
{
    return receiver (call).WriteFile (CwSPathOf (call.Text (0)), call.Text (1));
}
