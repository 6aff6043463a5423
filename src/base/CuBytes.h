// Binary data, written and read item by item, little-endian.
//
// What a file or a peer sends is not to be trusted: the reader never looks behind the end of its data. After the first
// item that does not fit it gives zeros and empty texts, so a caller checks `Ok` once, before it uses what it read.
#pragma once

#include <concepts>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

class CuByteWriter
{
public:
    template <std::unsigned_integral Number>
    void Put (Number value)
    {
        for (std::size_t i = 0; i < sizeof (Number); ++i)
            data_ += static_cast<char> (value >> (8 * i));
    }
    void PutBytes (std::string_view bytes) { data_ += bytes; }

    // With its closing NUL.
    void PutText (std::string_view text) { (data_ += text) += '\0'; }

    // UTF-16, without a closing NUL.
    void PutWide (std::u16string_view text)
    {
        for (const char16_t unit : text)
            Put<std::uint16_t> (unit);
    }

    std::string& Data () noexcept { return data_; }

private:
    std::string data_;
};

class CuByteReader
{
public:
    explicit CuByteReader (std::string_view data) noexcept : rest_ (data) {}

    template <std::unsigned_integral Number>
    Number Get () noexcept
    {
        const std::string_view bytes = GetBytes (sizeof (Number));
        Number value = 0;
        for (std::size_t i = 0; i < bytes.size (); ++i)
            value |= static_cast<Number> (static_cast<Number> (static_cast<unsigned char> (bytes[i])) << (8 * i));
        return value;
    }

    std::string_view GetBytes (std::size_t count) noexcept
    {
        if (count > rest_.size ())
        {
            Fail ();
            return {};
        }
        const std::string_view bytes = rest_.substr (0, count);
        rest_.remove_prefix (count);
        return bytes;
    }

    // Up to the closing NUL, which must be there.
    std::string_view GetText () noexcept
    {
        const std::size_t length = rest_.find ('\0');
        if (length == std::string_view::npos)
        {
            Fail ();
            return {};
        }
        const std::string_view text = rest_.substr (0, length);
        rest_.remove_prefix (length + 1);
        return text;
    }

    // UTF-16, so many units.
    std::u16string GetWide (std::size_t count)
    {
        std::u16string text;
        if (count > Left () / 2)
            Fail ();
        for (text.reserve (ok_ ? count : 0); ok_ && text.size () < count;)
            text += static_cast<char16_t> (Get<std::uint16_t> ());
        return text;
    }

    // For callers that find an item that makes no sense.
    void Fail () noexcept
    {
        ok_ = false;
        rest_ = {};
    }

    bool Ok () const noexcept { return ok_; }
    std::size_t Left () const noexcept { return rest_.size (); }

private:
    std::string_view rest_;
    bool ok_ = true;
};
