#include "archive/CuZip.h"

#include <libdeflate.h>

#include <new>

namespace
{
// The format's own limit: no stream unpacks to more than this many times its length.
constexpr std::size_t MaximumRatio = 1032;

// Packs as tightly as zlib at its best, in a fifth of the time. Above this, little is gained.
constexpr int Level = 8;

template <class Tool>
Tool* orThrow (Tool* tool)
{
    return tool ? tool : throw std::bad_alloc ();
}

void makeRoom (std::string& buffer, std::size_t size)
{
    if (buffer.size () < size)
        buffer.resize (size);
}
}

CuZipPacker::CuZipPacker () : tool_ (orThrow (libdeflate_alloc_compressor (Level)), libdeflate_free_compressor) {}

std::optional<std::string_view> CuZipPacker::Pack (std::string_view data, std::size_t limit)
{
    makeRoom (buffer_, limit);
    const std::size_t length =
        libdeflate_zlib_compress (tool_.get (), data.data (), data.size (), buffer_.data (), limit);
    return length > 0 ? std::optional (std::string_view (buffer_).substr (0, length)) : std::nullopt;
}

std::string_view CuZipPacker::Pack (std::string_view data)
{
    return *Pack (data, libdeflate_zlib_compress_bound (tool_.get (), data.size ()));
}

CuZipUnpacker::CuZipUnpacker () : tool_ (orThrow (libdeflate_alloc_decompressor ()), libdeflate_free_decompressor) {}

std::optional<std::string_view> CuZipUnpacker::Unpack (std::string_view packed, std::size_t length)
{
    // The length comes from outside: nothing is set aside for one that cannot be.
    if (length / MaximumRatio > packed.size ())
        return std::nullopt;
    makeRoom (buffer_, length);
    const auto result =
        libdeflate_zlib_decompress (tool_.get (), packed.data (), packed.size (), buffer_.data (), length, nullptr);
    return result == LIBDEFLATE_SUCCESS ? std::optional (std::string_view (buffer_).substr (0, length))
                                        : std::nullopt;
}
