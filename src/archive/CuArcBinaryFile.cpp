// Layout: kind, version, the three lengths (stored, packed, unpacked) with their checksum, the bytes with theirs.
#include "archive/CuArcBlock.h"
#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "files/CuFileInfo.h"
#include "files/CuReplaceFile.h"

#include <algorithm>

namespace
{
constexpr unsigned Flags = CuArc::Compress | CuArc::Encipher;
// The header is kind and version with 4 bytes each, the lengths with 12, and their checksum with
// 4: 24 in all. A file without stored bytes therefore has 28, with the last checksum.
constexpr std::size_t HeaderSize = 24, LengthsSize = 12, ChecksumSize = 4;

std::nullopt_t refuse (int id, const CuText& text, std::string_view path)
{
    CuFail (id, text, path);
    return std::nullopt;
}
}

// The content is put together in memory and handed over as a whole, so a failure in packing leaves
// the file at the path untouched.
bool CuArc::WriteBinaryFile (std::string_view path, std::string_view data, std::string_view key, std::uint32_t kind,
                             std::uint32_t version)
{
    const auto packed = PackData (key, data, Flags);
    if (!packed)
        return false;
    CuByteWriter lengths, content;
    // ReadBinaryFile takes the lengths in this same order, which is the reverse of the one in
    // PackToBuffer.
    lengths.Put (static_cast<std::uint32_t> (packed->stored.size ()));
    lengths.Put (packed->packedLength);
    lengths.Put (packed->unpackedLength);
    content.Put (kind);
    content.Put (version);
    content.PutBytes (lengths.Data ());
    // Covers the 12 bytes of the lengths only. Kind and version stand outside of both checksums
    // and are checked by their values.
    content.Put (CuCrc32 (0, lengths.Data ()));
    content.PutBytes (packed->stored);
    content.Put (CuCrc32 (0, packed->stored));
    return CuFile::ReplaceContent (path, content.Data ());
}

std::optional<CuArc::BinaryFile> CuArc::ReadBinaryFile (std::string_view path, std::string_view key,
                                                        std::uint32_t kind, std::uint32_t minimumVersion,
                                                        std::uint32_t maximumVersion, const CuText& wrongKind)
{
    CuFileB file;
    const auto size = file.Open (path, CuFileBOpenArgs::Read) ? file.GetSize () : std::nullopt;
    if (!size)
        return std::nullopt;
    const auto kindAndVersion = file.ReadAlloc (8);
    if (!kindAndVersion)
        return std::nullopt;
    CuByteWriter expected;
    expected.Put (kind);
    CuByteReader start (*kindAndVersion);
    // Some writers have stored the kind with its bytes in reading order.
    const std::string_view found = start.GetBytes (sizeof kind), wanted = expected.Data ();
    // If the kind is written as the bytes A B C D, a file that begins with D C B A is accepted
    // too. Only the kind may be turned round; the version is read in one order.
    if (found != wanted && !std::equal (found.begin (), found.end (), wanted.rbegin ()))
        return refuse (13265, wrongKind, path);
    const auto version = start.Get<std::uint32_t> ();
    if (!CuStuff::CheckFileVersion (path, version, minimumVersion, maximumVersion, 13274))
        return std::nullopt;

    const auto header = file.ReadAlloc (LengthsSize + ChecksumSize);
    if (!header)
        return std::nullopt;
    CuByteReader lengths (*header);
    const auto storedLength = lengths.Get<std::uint32_t> (), packedLength = lengths.Get<std::uint32_t> (),
               unpackedLength = lengths.Get<std::uint32_t> (), checksum = lengths.Get<std::uint32_t> ();
    // Added in 64 bits, because a damaged length of 0xFFFFFFFF plus 28 would wrap round to 27 in
    // 32 bits and seem to fit. Bytes behind the last checksum are tolerated.
    const bool fits = std::uint64_t {storedLength} + HeaderSize + ChecksumSize <= *size;
    // Both checks come before the stored bytes are read, so that a damaged length does not decide
    // how much memory is asked for.
    if (checksum != CuCrc32 (0, std::string_view (*header).substr (0, LengthsSize)) || !fits)
        return refuse (13266, CorruptBinaryFile, path);

    const auto stored = file.ReadAlloc (storedLength), storedChecksum = file.ReadAlloc (ChecksumSize);
    if (!stored || !storedChecksum)
        return std::nullopt;
    if (CuByteReader (*storedChecksum).Get<std::uint32_t> () != CuCrc32 (0, *stored))
        return refuse (13267, CorruptBinaryFile, path);
    // Here the unpacked length goes before the packed one, unlike in the file. Both have the same
    // type, so the compiler would not notice an exchange.
    auto data = UnpackData (key, *stored, unpackedLength, packedLength, Flags);
    // UnpackData has already reported what went wrong; this message adds which file it was.
    if (!data)
        return refuse (0, CorruptBinaryFile, path);
    return BinaryFile {std::move (*data), version};
}
