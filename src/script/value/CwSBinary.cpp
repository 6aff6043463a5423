/*
 * Gives checked access to a block of bytes as numbers, bits and texts. Contains decides for all of
 * them whether a range lies inside the block; bits are read and written through the number
 * methods, one byte at a time. Only InsertString can change the length here, and a failed check
 * leaves the block untouched.
 */
#include "script/value/CwSBinary.h"

#include "base/CuBytes.h"
#include "platform/text.h"
#include "script/value/CwSValueText.h"

namespace
{
// Conversion finds this entry by its type and uses the second function to read a text; null says
// that the text is no binary value.
const CwSObjectKind kind (
    CwSType::Binary, [] () -> CwSRefVar* { return new CwSBinary; },
    [] (std::string_view text) -> CwSRefVar*
    {
        std::optional<std::string> bytes = ParseBinaryValue (text);
        return bytes ? new CwSBinary (std::move (*bytes)) : nullptr;
    });
}

bool CwSBinary::Contains (std::int64_t position, std::size_t size) const noexcept
{
    // The sum of position and size could overflow, so the size is compared with what is left
    // behind the position. Of 10 bytes, position 8 leaves room for 2, and position 10 is valid for
    // size 0, which allows appending.
    return position >= 0 && static_cast<std::size_t> (position) <= data_.size () && size <= data_.size () - position;
}

std::optional<std::uint64_t> CwSBinary::GetNumber (std::int64_t position, std::size_t size) const noexcept
{
    if (!Contains (position, size))
        return std::nullopt;
    std::uint64_t number = 0;
    // The bytes 34 12 give 0x1234, whatever the byte order of the machine. A size above 8 would
    // shift by 64 bits or more, which is undefined.
    for (std::size_t i = 0; i < size; ++i)
        number |= std::uint64_t {static_cast<unsigned char> (data_[position + i])} << (8 * i);
    return number;
}

bool CwSBinary::SetNumber (std::int64_t position, std::size_t size, std::uint64_t number) noexcept
{
    if (!Contains (position, size))
        return false;
    for (std::size_t i = 0; i < size; ++i)
        data_[position + i] = static_cast<char> (number >> (8 * i));
    return true;
}

std::optional<bool> CwSBinary::GetBit (std::int64_t bit) const noexcept
{
    // Negative bits must be sorted out first: -1 / 8 is 0, which would pass as the first byte. Bit
    // 10 is bit 2 of byte 1.
    const auto byte = bit < 0 ? std::nullopt : GetNumber (bit / 8, 1);
    return byte ? std::optional ((*byte >> (bit % 8) & 1) != 0) : std::nullopt;
}

bool CwSBinary::SetBit (std::int64_t bit, bool value) noexcept
{
    const auto byte = bit < 0 ? std::nullopt : GetNumber (bit / 8, 1);
    if (!byte)
        return false;
    const std::uint64_t mask = std::uint64_t {1} << (bit % 8);
    return SetNumber (bit / 8, 1, value ? *byte | mask : *byte & ~mask);
}

std::optional<std::string> CwSBinary::ExtractString (std::int64_t position, std::size_t count, bool wide) const
{
    // A count of 0 asks for all that is left, while any other count must fit completely.
    if (position < 0 || (count != 0 && !Contains (position, count)))
        return std::nullopt;
    if (!Contains (position, 0))
        return std::string (); // far behind the end, and all that is left was asked for
    const std::string_view bytes = std::string_view (data_).substr (position, count != 0 ? count : data_.npos);
    if (!wide)
        return std::string (bytes.substr (0, bytes.find ('\0')));
    std::size_t end = 0;
    // Steps of two find a NUL only on a character boundary: in 41 00 00 01 the zeros in the middle
    // belong to two characters. An odd byte at the end is dropped.
    while (end + 1 < bytes.size () && (bytes[end] != '\0' || bytes[end + 1] != '\0'))
        end += 2;
    return platform::fromUtf16 (CuByteReader (bytes).GetWide (end / 2));
}

bool CwSBinary::InsertString (std::string_view text, std::int64_t position, unsigned flags)
{
    CuByteWriter bytes;
    if (flags & Wide)
        bytes.PutWide (platform::toUtf16 (text));
    else
        bytes.PutBytes (text);
    // The length is given because a view of the bare literal would end at its first NUL and be
    // empty. Wide text takes both bytes, other text one.
    if (!(flags & NoTerminator))
        bytes.PutBytes (std::string_view ("\0", 2).substr (flags & Wide ? 0 : 1));
    const std::string& added = bytes.Data ();
    // Overwriting needs room for the whole text with its terminator and keeps the length;
    // inserting only needs a position inside the block or at its end.
    if (!Contains (position, flags & Overwrite ? added.size () : 0))
        return false;
    data_.replace (position, flags & Overwrite ? added.size () : 0, added);
    return true;
}

std::optional<int> CwSBinary::CompareTo (const CwSRefVar& other) const
{
    // The cast holds because compareSameType calls this only for two values of one type.
    return data_.compare (static_cast<const CwSBinary&> (other).data_);
}

std::optional<std::string> CwSBinary::GetText () const
{
    return FormatBinaryValue (data_);
}
