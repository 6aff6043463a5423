// Where a search through a list stands: "find next", forwards or backwards, perhaps around the end.
//
//     for (CuFindCursor at (count, -1, current, flags); !at.IsDone (); at.Next ())
//         if (at.Tests () && ...)
//
// The item that the search begins at is left out at first, unless it is asked for, and comes last when the search has
// gone around.
#pragma once

#include <algorithm>
#include <span>
#include <string>
#include <string_view>

// What a column has to hold where lines are looked for by several of them.
struct CuFindCriterion
{
    std::string text;
    int column = 0; // from 0
};

// A line is the right one when it meets all criteria; without any, when one of the columns holds the text.
template <class Holds>
bool CuIsFound (std::string_view text, std::span<const int> columns, std::span<const CuFindCriterion> criteria,
                const Holds& holds)
{
    return criteria.empty () ? std::ranges::any_of (columns, [&] (int column) { return holds (column, text); })
                             : std::ranges::all_of (criteria, [&] (const CuFindCriterion& criterion)
                                                    { return holds (criterion.column, criterion.text); });
}

class CuFindCursor
{
public:
    enum Flag : unsigned
    {
        Backward = 1,
        Wrap = 2,
        CurrentLine = 4 // looks at the current item too
    };

    // `start` is tested; without one (-1) the search begins at the current item, and without that at the end that it
    // comes from.
    CuFindCursor (int count, int start, int current, unsigned flags) noexcept : count_ (count), flags_ (flags)
    {
        const auto isItem = [count] (int item) { return item >= 0 && item < count; };
        const bool isGiven = isItem (start);
        if (isGiven)
            start_ = start;
        else if (isItem (current))
            start_ = current;
        else
            start_ = flags & Backward ? count - 1 : 0;
        tests_ = isGiven || !isItem (current) || (flags & CurrentLine);
        position_ = start_;
        isDone_ = count <= 0;
    }

    bool IsDone () const noexcept { return isDone_; }
    bool Tests () const noexcept { return tests_; }
    int Position () const noexcept { return position_; }

    void Next () noexcept
    {
        position_ += flags_ & Backward ? -1 : 1;
        if (position_ < 0 || position_ >= count_)
        {
            isDone_ |= !(flags_ & Wrap);
            position_ = position_ < 0 ? count_ - 1 : 0;
        }
        isDone_ |= isBack_;
        isBack_ |= position_ == start_;
        tests_ = true;
    }

private:
    int count_, start_ = 0, position_ = 0;
    unsigned flags_;
    bool tests_ = true, isBack_ = false, isDone_ = false;
};
