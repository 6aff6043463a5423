// Code pages beside the program's own, through the host's converter.
#include "platform/error.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <cstring>
#include <iconv.h>

namespace platform
{
namespace
{
struct PageName
{
    int number;
    const char* name;
};

// The ones whose name is not simply CP and the number.
constexpr PageName pageNames[] = {
    {1, "CP850"},           {1200, "UTF-16LE"},     {1201, "UTF-16BE"},     {10000, "MACINTOSH"},
    {12000, "UTF-32LE"},    {12001, "UTF-32BE"},    {20127, "US-ASCII"},    {20866, "KOI8-R"},
    {20932, "EUC-JP"},      {21866, "KOI8-U"},      {28591, "ISO-8859-1"},  {28592, "ISO-8859-2"},
    {28593, "ISO-8859-3"},  {28594, "ISO-8859-4"},  {28595, "ISO-8859-5"},  {28596, "ISO-8859-6"},
    {28597, "ISO-8859-7"},  {28598, "ISO-8859-8"},  {28599, "ISO-8859-9"},  {28603, "ISO-8859-13"},
    {28605, "ISO-8859-15"}, {50220, "ISO-2022-JP"}, {50221, "ISO-2022-JP"}, {50222, "ISO-2022-JP"},
    {50225, "ISO-2022-KR"}, {51932, "EUC-JP"},      {51936, "EUC-CN"},      {51949, "EUC-KR"},
    {54936, "GB18030"},     {65000, "UTF-7"},       {65001, "UTF-8"}};

// Naming the byte order keeps the converter from writing a byte order mark, and taking the host's
// own lets the bytes be copied into char16_t without swapping.
constexpr const char* unicodeName = std::endian::native == std::endian::little ? "UTF-16LE" : "UTF-16BE";

// A number that is not in the table gets the general form, 1251 becoming "CP1251". Whether the
// converter knows that name shows only when it is opened.
std::string pageName (int codePage)
{
    const auto found = std::ranges::find (pageNames, codePage, &PageName::number);
    return found == std::end (pageNames) ? "CP" + std::to_string (codePage) : found->name;
}

// Owns one iconv handle, which is why it cannot be copied: two owners would close it twice. The
// handle keeps the shift state between calls, so the pieces of one text have to go through the
// same object in order, with finish at the end.
class Converter
{
public:
    Converter (const char* to, const char* from) : handle_ (iconv_open (to, from)) {}
    ~Converter ()
    {
        if (*this)
            iconv_close (handle_);
    }
    Converter (const Converter&) = delete;
    Converter& operator= (const Converter&) = delete;

    // iconv_open reports failure by the value -1, not by null; such a handle must be neither used
    // nor closed.
    explicit operator bool () const noexcept { return handle_ != reinterpret_cast<iconv_t> (-1); }

    // Converts as much as it can; returns how much of the input that was.
    std::size_t convert (std::string& out, std::string_view in)
    {
        char* next = const_cast<char*> (in.data ());
        std::size_t left = in.size ();
        // E2BIG only means that the buffer of one step is full, so the next step goes on. Any
        // other reason, a wrong or incomplete character, ends the loop with part of the input
        // left.
        while (left > 0 && step (out, &next, &left) == E2BIG)
        {
        }
        return in.size () - left;
    }

    // Ends a text in a code page that has states.
    void finish (std::string& out) { step (out, nullptr, nullptr); }

private:
    // 0 when all is done, else why it stopped.
    int step (std::string& out, char** next, std::size_t* left)
    {
        std::array<char, 4096> buffer;
        char* place = buffer.data ();
        std::size_t room = buffer.size ();
        const bool stopped = iconv (handle_, next, left, &place, &room) == static_cast<std::size_t> (-1);
        // errno is read before append, which may change it. What was converted before the stop is
        // in the buffer and is kept in either case.
        const int reason = stopped ? errno : 0;
        out.append (buffer.data (), place);
        return reason;
    }

    iconv_t handle_;
};

bool isProgramPage (int codePage)
{
    return codePage == 0 || codePage == 1252;
}

// Converts a text; where something does not fit, `skip` passes it and puts a "?" in its place.
std::optional<std::string> convert (std::string_view text, const char* to, const char* from, bool strict, auto&& skip)
{
    Converter converter (to, from);
    if (!converter)
    {
        fail (error::invalidParameter);
        return std::nullopt;
    }
    std::string result;
    // After each run the text begins with what did not fit; an empty rest means that all is done.
    // Decoding the UTF-8 bytes "a", FF, "b" takes "a", skips FF with a "?", then takes "b".
    for (text.remove_prefix (converter.convert (result, text)); !text.empty ();
         text.remove_prefix (converter.convert (result, text)))
    {
        if (strict)
        {
            fail (error::noUnicodeTranslation);
            return std::nullopt;
        }
        // `skip` has to return at least 1 and no more than is left, or the loop would not end or
        // would run past the text.
        text.remove_prefix (skip (converter, result, text));
    }
    // A page such as ISO-2022-JP may still be in a shifted state here; this appends the sequence
    // that leads back to the initial one.
    converter.finish (result);
    return result;
}

// Only a view, valid as long as the units are; three units give six bytes.
std::string_view bytesOf (std::u16string_view text)
{
    return {reinterpret_cast<const char*> (text.data ()), text.size () * sizeof (char16_t)};
}

// Copies because the bytes need not be aligned for char16_t. An odd last byte is dropped: five
// bytes give two units.
std::u16string unitsIn (std::string_view bytes)
{
    std::u16string units (bytes.size () / sizeof (char16_t), u'\0');
    std::memcpy (units.data (), bytes.data (), units.size () * sizeof (char16_t));
    return units;
}

// A character beyond the first plane is one, though it has two units.
std::size_t unitsOfFirst (std::u16string_view text)
{
    return text.size () > 1 && (text[0] & 0xFC00) == 0xD800 && (text[1] & 0xFC00) == 0xDC00 ? 2 : 1;
}

// Writes one byte for each character, so a surrogate pair without a counterpart becomes a single
// "?". As no character has less than one unit, the reserved room suffices.
std::optional<std::string> toProgramPage (std::u16string_view text, bool strict)
{
    std::string bytes;
    for (bytes.reserve (text.size ()); !text.empty (); text.remove_prefix (unitsOfFirst (text)))
    {
        const auto byte = byteOf (text[0]);
        if (!byte && strict)
        {
            fail (error::noUnicodeTranslation);
            return std::nullopt;
        }
        bytes += byte.value_or ('?');
    }
    return bytes;
}

// In the code page of the units themselves, only halves of a character can be wrong.
bool isInUnits (std::u16string_view text, const std::string& page)
{
    return page == unicodeName &&
           std::ranges::none_of (text, [] (char16_t unit) { return (unit & 0xF800) == 0xD800; });
}
}

// Gives nothing, with the error set, when the converter does not know the page or, if `strict`,
// when something cannot be converted. Without `strict` a "?" stands in each such place.
std::optional<std::u16string> decodeText (std::string_view text, int codePage, bool strict)
{
    if (isProgramPage (codePage))
        return toUtf16 (text);
    const auto skip = [] (Converter&, std::string& result, std::string_view)
    {
        // The result is already in UTF-16 here, so the mark is appended as it is, without the
        // converter.
        result += bytesOf (u"?");
        return std::size_t {1};
    };
    const std::string page = pageName (codePage);
    // The short way takes whole units without surrogates; an odd number of bytes or any surrogate
    // goes through the converter.
    if (page == unicodeName && text.size () % sizeof (char16_t) == 0)
        if (auto units = unitsIn (text); isInUnits (units, page))
            return units;
    const auto bytes = convert (text, unicodeName, page.c_str (), strict, skip);
    return bytes ? std::optional (unitsIn (*bytes)) : std::nullopt;
}

std::optional<std::string> encodeText (std::u16string_view text, int codePage, bool strict)
{
    if (isProgramPage (codePage))
        return toProgramPage (text, strict);
    const std::string page = pageName (codePage);
    if (isInUnits (text, page))
        return std::string (bytesOf (text));
    const auto skip = [] (Converter& converter, std::string& result, std::string_view rest)
    {
        // Here the mark goes through the converter, because it must come out in the target's
        // encoding and shift state: after Japanese text in ISO-2022-JP, a "?" needs the switch
        // back to ASCII before it.
        converter.convert (result, bytesOf (u"?"));
        // Looks at up to two units and answers in bytes: 4 for a surrogate pair, so that it gets
        // one "?" and not two, otherwise 2.
        return unitsOfFirst (unitsIn (rest.substr (0, 2 * sizeof (char16_t)))) * sizeof (char16_t);
    };
    return convert (bytesOf (text), page.c_str (), unicodeName, strict, skip);
}
}
