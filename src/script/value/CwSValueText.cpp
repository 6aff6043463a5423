/*
 * Writes single values as text and reads them back, without keeping any state. The readers for
 * dates and times share readParts, those for versions and IPv4 addresses share readDotted. Both
 * helpers stay silent when a text does not fit, and the public reader then gives one message that
 * quotes the whole text. A combined date and time is split first, read by the two single readers
 * and added up.
 */
#include "script/value/CwSValueText.h"

#include "base/CuBytePrint.h"
#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "network/CwNet.h"
#include "platform/network/address.h"
#include "time/CuFileTime.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace
{
constexpr int invalidValue = 15914;

// The empty result fits an optional of any type, so a reader can report and return in one
// statement.
std::nullopt_t fail (const CuText& pattern, std::string_view text)
{
    CuFail (invalidValue, pattern, text);
    return std::nullopt;
}

// The functions that write have no way to fail, so a time that cannot be converted gets a
// substitute.
platform::CalendarTime calendar (std::uint64_t time)
{
    return platform::calendarOf (time).value_or (platform::CalendarTime {0, 0, 0});
}

// Numbers of up to five digits with one kind of separator between them, white space around each.
std::optional<std::array<int, 3>> readParts (std::string_view text, std::size_t count, std::string_view separators)
{
    // The first character that is neither digit nor white space must be an allowed separator, and
    // the text is split at that one only. So "1.2/2024" falls into two items instead of three and
    // is refused.
    const std::size_t found = text.find_first_not_of ("0123456789 \t\r\n");
    if (found == std::string_view::npos || separators.find (text[found]) == std::string_view::npos)
        return std::nullopt;
    const std::vector<std::string> items = CuSplit (text, text[found]);
    // With a count of two the third part stays 0, which gives "8:05" its seconds. The count must
    // not exceed three.
    std::array<int, 3> parts {};
    if (items.size () != count)
        return std::nullopt;
    for (std::size_t i = 0; i < count; ++i)
    {
        const std::string_view digits = CuTrim (items[i]);
        const std::int64_t number = CuStrToSInt64 (digits);
        // Signs are refused, since only digits may stand here. The limit of 65535 also makes sure
        // that the number fits into an int.
        if (digits.empty () || !std::ranges::all_of (digits, CuIsDigit) || number > 0xFFFF)
            return std::nullopt;
        parts[i] = static_cast<int> (number);
    }
    return parts;
}

// The dotted form of versions and addresses.
std::optional<CwSVersion> readDotted (std::string_view text, std::size_t fewest, std::uint64_t largest)
{
    const std::vector<std::string> items = CuSplit (CuSkipWhite (text), '.');
    CwSVersion version;
    // More items than the version has places would be written past its end below.
    if (items.size () < fewest || items.size () > version.parts.size ())
        return std::nullopt;
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        const std::string_view digits = CuTrim (items[i]);
        version.parts[i] = CuStrToInt64 (digits);
        // An empty item, as in "1..2", is refused, and so is 256 where the largest is 0xFF.
        if (digits.empty () || !std::ranges::all_of (digits, CuIsDigit) || version.parts[i] > largest)
            return std::nullopt;
    }
    return version;
}

// The given one of two parts, "date|time"; any other text whole.
std::string partOf (std::string_view text, bool barForm, std::size_t part)
{
    // Returns a copy, since the split parts are gone after the return.
    if (const std::vector<std::string> parts = CuSplit (text, '|'); barForm && parts.size () == 2)
        return parts[part];
    return std::string (text);
}
}

std::string FormatDateValue (std::uint64_t time)
{
    const platform::CalendarTime date = calendar (time);
    return CuFormat ("[*].[*].[*]", date.day, date.month, date.year);
}

std::string FormatTimeValue (std::uint64_t time)
{
    // Each specification stands before the number it is for and takes no placeholder of its own,
    // so three placeholders serve six arguments.
    constexpr CuSpec twoDigits {2, CuSpec::ZeroFill};
    const platform::CalendarTime parts = calendar (time);
    return CuFormat ("[*]:[*]:[*]", twoDigits, parts.hour, twoDigits, parts.minute, twoDigits, parts.second);
}

std::string FormatDateTimeValue (std::uint64_t time, bool showTime, bool barForm)
{
    std::string text = FormatDateValue (time);
    // In bar form the time is written even at midnight, as "5.3.2024|00:00:00"; otherwise
    // "5.3.2024" can stand alone if showTime is false.
    if (barForm || showTime || CuFileTimeTimeOnly (time) != 0)
        (text += barForm ? "|" : ", ") += FormatTimeValue (time);
    return text;
}

std::string FormatVersionValue (const CwSVersion& version)
{
    const auto& parts = version.parts;
    return CuFormat ("[*].[*].[*].[*]", parts[0], parts[1], parts[2], parts[3]);
}

std::string FormatIpValue (CuIp4Addr address)
{
    return CuFormat ("[*].[*].[*].[*]", address.bytes[0], address.bytes[1], address.bytes[2], address.bytes[3]);
}

std::string FormatIp6Value (const CuIp6Addr& address)
{
    return platform::ipv6Text (address.groups);
}

std::string_view FormatBoolValue (bool value) noexcept
{
    return value ? "True" : "False";
}

std::string FormatBinaryValue (std::string_view bytes)
{
    return CuHexBytes (bytes, ",");
}

std::optional<std::int64_t> ParseIntegerValue (std::string_view text, int base)
{
    std::size_t used = 0;
    const std::int64_t number = CuStrToSInt64 (text, &used, base);
    // White space may follow the number but nothing else: "12 " is read, "12x" is not. A text
    // without any number has used nothing.
    if (used == 0 || !CuSkipWhite (text.substr (used)).empty ())
        return fail ({"Ungültiger Integer-Wert \"[*]\"", "Invalid integer value \"[*]\""}, text);
    return number;
}

// An ordinary number may be followed by white space only. Otherwise the trimmed text is compared
// with what CuDoubleText writes for the infinities and for NaN. Comparing texts also works for
// NaN, which as a number equals nothing, not even itself.
std::optional<double> ParseFloatValue (std::string_view text)
{
    std::size_t used = 0;
    const std::optional<double> number = CuReadDouble (text, &used);
    if (number && CuSkipWhite (text.substr (used)).empty ())
        return number;
    // What a calculation beyond the largest number leaves is stored like any other result.
    for (const double unusual : {HUGE_VAL, -HUGE_VAL, std::numeric_limits<double>::quiet_NaN ()})
        if (CuTrim (text) == CuDoubleText (unusual))
            return unusual;
    return fail ({"Ungültiger Float-Wert \"[*]\"", "Invalid float value \"[*]\""}, text);
}

std::optional<bool> ParseBoolValue (std::string_view text)
{
    // Takes the written form and the single letters Y and N, in any case. Numbers such as 1 and 0
    // are not accepted.
    for (const bool value : {true, false})
        if (CuStrIEqual (text, FormatBoolValue (value)) || CuStrIEqual (text, value ? "Y" : "N"))
            return value;
    return fail ({"Ungültiger Bool-Wert \"[*]\"", "Invalid boolean value \"[*]\""}, text);
}

// Collects hexadecimal digits in pairs, the high half first: in "0a,ff" the f after the comma
// makes f0 and the next one completes it to ff.
std::optional<std::string> ParseBinaryValue (std::string_view text)
{
    constexpr std::string_view digits = "0123456789abcdef";
    std::string bytes;
    // Two digits make a byte, and separators only lower the number needed.
    bytes.reserve (text.size () / 2);
    bool half = false;
    for (const char c : text)
    {
        if (CuIsWhite (c) || c == ',')
            continue;
        const std::size_t digit = c == '\0' ? std::string_view::npos : digits.find (CuToLower (c));
        if (digit == std::string_view::npos)
        {
            // The cast keeps the code of a character above 127 positive, so that it is written
            // with two digits.
            CuFail (
                invalidValue,
                {"Ungültiges Zeichen \"[*]\" ([*]) in Binärwert", "Invalid character \"[*]\" ([*]) in binary value"},
                c, CuSpec {2, CuSpec::Hexadecimal | CuSpec::ZeroFill}, static_cast<unsigned char> (c));
            return std::nullopt;
        }
        if (half)
            bytes.back () |= static_cast<char> (digit);
        else
            bytes += static_cast<char> (digit << 4);
        // Skipped characters do not change this, so white space may even stand between the two
        // digits of a byte.
        half = !half;
    }
    return bytes;
}

std::optional<CwSVersion> ParseVersionValue (std::string_view text, bool only16Bits)
{
    // One part is enough. Without the 16-bit limit the bound is the largest value of the type, so
    // it excludes nothing.
    const auto version = readDotted (text, 1, only16Bits ? 0xFFFF : std::numeric_limits<std::uint64_t>::max ());
    if (!version)
        return fail ({"Ungültige Versionsangabe \"[*]\"", "Invalid version \"[*]\""}, text);
    return version;
}

std::optional<CuIp4Addr> ParseIpValue (std::string_view text)
{
    // Asking for at least four parts makes all of them come from the text, and the limit of 255
    // lets each fit into its byte when it is copied below.
    const auto parts = readDotted (text, 4, 0xFF);
    if (!parts)
        return fail ({"Ungültige IP-Adresse \"[*]\"", "Invalid ip address \"[*]\""}, text);
    CuIp4Addr address;
    std::ranges::copy (parts->parts, address.bytes.begin ());
    return address;
}

// TextToIPv6 alone decides; no message is added here.
std::optional<CuIp6Addr> ParseIp6Value (std::string_view text)
{
    const auto groups = CwNet::TextToIPv6 (text);
    return groups ? std::optional (CuIp6Addr {*groups}) : std::nullopt;
}

std::optional<std::uint64_t> ParseDateValue (std::string_view text, bool barForm)
{
    // The order is day, month, year with either separator.
    if (const auto parts = readParts (partOf (text, barForm, 0), 3, "./"))
    {
        const auto [day, month, year] = *parts;
        // Years of two digits are taken from 1930 to 2029: 29 becomes 2029 and 30 becomes 1930.
        // From 100 on a year stands as written.
        const int century = year >= 100 ? 0 : year <= 29 ? 2000 : 1900;
        if (const auto time = platform::fileTimeOf ({.year = century + year, .month = month, .day = day}))
            return time;
    }
    return fail ({"Ungültige Datumsangabe \"[*]\"", "Invalid date value \"[*]\""}, text);
}

std::optional<std::uint64_t> ParseTimeValue (std::string_view text, bool barForm)
{
    // Kept in a variable because it may be read twice, first with seconds and then without.
    const std::string part = partOf (text, barForm, 1);
    auto parts = readParts (part, 3, ":");
    if (!parts)
        parts = readParts (part, 2, ":");
    // Only the time of day is set. ParseDateTimeValue adds the result to the midnight of a day, so
    // no date may be contained in it.
    if (parts)
        if (const auto time =
                platform::fileTimeOf ({.hour = (*parts)[0], .minute = (*parts)[1], .second = (*parts)[2]}))
            return time;
    return fail ({"Ungültige Zeitangabe \"[*]\"", "Invalid time value \"[*]\""}, text);
}

std::optional<std::uint64_t> ParseDateTimeValue (std::string_view text, bool barForm)
{
    // Without a comma the date is the whole text and the time is empty; the minimum keeps the
    // start of the second part within the text.
    std::string_view date = text.substr (0, text.find (','));
    std::string_view time = text.substr (std::min (text.size (), date.size () + 1));
    // Must live as long as date and time, which may point into it.
    const std::vector<std::string> parts = CuSplit (text, '|');
    const bool bar = barForm && parts.size () == 2;
    if (bar)
    {
        // An empty half gets a value that adds nothing: 1.1.1601 is where the count begins, so
        // "|08:05:09" gives just the time, and "5.3.2024|" the midnight of that day.
        date = parts[0].empty () ? "1.1.1601" : std::string_view (parts[0]);
        time = parts[1].empty () ? "00:00:00" : std::string_view (parts[1]);
    }
    if (bar || date.size () != text.size ())
    {
        // Keeps back the messages of the two readers, so that only the one about the whole text
        // appears. It must be gone before that message is given, hence the inner block.
        const CuMsgSuppress quiet;
        const auto day = ParseDateValue (date), moment = ParseTimeValue (time);
        // Both count the same units, so midnight of the day plus the time of day is the point in
        // time.
        if (day && moment)
            return *day + *moment;
    }
    return fail ({"Ungültiger Datums- und Zeit-Wert \"[*]\"", "Invalid date and time value \"[*]\""}, text);
}
