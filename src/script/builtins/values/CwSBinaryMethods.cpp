// The methods that scripts call on binary values. Scripts count bytes and bits from 1.
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSBinary.h"

#include "base/CuFail.h"
#include "text/CuIdText.h"

namespace
{
CwSBinary& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSBinary> ();
}

bool checkIndex (bool isValid)
{
    return isValid || CuFail (14700, {"Ungültiger Binär-Index.", "Invalid binary index."});
}

bool getNumber (CwSCall& call, std::size_t size)
{
    const std::optional<std::int64_t> index = call.UInt32 (0);
    if (!index)
        return false;
    const std::optional<std::uint64_t> number = receiver (call).GetNumber (*index - 1, size);
    return checkIndex (number.has_value ()) && call.Return (static_cast<std::int64_t> (*number));
}

bool setNumber (CwSCall& call, std::size_t size)
{
    const std::optional<std::int64_t> index = call.UInt32 (0);
    const std::optional<std::int64_t> number = size < 8 ? call.UInt32 (1) : call.Integer (1);
    return index && number && checkIndex (receiver (call).SetNumber (*index - 1, size, *number));
}

std::optional<CuStuff::BinaryKind> kindOfText (CwSCall& call, std::size_t argument)
{
    const std::optional<std::int64_t> mode = call.UInt32 (argument);
    if (mode == 1)
        return CuStuff::BinaryKind::Guid;
    if (mode == 2)
        return CuStuff::BinaryKind::Sid;
    if (mode)
        CwSFailParameter ("iMode", *mode);
    return std::nullopt;
}
}

bool Func_Binary_ChangeLen (CwSCall& call)
{
    const std::optional<std::int64_t> length = call.UInt32 (0);
    if (length)
        receiver (call).Data ().resize (*length);
    return length.has_value ();
}

bool Func_Binary_SetLen (CwSCall& call)
{
    const std::optional<std::int64_t> length = call.UInt32 (0);
    if (length)
        receiver (call).Data ().assign (*length, '\0');
    return length.has_value ();
}

bool Func_Binary_Clone (CwSCall& call)
{
    receiver (call).Data () = call[0].Get<CwSBinary> ().Data ();
    return true;
}

bool Func_Binary_CnvFromString (CwSCall& call)
{
    const auto kind = kindOfText (call, 1);
    auto bytes = kind ? CuStuff::StringToBinary (call.Text (0), *kind) : std::nullopt;
    if (bytes)
        receiver (call).Data () = std::move (*bytes);
    return bytes.has_value ();
}

bool Func_Binary_CnvToString (CwSCall& call)
{
    const auto kind = kindOfText (call, 0);
    return kind && call.Return (CuStuff::BinaryToString (receiver (call).Data (), *kind));
}

bool Func_Binary_ExtractString (CwSCall& call)
{
    const std::optional<std::int64_t> index = call.UInt32 (0), count = call.UInt32 (1);
    if (!index || !count)
        return false;
    const std::optional<std::string> text = receiver (call).ExtractString (*index - 1, *count, call.Bool (2));
    return checkIndex (text.has_value ()) && call.Return (text);
}

bool Func_Binary_InsertString (CwSCall& call)
{
    const std::optional<std::int64_t> index = call.UInt32 (1), flags = call.UInt32 (2);
    return index && flags && checkIndex (receiver (call).InsertString (call.Text (0), *index - 1, *flags));
}

bool Func_Binary_GetBit (CwSCall& call)
{
    const std::int64_t index = call.Integer (0);
    const std::optional<bool> bit = index < 1 ? std::nullopt : receiver (call).GetBit (index - 1);
    return checkIndex (bit.has_value ()) && call.ReturnBool (bit);
}

bool Func_Binary_SetBit (CwSCall& call)
{
    const std::int64_t index = call.Integer (0);
    return checkIndex (index >= 1 && receiver (call).SetBit (index - 1, call.Bool (1)));
}

bool Func_Binary_Len (CwSCall& call)
{
    return call.Return (static_cast<std::int64_t> (receiver (call).Data ().size ()));
}

bool Func_Binary_GetByte (CwSCall& call)
{
    return getNumber (call, 1);
}

bool Func_Binary_GetWord (CwSCall& call)
{
    return getNumber (call, 2);
}

bool Func_Binary_GetDWord (CwSCall& call)
{
    return getNumber (call, 4);
}

bool Func_Binary_GetQWord (CwSCall& call)
{
    return getNumber (call, 8);
}

bool Func_Binary_SetByte (CwSCall& call)
{
    return setNumber (call, 1);
}

bool Func_Binary_SetWord (CwSCall& call)
{
    return setNumber (call, 2);
}

bool Func_Binary_SetDWord (CwSCall& call)
{
    return setNumber (call, 4);
}

bool Func_Binary_SetQWord (CwSCall& call)
{
    return setNumber (call, 8);
}
