// The sort of a list, taken step by step: each step names two elements to be compared, and goes on with the answer.
//
// So the sort calls nobody. Where a function of a script gives the order, the loop that runs the script calls it like
// any other one and takes the next step when it returns.
#pragma once

#include "script/value/CwSValue.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class CwSSortSteps
{
public:
    union Element
    {
        std::int64_t number; // of an INTEGER, FLOAT or BOOL, as its value holds it
        CwSValue* value;
    };

    // Two values or more, all of the given type. A copy is sorted, since who compares them may change the list.
    CwSSortSteps (std::span<const CwSValue> values, CwSType type, bool isAscending);

    // What is to be compared next, until all is in order.
    bool IsAsking () const noexcept { return isAsking_; }
    bool AreNumbers () const noexcept { return values_.empty (); }
    const Element& First () const noexcept { return isTurned_ ? *left_ : *right_; }
    const Element& Second () const noexcept { return isTurned_ ? *right_ : *left_; }
    CwSValue ValueOf (const Element& element) const;

    // Negative where the first one comes first, 0 or positive. Gives IsAsking.
    bool Answer (std::int64_t order)
    {
        if (isDoubtful_) [[unlikely]]
            return AnswerDoubtful (order);
        return Take (isAscending_ ? order < 0 : order > 0);
    }
    bool Fail (); // the two cannot be compared, and take no further part
    void Stop (); // nothing more will be

    bool HasFailed () const noexcept { return hasFailed_; }
    void GiveTo (std::span<CwSValue> values); // as many as have a place

private:
    // Two neighbouring parts become one.
    bool Take (bool isRight) noexcept
    {
        *out_++ = isRight ? *right_ : *left_;
        right_ += isRight;
        left_ += !isRight;
        return (left_ != leftEnd_ && right_ != rightEnd_) || Merge ();
    }
    bool Merge () noexcept;
    bool FindParts () noexcept;
    void StartMerge () noexcept;
    Element* Copy (const Element* from, const Element* end, Element* to) noexcept;
    bool AnswerDoubtful (std::int64_t order);
    void TakeMarked (bool isRight) noexcept;
    bool SkipFailed () noexcept;
    auto MarkOf (const Element* element) noexcept { return failed_.begin () + (element - elements_.get ()); }

    const std::size_t count_;
    const int levels_; // of merges, until one part is left
    const CwSValue sample_;
    std::vector<CwSValue> values_;        // unless they are numbers
    std::unique_ptr<Element[]> elements_; // and behind them room for half of them
    std::vector<bool> failed_;            // a mark for each place there; none as long as all could be compared

    Element *left_, *leftEnd_, *right_, *rightEnd_, *out_;
    int level_ = 1;
    std::size_t part_ = 0; // which one is made on this level
    const bool isAscending_;
    bool isAsking_ = true;
    bool isDoubtful_ = true; // an answer needs a closer look
    bool mayBeOneSided_ = true;
    bool isTurned_ = false;       // the two are asked for the other way round
    bool isLookingAhead_ = false; // whether the parts are in order already
    bool hasFailed_ = false;
};
