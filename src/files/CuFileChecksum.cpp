#include "files/CuFileChecksum.h"

#include "base/CuBytes.h"
#include "base/CuChars.h"
#include "base/CuCrc.h"
#include "files/CuFile.h"
#include "files/CuFileB.h"
#include "platform/signals.h"

#include <algorithm>

namespace
{
// Hands the first bytes of a file on, piece by piece.
template <class Receiver>
bool readPieces (CuFileB& file, std::uint64_t size, Receiver receive)
{
    std::string block (1 << 16, '\0');
    for (std::uint64_t left = size; left > 0;)
    {
        const auto count = static_cast<std::size_t> (std::min<std::uint64_t> (left, block.size ()));
        if (platform::stopRequest ().isSet () || !file.Read (block.data (), count))
            return false;
        left -= count;
        receive (std::string_view (block).substr (0, count), size - left);
    }
    return true;
}

template <std::unsigned_integral Number>
std::string numberBytes (Number number)
{
    CuByteWriter bytes;
    bytes.Put (number);
    return std::string (bytes.Data ());
}

std::optional<std::uint32_t> textCrc (std::string_view path, const CuFileCrc32Options& options, std::uint32_t crc)
{
    auto text = CuFile::ReadAllLines (path);
    if (!text)
        return std::nullopt;
    if (options.limit != 0 && text->size () > options.limit)
    {
        crc = CuCrc32 (crc, numberBytes (static_cast<std::uint32_t> (text->size ())));
        text->resize (options.limit);
    }
    if (options.ignoreWhiteSpace)
        std::erase_if (*text, CuIsWhite);
    return options.ignoreCase ? CuCrc32WideLower (crc, *text) : CuCrc32Wide (crc, *text);
}
}

std::optional<std::uint64_t> CuFileChecksum (std::string_view path, std::uint64_t seed, std::uint64_t* size,
                                             const std::function<void (const CuFileChecksumProgress&)>& progress)
{
    CuFileB file;
    const auto total = file.Open (path) ? file.MeasureSize () : std::nullopt;
    if (!total)
        return std::nullopt;
    if (size)
        *size = *total;
    const auto fold = [&] (std::string_view piece, std::uint64_t done)
    {
        seed = CuCrc64 (seed, piece);
        if (progress)
            progress ({path, *total, done});
    };
    return readPieces (file, *total, fold) ? std::optional (seed) : std::nullopt;
}

std::optional<std::uint32_t> CuFileCrc32 (std::string_view path, const CuFileCrc32Options& options,
                                          std::uint32_t seed)
{
    if (!options.isOldForm && (options.asText || options.ignoreCase || options.ignoreWhiteSpace))
        return textCrc (path, options, seed);

    CuFileB file;
    const auto size = file.Open (path) ? file.MeasureSize () : std::nullopt;
    if (!size)
        return std::nullopt;
    std::uint64_t wanted = *size;
    if (options.limit != 0 && wanted > options.limit)
    {
        seed = options.isOldForm ? CuCrc32NoCase (seed, numberBytes (static_cast<std::uint32_t> (wanted)))
                                 : CuCrc32 (seed, numberBytes (wanted));
        wanted = options.limit;
    }
    std::string dense;
    const auto fold = [&] (std::string_view piece, std::uint64_t)
    {
        if (options.ignoreWhiteSpace)
        {
            dense = piece;
            std::erase_if (dense, CuIsWhite);
            piece = dense;
        }
        seed = options.ignoreCase ? CuCrc32NoCase (seed, piece) : CuCrc32 (seed, piece);
    };
    return readPieces (file, wanted, fold) ? std::optional (seed) : std::nullopt;
}
