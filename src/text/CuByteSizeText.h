// Sizes of files and memory for people: "1.500 KByte", in German "1,500 KByte".
#pragma once

#include <cstdint>
#include <string>

enum class CuByteSizeDetail
{
    None,
    Bytes, // the exact number behind it, "(1,536 byte)"
    KBytes
};

namespace CuStuff
{
std::string FormatByteSize (std::uint64_t size, CuByteSizeDetail detail = CuByteSizeDetail::None);
}
