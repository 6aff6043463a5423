/*
 * Fills the pages of a GPrintJob from top to bottom. y_ is the top of the current row and
 * rowHeight_ its height so far; printing cells raises the height, and EndRow () moves y_ on by it.
 * What a wrapped cell cannot place waits in the overflow of its column until EndRow () prints it
 * on further pages. Prepare () has to run first, since it makes the fonts that everything else
 * measures with, and LayoutColumns () has to follow the last AddColumn ().
 */
#include "ui/printing/GPrintUnit.h"

#include "text/CuWordWrap.h"
#include "ui/printing/GPrintTextLineParser.h"

#include <algorithm>
#include <utility>

int GPrintUnit::Column::TextWidth () const noexcept
{
    // Keeps 1.5 percent free: of 1000 dots 985 remain. Below 67 dots the division gives 0, and
    // there is no gap.
    return width - width * 15 / 1000;
}

void GPrintUnit::Prepare ()
{
    const Fonts fonts = CreateFonts ();
    body_.emplace (fonts.body);
    heading_.emplace (fonts.heading);
    header_.emplace (fonts.header);
    footer_.emplace (fonts.footer);
    // Two lines each go to the header and the footer. With an area 3000 high and lines of 50 and
    // 40, the rows get 2820, starting at 100.
    area_ = job_.Area ().adjusted (0, 2 * header_->lineHeight (), 0, -2 * footer_->lineHeight ()).normalized ();
    columns_.clear ();
    DefineColumns ();
}

bool GPrintUnit::StartPage ()
{
    y_ = area_.y ();
    if (!job_.StartPage ())
        return false;
    PrintHeader ();
    // Set again because PrintHeader () may have ended rows of its own and so moved y_.
    y_ = area_.y ();
    return true;
}

void GPrintUnit::EndPage ()
{
    PrintFooter ();
}

bool GPrintUnit::NewPage ()
{
    EndPage ();
    return StartPage ();
}

bool GPrintUnit::EnsureSpace (int height)
{
    // False has two meanings: the height still fits, or the new page could not be begun.
    return y_ + height > area_.y () + area_.height () && NewPage ();
}

void GPrintUnit::AddColumn (std::size_t position, std::string_view heading, double widthFactor)
{
    // Columns may come in any order. A position left out stays an empty column of width 0, and a
    // repeated one is replaced.
    columns_.resize (std::max (columns_.size (), position + 1));
    columns_[position] = {.heading = std::string (heading), .widthFactor = widthFactor};
}

void GPrintUnit::LayoutColumns ()
{
    for (int x = area_.x (); Column & column : columns_)
    {
        // The factor is a share of the whole width: 0.25 of 4000 dots makes 1000. Each column
        // starts where the one before ends.
        column.width = static_cast<int> (column.widthFactor * job_.Area ().width ());
        column.x = std::exchange (x, x + column.width);
    }
}

void GPrintUnit::PrintColumn (std::size_t number, std::string_view text, Overflow overflow)
{
    // An unknown number throws, as at () checks it.
    Column& column = columns_.at (number);
    int height = body_->lineHeight ();
    if (overflow == Overflow::Wrap && static_cast<int> (body_->width (text)) >= column.TextWidth ())
        height = PrintWrapped (column, text);
    else
        DrawClipped (*body_, column, text);
    // The tallest cell decides the height of the row.
    rowHeight_ = std::max (rowHeight_, height);
}

// Prints the lines that the page has room for, and keeps the others. Returns the height of those that are printed.
int GPrintUnit::PrintWrapped (Column& column, std::string_view text)
{
    const int bottom = area_.y () + area_.height ();
    int height = 0;
    // The width is clamped at 0 because a negative one would become huge as an unsigned number.
    for (const CuTxt::Line& line :
         CuTxt::BreakLines (text, body_->widths (text), static_cast<unsigned> (std::max (column.TextWidth (), 0))))
    {
        if (y_ + height + body_->lineHeight () > bottom)
        {
            // Keeps the unbroken text from this line on; the next page breaks it into lines anew.
            column.overflow = text.substr (line.start);
            break;
        }
        body_->draw (job_.Painter (), {column.x, y_ + height}, text.substr (line.start, line.length));
        height += body_->lineHeight ();
    }
    return height;
}

void GPrintUnit::DrawClipped (const platform::TextMeasure& font, const Column& column, std::string_view text)
{
    std::size_t length = 0;
    const std::vector<unsigned> widths = font.widths (text);
    // Stops before the character that would cross the edge: with 35 dots and characters of 10,
    // three are drawn.
    for (int width = 0; length < text.size (); ++length)
        if ((width += static_cast<int> (widths[length])) > column.TextWidth ())
            break;
    font.draw (job_.Painter (), {column.x, y_}, text.substr (0, length));
}

bool GPrintUnit::EndRow (bool continues)
{
    // Counts the characters still waiting in all columns. The loop below goes on only while this
    // number shrinks, which is what makes it end.
    const auto rest = [&]
    {
        std::size_t length = 0;
        for (const Column& column : columns_)
            length += column.overflow.size ();
        return length;
    };
    bool wentOn = false;
    if (continues)
        for (std::size_t left = rest (); left > 0 && NewPage ();)
        {
            wentOn = true;
            rowHeight_ = 0;
            // The overflow is emptied before printing, since PrintColumn () stores there what this
            // page cannot hold either.
            for (std::size_t number = 0; number < columns_.size (); ++number)
                if (const std::string text = std::exchange (columns_[number].overflow, {}); !text.empty ())
                    PrintColumn (number, text, Overflow::Wrap);
            const std::size_t now = rest ();
            if (now >= left) // a page that has no room for a single line: the next one has none either
                break;
            left = now;
        }
    // Whatever is still waiting is dropped here, be it that the row was not to continue or that no
    // page could be begun. The next row must not inherit it.
    for (Column& column : columns_)
        column.overflow.clear ();
    y_ += std::exchange (rowHeight_, 0);
    return wentOn;
}

void GPrintUnit::PrintHeadingRow ()
{
    EnsureSpace (heading_->lineHeight ());
    for (const Column& column : columns_)
        DrawClipped (*heading_, column, column.heading);
    rowHeight_ = heading_->lineHeight ();
    EndRow (false);
}

void GPrintUnit::PrintTextBlock (TextBlock block)
{
    using Parser = GPrintTextLineParser;
    const platform::TextMeasure& font = block.font ? *block.font : *body_;
    const int lineHeight = block.lineHeight > 0 ? block.lineHeight : body_->lineHeight ();
    // Lines are counted by their breaks alone; this method does not wrap, so a long line takes no
    // more height.
    const int lines = static_cast<int> (std::ranges::count (block.text, '\n')) + 1;
    // The block moves only if a new page was begun. Otherwise it stays at the place given,
    // whatever y_ is.
    if (block.makesRoom && EnsureSpace (lines * lineHeight))
        block.place.moveTop (y_);

    const int left = block.place.x (), width = block.place.width ();
    int y = block.place.y (), end = left; // of the piece before
    Parser parser (block.text);
    while (const std::optional<Parser::Piece> piece = parser.Next ())
    {
        if (piece->isNewLine)
        {
            y += lineHeight;
            end = left;
        }
        // Limited to the width, so that text which is too long starts at the left edge instead of
        // before it. With a width of 100 and a text of 30, right means 70 and centre 35 from the
        // left.
        const int taken = std::min (static_cast<int> (font.width (piece->text)), width);
        const int start = piece->align == Parser::Align::Left    ? left
                          : piece->align == Parser::Align::Right ? left + width - taken
                                                                 : left + (width - taken) / 2;
        // Fills the gap with whole dots only: 105 wide with dots of 10 gives ten of them,
        // beginning at the end of the piece before.
        if (const int dot = static_cast<int> (font.width (".")); piece->hasLeader && dot > 0 && start - end >= dot)
            font.draw (job_.Painter (), {end, y}, std::string (static_cast<std::size_t> ((start - end) / dot), '.'));
        font.draw (job_.Painter (), {start, y}, piece->text);
        end = start + taken;
    }
    // Replaces the height instead of raising it. Without endsRow, y_ stays where it is until a
    // later EndRow ().
    rowHeight_ = lines * lineHeight;
    if (block.endsRow)
        EndRow (false);
}
