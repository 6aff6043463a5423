/*
 * Turns ISO 8601 text into file times and a period. Parse clears the object and lends it to a
 * Reader, which walks forward through the text with a single position and looks for date, time,
 * zone and period in that order. Flags and period go straight into the object, while date and time
 * gather in value_ and become file times in setValue. Reading stops at the first error, and what
 * was stored up to then stays in the object.
 */
#include "time/CuDateTime8601.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"

#include <algorithm>
#include <limits>
#include <optional>

namespace
{
constexpr CuText badYear {"Ungültige Jahresangabe", "Invalid year specification"};
constexpr CuText badMonth {"Ungültige Monatsangabe", "Invalid month specification"};
constexpr CuText badDay {"Ungültige Tagesangabe", "Invalid day specification"};
constexpr CuText badHour {"Ungültige Stundenangabe", "Invalid hour specification"};
constexpr CuText badMinute {"Ungültige Minutenangabe", "Invalid minute specification"};
constexpr CuText badSeconds {"Ungültige Sekundenangabe", "Invalid seconds specification"};
constexpr CuText badZone {"Ungültige Zeitzone", "Invalid time zone"};
constexpr CuText badPeriod {"Ungültige Zeitspanne", "Invalid time period"};
constexpr CuText badTag {"Ungültiger Kennzeichner in einer Zeitspanne", "Invalid time period tag"};
constexpr CuText badRest {"Unbekannte Daten hinter der Zeitangabe", "Unknown data at the end of the time value"};

// Holds a view of the text and a reference to the result, so both must outlive it. Nothing resets
// its state, so one Reader serves for one text.
class Reader
{
public:
    Reader (std::string_view text, CuDateTime8601& out) : text_ (text), out_ (out) {}

    bool read (bool strict);
    std::size_t position () const noexcept { return at_; }

private:
    bool readDate ();
    bool readTime ();
    bool readZone ();
    bool readPeriod ();
    void setValue ();

    char next () const noexcept { return at_ < text_.size () ? CuToUpper (text_[at_]) : '\0'; }
    // Steps over c if it stands here; ++at_ is not 0 and so counts as true. c must be a capital
    // letter, since next converts, and not '\0', which next also gives at the end of the text.
    bool skip (char c) noexcept { return next () == c && ++at_; }
    std::string_view digits () noexcept;
    std::optional<int> number () noexcept;
    bool numberWithin (int& value, int first, int last, char closing, const CuText& error);
    bool fail (const CuText& error, std::size_t start) const;

    std::string_view text_;
    std::size_t at_ = 0;
    CuDateTime8601& out_;
    platform::CalendarTime value_;
    bool nextDay_ = false;
    FileTime fraction_ = 0;
    bool hasZone_ = false;
    // Both carry the sign: -03:30 is kept as -3 and -30.
    int zoneHours_ = 0, zoneMinutes_ = 0;
};

// Shows the place by up to six characters from start on, with dots if more follow. Callers return
// its result as their own.
bool Reader::fail (const CuText& error, std::size_t start) const
{
    constexpr std::size_t shown = 6;
    if (start >= text_.size ())
        return CuFail (13402,
                       {"[*] am Ende des Datumsstrings \"[*]\".", "[*] at the end of the date string \"[*]\"."},
                       error, text_);
    std::string position (text_.substr (start, shown));
    if (start + shown < text_.size ())
        position += "...";
    return CuFail (
        13402,
        {"[*] im Datumsstring \"[*]\" bei Position \"[*]\".", "[*] in the date string \"[*]\" at position \"[*]\"."},
        error, text_, position);
}

std::string_view Reader::digits () noexcept
{
    const std::size_t start = at_;
    while (CuIsDigit (next ()))
        ++at_;
    return text_.substr (start, at_ - start);
}

std::optional<int> Reader::number () noexcept
{
    const std::string_view found = digits ();
    if (found.empty ())
        return std::nullopt;
    // Without the limit, a number too large for int would change its value in the cast and might
    // pass a range check.
    return static_cast<int> (std::min<std::int64_t> (CuStrToSInt64 (found), std::numeric_limits<int>::max ()));
}

// A number with the character that must follow it, if there is one.
bool Reader::numberWithin (int& value, int first, int last, char closing, const CuText& error)
{
    const std::size_t start = at_;
    const std::optional<int> found = number ();
    if (!found || (closing != '\0' && !skip (closing)))
        return fail (error, start);
    value = *found;
    return (value >= first && value <= last) || fail (error, start);
}

bool Reader::readDate ()
{
    const std::size_t start = at_;
    if (!numberWithin (value_.year, 0, 30827, '-', badYear))
        return false;
    // 24 becomes 2024. The years 1583 to 1600 stay as they are and fail the next check, because
    // file times begin in 1601.
    if (value_.year < 1583)
        value_.year += 2000;
    if (value_.year < 1601)
        return fail (badYear, start);
    out_.flags |= CuDateTime8601::HasDate;
    // Month before day, as the month and the final year set the limit of the day: 2024-02-29
    // passes, 2023-02-29 does not.
    return numberWithin (value_.month, 1, 12, '-', badMonth) &&
           numberWithin (value_.day, 1, CuDaysInMonth (value_.month - 1, value_.year), '\0', badDay);
}

bool Reader::readTime ()
{
    const std::size_t start = at_;
    // Hour 24 is let through for the midnight that ends a day; the check for it follows once
    // minutes, seconds and fraction are known.
    if (!numberWithin (value_.hour, 0, 24, ':', badHour) || !numberWithin (value_.minute, 0, 59, ':', badMinute))
        return false;
    const std::size_t secondsStart = at_;
    if (!numberWithin (value_.second, 0, 59, '\0', badSeconds))
        return false;
    if (skip ('.'))
    {
        std::string parts (digits ());
        if (parts.empty ())
            return fail (badSeconds, secondsStart);
        // Filled up or cut to seven digits: "5" becomes 5000000, half a second, and an eighth
        // digit is dropped.
        parts.resize (7, '0'); // units of 100 nanoseconds
        fraction_ = CuStrToInt64 (parts);
    }
    if (value_.hour == 24)
    {
        if (value_.minute != 0 || value_.second != 0 || fraction_ != 0)
            return fail (badHour, start);
        // 2024-01-31T24:00:00 is kept as hour 0 of the 31st, and setValue then moves it to 1
        // February.
        value_.hour = 0;
        nextDay_ = true;
    }
    out_.flags |= CuDateTime8601::HasTime;
    return readZone ();
}

// A missing zone is no error: hasZone_ goes back to false, and the time counts as local.
bool Reader::readZone ()
{
    const std::size_t start = at_;
    hasZone_ = true;
    if (skip ('Z'))
        return true;
    const int sign = skip ('+') ? 1 : skip ('-') ? -1 : 0;
    if (sign == 0)
    {
        hasZone_ = false;
        return true;
    }
    std::string_view hours = digits (), minutes = "0";
    // Four digits hold hours and minutes together; otherwise minutes come after a colon or are 0,
    // so +01, +0100 and +01:00 mean the same.
    if (hours.size () == 4) // +0100
    {
        minutes = hours.substr (2);
        hours = hours.substr (0, 2);
    }
    else if (skip (':'))
        minutes = digits ();
    const std::int64_t hourCount = CuStrToSInt64 (hours), minuteCount = CuStrToSInt64 (minutes);
    if (hours.empty () || minutes.empty () || hourCount > 23 || minuteCount > 59)
        return fail (badZone, start);
    zoneHours_ = sign * static_cast<int> (hourCount);
    zoneMinutes_ = sign * static_cast<int> (minuteCount);
    return true;
}

// Reads pairs of number and tag until nothing but white space is left, so no other text can follow
// a period, whatever `strict` says. The order of the tags is not checked, and a repeated tag
// overwrites the earlier count.
bool Reader::readPeriod ()
{
    CuDateTime8601::Period& period = out_.period;
    out_.flags |= CuDateTime8601::HasPeriod;
    bool timePart = false;
    while (!CuSkipWhite (text_.substr (at_)).empty ())
    {
        // From here on M means minutes: "P1M" is one month, "PT1M" one minute.
        if (skip ('T'))
        {
            timePart = true;
            continue;
        }
        const std::size_t start = at_;
        const std::optional<int> count = number ();
        if (!count)
            return fail (badPeriod, start);
        double fraction = 0;
        if (skip ('.'))
        {
            const std::string_view parts = digits ();
            if (parts.empty ())
                return fail (badSeconds, start);
            fraction = CuReadDouble ("0." + std::string (parts)).value_or (0);
            out_.flags |= CuDateTime8601::HasPeriodFraction;
        }
        const std::size_t tag = at_;
        if (skip ('Y'))
            period.years = *count;
        else if (skip ('M'))
            (timePart ? period.minutes : period.months) = *count;
        else if (skip ('D'))
            period.days = *count;
        else if (skip ('H'))
            period.hours = *count;
        else if (skip ('S'))
            period.seconds = *count, period.fraction = fraction;
        else
            return fail (badTag, tag);
    }
    return true;
}

void Reader::setValue ()
{
    FileTime value = platform::fileTimeOf (value_).value_or (0) + fraction_;
    // Done on the file time, so that the end of a month or year carries over by itself.
    if (nextDay_)
        value = CuFileTimeAddDate (value, 1, 0, 0);
    // Subtracting the zone gives UTC: 12:00-03:30 becomes 15:30. The local time is then made with
    // this computer's offset at that moment, in minutes.
    out_.written = hasZone_ ? CuFileTimeAddTime (value, -zoneHours_, -zoneMinutes_, 0) : value;
    out_.local = out_.written;
    if (hasZone_)
        out_.local = CuFileTimeAddTime (out_.written, 0, platform::zoneOffset (out_.written), 0);
}

bool Reader::read (bool strict)
{
    // CuSkipWhite returns the rest of the text, so the difference in length is the position of the
    // first character that counts.
    at_ = text_.size () - CuSkipWhite (text_).size ();
    if (next () != 'T' && next () != 'P' && !readDate ())
        return false;
    if (skip ('T') && !readTime ())
        return false;
    // Must come before readPeriod, which sets a flag too: here, flags other than 0 mean that a
    // date or time was read. For a period alone, both file times stay 0.
    if (out_.flags != 0)
        setValue ();
    if (skip ('P') && !readPeriod ())
        return false;
    const std::string_view rest = CuSkipWhite (text_.substr (at_));
    return !strict || rest.empty () || fail (badRest, text_.size () - rest.size ());
}
}

bool CuDateTime8601::Parse (std::string_view text, std::size_t* end, bool strict)
{
    *this = {};
    Reader reader (text, *this);
    const bool ok = reader.read (strict);
    // Set after a failure too, and then tells where reading stopped.
    if (end)
        *end = reader.position ();
    return ok;
}

void CuDateTime8601::SetDate (int day, int month, int year)
{
    *this = {};
    flags = HasDate;
    local = CuFileTimeFromDate (day, month, year);
}
