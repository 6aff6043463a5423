// A stable merge sort that also survives an order that contradicts itself, as a script's callback or a "not a number"
// gives: the result is then some order of the same elements.
#include "script/value/CwSSortSteps.h"

#include <algorithm>
#include <bit>

CwSSortSteps::CwSSortSteps (std::span<const CwSValue> values, CwSType type, bool isAscending)
    : count_ (values.size ()),
      levels_ (std::bit_width (count_ - 1)),
      sample_ (values[0]),
      elements_ (std::make_unique_for_overwrite<Element[]> (count_ + (count_ + 1) / 2)),
      isAscending_ (isAscending)
{
    Element* element = elements_.get ();
    if (CwSIsNumber (type))
        for (const CwSValue& value : values)
            *element++ = {.number = value.GetInteger ()};
    else
    {
        values_.assign (values.begin (), values.end ());
        for (CwSValue& value : values_)
            *element++ = {.value = &value};
    }
    if (FindParts ())
        StartMerge ();
    else
        Merge ();
}

CwSValue CwSSortSteps::ValueOf (const Element& element) const
{
    if (!AreNumbers ())
        return *element.value;
    CwSValue value = sample_;
    value.PutInteger (element.number);
    return value;
}

// The two parts that are to be joined next. A part of the lowest level is a single element or none, and all parts of a
// level are equally long but for one element, so that no merge joins a long part with a short rest. False when one is
// empty.
bool CwSSortSteps::FindParts () noexcept
{
    const auto border = [this] (std::size_t part)
    { return elements_.get () + (part * count_ >> (levels_ - level_ + 1)); };
    left_ = border (2 * part_);
    leftEnd_ = right_ = border (2 * part_ + 1);
    rightEnd_ = border (2 * part_ + 2);
    out_ = left_;
    return left_ != leftEnd_ && right_ != rightEnd_;
}

// The left part makes room.
void CwSSortSteps::StartMerge () noexcept
{
    Element* const room = elements_.get () + count_;
    leftEnd_ = Copy (left_, leftEnd_, room);
    left_ = room;
}

CwSSortSteps::Element* CwSSortSteps::Copy (const Element* from, const Element* end, Element* to) noexcept
{
    if (hasFailed_) [[unlikely]]
        std::copy (MarkOf (from), MarkOf (end), MarkOf (to));
    return std::copy (from, end, to);
}

// Goes on when one part of a merge has come to its end. Small merges come first and large ones as soon as their parts
// are there: these are still in the processor's cache.
bool CwSSortSteps::Merge () noexcept
{
    constexpr std::ptrdiff_t few = 8;
    if (!isLookingAhead_)
        Copy (left_, leftEnd_, out_); // the rest of the right part is in its place
    else if (left_ != leftEnd_)
    {
        isLookingAhead_ = false;
        FindParts ();
        StartMerge ();
        return true;
    }
    do
    {
        if (level_ == levels_)
            return isAsking_ = false;
        const bool isPairThere = part_ % 2;
        part_ = isPairThere ? part_ / 2 : (part_ + 1) << (level_ - 1);
        level_ = isPairThere ? level_ + 1 : 1;
    } while (!FindParts ());
    isLookingAhead_ = rightEnd_ - left_ >= few;
    if (isLookingAhead_)
    {
        left_ = leftEnd_ - 1;
        rightEnd_ = right_ + 1;
        out_ = elements_.get () + count_;
    }
    else
        StartMerge ();
    return true;
}

// Some callbacks only tell "greater" from the rest: 1 or 0. So what seems equal is asked the other way round too, until
// the callback has shown that it knows what comes first.
bool CwSSortSteps::AnswerDoubtful (std::int64_t order)
{
    const int sign = isAscending_ ? (order > 0) - (order < 0) : (order < 0) - (order > 0);
    bool isRight = sign < 0;
    if (isTurned_)
        isRight = sign > 0;
    else if (isRight)
        mayBeOneSided_ = false;
    else if (sign == 0 && mayBeOneSided_)
        return isTurned_ = true;
    isTurned_ = false;
    isDoubtful_ = mayBeOneSided_ || hasFailed_;
    TakeMarked (isRight);
    return SkipFailed ();
}

bool CwSSortSteps::Fail ()
{
    if (!hasFailed_)
        failed_.resize (count_ + (count_ + 1) / 2);
    *MarkOf (left_) = *MarkOf (right_) = true;
    hasFailed_ = isDoubtful_ = true;
    isTurned_ = false;
    return SkipFailed ();
}

void CwSSortSteps::TakeMarked (bool isRight) noexcept
{
    if (hasFailed_)
        *MarkOf (out_) = *MarkOf (isRight ? right_ : left_);
    Take (isRight);
}

bool CwSSortSteps::SkipFailed () noexcept
{
    while (isAsking_ && hasFailed_ && (*MarkOf (left_) || *MarkOf (right_)))
        TakeMarked (false);
    return isAsking_;
}

void CwSSortSteps::Stop ()
{
    while (isAsking_)
        TakeMarked (false);
    hasFailed_ = true;
}

void CwSSortSteps::GiveTo (std::span<CwSValue> values)
{
    const Element* element = elements_.get ();
    for (CwSValue& value : values.first (std::min (values.size (), count_)))
    {
        if (AreNumbers ())
            value.PutInteger (element->number);
        else
            value = std::move (*element->value);
        ++element;
    }
}
