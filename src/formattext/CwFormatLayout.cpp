/*
 * Turns a measured document into placed elements for a given width. Place first lets FindWidths
 * settle the width of the columns and of the whole document, then goes down through blocks,
 * columns, paragraphs, lines and items, while y_ keeps the top of the next block. Results are
 * appended to the elements, lines, strips and hot indexes of the CwFormatText, and nothing here
 * clears them. As y_ is not set back either, an object serves for one call of Place. The elements
 * point into the paragraphs' texts, widths and items, so the document must stay unchanged as long
 * as they are used.
 */
#include "formattext/CwFormatLayout.h"

#include "platform/ui/metrics.h"

#include <QImage>

#include <algorithm>
#include <cstdint>

namespace
{
// Two such numbers add up to 2^29, which still fits an int; longer sums are made in 64 bits and go
// through clampSum.
constexpr int widest = 1 << 28; // numbers beyond it are no longer places
constexpr int buttonMargin = 10;

// Takes 64 bits so that the sum cannot overflow before it is limited. A negative rest, as when the
// other columns need more than the width, becomes 0.
int clampSum (std::int64_t sum) noexcept
{
    return static_cast<int> (std::clamp<std::int64_t> (sum, 0, widest));
}

// The items that have characters in a line: its first one may have begun in the line before.
std::size_t firstItemOf (const std::vector<CwFormatItem>& items, std::size_t start)
{
    // With items that start at 0, 5 and 9, a line that starts at 7 finds the one at 9 behind it
    // and goes one back, to the item at 5. Without items the -1 becomes 0.
    const auto behind = std::ranges::upper_bound (items, start, {}, &CwFormatItem::start);
    return static_cast<std::size_t> (std::max<std::ptrdiff_t> (behind - items.begin () - 1, 0));
}

// Where a word fills its line to the end, the blank behind it would begin the next one.
void skipBlanks (const CwFormatParagraph& paragraph, CuTxt::Line& line)
{
    // Start, length and width change together, so the end of the line stays where it was. A line
    // of nothing but blanks ends up empty.
    for (; line.length > 0 && paragraph.text[line.start] == ' '; --line.length)
        line.width -= paragraph.widths[line.start++];
}
}

CwFormatLayout::CwFormatLayout (CwFormatText& text, int width)
    : text_ (text),
      scale_ (text.source_.scale),
      asked_ (std::clamp (width, 0, widest)),
      lineColor_ (platform::systemColor (platform::SystemColor::WindowText).rgb ())
{
}

QSize CwFormatLayout::Place ()
{
    // Must come first: PlaceBlock needs the target of each column and the final width_.
    FindWidths ();
    for (CwFormatBlock& block : text_.document_.blocks)
        PlaceBlock (block);
    if (text_.elements_.empty ())
        Add (CwFormatElement::Kind::Rectangle, 0, 0, width_, y_, text_.background_);
    return {width_, y_};
}

// Works in three passes: each column finds its own target and raises that of its group; then the
// groups' targets are given back and width_ grows to the widest block; at last the open columns
// take the rest. The rest cannot be known earlier, because a later block can still widen the
// document.
void CwFormatLayout::FindWidths ()
{
    std::vector<int> groups (static_cast<std::size_t> (text_.document_.groups));
    for (CwFormatBlock& block : text_.document_.blocks)
        for (CwFormatColumn& column : block.columns)
        {
            const CwFormatWidths& widths = column.widths;
            // Stays 0 for an open column until the second pass.
            column.target = widths.fixed;
            if (!widths.breaksLines)
            {
                const bool isLast = &column == &block.columns.back ();
                // The gap keeps the text of neighbours apart, by one blank at least. A natural
                // width of 80 with a gap of 5 and a blank of 4 gives 85; as the last column it
                // stays 80.
                const int gap = isLast ? 0 : std::max (text_.blankWidth_, widths.gap);
                column.target = std::max (column.natural + gap, widths.minimum);
            }
            else if (widths.fixed == 0 && widths.relative > 0)
                column.target = std::max ({clampSum (static_cast<std::int64_t> (asked_ * widths.relative)),
                                           column.natural, widths.minimum});
            // A relative column has been computed from the asked width, not from the final one:
            // 0.25 of 400 is 100, but a natural width of 120 would raise it to 120. The product is
            // made in floating point and limited as 64 bits, since a large factor would not fit an
            // int.
            if (column.group >= 0)
                groups[column.group] = std::max (groups[column.group], column.target);
        }

    // The asked width is a lower limit. If 300 is asked and two blocks need 250 and 340, the
    // document becomes 340 wide, and the first block is laid out for 340 too.
    width_ = asked_;
    for (CwFormatBlock& block : text_.document_.blocks)
    {
        std::int64_t sum = 0;
        CwFormatColumn* open = nullptr;
        for (CwFormatColumn& column : block.columns)
        {
            if (column.group >= 0)
                column.target = groups[column.group];
            // Keeps one open column for each block; CwFormatReader::CheckOpenColumns refuses
            // documents that have more.
            if (column.widths.IsOpen ())
                open = &column;
            else
                sum += column.target;
        }
        if (open)
        {
            open->target = std::max (open->natural, open->widths.minimum); // at least; see below
            sum += open->target;
        }
        width_ = std::max (width_, clampSum (sum));
    }

    // What the others leave.
    for (CwFormatBlock& block : text_.document_.blocks)
    {
        const auto open = std::ranges::find_if (block.columns, [] (const CwFormatColumn& column)
                                                { return column.widths.IsOpen (); });
        if (open == block.columns.end ())
            continue;
        std::int64_t others = 0;
        for (const CwFormatColumn& column : block.columns)
            others += &column == &*open ? 0 : column.target;
        // With a width_ of 340 and others of 100 and 90, 150 are left. The target from the second
        // pass remains the lower limit.
        open->target = std::max (clampSum (width_ - others), open->target);
    }
}

// All columns of a block begin at y_, so y_ moves on only after the last of them, by the height of
// the tallest.
void CwFormatLayout::PlaceBlock (CwFormatBlock& block)
{
    // The second loop finds the strips of this block again by counting on from here, in the order
    // of the columns.
    const std::size_t firstStrip = text_.strips_.size ();
    int left = 0, height = 0;
    for (CwFormatColumn& column : block.columns)
    {
        const bool isLast = &column == &block.columns.back ();
        const std::size_t firstLine = text_.lines_.size ();
        // The background of the last column reaches the right edge of the document, even where the
        // targets add up to less.
        const int bottom = PlaceColumn (column, left, isLast ? width_ : left + column.target);
        text_.strips_.push_back ({y_, bottom, firstLine, text_.lines_.size ()});
        height = std::max (height, bottom - y_);
        left = clampSum (std::int64_t {left} + column.target);
    }

    // Shorter columns go down to the end of the block in their colour.
    left = 0;
    std::size_t strip = firstStrip;
    for (const CwFormatColumn& column : block.columns)
    {
        const bool isLast = &column == &block.columns.back ();
        CwFormatText::Strip& columnStrip = text_.strips_[strip++];
        // A column of no width gets no filler. In a block 60 high, a column that ends after 40
        // gets a rectangle for the last 20.
        if (column.target > 0 && columnStrip.bottom < y_ + height)
        {
            const int right = isLast ? width_ : left + column.target;
            // Taken before Add, as it is the index that the new element will get.
            columnStrip.filler = text_.elements_.size ();
            Add (CwFormatElement::Kind::Rectangle, left, columnStrip.bottom, right, y_ + height, column.style);
        }
        left = clampSum (std::int64_t {left} + column.target);
    }
    y_ = clampSum (std::int64_t {y_} + height);
}

int CwFormatLayout::PlaceColumn (CwFormatColumn& column, int left, int right)
{
    int top = y_;
    for (CwFormatParagraph& paragraph : column.paragraphs)
        top = PlaceParagraph (column, paragraph, left, right, top);
    return top;
}

// Keeps the lines of the last layout where they are still right, so that a new width does not
// break each paragraph again.
void CwFormatLayout::BreakLines (const CwFormatColumn& column, CwFormatParagraph& paragraph) const
{
    // A column that does not break lines gets a width that its text is not expected to reach.
    const int width = column.widths.breaksLines ? column.target : widest;
    // A paragraph of natural width 80 that was put on one line for 200 stays as it is for 120. The
    // width of the last breaking counts as well, because one line made for less than the natural
    // width proves nothing about a wider column.
    const auto fits = [&] // on the one line that it has
    { return paragraph.lines.size () == 1 && paragraph.natural <= std::min (width, paragraph.brokenFor); };
    if (paragraph.brokenFor != width && !fits ())
    {
        // An indent that would leave no room in the column counts as 0. PlaceParagraph has the
        // same rule for the row's start; the two must agree, or lines would be broken for another
        // place than they get.
        const auto indent = [&] (int value) { return static_cast<unsigned> (value < column.target ? value : 0); };
        paragraph.lines = CuTxt::BreakLines (paragraph.text, paragraph.widths, static_cast<unsigned> (width),
                                             indent (paragraph.indent), indent (paragraph.indentFirst));
        // An empty paragraph still has one line, which HeightOf makes as high as a usual one.
        if (paragraph.lines.empty ())
            paragraph.lines.emplace_back ();
        // Blanks after a line feed were written there and stay; those at a break made for the
        // width go.
        for (CuTxt::Line& line : paragraph.lines)
            if (line.start > 0 && paragraph.text[line.start - 1] != '\n')
                skipBlanks (paragraph, line);
        paragraph.brokenFor = width;
    }
}

int CwFormatLayout::PlaceParagraph (const CwFormatColumn& column, CwFormatParagraph& paragraph, int left, int right,
                                    int top)
{
    BreakLines (column, paragraph);
    const std::vector<CwFormatItem>& items = paragraph.items;
    for (std::size_t behind = 0; const CuTxt::Line& line : paragraph.lines)
    {
        // Compares addresses, so the loop must run over the lines themselves and not over copies.
        const bool isFirst = &line == &paragraph.lines.front ();
        const int indent = isFirst ? paragraph.indentFirst : paragraph.indent;
        const int width = static_cast<int> (line.width);
        const std::size_t first = firstItemOf (items, line.start);
        std::size_t end = first;
        // Stops at the first item that starts behind the line; one that reaches into the next line
        // is found again there by firstItemOf.
        while (end < items.size () && items[end].start < line.start + line.length)
            ++end;

        Row row {left, left + (indent < column.target ? indent : 0), right, column.target, top};
        // Both ways work within the target and leave the indent out. With left 40, target 300 and
        // a text of 100, centred text starts at 140 and right-aligned text at 240.
        if (paragraph.align == CwFormatAlign::Center)
            row.start = left + (column.target - width) / 2;
        else if (paragraph.align == CwFormatAlign::Right)
            row.start = left + column.target - width;
        // Needed before anything is placed, since the items stand on the bottom of the row.
        row.height = HeightOf (paragraph, first, end);
        const std::size_t firstElement = text_.elements_.size ();
        PlaceLine (column, paragraph, line, first, end, row);
        // The last value tells that the line goes on exactly where the one before ended: after
        // characters 0 to 6 a start at 7 gives true, but a skipped blank makes it 8 and gives
        // false.
        text_.lines_.push_back ({top, top + row.height, firstElement, text_.elements_.size (), isFirst,
                                 !isFirst && line.start == behind});
        behind = line.start + line.length;
        top = clampSum (std::int64_t {top} + row.height);
    }
    return top;
}

int CwFormatLayout::ButtonHeight (const CwFormatStyle& style) const
{
    // The font's line height is added unscaled; border and margin are pixels at 96 dpi and need
    // the scale.
    return scale_.Y (2 * platform::metrics::border + buttonMargin) + style.font->lineHeight ();
}

// The tallest item decides, but no line is lower than the usual line height. With IgnoreFonts a
// button counts as text, just as PlaceControl then places it.
int CwFormatLayout::HeightOf (const CwFormatParagraph& paragraph, std::size_t first, std::size_t end) const
{
    int height = text_.lineHeight_;
    for (std::size_t at = first; at < end; ++at)
    {
        const CwFormatItem& item = paragraph.items[at];
        // The rule below a table header comes with an empty style, hence the test for a font.
        int needed = item.style.font ? item.style.font->lineHeight () : 0;
        if (const auto* const icon = std::get_if<CwFormatIcon> (&item.thing))
            needed = scale_.Y (icon->size);
        else if (const auto* const picture = std::get_if<CwFormatPicture> (&item.thing))
            needed = scale_.Y (picture->image->height ());
        else if (const auto* const control = std::get_if<CwFormatControl> (&item.thing); control && control->isButton)
        {
            const bool hasIcon = control->leftIcon || control->rightIcon;
            if (!(text_.source_.options & CwFormatText::IgnoreFonts))
                needed = std::max (
                    ButtonHeight (item.style),
                    hasIcon ? scale_.Y (platform::metrics::smallIcon + 2 * platform::metrics::border + buttonMargin)
                            : 0);
        }
        height = std::max (height, needed);
    }
    return height;
}

void CwFormatLayout::PlaceLine (const CwFormatColumn& column, const CwFormatParagraph& paragraph,
                                const CuTxt::Line& line, std::size_t first, std::size_t end, const Row& row)
{
    const int bottom = row.top + row.height;
    // A scale below 1 would otherwise round the line away.
    const int dot = std::max (scale_.Y (1), 1);
    // The background comes first, because elements are drawn in their order and the text has to
    // lie over it.
    Add (CwFormatElement::Kind::Rectangle, row.left, row.top, row.right, bottom, paragraph.style);
    if (column.hasDotsLeft && row.start != row.left)
        AddLine (row.left, bottom - dot, row.start, bottom, dot);

    int x = row.start;
    for (std::size_t at = first; at < end; ++at)
    {
        const CwFormatItem& item = paragraph.items[at];
        const std::size_t itemEnd =
            at + 1 < paragraph.items.size () ? paragraph.items[at + 1].start : paragraph.text.size ();
        // Cuts the item to the line. For a line from 10 to 30 and an item from 5 to 18, it starts
        // at 10 and has 8 characters.
        const std::size_t start = std::max (item.start, line.start);
        x = PlaceItem (paragraph, item, start, std::min (itemEnd, line.start + line.length) - start, x, row);
    }
    // After the loop x is the end of the text, so the dots run from there to the edge of the
    // background.
    if (column.hasDotsRight && x < row.right)
        AddLine (x, bottom - dot, row.right, bottom, dot);
}

// Returns where the next item begins.
int CwFormatLayout::PlaceItem (const CwFormatParagraph& paragraph, const CwFormatItem& item, std::size_t start,
                               std::size_t length, int x, const Row& row)
{
    using Kind = CwFormatElement::Kind;
    // Texts and pictures hang from the bottom, so that items of different heights in a line end at
    // the same edge.
    const int bottom = row.top + row.height;
    const std::span<const unsigned> widths = std::span (paragraph.widths).subspan (start, length);
    int width = 0;
    for (const unsigned one : widths)
        width += static_cast<int> (one);

    if (item.IsText () && length > 0)
    {
        CwFormatElement& element =
            Add (Kind::Text, x, bottom - item.style.font->lineHeight (), x + width, bottom, item.style);
        // A view into the paragraph, not a copy.
        element.text = std::string_view (paragraph.text).substr (start, length);
        element.widths = widths;
    }
    else if (const auto* const icon = std::get_if<CwFormatIcon> (&item.thing))
        Add (Kind::Icon, x, bottom - scale_.Y (icon->size), x + width, bottom, item.style).icon = icon->icon;
    else if (const auto* const picture = std::get_if<CwFormatPicture> (&item.thing))
        Add (Kind::Picture, x, bottom - scale_.Y (picture->image->height ()), x + width, bottom, item.style).image =
            picture->image;
    else if (const auto* const control = std::get_if<CwFormatControl> (&item.thing))
        PlaceControl (item, *control, x, width, bottom);
    else if (const auto* const bullet = std::get_if<CwFormatBullet> (&item.thing))
        Add (Kind::Text, row.left + bullet->indent, bottom - item.style.font->lineHeight (), row.start, bottom,
             item.style)
            .text = bullet->text;
    else if (std::holds_alternative<CwFormatRule> (item.thing))
        AddLine (x, row.top + row.height / 2, x + row.target, row.top + row.height / 2 + std::max (scale_.Y (1), 1),
                 0);
    // Bullets and rules move x by their character's width as well, though their places come from
    // the row.
    return x + width;
}

void CwFormatLayout::PlaceControl (const CwFormatItem& item, const CwFormatControl& control, int x, int width,
                                   int bottom)
{
    const bool isButton = control.isButton && !(text_.source_.options & CwFormatText::IgnoreFonts);
    const int height = isButton ? ButtonHeight (item.style) : item.style.font->lineHeight ();
    CwFormatElement& element = Add (isButton ? CwFormatElement::Kind::Button : CwFormatElement::Kind::Text, x,
                                    bottom - height, x + width, bottom, item.style);
    // No widths are set here, so the control pointer is what tells this element from a bullet in
    // IsBullet.
    element.text = control.text;
    element.control = &control;
    // Kept as an index, because a pointer would be lost when the vector of elements grows.
    text_.hot_.push_back (text_.elements_.size () - 1);
}

// The reference holds until the next call, which may move the elements to other memory; callers
// finish the element before they add another.
CwFormatElement& CwFormatLayout::Add (CwFormatElement::Kind kind, int left, int top, int right, int bottom,
                                      const CwFormatStyle& style)
{
    CwFormatElement& element = text_.elements_.emplace_back ();
    element.kind = kind;
    // The right and bottom passed in are the first pixels outside, so neighbours that share an
    // edge do not overlap.
    element.place = {left, top, right - left, bottom - top};
    element.style = style;
    return element;
}

void CwFormatLayout::AddLine (int left, int top, int right, int bottom, int dots)
{
    CwFormatElement& line = Add (CwFormatElement::Kind::Rectangle, left, top, right, bottom);
    line.style.background = lineColor_;
    line.isFixed = true;
    line.dots = dots;
}
