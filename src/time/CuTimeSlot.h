// Weekly time slots with dated exclusions: how long until something may happen?
//
// Times are the wall clock's, in seconds of the day; both ends belong to a slot. A slot whose end lies before its start
// holds no time, but still begins.
#pragma once

#include "platform/time.h"

#include <cstdint>
#include <optional>
#include <span>

struct CuTimeSlot
{
    std::uint8_t weekdays; // a set of CuWeekday
    int start, end;
};

struct CuDatetimeSlot
{
    platform::FileTime date; // midnight
    int start, end;
};

namespace CuStuff
{
// The seconds from a wall-clock time (0 for now) until it lies in a slot and in no exclusion, 0 when it does already.
// Nothing where no slot ever begins.
std::optional<std::int64_t> FindNextTimeSlot (std::span<const CuTimeSlot> slots,
                                              std::span<const CuDatetimeSlot> exclusions, platform::FileTime moment);
}
