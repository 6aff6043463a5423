#include "text/CuIdText.h"

#include "base/CuBytes.h"
#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "platform/random.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

namespace
{
// Where each byte of the text stands in the data: the first three groups are numbers, low byte first.
constexpr std::size_t textOrder[] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
constexpr std::size_t dashes[] = {8, 13, 18, 23};

constexpr platform::ErrorCode invalidGuidText = 1705, invalidSid = 1337;
constexpr std::size_t maxSubAuthorities = 15;

template <class Number>
bool readNumber (std::string_view text, Number& number, int base = 10)
{
    const auto [end, error] = std::from_chars (text.data (), text.data () + text.size (), number, base);
    return error == std::errc () && end == text.data () + text.size ();
}

// The part up to the next dash, which is taken away with it.
std::string_view nextPart (std::string_view& text)
{
    const std::size_t end = std::min (text.find ('-'), text.size ());
    const std::string_view part = text.substr (0, end);
    text.remove_prefix (std::min (end + 1, text.size ()));
    return part;
}

std::optional<std::string> parseSid (std::string_view text)
{
    if (text.ends_with ('-') || !CuStrIEqual (nextPart (text), "S") || nextPart (text) != "1")
        return std::nullopt;
    const std::string_view authorityText = nextPart (text);
    const bool isHexadecimal = CuStartsWith (authorityText, "0x");
    std::uint64_t authority = 0;
    if (!readNumber (authorityText.substr (isHexadecimal ? 2 : 0), authority, isHexadecimal ? 16 : 10) ||
        authority >> 48 != 0 || text.empty ())
        return std::nullopt;

    CuByteWriter subAuthorities;
    std::size_t count = 0;
    for (; !text.empty (); ++count)
    {
        std::uint32_t number = 0;
        if (count == maxSubAuthorities || !readNumber (nextPart (text), number))
            return std::nullopt;
        subAuthorities.Put (number);
    }
    std::string sid {'\1', static_cast<char> (count)};
    for (int shift = 40; shift >= 0; shift -= 8)
        sid += static_cast<char> (authority >> shift);
    return sid + subAuthorities.Data ();
}
}

std::string CuStuff::GuidToString (const Guid& guid, bool braces)
{
    std::string text;
    for (const std::size_t place : textOrder)
    {
        if (braces && std::find (std::begin (dashes), std::end (dashes), text.size ()) != std::end (dashes))
            text += '-';
        CuAppendFormat (text, "[*]", CuSpec {2, CuSpec::Hexadecimal | CuSpec::ZeroFill | CuSpec::UpperCase},
                        static_cast<std::uint8_t> (guid[place]));
    }
    return braces ? '{' + text + '}' : text;
}

std::optional<CuStuff::Guid> CuStuff::StringToGuid (std::string_view text)
{
    std::string digits (text);
    if (digits.starts_with ('{'))
        digits.erase (0, 1);
    if (digits.ends_with ('}'))
        digits.pop_back ();
    if (digits.size () == 36)
        for (std::size_t i = std::size (dashes); i-- > 0;)
            if (digits[dashes[i]] == '-')
                digits.erase (dashes[i], 1);

    Guid guid {};
    bool isValid = digits.size () == 2 * guid.size ();
    for (std::size_t i = 0; isValid && i < guid.size (); ++i)
    {
        std::uint8_t byte = 0;
        isValid = readNumber (std::string_view (digits).substr (2 * i, 2), byte, 16);
        guid[textOrder[i]] = static_cast<char> (byte);
    }
    if (isValid)
        return guid;
    CuFail (10642,
            {"Fehler beim Analysieren des GUID-Strings \"[*]\": [*]", "Couldn't parse the GUID string \"[*]\": [*]"},
            text, CuSysError (invalidGuidText, "UuidFromString"));
    return std::nullopt;
}

std::string CuStuff::NewGuidString (bool braces)
{
    Guid guid;
    std::ranges::copy (platform::randomBytes (guid.size ()), guid.begin ());
    // Says in the agreed places that it was made by chance.
    guid[7] = static_cast<char> ((guid[7] & 0x0F) | 0x40);
    guid[8] = static_cast<char> ((guid[8] & 0x3F) | 0x80);
    return GuidToString (guid, braces);
}

std::optional<std::string> CuStuff::SidToText (std::string_view sid)
{
    CuByteReader reader (sid);
    const auto revision = reader.Get<std::uint8_t> (), count = reader.Get<std::uint8_t> ();
    std::uint64_t authority = 0;
    for (int i = 0; i < 6; ++i)
        authority = authority << 8 | reader.Get<std::uint8_t> ();
    if (revision != 1 || count > maxSubAuthorities || sid.size () < 8 + 4 * std::size_t (count))
        return std::nullopt;

    std::string text = "S-1-";
    if (authority >> 32 != 0)
        CuAppendFormat (text, "0x[*]", CuSpec {12, CuSpec::Hexadecimal | CuSpec::ZeroFill}, authority);
    else
        text += std::to_string (authority);
    for (int i = 0; i < count; ++i)
        text += '-' + std::to_string (reader.Get<std::uint32_t> ());
    return text;
}

std::optional<std::string> CuStuff::TextToSid (std::string_view text, bool report)
{
    auto sid = parseSid (text);
    if (!sid && report)
        CuFail (10693, {"Fehler beim Konvertieren der SID [*]: [*]", "Could not convert the SID [*]: [*]"}, text,
                CuSysError (invalidSid, "AllocateAndInitializeSid"));
    return sid;
}

std::optional<std::string> CuStuff::BinaryToString (std::string_view bytes, BinaryKind kind)
{
    if (Guid guid; kind == BinaryKind::Guid && bytes.size () == guid.size ())
    {
        std::ranges::copy (bytes, guid.begin ());
        return GuidToString (guid, true);
    }
    if (kind == BinaryKind::Sid && !bytes.empty ())
    {
        if (auto text = SidToText (bytes))
            return text;
        CuFail (0, "[*]", CuSysError (invalidSid, "ConvertSidToStringSid"));
    }
    CuFail (10689, {"Die Binärdaten können nicht in das gewünschte String-Format konvertiert werden.",
                    "Cannot convert the binary data into the desired string format."});
    return std::nullopt;
}

std::optional<std::string> CuStuff::StringToBinary (std::string_view text, BinaryKind kind)
{
    if (kind == BinaryKind::Guid)
    {
        const auto guid = StringToGuid (text);
        return guid ? std::optional (std::string (guid->begin (), guid->end ())) : std::nullopt;
    }
    if (auto sid = TextToSid (text, false))
        return sid;
    CuFail (0, "[*]", CuSysError (invalidSid, "ConvertStringSidToSid"));
    CuFail (10689, {"Der String kann nicht in das gewünschte Binär-Format konvertiert werden.",
                    "Cannot convert the string into the desired binary format."});
    return std::nullopt;
}
