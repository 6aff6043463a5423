/*
 * Keeps values side by side in one block, with free places in front of the first and behind the
 * last, so that both ends can grow and shrink cheaply. Few values lie inside the row itself, more
 * in memory from CwSTextPool. Values are relocated as bytes, without counting shares. A row can
 * also start as pieces of one text: its places then hold positions, which become strings when they
 * are read, until EndPieces turns it into an ordinary row.
 */
#include "script/value/CwSValueRow.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <stdexcept>

namespace
{
// The ranges may overlap. The places left behind keep stale bytes: they must be neither destroyed
// nor assigned to, or a share would be released twice.
void moveBytes (CwSValue* to, const CwSValue* from, std::size_t count) noexcept
{
    if (count != 0)
        std::memmove (static_cast<void*> (to), from, count * sizeof (CwSValue));
}
}

CwSValueRow::~CwSValueRow ()
{
    // This sets count_ and room_, which the steps below need. Places that were not read yet hold
    // integers and own nothing.
    if (pieces_ != 0)
        EndPieces ();
    // From the end: the memory of the last text goes to the next one that is made, and a new list should find its texts
    // in their order.
    while (count_ != 0)
        first_[--count_].~CwSValue ();
    if (!IsOwn ())
        CwSTextPool::GiveAny (first_ - before_, room_ * sizeof (CwSValue));
}

void CwSValueRow::Swap (CwSValueRow& other) noexcept
{
    std::swap (first_, other.first_);
    std::swap (count_, other.count_);
    std::swap (before_, other.before_);
    std::swap (room_, other.room_);
    std::swap (pieces_, other.pieces_);
    // With both blocks outside, own_ holds nothing of use. A row in pieces has a room_ of 0, so
    // its Source in own_ is swapped along.
    if (room_ > few && other.room_ > few)
        return;
    std::swap (own_, other.own_);
    // The values came over with own_, but first_ still points into the other row.
    for (CwSValueRow* const row : {this, &other})
        if (row->IsOwn ())
            row->first_ = row->Own () + row->before_;
}

// How many places memory outside of the row gets.
static std::size_t checkedRoom (std::size_t room)
{
    // room_ has 32 bits. The minimum keeps the room of outside memory above `few`.
    if (room > 0xFFFFFFFF)
        throw std::length_error ("list too long");
    return std::max<std::size_t> (room, 2 * CwSValueRow::few);
}

void CwSValueRow::Move (std::size_t room, std::size_t before)
{
    room = checkedRoom (room);
    const std::size_t size = room * sizeof (CwSValue), oldSize = room_ * sizeof (CwSValue);
    // Resizing keeps values at the start of the block, so it fits only when there is no gap in
    // front, before or after.
    if (!IsOwn () && before_ == 0 && before == 0)
        first_ = static_cast<CwSValue*> (CwSTextPool::ResizeAny (first_, oldSize, size));
    else
    {
        CwSValue* const start = static_cast<CwSValue*> (CwSTextPool::TakeAny (size));
        moveBytes (start + before, first_, count_);
        if (!IsOwn ())
            CwSTextPool::GiveAny (first_ - before_, oldSize);
        first_ = start + before;
    }
    before_ = static_cast<std::uint32_t> (before);
    room_ = static_cast<std::uint32_t> (room);
}

void CwSValueRow::Grow ()
{
    // A row in pieces has a room_ of 0 and so looks full. Once the pieces are made, there may be
    // free places already.
    if (pieces_ != 0)
    {
        MakePieces ();
        if (count_ != room_)
            return;
    }
    // With 16 places and 4 free in front, the 12 values move to a block of 24. With 10 free in
    // front, the 6 values slide to the start and leave 10 places behind them.
    if (before_ <= room_ / 2)
        return Move (2 * std::size_t (count_), 0);
    // A row that loses its first value as often as it gets a new one at the end stays where it is.
    moveBytes (first_ - before_, first_, count_);
    first_ -= std::exchange (before_, 0);
}

void CwSValueRow::Fill (std::size_t count, const CwSValue& value)
{
    // The places are treated as raw memory, so the row has to be empty: old values would be
    // overwritten without being released.
    Reserve (count);
    std::uninitialized_fill_n (first_, count, value);
    count_ = static_cast<std::uint32_t> (count);
}

void CwSValueRow::CopyFrom (const CwSValueRow& source)
{
    Reserve (source.count_);
    std::uninitialized_copy_n (source.first_, source.count_, first_);
    count_ = source.count_;
}

void CwSValueRow::Insert (std::size_t position, CwSValue value)
{
    if (position == 0)
    {
        if (before_ == 0)
        {
            // Half as many places again go to each side: 10 values get 6 in front and 6 behind, 22
            // in all, so repeated inserts at the front rarely move anything.
            const std::size_t before = 1 + count_ / 2;
            Move (before + count_ + before, before);
        }
        --first_;
        --before_;
    }
    else
    {
        if (before_ + count_ == room_)
            Grow ();
        moveBytes (first_ + position + 1, first_ + position, count_ - position);
    }
    // Constructed, not assigned, because the place holds stale bytes. `value` is a copy of its
    // own, so it may stem from this row.
    new (first_ + position) CwSValue (std::move (value));
    ++count_;
}

CwSValue CwSValueRow::Take (std::size_t position) noexcept
{
    // The move leaves a VOID that owns nothing, so its place can be overwritten or left in front
    // without a destructor call.
    CwSValue taken = std::move (first_[position]);
    --count_;
    if (position != 0)
        moveBytes (first_ + position, first_ + position + 1, count_ - position);
    else
    {
        ++first_;
        ++before_;
    }
    return taken;
}

// ---- Pieces of a text

CwSValue* CwSValueRow::StartPieces (const CwSValue& text, std::size_t count)
{
    first_ = static_cast<CwSValue*> (CwSTextPool::TakeAny (checkedRoom (count) * sizeof (CwSValue)));
    // The Source shares the text and keeps it alive while places refer to it. The caller has to
    // fill all `count` places with integers before the row is used.
    new (own_) Source {text, 0};
    room_ = 0;
    pieces_ = static_cast<std::uint32_t> (count);
    return first_;
}

static void makePiece (CwSValue& place, std::string_view text)
{
    if (!place.Is (CwSType::Integer))
        return;
    // The upper 32 bits are the start, the lower ones the length: 0x500000003 takes 3 characters
    // from position 5, "fgh" of "abcdefgh". A place that was read before is a STRING and returns
    // above.
    const auto piece = static_cast<std::uint64_t> (place.GetInteger ());
    const std::size_t length = piece & 0xFFFFFFFF;
    place = length == 0 ? CwSValue::String ({}) : CwSValue (CwSText::NewPiece (text.substr (piece >> 32, length)));
}

CwSValue* CwSValueRow::FindPiece (std::size_t position)
{
    if (position >= pieces_)
        return nullptr;
    // Of 10 pieces, the first five looks make one each and the sixth makes the rest. The values
    // stay where they are, so the pointer below is right either way.
    if (++PieceSource ().looks > pieces_ / 2) // whoever reads so many reads all of them, or the same again and again
        MakePieces ();
    else
        makePiece (first_[position], PieceSource ().text.GetString ());
    return first_ + position;
}

void CwSValueRow::MakePieces ()
{
    const std::string_view text = PieceSource ().text.GetString ();
    for (std::size_t i = 0; i < pieces_; ++i)
        makePiece (first_[i], text);
    // Only now, since this gives up the share of the text that `text` looks into.
    EndPieces ();
}

void CwSValueRow::EndPieces () noexcept
{
    PieceSource ().~Source ();
    count_ = std::exchange (pieces_, 0);
    // The same size that checkedRoom gave StartPieces; the pool gets it back with the block.
    room_ = std::max (count_, 2 * few);
}
