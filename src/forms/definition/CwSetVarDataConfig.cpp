// A definition as one text that scripts can keep: "*<", and behind it as letters, packed and enciphered, a list of a
// tag, a version, the definition and the name of its file.
#include "archive/CuArcBlock.h"
#include "base/CuBytePrint.h"
#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "forms/definition/CwSetVarDefinition.h"
#include "platform/text.h"
#include "settings/CuSettings.h"

namespace
{
constexpr std::string_view start = "*<", tag = "\xF4\x52\x17\xB1", version = "1";
constexpr unsigned packed = CuArc::Compress | CuArc::Encipher;

std::optional<std::vector<std::string>> readItems (std::string_view text)
{
    if (!text.starts_with (start))
        return {};
    const auto letters = CuLettersToBytes (text.substr (start.size ()));
    std::string_view rest = letters ? std::string_view (letters->bytes) : std::string_view ();
    const auto bytes = CuArc::UnpackFromBuffer (rest, CuBuiltinKey (CuKey::DataConfig), packed);
    if (!bytes)
        return {};
    std::u16string wide;
    for (std::size_t i = 0; i + 1 < bytes->size () && ((*bytes)[i] || (*bytes)[i + 1]); i += 2)
        wide += static_cast<char16_t> ((*bytes)[i] | (*bytes)[i + 1] << 8);
    auto items = CuSplitEscaped (platform::fromUtf16 (wide), '|', '\\');
    if (items.size () != 4 || items[0] != tag || CuStrToSInt64 (items[1]) != CuStrToSInt64 (version))
        return {};
    return items;
}
}

std::optional<std::string> CwSetVarDefinition::EncodeDataConfig (CwSetVarSource& source)
{
    if (!source.OpenConfig ())
        return {};
    const std::u16string wide =
        platform::toUtf16 (CuJoinEscaped ({tag, version, source.Text (), source.FileName ()}, '|', '\\'));
    std::string bytes, block;
    for (const char16_t letter : wide + u'\0')
        bytes += {static_cast<char> (letter & 0xFF), static_cast<char> (letter >> 8)};
    if (!CuArc::PackToBuffer (block, CuBuiltinKey (CuKey::DataConfig), bytes, packed))
        return {};
    return std::string (start) + CuBytesToLetters (block);
}

std::optional<CwSetVarSource> CwSetVarDefinition::DecodeDataConfig (std::string_view text)
{
    std::optional<std::vector<std::string>> items;
    {
        const CuMsgSuppress quiet; // one message is enough
        items = readItems (text);
    }
    if (items)
        return CwSetVarSource::FromText (std::move ((*items)[2]), std::move ((*items)[3]));
    CuFail (10804, {"Der übergebene String mit der aktuellen Data-Konfiguration ist ungültig.",
                    "The string parameter with the current data configuration is invalid."});
    return {};
}
