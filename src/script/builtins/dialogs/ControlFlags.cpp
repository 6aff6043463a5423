#include "script/builtins/dialogs/ControlFlags.h"

#include <bit>
#include <initializer_list>

namespace
{
struct Bits
{
    std::uint64_t from, to; // one bit, or a row of bits that moves as a whole
    std::uint64_t last = from;
};

std::uint64_t convert (std::uint64_t flags, std::initializer_list<Bits> table) noexcept
{
    std::uint64_t result = 0;
    for (const auto& [from, to, last] : table)
    {
        const std::uint64_t row = flags & ((last << 1) - from); // all bits between the two
        result |= from > to ? row >> (std::countr_zero (from) - std::countr_zero (to))
                            : row << (std::countr_zero (to) - std::countr_zero (from));
    }
    return result;
}
}

std::uint64_t CnvListFlags (std::uint64_t flags) noexcept
{
    return flags & 3;
}

std::uint64_t CnvTableInputFlags (std::uint64_t flags) noexcept
{
    return convert (
        flags,
        {{0x2, 0x2}, {0x4, 0x1}, {0x8, 0x4}, {0x80, 0x40}, {0x80000, 0x40000}, {0x8'0000'0000, 0x4'0000'0000}});
}

std::uint64_t CnvTreeFlags (std::uint64_t flags) noexcept
{
    return convert (flags, {{0x1, 0x10},
                            {0x2, 0x4},
                            {0x8, 0x1},
                            {0x10, 0x2},
                            {0x20, 0x8},
                            {0x40, 0x20, 0x40000},
                            {0x100000, 0x80000, 0x400000},
                            {0x2000'0000, 0x2000'0000},
                            {0x4000'0000, 0x1000'0000},
                            {0x1'0000'0000, 0x8000'0000},
                            {0x8'0000'0000, 0x4'0000'0000}});
}

std::uint64_t CnvExplorerFlags (std::uint64_t flags) noexcept
{
    return convert (flags, {{0x8, 0x4},
                            {0x20000, 0x10000, 0x1000'0000},
                            {0x8000'0000, 0x4000'0000},
                            {0x1'0000'0000, 0x8000'0000, 0x10'0000'0000}});
}
