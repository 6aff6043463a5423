// A stable sort that also survives an order that contradicts itself, as a script's callback or a "not a number" gives:
// the result is then some order of the same elements. The standard sorts may leave the array with such an order.
#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

template <std::random_access_iterator Iterator, class Less>
void CuStableSort (Iterator first, Iterator last, Less less)
{
    using Value = typename std::iterator_traits<Iterator>::value_type;
    const std::ptrdiff_t count = last - first;
    std::ptrdiff_t shortRun = count; // such that the last merge joins two halves, not nearly all with a small rest
    while (shortRun > 12)
        shortRun = (shortRun + 1) / 2;

    for (std::ptrdiff_t start = 0; start < count; start += shortRun)
        for (std::ptrdiff_t i = start + 1; i < std::min (start + shortRun, count); ++i)
        {
            if (!less (first[i], first[i - 1]))
                continue;
            Value moved = std::move (first[i]);
            std::ptrdiff_t place = i;
            do
                first[place] = std::move (first[place - 1]);
            while (--place > start && less (moved, first[place - 1]));
            first[place] = std::move (moved);
        }

    std::vector<Value> left;
    for (std::ptrdiff_t width = shortRun; width < count; width *= 2)
        for (std::ptrdiff_t start = 0; start + width < count; start += 2 * width)
        {
            const Iterator middle = first + start + width, end = first + std::min (start + 2 * width, count);
            if (!less (*middle, *(middle - 1)))
                continue;
            left.assign (std::make_move_iterator (first + start), std::make_move_iterator (middle));
            auto a = left.begin ();
            Iterator b = middle, out = first + start;
            while (a != left.end () && b != end)
                *out++ = less (*b, *a) ? std::move (*b++) : std::move (*a++);
            std::move (a, left.end (), out);
        }
}
