/*
 * Converts time spans between text, their four parts and a number of seconds. There are two
 * notations: numbers with units, such as "1d 2h", and parts separated by colons, beginning with
 * the days. ParseTimespan lets the reader for the chosen notation fill the parts, and then applies
 * the same range check to both. The readers and the check return an error message, where an empty
 * one means success.
 */
#include "time/CuTimespan.h"

#include "base/CuChars.h"
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "base/CuStr.h"

#include <algorithm>
#include <array>
#include <limits>

namespace
{
// The place of a letter is the index into Parts, for reading and for writing, so this order of
// days, hours, minutes and seconds must not change.
constexpr std::string_view units = "dhms";
using Parts = std::array<std::uint32_t, 4>;

// Larger numbers are cut to 2,147,483,647, so that the cast to 32 bits cannot wrap into a small
// value that would pass checkRanges.
std::uint32_t countOf (std::string_view digits)
{
    constexpr std::int64_t largest = std::numeric_limits<std::int32_t>::max ();
    return static_cast<std::uint32_t> (std::min (CuStrToSInt64 (digits), largest));
}

// Cuts the number off the front of the caller's view: "90m" returns "90" and leaves "m". Without a
// leading digit the result is empty and the text unchanged.
std::string_view takeDigits (std::string_view& text)
{
    const auto end = std::ranges::find_if_not (text, CuIsDigit);
    const std::string_view digits = text.substr (0, static_cast<std::size_t> (end - text.begin ()));
    text.remove_prefix (digits.size ());
    return digits;
}

// Numbers with their units, in any order.
std::string readExtended (std::string_view text, Parts& parts)
{
    // Holds each entry as it was written. Testing this text instead of the number catches a
    // repeated unit even after a zero, as in "0d 1d", and the message can quote both entries.
    std::array<std::string_view, 4> known;
    for (text = CuSkipWhite (text); !text.empty (); text = CuSkipWhite (text))
    {
        // element has to be copied before takeDigits moves text on; the entry is later cut from
        // it, number and unit together.
        const std::string_view element = text, digits = takeDigits (text);
        if (digits.empty ())
            return CuFormat ({"An der Position \"[*]\" wird ein numerischer Wert erwartet.",
                              "Expect a numerical value at the position \"[*]\"."},
                             text);
        // The unit must follow its number directly, so "5 m" is refused. The test for an empty
        // text comes first because text[0] is read next.
        if (text.empty () || CuIsWhite (text[0]))
            return CuFormat ({"Fehlende Formatangabe ([*], [*], [*] oder [*]) bei \"[*]\".",
                              "Missing format specification ([*], [*], [*], or [*]) at \"[*]\"."},
                             "d", "h", "m", "s", digits);
        const std::size_t unit = units.find (CuToLower (text[0]));
        if (unit == units.npos)
            return CuFormat (
                {"Unbekanntes Format bei \"[*][*]\"; bitte verwenden Sie nur [*] (Tage), [*] (Stunden), [*] "
                 "(Minuten) "
                 "oder [*] (Sekunden) als Format.",
                 "Unknown format at \"[*][*]\"; please use only [*] (days), [*] (hours), [*] (minutes), or [*] "
                 "(seconds) as format."},
                digits, text.substr (0, 1), "d", "h", "m", "s");
        text.remove_prefix (1);
        const std::string_view whole = element.substr (0, digits.size () + 1);
        if (!known[unit].empty ())
            return CuFormat ({"Eine Zeitangabe ist mehrfach angegeben (als \"[*]\" und \"[*]\").",
                              "A time entry is specified multiple times (as \"[*]\" and \"[*]\")."},
                             known[unit], whole);
        known[unit] = whole;
        parts[unit] = countOf (digits);
    }
    return {};
}

std::string readShort (std::string_view text, Parts& parts)
{
    text = CuSkipWhite (text);
    // Three colons separate four parts; more would leave text that the loop below does not reach.
    if (std::ranges::count (text, ':') > 3)
        return CuFormat ({"Bitte geben Sie die Zeitspanne in einem der folgenden Formate an: \"Tage\", "
                          "\"Tage:Stunden\", \"Tage:Stunden:Minuten\" oder \"Tage:Stunden:Minuten:Sekunden\"",
                          "Please enter the time span in one of the following formats: \"days\", \"days:hours\", "
                          "\"days:hours:minutes\", or \"days:hours:minutes:seconds\""});
    for (std::uint32_t& part : parts)
    {
        const std::string_view written = text.substr (0, text.find (':'));
        std::string_view rest = CuSkipWhite (written);
        part = countOf (takeDigits (rest));
        if (!CuSkipWhite (rest).empty ())
            return CuFormat ({"\"[*]\" ist keine gültige Zahl innerhalb einer Zeitspanne.",
                              "\"[*]\" is not a valid number within a time span."},
                             written);
        // Removes the part and its colon. The last part has no colon, hence the limit: of "1:30",
        // first "1:" goes, then "30", where written.size () + 1 would be one too many.
        text.remove_prefix (std::min (written.size () + 1, text.size ()));
    }
    return {};
}

// The days have no limit here. Larger units are not filled from smaller ones, so "90m" is refused
// and has to be written as "1h 30m".
std::string checkRanges (const Parts& parts)
{
    if (parts[1] > 23)
        return CuFormat (
            {"Die Stunde muss im Bereich von 0 bis 23 liegen.", "Hour must be in the range from 0 to 23."});
    if (parts[2] > 59)
        return CuFormat (
            {"Die Minute muss im Bereich von 0 bis 59 liegen.", "Minute must be in the range from 0 to 59."});
    if (parts[3] > 59)
        return CuFormat (
            {"Die Sekunde muss im Bereich von 0 bis 59 liegen.", "Second must be in the range from 0 to 59."});
    return {};
}
}

// error is overwritten in any case and is empty after success.
std::optional<CuTimespan> ParseTimespan (std::string_view text, bool isExtended, std::string& error)
{
    Parts parts {};
    error = isExtended ? readExtended (text, parts) : readShort (text, parts);
    if (error.empty ())
        error = checkRanges (parts);
    if (!error.empty ())
        return std::nullopt;
    return CuTimespan {parts[0], parts[1], parts[2], parts[3]};
}

// Parts of zero are left out of the extended form, so 93,600 seconds give "1d 2h" and 0 gives an
// empty text.
std::string FormatTimespan (std::uint64_t seconds, bool isExtended)
{
    const std::array<std::uint64_t, 4> parts {seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60};
    std::string text;
    if (isExtended)
    {
        for (std::size_t i = 0; i < parts.size (); ++i)
            if (parts[i] != 0)
                CuAppendFormat (text, text.empty () ? "[*][*]" : " [*][*]", parts[i], units.substr (i, 1));
        return text;
    }
    // Only zeros at the end can go, as the place of a number tells its unit: 1,800 seconds become
    // "0:0:30". The days stay even when zero, so 0 gives "0".
    std::size_t count = parts.size ();
    while (count > 1 && parts[count - 1] == 0)
        --count;
    for (std::size_t i = 0; i < count; ++i)
        CuAppendFormat (text, i == 0 ? "[*]" : ":[*]", parts[i]);
    return text;
}

std::uint64_t DhmsToSeconds (const CuTimespan& span) noexcept
{
    // The days are widened first, which makes the whole calculation 64 bits wide; the largest
    // count that countOf lets through would overflow 32 bits.
    return ((std::uint64_t {span.days} * 24 + span.hours) * 60 + span.minutes) * 60 + span.seconds;
}
