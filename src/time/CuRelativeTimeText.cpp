/*
 * Splits a span of seconds into days, hours, minutes and perhaps seconds, joins the parts that are
 * not 0, and lets the sign choose between past and future.
 */
#include "time/CuRelativeTimeText.h"

#include "base/CuChars.h"
#include "base/CuFormat.h"

namespace
{
struct Unit
{
    std::uint64_t count;
    CuText one, many;
};
}

std::string CuRelativeTimeText (std::int64_t seconds, std::optional<std::uint32_t> secondsUpTo, bool inSentence)
{
    // Negated as an unsigned number, because the smallest std::int64_t has no positive
    // counterpart.
    const std::uint64_t span =
        seconds < 0 ? -static_cast<std::uint64_t> (seconds) : static_cast<std::uint64_t> (seconds);
    const std::uint64_t minutes = span / 60;
    // With a limit of 5, a span of 5 minutes 59 seconds still shows its seconds, one of 6 minutes
    // does not.
    const bool withSeconds = secondsUpTo && (*secondsUpTo == 0 || (minutes < 60 && minutes <= *secondsUpTo));
    const Unit units[] = {
        {span / 86400, {"1 Tag", "1 day"}, {"[*] Tagen", "[*] days"}},
        {span / 3600 % 24, {"1 Stunde", "1 hour"}, {"[*] Stunden", "[*] hours"}},
        {minutes % 60, {"1 Minute", "1 minute"}, {"[*] Minuten", "[*] minutes"}},
        {withSeconds ? span % 60 : 0, {"1 Sekunde", "1 second"}, {"[*] Sekunden", "[*] seconds"}},
    };

    std::string parts;
    for (const Unit& unit : units)
        if (unit.count != 0)
        {
            parts += parts.empty () ? "" : ", ";
            CuAppendFormat (parts, unit.count == 1 ? unit.one : unit.many, unit.count);
        }
    // Tested before the sign: 59 seconds in either direction are "Now" when seconds are not told.
    std::string text = parts.empty () ? CuFormat ({"Jetzt", "Now"})
                       : seconds < 0  ? CuFormat ({"Vor [*]", "[*] ago"}, parts)
                                      : CuFormat ("In [*]", parts);
    if (inSentence)
        text[0] = CuToLower (text[0]);
    return text;
}
