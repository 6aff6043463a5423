// Compression as archives, item files and messages need it: zlib streams, always packed as tightly as possible.
//
// One object serves any number of pieces; that spares each of them the set-up, which costs more than a small piece.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

class CuZipPacker
{
public:
    CuZipPacker ();
    ~CuZipPacker ();

    // The packed bytes, valid until the next call. Nothing if they do not fit into `limit`.
    std::optional<std::string_view> Pack (std::string_view data, std::size_t limit);

    // Packs data of any length.
    std::string_view Pack (std::string_view data);

private:
    struct Stream;
    std::unique_ptr<Stream> stream_;
    std::string buffer_;
};

class CuZipUnpacker
{
public:
    CuZipUnpacker ();
    ~CuZipUnpacker ();

    // The unpacked bytes, valid until the next call. Nothing unless there are exactly `length`; Error tells why.
    std::optional<std::string_view> Unpack (std::string_view packed, std::size_t length);

    int Error () const noexcept { return error_; }

private:
    struct Stream;
    std::unique_ptr<Stream> stream_;
    std::string buffer_;
    int error_ = 0;
};
