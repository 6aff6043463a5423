// Dates, times and periods in the text form of ISO 8601: "2024-01-31T23:30:00Z", "T10:20:30", "P1Y2M3DT4H5M6.5S".
//
// Years of two digits are those from 2000 on.
#pragma once

#include "time/CuFileTime.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

struct CuDateTime8601
{
    enum Flags : std::uint16_t
    {
        HasDate = 1,
        HasTime = 2,
        HasPeriod = 4,
        HasPeriodFraction = 8
    };

    struct Period
    {
        int years = 0, months = 0, days = 0, hours = 0, minutes = 0, seconds = 0;
        double fraction = 0; // of a second
    };

    FileTime local = 0;
    FileTime written = 0; // UTC when the text names a zone, else the same as `local`
    Period period;
    std::uint16_t flags = 0;

    // `end` tells how far the text was read; with `strict` nothing but white space may follow.
    bool Parse (std::string_view text, std::size_t* end = nullptr, bool strict = true);

    void SetDate (int day, int month, int year);
};
