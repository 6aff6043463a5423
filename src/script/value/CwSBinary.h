// BINARY: a block of bytes that values share.
//
// Positions count from 0, and every one is checked: what would reach behind the end reads and writes nothing.
#pragma once

#include "script/value/CwSValue.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class CwSBinary : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::Binary;

    CwSBinary () = default;
    explicit CwSBinary (std::string data) noexcept : data_ (std::move (data)) {}

    std::string& Data () noexcept { return data_; }
    const std::string& Data () const noexcept { return data_; }

    // Numbers of up to 8 bytes, the lowest first.
    std::optional<std::uint64_t> GetNumber (std::int64_t position, std::size_t size) const noexcept;
    bool SetNumber (std::int64_t position, std::size_t size, std::uint64_t number) noexcept;

    // Bits count through all bytes, each from its lowest bit on.
    std::optional<bool> GetBit (std::int64_t bit) const noexcept;
    bool SetBit (std::int64_t bit, bool value) noexcept;

    enum TextFlags : unsigned
    {
        Wide = 1,        // UTF-16 in place of code page 1252
        Overwrite = 2,   // the bytes that are there, where the text would push them back
        NoTerminator = 4 // no NUL behind the text
    };

    // Up to a NUL or the end, and within `count` bytes unless that is 0.
    std::optional<std::string> ExtractString (std::int64_t position, std::size_t count, bool wide) const;
    bool InsertString (std::string_view text, std::int64_t position, unsigned flags);

    CwSRefVar* MakeCopy () const override { return new CwSBinary (data_); }
    std::optional<int> CompareTo (const CwSRefVar& other) const override;
    std::optional<std::string> GetText () const override; // "0a,ff"

private:
    bool Contains (std::int64_t position, std::size_t size) const noexcept;

    std::string data_;
};
