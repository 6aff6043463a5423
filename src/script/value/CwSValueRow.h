// The elements of a list: a growing row of values, with free places at both ends.
//
// Most lists are short, so the row itself has room for the first values. A value may move as its bytes, since nothing
// points into one: that is how the row grows and makes room.
//
// Whoever cuts a text into many pieces reads few of them. So a row can begin with pieces: it knows where they lie in
// the text, and makes those that somebody looks for. While it has pieces it seems to be empty, and only FindPiece,
// MakePieces and Add may be used.
#pragma once

#include "script/value/CwSTextPool.h"
#include "script/value/CwSValue.h"

#include <cstddef>
#include <cstdint>
#include <utility>

class CwSValueRow
{
public:
    CwSValueRow () noexcept {}
    CwSValueRow (CwSValueRow&& other) noexcept { Swap (other); }
    CwSValueRow& operator= (CwSValueRow&& other) noexcept
    {
        CwSValueRow (std::move (other)).Swap (*this);
        return *this;
    }
    ~CwSValueRow ();

    std::size_t size () const noexcept { return count_; }
    const CwSValue* data () const noexcept { return first_; }
    CwSValue* data () noexcept { return first_; }
    CwSValue& operator[] (std::size_t position) noexcept { return first_[position]; }
    const CwSValue& operator[] (std::size_t position) const noexcept { return first_[position]; }
    CwSValue* begin () noexcept { return first_; }
    CwSValue* end () noexcept { return first_ + count_; }

    void Add (CwSValue value)
    {
        if (before_ + count_ == room_)
            Grow ();
        new (first_ + count_) CwSValue (std::move (value));
        ++count_;
    }
    void AddTwo (CwSValue first, CwSValue second)
    {
        if (before_ + count_ + 1 >= room_)
            Grow ();
        new (first_ + count_) CwSValue (std::move (first));
        new (first_ + count_ + 1) CwSValue (std::move (second));
        count_ += 2;
    }
    void Reserve (std::size_t count)
    {
        if (count > room_ - before_)
            Move (count, 0);
    }
    void Fill (std::size_t count, const CwSValue& value); // an empty row, with copies
    void CopyFrom (const CwSValueRow& source);            // into an empty row
    void Insert (std::size_t position, CwSValue value);
    CwSValue Take (std::size_t position) noexcept; // which leaves the row

    void Swap (CwSValueRow& other) noexcept;

    static constexpr std::uint32_t few = 4; // not worth to be pieces

    // For an empty row, with the places of the pieces, which the caller fills at once: PieceAt for each.
    CwSValue* StartPieces (const CwSValue& text, std::size_t count);
    static CwSValue PieceAt (std::size_t from, std::size_t length) noexcept
    {
        return CwSValue::Integer (static_cast<std::int64_t> (from << 32 | length));
    }
    std::size_t PieceCount () const noexcept { return pieces_; }
    CwSValue* FindPiece (std::size_t position); // null where there is none
    void MakePieces ();                         // all of them; then the row is one like others

private:
    // The text that the pieces are parts of. It lies where short rows have their values.
    struct Source
    {
        CwSValue text;
        std::size_t looks;
    };

    CwSValue* Own () noexcept { return reinterpret_cast<CwSValue*> (own_); }
    Source& PieceSource () noexcept { return reinterpret_cast<Source&> (own_); }
    void EndPieces () noexcept;
    bool IsOwn () const noexcept { return room_ == few; } // memory elsewhere has more places
    void Grow ();
    void Move (std::size_t room, std::size_t before); // to new memory

    CwSValue* first_ = Own ();
    std::uint32_t count_ = 0;
    std::uint32_t before_ = 0; // free places in front of the first value
    std::uint32_t room_ = few; // places in all; 0 while there are pieces
    std::uint32_t pieces_ = 0;
    alignas (CwSValue) std::byte own_[few * sizeof (CwSValue)];
};
