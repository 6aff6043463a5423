// The text of a STRING value: one block with length, hash and characters.
//
// Texts are shared, so a text with more than one holder never changes; with one holder it grows in place. The hash is
// that of the folded text, the same for texts that differ only in case; it is computed once, when first asked for. No
// NUL stands inside a text: what follows one is cut, since files, peers and the host's calls could not hold it.
#pragma once

#include "base/CuStr.h"
#include "script/value/CwSRefVar.h"

#include <string_view>

class CwSText final : public CwSCounted
{
public:
    static CwSText* New (std::string_view text, std::size_t capacity = 0); // room for `capacity` characters or more
    static CwSText* NewPiece (std::string_view piece);                     // of another text, so known to be clean
    static CwSText* NewRoom (std::size_t length);                          // for a caller that writes all characters
    static void Free (const CwSText* text) noexcept;
    static CwSText& Empty () noexcept;

    std::string_view View () const noexcept { return {Data (), length_}; }
    const char* Data () const noexcept { return reinterpret_cast<const char*> (this + 1); } // ends with a NUL
    char* Data () noexcept { return reinterpret_cast<char*> (this + 1); }
    std::size_t Length () const noexcept { return length_; }

    // Without regard to case.
    bool Equals (const CwSText& other) const noexcept
    {
        return this == &other || (length_ == other.length_ && CuStrIEqual (View (), other.View ()));
    }
    std::uint32_t Hash () const noexcept { return hash_ ? hash_ : ComputeHash (); }
    static std::uint32_t HashOf (std::string_view text) noexcept; // what the hash of such a text would be

    // For the only holder. The text may move; the piece may be a part of it.
    [[nodiscard]] static CwSText* Append (CwSText* text, std::string_view piece);

private:
    constexpr CwSText () noexcept = default;
    std::uint32_t ComputeHash () const noexcept;
    void SetLength (std::size_t length) noexcept;

    std::uint32_t length_ = 0;
    std::uint32_t capacity_ = 0;
    mutable std::uint32_t hash_ = 1; // of the empty text; 0: not known yet

    friend struct CwSEmptyText;
};
