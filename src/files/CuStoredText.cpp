#include "files/CuStoredText.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "files/CuTextEncoding.h"
#include "platform/text.h"

namespace
{
std::string fromWideBytes (std::string_view bytes, bool isBigEndian)
{
    std::u16string text;
    text.reserve (bytes.size () / 2);
    for (std::size_t i = 0; i + 1 < bytes.size (); i += 2)
    {
        const auto first = static_cast<unsigned char> (bytes[i]), second = static_cast<unsigned char> (bytes[i + 1]);
        text += static_cast<char16_t> (isBigEndian ? first << 8 | second : second << 8 | first);
    }
    return platform::fromUtf16 (text);
}

std::optional<std::string> decode (std::string_view bytes, CuBom encoding, bool mayBeOem, std::string_view name)
{
    switch (encoding)
    {
    case CuBom::Ansi: return CuStuff::DecodeUnmarked (bytes, mayBeOem);
    case CuBom::Utf8: return platform::isUtf8 (bytes) ? platform::fromUtf8 (bytes) : std::string (bytes);
    case CuBom::Utf16Le: return fromWideBytes (bytes, false);
    case CuBom::Utf16Be: return fromWideBytes (bytes, true);
    default: CuReportBadEncoding (encoding, name); return std::nullopt;
    }
}

// CR LF and a lone CR become LF.
void unifyLineEnds (std::string& text)
{
    std::size_t to = 0;
    for (std::size_t from = 0; from < text.size (); ++from)
    {
        const bool isReturn = text[from] == '\r';
        from += isReturn && from + 1 < text.size () && text[from + 1] == '\n';
        text[to++] = isReturn ? '\n' : text[from];
    }
    text.resize (to);
}
}

std::string CuStuff::DecodeUnmarked (std::string_view bytes, bool mayBeOem)
{
    const CuUnmarkedText look (bytes);
    if (look.Encoding () == CuTextEncoding::Utf8)
        return platform::fromUtf8 (bytes);
    std::string text (bytes);
    if (mayBeOem && look.Encoding () == CuTextEncoding::Oem)
        CuOemToAnsiInPlace (text);
    return text;
}

std::optional<std::string> CuStuff::LoadStoredFile (std::string_view bytes, std::string_view name, CuBom* encoding,
                                                    bool mayBeOem)
{
    const CuFoundBom mark = CuDetectBom (bytes);
    if (encoding)
        *encoding = mark.encoding;
    auto text = decode (bytes.substr (mark.length), mark.encoding, mayBeOem, name);
    if (text)
        unifyLineEnds (*text);
    else if (!name.empty ())
        CuFail (0,
                {"Beim Laden der Datei \"[*]\" aus den gespeicherten Daten ist ein Fehler aufgetreten:",
                 "An error occurred while loading the file \"[*]\" from the the stored data:"},
                name);
    return text;
}
