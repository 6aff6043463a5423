// A date and time as people write it, in whole seconds, for calculating on the wall clock: no time zones, no change to
// summer time. All zero means no date.
#pragma once

#include "platform/time.h"

#include <compare>
#include <cstdint>
#include <optional>

struct CuDateTimeRec
{
    std::uint16_t year = 0;
    std::uint8_t month = 0, day = 0, hour = 0, minute = 0, second = 0;

    auto operator<=> (const CuDateTimeRec&) const = default;

    // Carries what is too large: 31 February becomes 3 March. What lies before the calendar becomes 1 January 1601.
    void Set (unsigned hour, unsigned minute, unsigned second, unsigned day, unsigned month, unsigned year);

    static std::optional<CuDateTimeRec> FromFileTime (platform::FileTime time);
    std::optional<platform::FileTime> ToFileTime () const;

    // Since 1601.
    static std::optional<CuDateTimeRec> FromSeconds (std::int64_t seconds);
    std::optional<std::int64_t> ToSeconds () const;

    // A day that the new month lacks becomes its last one. False, and nothing changed, where the calendar ends.
    bool Add (int hours, int minutes, int seconds, int days, int months, int years);
};
