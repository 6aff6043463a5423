// The bytes of an archive: tags, records and their layout in the versions of the format.
//
// An archive is a magic number, its version, a header and tagged blocks; nearly all of it lies in runs of bytes that
// carry a checksum behind them. Version 1 has short lengths, 2 long ones, 3 enciphers the names too, and 4, which is
// only read, has its texts in UTF-16. Stored archives rely on every byte of this.
#pragma once

#include "base/CuBytes.h"
#include "platform/time.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace CuArcFormat
{
consteval std::uint32_t Tag (const char (&letters)[5])
{
    std::uint32_t tag = 0;
    for (int i = 0; i < 4; ++i)
        tag |= static_cast<std::uint32_t> (letters[i]) << (8 * i);
    return tag;
}

inline constexpr std::uint32_t Magic = Tag ("QVKf");
inline constexpr std::uint32_t LastVersion = 4;

inline constexpr std::uint32_t DirectoryPointerTag = Tag ("PRID");
inline constexpr std::uint32_t TimesTag = Tag ("TIME");
inline constexpr std::uint32_t FilesTag = Tag ("FILE");
inline constexpr std::uint32_t DirectoryTag = Tag ("XRID");
inline constexpr std::uint32_t EndTag = Tag ("ENDX");

inline constexpr std::size_t ChunkSize = 8192; // of a file's data, each packed by itself
inline constexpr std::size_t ChunksAtOnce = 128;
inline constexpr std::size_t ChecksumSize = 4;
inline constexpr std::size_t HeaderSize = 24;
inline constexpr std::size_t DirectoryPointerSize = 12;
inline constexpr std::size_t TimesHeaderSize = 6;
inline constexpr std::size_t TimesRecordSize = 16;
inline constexpr std::uint16_t PartVersion = 1; // of the directory, its pointer and the times

// What the header says about the archive. The creator passes the same flags.
enum Flags : std::uint16_t
{
    Split = 1,
    NotUnpackable = 2, // not by this program
    WithDirectory = 4
};

inline constexpr std::uint16_t StoredAttributes = 7; // read-only, hidden, system

constexpr std::uint64_t ChunkCount (std::uint64_t fileSize) noexcept
{
    return fileSize / ChunkSize + (fileSize % ChunkSize != 0);
}

// Date and time as old file systems store them: to two seconds, from 1980 to 2107.
struct DosTime
{
    std::uint16_t date = 0, time = 0;
};

DosTime DosTimeOf (platform::FileTime local) noexcept;

// 0 for what is no date.
platform::FileTime FileTimeOf (DosTime time) noexcept;

struct Header
{
    std::uint64_t firstVolumeSize = 0;
    std::uint32_t entryCount = 0;
    std::uint32_t titleLength = 0; // in bytes, with the closing zero
    std::uint16_t commentLength = 0;
    std::uint16_t flags = 0;
    std::uint16_t type = 0;
    std::uint16_t volumeCount = 0;
};

std::string HeaderBytes (const Header& header, std::uint32_t version);
Header ReadHeader (std::string_view bytes, std::uint32_t version);

// Announces an enciphered record.
inline constexpr std::string_view EntryMark = "\x33\xB5\x62\x0E\x51\xC2\x05\x6F";

// What stands in front of a file's chunks.
struct EntryRecord
{
    std::uint64_t chunkCount = 0;
    DosTime created, written;
    std::uint16_t attributes = 0;
    std::string name;
};

// A text up to its closing zero, in the form of the version. A file's name keeps the characters that the program's code
// page lacks.
std::string ReadText (CuByteReader& bytes, std::uint32_t version);
std::string ReadName (CuByteReader& bytes, std::uint32_t version);
}
