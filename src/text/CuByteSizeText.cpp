#include "text/CuByteSizeText.h"

#include "base/CuFormat.h"

#include <array>

std::string CuStuff::FormatByteSize (std::uint64_t size, CuByteSizeDetail detail)
{
    constexpr CuText byte {"Byte", "byte"};
    constexpr std::uint64_t kilo = 1024;
    constexpr std::array<const char*, 3> units {"KByte", "MByte", "GByte"};
    if (size < kilo)
        return CuFormat ("[*] [*]", size, byte);

    std::size_t unit = 0;
    std::uint64_t scale = kilo;
    for (; unit + 1 < units.size () && size / scale >= kilo; ++unit)
        scale *= kilo;
    std::string text = CuFormat ("[*]", size / scale);
    if (const std::uint64_t thousandths = size % scale * 1000 / scale; thousandths != 0)
        CuAppendFormat (text, "[*][*]", CuText {",", "."}, CuSpec {3, CuSpec::ZeroFill}, thousandths);
    CuAppendFormat (text, " [*]", units[unit]);

    const bool inBytes = detail == CuByteSizeDetail::Bytes;
    if (detail != CuByteSizeDetail::None)
        CuAppendFormat (text, " ([*] [*])", CuSpec {0, CuSpec::Grouped}, inBytes ? size : size / kilo,
                        inBytes ? byte : CuText ("KByte"));
    return text;
}
