// Which systems something is meant for, as texts: "Archi 64 | Win7-Win10" in definitions, "Windows 7 - Windows 10
// (Processor architecture: 64 Bit)" for people.
//
// The numbers of the systems are those of CuOsVersion.h. A number that ends in 000 is the head of a family; as the end
// of a range it means the whole family.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Both ends belong to the range; the default is all systems.
struct CuOsRange
{
    std::uint16_t first = 0, last = 0xFFFF;

    bool operator== (const CuOsRange&) const = default;
};

// A set of processor architectures.
namespace CuArchitecture
{
enum : int
{
    None = 0, // is not told
    Bit32 = 1,
    Bit64 = 2,
    Any = -1
};
}

enum class CuOsSpecStyle
{
    Specification = 0, // what ParseOsSpec reads
    Names = 1,         // those of all systems in the ranges, families in one word
    CodeNames = 2,
    Families = 3,
    Ranges = 4 // for people
};

namespace CuStuff
{
// The architecture of one machine, 32 or 64, or 0 for any.
bool ArchMatches (int bits, int architectures) noexcept;
bool NumberInRanges (int version, int bits, std::span<const CuOsRange> ranges, int architectures) noexcept;

// The number of a system by its code name, such as "Win10_Pro"; 0 for an unknown one, which is reported.
int FindOsByName (std::string_view name);

// Without `architectures`, a text that names some is a failure.
std::optional<std::vector<CuOsRange>> ParseOsSpec (std::string_view text, int* architectures = nullptr);

// `count` gets the number of names or ranges that are told.
std::string FormatOsSpec (std::span<const CuOsRange> ranges, int architectures, CuOsSpecStyle style,
                          std::size_t* count = nullptr);
}
