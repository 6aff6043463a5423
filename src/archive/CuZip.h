// Compression as archives, item files and messages need it: zlib streams, always packed tightly.
//
// One object serves any number of pieces; that spares each of them the set-up, which costs more than a small piece.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct libdeflate_compressor;
struct libdeflate_decompressor;

class CuZipPacker
{
public:
    CuZipPacker ();

    // The packed bytes, valid until the next call. Nothing if they do not fit into `limit`.
    std::optional<std::string_view> Pack (std::string_view data, std::size_t limit);

    // Packs data of any length.
    std::string_view Pack (std::string_view data);

private:
    std::unique_ptr<libdeflate_compressor, void (*) (libdeflate_compressor*)> tool_;
    std::string buffer_;
};

class CuZipUnpacker
{
public:
    CuZipUnpacker ();

    // The unpacked bytes, valid until the next call. Nothing unless there are exactly `length`.
    std::optional<std::string_view> Unpack (std::string_view packed, std::size_t length);

private:
    std::unique_ptr<libdeflate_decompressor, void (*) (libdeflate_decompressor*)> tool_;
    std::string buffer_;
};
