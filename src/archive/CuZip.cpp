#include "archive/CuZip.h"

#include <zlib.h>

#include <new>

namespace
{
// zlib's own limit: no stream unpacks to more than this many times its length.
constexpr std::size_t MaximumRatio = 1032;

void setInput (z_stream& stream, std::string_view data) noexcept
{
    stream.next_in = reinterpret_cast<Bytef*> (const_cast<char*> (data.data ()));
    stream.avail_in = static_cast<uInt> (data.size ());
}

void setOutput (z_stream& stream, std::string& buffer, std::size_t size)
{
    if (buffer.size () < size)
        buffer.resize (size);
    stream.next_out = reinterpret_cast<Bytef*> (buffer.data ());
    stream.avail_out = static_cast<uInt> (size);
}
}

struct CuZipPacker::Stream : z_stream
{
    Stream () : z_stream {}
    {
        if (deflateInit (this, Z_BEST_COMPRESSION) != Z_OK)
            throw std::bad_alloc ();
    }
    ~Stream () { deflateEnd (this); }
};

CuZipPacker::CuZipPacker () : stream_ (std::make_unique<Stream> ()) {}
CuZipPacker::~CuZipPacker () = default;

std::optional<std::string_view> CuZipPacker::Pack (std::string_view data, std::size_t limit)
{
    deflateReset (stream_.get ());
    setInput (*stream_, data);
    setOutput (*stream_, buffer_, limit);
    if (deflate (stream_.get (), Z_FINISH) != Z_STREAM_END)
        return std::nullopt;
    return std::string_view (buffer_).substr (0, stream_->total_out);
}

std::string_view CuZipPacker::Pack (std::string_view data)
{
    return *Pack (data, deflateBound (stream_.get (), data.size ()));
}

struct CuZipUnpacker::Stream : z_stream
{
    Stream () : z_stream {}
    {
        if (inflateInit (this) != Z_OK)
            throw std::bad_alloc ();
    }
    ~Stream () { inflateEnd (this); }
};

CuZipUnpacker::CuZipUnpacker () : stream_ (std::make_unique<Stream> ()) {}
CuZipUnpacker::~CuZipUnpacker () = default;

std::optional<std::string_view> CuZipUnpacker::Unpack (std::string_view packed, std::size_t length)
{
    // The length comes from outside: nothing is set aside for one that cannot be.
    error_ = Z_DATA_ERROR;
    if (length / MaximumRatio > packed.size ())
        return std::nullopt;
    inflateReset (stream_.get ());
    setInput (*stream_, packed);
    setOutput (*stream_, buffer_, length + 1); // room for a byte too many
    const int result = inflate (stream_.get (), Z_FINISH);
    if (result == Z_STREAM_END && stream_->total_out == length)
        return std::string_view (buffer_).substr (0, length);
    if (result != Z_OK && result != Z_STREAM_END)
        error_ = result;
    return std::nullopt;
}
