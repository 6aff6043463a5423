/*
 * Turns data into a block and back. Packing compresses first and enciphers second, and unpacking
 * undoes this in reverse, using the packed length to cut the deciphered bytes and the unpacked
 * length to check or expand them. The buffer functions wrap such a block in a record with a
 * version, the lengths and two checksums, and test all of these before they unpack. Neither key
 * nor flags are stored, so both sides have to pass the same ones.
 */
#include "archive/CuArcBlock.h"

#include "archive/CuZip.h"
#include "base/CuBlowFish.h"
#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"

namespace
{
// UnpackFromBuffer accepts this number only, so raising it makes it refuse records written before.
constexpr std::uint32_t RecordVersion = 1;
constexpr std::size_t LongestData = 0xF000'0000; // lengths are stored in 32 bits, with room for what packing adds
constexpr int InvalidData = -3;                  // as zlib calls it

constexpr CuText UnpackFailed {"Beim Entpacken der Daten ist ein Fehler aufgetreten: [*]",
                               "An error occurred while uncompressing the data: [*]"};
}

std::optional<CuArc::PackedData> CuArc::PackData (std::string_view key, std::string_view data, unsigned flags)
{
    // Has to come before the casts to 32 bits: 5,000,000,000 bytes would otherwise be noted as
    // 705,032,704.
    if (data.size () > LongestData)
    {
        CuFail (13261,
                {"Beim Komprimieren der Daten ist ein Fehler aufgetreten: [*]",
                 "An error occurred while compressing the data: [*]"},
                InvalidData);
        return std::nullopt;
    }
    PackedData result;
    result.unpackedLength = static_cast<std::uint32_t> (data.size ());
    result.stored = flags & Compress ? CuZipPacker ().Pack (data) : data;
    // Taken between the two steps, since enciphering may change the size and UnpackData must know
    // where the compressed bytes end.
    result.packedLength = static_cast<std::uint32_t> (result.stored.size ());
    if (flags & Encipher)
        result.stored = CuBlowFish (key).Pack (result.stored, CuEnvelope::With);
    return result;
}

std::optional<std::string> CuArc::UnpackData (std::string_view key, std::string_view stored,
                                              std::uint32_t unpackedLength, std::uint32_t packedLength,
                                              unsigned flags)
{
    auto packed = flags & Encipher ? CuBlowFish (key).Unpack (stored, CuEnvelope::With) : std::string (stored);
    // More bytes than the packed length are expected after deciphering; only fewer mean that
    // something is missing.
    if (!packed || packed->size () < packedLength)
    {
        CuFail (13263, {"Beim Konvertieren der Daten ist ein Fehler aufgetreten.",
                        "An error occurred while converting the data."});
        return std::nullopt;
    }
    // Cuts off what enciphering added: with a packed length of 13 and 16 deciphered bytes, the
    // first 13 remain.
    packed->resize (packedLength);
    // Data that was not compressed must have equal lengths. If they differ, the code goes on to
    // the error at the end, because nothing is unpacked without the Compress flag.
    if (!(flags & Compress) && packedLength == unpackedLength)
        return packed;
    CuZipUnpacker unpacker;
    if (const auto unpacked = flags & Compress ? unpacker.Unpack (*packed, unpackedLength) : std::nullopt)
        return std::string (*unpacked);
    CuFail (13264, UnpackFailed, InvalidData);
    return std::nullopt;
}

bool CuArc::PackToBuffer (std::string& buffer, std::string_view key, std::string_view data, unsigned flags)
{
    const auto packed = PackData (key, data, flags);
    if (!packed)
        return false;
    // The lengths are written on their own first, so that the checksum covers exactly their 12
    // bytes.
    CuByteWriter lengths, record;
    lengths.Put (packed->unpackedLength);
    lengths.Put (packed->packedLength);
    lengths.Put (static_cast<std::uint32_t> (packed->stored.size ()));
    record.Put (RecordVersion);
    record.PutBytes (lengths.Data ());
    record.Put (CuCrc32 (0, lengths.Data ()));
    record.PutBytes (packed->stored);
    record.Put (CuCrc32 (0, packed->stored));
    // The buffer changes only here, so after a failure it is as it was.
    buffer += record.Data ();
    return true;
}

std::optional<std::string> CuArc::UnpackFromBuffer (std::string_view& rest, std::string_view key, unsigned flags)
{
    // The reasons 1 to 7 follow the order of the checks and tell how far reading came. With 7,
    // UnpackData has reported as well.
    const auto refuse = [] (int reason)
    {
        CuFail (13282, UnpackFailed, reason);
        return std::nullopt;
    };
    CuByteReader reader (rest);
    const auto version = reader.Get<std::uint32_t> ();
    if (!reader.Ok ())
        return refuse (1);
    if (version != RecordVersion)
        return refuse (2);
    const std::string_view lengths = reader.GetBytes (12);
    const auto lengthsChecksum = reader.Get<std::uint32_t> ();
    if (!reader.Ok ())
        return refuse (3);
    // The stored length is used as a count below, so the lengths are verified first.
    if (lengthsChecksum != CuCrc32 (0, lengths))
        return refuse (4);
    CuByteReader numbers (lengths);
    // The order is that of PackToBuffer: unpacked, packed, stored.
    const auto unpackedLength = numbers.Get<std::uint32_t> (), packedLength = numbers.Get<std::uint32_t> ();
    const std::string_view stored = reader.GetBytes (numbers.Get<std::uint32_t> ());
    const auto checksum = reader.Get<std::uint32_t> ();
    if (!reader.Ok ())
        return refuse (5);
    if (checksum != CuCrc32 (0, stored))
        return refuse (6);
    auto data = UnpackData (key, stored, unpackedLength, packedLength, flags);
    if (!data)
        return refuse (7);
    // A record with 36 stored bytes takes 60. If `rest` has 100, the reader has 40 left and 60 are
    // removed, so the next call starts at the next record. After a failure `rest` stays where it
    // was.
    rest.remove_prefix (rest.size () - reader.Left ());
    return data;
}
