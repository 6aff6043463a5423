#include "script/loading/CwSReadFile.h"

#include "base/CuBytes.h"
#include "base/CuMsgSink.h"
#include "files/CuBlowFish.h"
#include "platform/files.h"
#include "system/CuSettings.h"
#include "system/CuStoredText.h"

#include <algorithm>

namespace
{
// Enciphered files begin with one of two numbers; the rest is the script, in the second case behind one more word.
constexpr std::uint32_t markDirect = 0x036EA4CD, markWithWord = 0x6E03CDA4;

// The plain bytes; nothing when the file is not an enciphered one, or under another key.
std::optional<std::string> decipher (std::string_view file)
{
    CuByteReader reader (file);
    const auto mark = reader.Get<std::uint32_t> ();
    if (mark == markWithWord)
        reader.Get<std::uint32_t> ();
    else if (mark != markDirect)
        return std::nullopt;
    if (reader.Left () == 0)
        return std::nullopt;
    auto bytes =
        CuBlowFish (CuBuiltinKey (CuKey::Script)).Unpack (reader.GetBytes (reader.Left ()), CuEnvelope::With);
    if (!bytes)
        return std::nullopt;

    // The cipher has filled up the last block behind the text, with zeros first.
    const CuBom encoding = CuDetectBom (*bytes).encoding;
    const bool isWide = encoding == CuBom::Utf16Le || encoding == CuBom::Utf16Be;
    std::size_t length = bytes->find ('\0');
    while (isWide && length != bytes->npos && (length % 2 != 0 || (*bytes)[length + 1] != '\0'))
        length = bytes->find ('\0', length + 1);
    bytes->resize (std::min (length, bytes->size ()));
    return bytes;
}
}

std::optional<std::string> ReadBytes (std::string_view path)
{
    auto bytes = platform::readFile (path);
    if (!bytes)
        CuFail (10301,
                {"Beim Öffnen der Eingabedatei \"[*]\" ist ein Fehler aufgetreten: [*]",
                 "Couldn't open the input file \"[*]\": [*]"},
                path, CuSysError ());
    return bytes;
}

std::optional<std::string> ReadScriptFile (std::string_view path, bool& enciphered)
{
    enciphered = false;
    const auto bytes = ReadBytes (path);
    if (!bytes)
        return std::nullopt;
    const auto plain = decipher (*bytes);
    enciphered = plain.has_value ();
    return CuStuff::LoadStoredFile (plain ? *plain : *bytes, path);
}
