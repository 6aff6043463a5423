// Single blocks of data, packed and enciphered as archives do it: in memory, one after the other in a text of bytes, or
// alone in a file.
#pragma once

#include "base/CuText.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace CuArc
{
enum PackFlags : unsigned
{
    Compress = 1,
    Encipher = 2
};

// A packed block does not know its lengths: whoever stores it stores them beside it.
struct PackedData
{
    std::uint32_t unpackedLength = 0; // of the data
    std::uint32_t packedLength = 0;   // compressed, and not yet enciphered
    std::string stored;
};

std::optional<PackedData> PackData (std::string_view key, std::string_view data, unsigned flags);
std::optional<std::string> UnpackData (std::string_view key, std::string_view stored, std::uint32_t unpackedLength,
                                       std::uint32_t packedLength, unsigned flags);

// Appends a block that carries its lengths and checksums.
bool PackToBuffer (std::string& buffer, std::string_view key, std::string_view data, unsigned flags);

// Reads such a block from the start of `rest` and takes it away there.
std::optional<std::string> UnpackFromBuffer (std::string_view& rest, std::string_view key, unsigned flags);

// A file with one compressed and enciphered block. The caller's kind and version stand in front.
bool WriteBinaryFile (std::string_view path, std::string_view data, std::string_view key, std::uint32_t kind,
                      std::uint32_t version);

inline constexpr CuText CorruptBinaryFile {"Die Binärdatei \"[*]\" ist beschädigt.",
                                           "Binary file \"[*]\" is corrupt."};

struct BinaryFile
{
    std::string data;
    std::uint32_t version;
};

// `wrongKind` is the message for a file of another kind; it gets the path.
std::optional<BinaryFile> ReadBinaryFile (std::string_view path, std::string_view key, std::uint32_t kind,
                                          std::uint32_t minimumVersion, std::uint32_t maximumVersion,
                                          const CuText& wrongKind);
}
