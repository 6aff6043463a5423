// Nothing is compressed, so that a changed byte is one of the content.
#include "archive/CuZip.h"

std::string_view CuZipPacker::Pack (std::string_view data)
{
    return buffer_ = data;
}

std::optional<std::string_view> CuZipPacker::Pack (std::string_view, std::size_t)
{
    return std::nullopt;
}

std::optional<std::string_view> CuZipUnpacker::Unpack (std::string_view packed, std::size_t length)
{
    buffer_ = packed;
    return length == packed.size () ? std::optional<std::string_view> (buffer_) : std::nullopt;
}
