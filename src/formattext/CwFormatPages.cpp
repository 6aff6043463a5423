/*
 * Sorts the lines of a laid out document by their tops, takes those with the same top as one row
 * and puts whole rows on pages. Fillers follow at the end, when the bottoms of the pages are
 * known.
 */
#include "formattext/CwFormatPages.h"

#include <algorithm>

std::vector<CwFormatPage> CwBreakPages (const CwFormatText& text, int height)
{
    // The pages point into these elements and are void once the text is laid out anew.
    const std::vector<CwFormatElement>& elements = text.Elements ();
    std::vector<CwFormatText::Line> lines = text.Lines ();
    std::ranges::stable_sort (lines, {}, &CwFormatText::Line::top);

    std::vector<CwFormatPage> pages {{}};
    for (auto line = lines.begin (); line != lines.end ();)
    {
        const auto end =
            std::find_if (line, lines.end (), [&] (const auto& other) { return other.top != line->top; });
        int bottom = 0;
        for (auto beside = line; beside != end; ++beside)
            bottom = std::max (bottom, beside->bottom);
        // With a height of 1000, a row from 980 to 1020 opens a page at 980. A row higher than a
        // page stays where it is if it already begins one, or an empty page would come before it.
        if (bottom > pages.back ().top + height && line->top > pages.back ().top)
            pages.push_back ({line->top, line->top});
        CwFormatPage& page = pages.back ();
        page.bottom = std::max (page.bottom, bottom);
        for (; line != end; ++line)
            for (std::size_t at = line->firstElement; at < line->endElement; ++at)
                page.elements.push_back (&elements[at]);
    }

    // What fills a column below its text goes on as long as the text beside it.
    for (const CwFormatElement* const filler : text.Fillers ())
        for (CwFormatPage& page : pages)
            if (filler->place.y () < page.bottom && filler->Bottom () > page.top)
                page.elements.insert (page.elements.begin (), filler);
    // The fillers were put in front, to be drawn before the texts; one that crosses a page break
    // is on both pages.
    return pages;
}
