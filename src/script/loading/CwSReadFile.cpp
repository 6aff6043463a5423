#include "script/loading/CwSReadFile.h"

#include "base/CuBlowFish.h"
#include "base/CuFail.h"
#include "files/CuFile.h"
#include "files/CuFileB.h"
#include "files/CuFileTarget.h"
#include "files/CuStoredText.h"
#include "settings/CuSettings.h"

#include <algorithm>

namespace
{
// Enciphered files begin with one of two numbers; the rest is the script, in the second case behind one more word.
constexpr std::string_view markDirect = "\xCD\xA4\x6E\x03", markWithWord = "\xA4\xCD\x03\x6E";

// The plain bytes; nothing when the file is not an enciphered one, or under another key. Whoever reads it then reports
// what is wrong with it.
std::optional<std::string> decipher (std::string_view path)
{
    const CuMsgSuppress quiet;
    if (CuDrive::InfoOf (path).isStream)
        return std::nullopt; // what is read from a pipe has gone for whoever reads it next
    CuFileB file;
    const std::uint64_t size = file.Open (path) ? file.GetSize ().value_or (0) : 0;
    std::string mark (markDirect.size (), '\0');
    if (size <= mark.size () || !file.Read (mark.data (), mark.size ()) ||
        (mark != markDirect && mark != markWithWord))
        return std::nullopt;
    const std::uint64_t start = mark == markDirect ? 4 : 8;
    const auto payload = size > start && file.Seek (start) ? file.ReadAlloc (size - start) : std::nullopt;
    auto bytes =
        payload ? CuBlowFish (CuBuiltinKey (CuKey::Script)).Unpack (*payload, CuEnvelope::With) : std::nullopt;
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
    CuFileB file;
    const auto size = file.Open (path) ? file.MeasureSize () : std::nullopt;
    return size ? file.ReadAlloc (*size) : std::nullopt;
}

std::optional<std::string> ReadScriptFile (std::string_view path, bool& enciphered)
{
    const auto plain = decipher (path);
    enciphered = plain.has_value ();
    return plain ? CuStuff::LoadStoredFile (*plain, path) : CuFile::ReadAllLines (path);
}
