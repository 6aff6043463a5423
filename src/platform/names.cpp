#include "platform/names.h"

#include "platform/ascii.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <clocale>
#include <cwctype>
#include <span>

namespace platform
{
namespace
{
constexpr char escape = '\x8F';
constexpr char32_t invalidByte = 0xDC00; // plus the byte: a low surrogate alone is no character

constexpr std::array<bool, 0x100> makePathCharacters ()
{
    std::array<bool, 0x100> found {};
    std::fill (found.begin (), found.begin () + 0x20, true);
    for (const char character : std::string_view ("\\:*?\"<>|"))
        found[character] = true;
    return found;
}

constexpr std::array<bool, 0x100> pathCharacters = makePathCharacters ();

constexpr bool hasMeaningInPaths (char32_t character)
{
    return character < pathCharacters.size () && pathCharacters[character];
}

std::string encode (std::string_view hostText, bool isName)
{
    const auto isPlain = [] (char byte) { return byte < 0x80 && !hasMeaningInPaths (byte); };
    if (std::all_of (hostText.begin (), hostText.end (), isPlain)) // nearly all are
        return std::string (hostText);

    std::string text;
    text.reserve (hostText.size ());
    for (std::size_t position = 0; position < hostText.size ();)
    {
        const auto first = static_cast<unsigned char> (hostText[position]);
        const auto character = nextUtf8 (hostText, position);
        if (!character)
        {
            appendEncodedUnit (text, invalidByte + first);
            continue;
        }
        const auto byte = byteOf (*character);
        if (byte && (*byte == escape || (isName && hasMeaningInPaths (*character))))
            appendEncodedUnit (text, *character);
        else
            appendCharacter (text, *character);
    }
    return text;
}

// Appends what the sequence at the start of the text stands for; returns its length, 0 for one that `encode` never
// writes. Such a one could otherwise smuggle a slash or a second spelling of a name into a path.
std::size_t decode (std::string& hostText, std::string_view text)
{
    const auto unit = readEncodedUnit (text);
    if (!unit)
        return 0;
    if (*unit > invalidByte + 0x7F && *unit <= invalidByte + 0xFF)
    {
        hostText += static_cast<char> (*unit - invalidByte);
        return encodedLength;
    }
    if (*unit >= 0xD800 && *unit < 0xDC00)
    {
        const auto low = readEncodedUnit (text.substr (encodedLength));
        if (!low || *low < 0xDC00 || *low > 0xDFFF)
            return 0;
        appendUtf8 (hostText, 0x10000 + ((*unit & 0x3FF) << 10) + (*low & 0x3FF));
        return 2 * encodedLength;
    }
    const bool isSurrogate = *unit >= 0xDC00 && *unit < 0xE000;
    const bool isPlain = byteOf (*unit) && *unit != static_cast<unsigned char> (escape) && !hasMeaningInPaths (*unit);
    if (*unit == 0 || isSurrogate || isPlain)
        return 0;
    appendUtf8 (hostText, *unit);
    return encodedLength;
}

bool isSameOnHost (std::string_view name)
{
    return isUsualName (name) && asciiLength (name) == name.size ();
}

char32_t fold (char32_t character)
{
    static const locale_t unicode = newlocale (LC_CTYPE_MASK, "C.UTF-8", nullptr);
    const auto upper = static_cast<char32_t> (towupper_l (static_cast<wint_t> (character), unicode));
    return upper < 0x80 ? character : upper; // a dotless i is no I
}
}

bool isUsualName (std::string_view name) noexcept
{
    for (const char c : name)
        if (c == '/' || pathCharacters[c])
            return false;
    return !name.empty () && name != "." && name != "..";
}

std::string fromHostName (std::string_view hostName)
{
    return encode (hostName, true);
}

std::string fromHostText (std::string_view hostText)
{
    return encode (hostText, false);
}

std::optional<std::string> toHostName (std::string_view name)
{
    if (isSameOnHost (name))
        return std::string (name);
    std::string hostName;
    hostName.reserve (name.size () + 8);
    bool hasSequences = false;
    for (std::string_view rest = name; !rest.empty ();)
    {
        std::size_t length = 1;
        if (rest[0] == escape)
        {
            hasSequences = true;
            length = decode (hostName, rest);
            if (length == 0)
                return std::nullopt;
        }
        else if (hasMeaningInPaths (static_cast<unsigned char> (rest[0])) || rest[0] == '/')
            return std::nullopt;
        else
            appendUtf8 (hostName, unicodeOf (rest[0]));
        rest.remove_prefix (length);
    }
    if (hostName.empty () || hostName == "." || hostName == "..")
        return std::nullopt;
    // Single bytes that join into a character would be a second, longer spelling of it.
    if (hasSequences && fromHostName (hostName).size () != name.size ())
        return std::nullopt;
    return hostName;
}

bool appendHostName (std::string& hostPath, std::string_view name)
{
    if (isSameOnHost (name))
    {
        hostPath += name;
        return true;
    }
    const auto hostName = toHostName (name);
    hostPath += hostName.value_or ("");
    return hostName.has_value ();
}

std::string toHostText (std::string_view text)
{
    std::string hostText;
    hostText.reserve (text.size () + 8);
    while (true)
    {
        const std::size_t plain = asciiLength (text);
        hostText += text.substr (0, plain);
        text.remove_prefix (plain);
        if (text.empty ())
            return hostText;
        std::size_t length = text[0] == escape ? decode (hostText, text) : 0;
        if (length == 0)
        {
            appendUtf8 (hostText, unicodeOf (text[0]));
            length = 1;
        }
        text.remove_prefix (length);
    }
}

void appendEncodedUnit (std::string& text, char16_t unit)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    text += escape;
    for (int shift = 12; shift >= 0; shift -= 4)
        text += digits[unit >> shift & 15];
}

void appendCharacter (std::string& text, char32_t character)
{
    if (const auto byte = byteOf (character))
        text += *byte;
    else if (character < 0x10000)
        appendEncodedUnit (text, character);
    else
    {
        appendEncodedUnit (text, 0xD7C0 + (character >> 10));
        appendEncodedUnit (text, 0xDC00 + (character & 0x3FF));
    }
}

std::optional<char16_t> readEncodedUnit (std::string_view text) noexcept
{
    if (text.size () < encodedLength || text[0] != escape)
        return std::nullopt;
    char16_t unit = 0;
    for (char digit : text.substr (1, encodedLength - 1))
    {
        const char lower = static_cast<char> (digit | 0x20);
        if (digit >= '0' && digit <= '9')
            unit = unit << 4 | static_cast<char16_t> (digit - '0');
        else if (lower >= 'a' && lower <= 'f')
            unit = unit << 4 | static_cast<char16_t> (lower - 'a' + 10);
        else
            return std::nullopt;
    }
    return unit;
}

bool isInsideEncoded (std::string_view text, std::size_t at) noexcept
{
    for (std::size_t back = 1; back < encodedLength && back <= at; ++back)
        if (text[at - back] == escape)
            return readEncodedUnit (text.substr (at - back)).has_value ();
    return at >= encodedLength && at < text.size () && text[at] == escape && // the second half of a pair
           nameCharLength (text.substr (at - encodedLength)) > encodedLength;
}

std::size_t nameCharLength (std::string_view text) noexcept
{
    const auto unit = text.empty () ? std::nullopt : readEncodedUnit (text);
    if (!unit)
        return text.empty () ? 0 : 1;
    const bool isPair = *unit >= 0xD800 && *unit < 0xDC00 && readEncodedUnit (text.substr (encodedLength));
    return isPair ? 2 * encodedLength : encodedLength;
}

std::size_t nameCharsLength (std::string_view text, std::size_t count) noexcept
{
    std::size_t length = 0;
    for (; count > 0 && length < text.size (); --count)
        length += nameCharLength (text.substr (length));
    return length;
}

void foldHostName (std::string& folded, std::string_view hostName)
{
    const std::size_t plain = asciiLength (hostName), before = folded.size (); // nearly all of it
    folded.append (hostName, 0, plain);
    for (char& c : std::span (folded).subspan (before))
        c = static_cast<char> (c - (c >= 'a' && c <= 'z' ? 0x20 : 0));
    for (std::size_t position = plain; position < hostName.size ();)
    {
        const char byte = hostName[position];
        if (byte < 0x80)
        {
            folded += byte >= 'a' && byte <= 'z' ? static_cast<char> (byte - 0x20) : byte;
            ++position;
        }
        else if (const auto character = nextUtf8 (hostName, position))
            appendUtf8 (folded, fold (*character));
        else
            folded += byte;
    }
}

std::string foldHostName (std::string_view hostName)
{
    std::string folded;
    folded.reserve (hostName.size ());
    foldHostName (folded, hostName);
    return folded;
}

bool isSameName (std::string_view a, std::string_view b)
{
    return foldHostName (toHostText (a)) == foldHostName (toHostText (b));
}
}
