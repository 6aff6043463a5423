// The elements of a list: a growing row of values, with free places at both ends.
//
// Most lists are short, so a short row takes its memory from the pool that short texts come from. A value may move as its
// bytes, since nothing points into one: that is how the row grows and makes room.
#pragma once

#include "script/value/CwSTextPool.h"
#include "script/value/CwSValue.h"

#include <cstddef>
#include <cstdint>
#include <utility>

class CwSValueRow
{
public:
    CwSValueRow () noexcept = default;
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
    void Reserve (std::size_t count)
    {
        if (count > room_ - before_)
            Move (count, 0);
    }
    void Fill (std::size_t count, const CwSValue& value); // an empty row, with copies
    void Insert (std::size_t position, CwSValue value);
    CwSValue Take (std::size_t position) noexcept; // which leaves the row

    void Swap (CwSValueRow& other) noexcept
    {
        std::swap (first_, other.first_);
        std::swap (count_, other.count_);
        std::swap (before_, other.before_);
        std::swap (room_, other.room_);
    }

private:
    void Grow ();
    void Move (std::size_t room, std::size_t before); // to new memory

    CwSValue* first_ = nullptr;
    std::uint32_t count_ = 0;
    std::uint32_t before_ = 0; // free places in front of the first value
    std::uint32_t room_ = 0;   // places in all
};
