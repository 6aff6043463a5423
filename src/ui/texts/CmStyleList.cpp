/*
 * Keeps a scrolling list of styled texts, breaks them into rows and paints these. AddString stores
 * a text with its marks in pieces_; Append lets a Reader turn it into characters with a style for
 * each, measures them and puts the broken rows into lines_, from which paintEvent draws. BreakAnew
 * can rebuild lines_ from pieces_ and does so for another font, after old texts were dropped and,
 * in some cases, for another width. The scroll bar counts rows, not pixels, so UpdateBar has to
 * run when their number or height changes.
 */
#include "ui/texts/CmStyleList.h"

#include "base/CuStr.h"
#include "platform/names.h"
#include "platform/text.h"
#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "text/CuWordWrap.h"
#include "ui/texts/CuStyleListAccess.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>
#include <charconv>
#include <iterator>

namespace
{
// Rule, bit 27, is in neither mask, as a rule needs no font.
constexpr std::uint32_t colorBits = 0xFFFFFF, fontBits = 7u << 24;
constexpr int margin = 4, topMargin = 3;

struct Tag
{
    std::string_view text;
    std::uint32_t style;
    bool isOn;
};
constexpr Tag tags[] = {
    {"<b>", CmStyleList::Bold, true},      {"</b>", CmStyleList::Bold, false},
    {"<i>", CmStyleList::Italic, true},    {"</i>", CmStyleList::Italic, false},
    {"<u>", CmStyleList::Underline, true}, {"</u>", CmStyleList::Underline, false},
};

struct Color
{
    std::string_view name;
    std::uint32_t value;
};
// Red is in the lowest byte, so Blue is 0xFF0000 here, though a text would write it as 0000FF.
constexpr Color colors[] = {{"Red", 0x0000FF},   {"Green", 0x00FF00},  {"Blue", 0xFF0000},    {"White", 0xFFFFFF},
                            {"Black", 0x000000}, {"Yellow", 0x00FFFF}, {"Magenta", 0xFF00FF}, {"Cyan", 0xFFFF00}};

struct Entity
{
    std::string_view text;
    char character;
};
constexpr Entity entities[] = {{"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}};

constexpr std::string_view clearTag = "<clear>";

std::uint32_t valueOf (const QColor& color)
{
    return static_cast<std::uint32_t> (color.red () | color.green () << 8 | color.blue () << 16);
}

QColor colorOf (std::uint32_t style)
{
    return {static_cast<int> (style & 0xFF), static_cast<int> (style >> 8 & 0xFF),
            static_cast<int> (style >> 16 & 0xFF)};
}

// How many characters from a place on have the same style.
std::size_t runLength (const CmStyleList::Styles& styles, std::size_t from)
{
    const auto start = styles.begin () + static_cast<std::ptrdiff_t> (from);
    return static_cast<std::size_t> (
        std::ranges::find_if (start, styles.end (), [&] (std::uint32_t style) { return style != *start; }) - start);
}

// Turns a text with marks into characters with styles.
class Reader
{
public:
    // Reads the whole text at once. What neither an entity nor a mark takes goes in character by
    // character, so an unknown mark stays visible as written.
    explicit Reader (std::string_view text)
        : rest_ (text), plain_ (valueOf (platform::systemColor (platform::SystemColor::WindowText))), style_ (plain_)
    {
        while (!rest_.empty ())
            if (!(rest_.front () == '&' && ReadEntity ()) &&
                !(rest_.front () == '<' && (ReadTag () || ReadColor () || ReadRule ())))
            {
                const auto encoded = platform::readEncodedUnit (rest_); // in names of files
                const auto known = encoded ? platform::byteOf (*encoded) : std::nullopt;
                // Of a CR LF pair only the LF is added, in the next round; a CR alone stays.
                if (!rest_.starts_with ("\r\n"))
                    Add (known.value_or (rest_.front ()));
                rest_.remove_prefix (known ? platform::encodedLength : 1);
            }
    }

    std::string text;
    CmStyleList::Styles styles;

private:
    // Keeps text and styles equally long, which runLength and paintEvent rely on. The bits in more
    // hold for this one character.
    void Add (char character, std::uint32_t more = 0)
    {
        text += character;
        styles.push_back (style_ | more);
    }

    // Moves on only when mark comes next, so a failed try leaves rest_ as it was for the following
    // one.
    bool Take (std::string_view mark)
    {
        if (!CuStartsWith (rest_, mark))
            return false;
        rest_.remove_prefix (mark.size ());
        return true;
    }

    bool ReadEntity ()
    {
        for (const Entity& entity : entities)
            if (Take (entity.text))
                return Add (entity.character), true;
        return false;
    }

    bool ReadTag ()
    {
        for (const Tag& tag : tags)
            if (Take (tag.text))
            {
                style_ = tag.isOn ? style_ | tag.style : style_ & ~tag.style;
                return true;
            }
        return false;
    }

    bool ReadColor ()
    {
        constexpr std::string_view start = "<color=";
        // Magenta is the longest name; one character more is looked at for the closing bracket. If
        // there is none, the mark counts as text.
        constexpr std::size_t longestName = 7;
        std::optional<std::uint32_t> color;
        if (Take ("</color>"))
            color = plain_;
        else if (CuStartsWith (rest_, start))
        {
            const std::string_view name = rest_.substr (start.size (), longestName + 1);
            const std::size_t end = name.find ('>');
            if (end != std::string_view::npos)
                color = ColorNamed (name.substr (0, end));
            if (color)
                rest_.remove_prefix (start.size () + end + 1);
        }
        // Bold, italic and underline stay. The closing mark goes back to plain_, not to the colour
        // of an outer mark.
        if (color)
            style_ = (style_ & ~colorBits) | *color;
        return color.has_value ();
    }

    static std::optional<std::uint32_t> ColorNamed (std::string_view name)
    {
        for (const Color& color : colors)
            if (CuStrIEqual (name, color.name))
                return color.value;
        std::uint32_t value = 0;
        const auto [end, error] = std::from_chars (name.data (), name.data () + name.size (), value, 16);
        // from_chars stops at the first character that is no hex digit, so end tells whether all
        // six were read.
        if (name.size () != 6 || error != std::errc () || end != name.data () + name.size ())
            return std::nullopt;
        // Swaps red and blue: FF8000 is read as 0xFF8000 and becomes 0x0080FF.
        return (value & 0xFF) << 16 | (value & 0xFF00) | value >> 16;
    }

    // A line of its own.
    bool ReadRule ()
    {
        if (!Take ("<line>"))
            return false;
        // A rule between a and b gives a, a line break, one space with the Rule bit, a line break
        // and b. A break that is already there is not doubled.
        if (!text.empty () && text.back () != '\n')
            Add ('\n');
        Add (' ', CmStyleList::Rule);
        if (!rest_.empty () && !rest_.starts_with ('\n') && !rest_.starts_with ("\r\n"))
            Add ('\n');
        return true;
    }

    std::string_view rest_;
    // Must stand before style_, which is initialised from it.
    const std::uint32_t plain_;
    std::uint32_t style_;
};
}

// The comma operator runs startScreen before the base class is constructed; in the body it would
// come too late for that.
CmStyleList::CmStyleList (QWidget* parent, Mode mode)
    : QAbstractScrollArea ((platform::startScreen (), parent)), mode_ (mode)
{
    setHorizontalScrollBarPolicy (Qt::ScrollBarAlwaysOff);
    viewport ()->setBackgroundRole (QPalette::Base);
    CuStyleListAccess::Install ();
}

const platform::TextMeasure& CmStyleList::FontOf (std::uint32_t style)
{
    // Bold with underline gives 1 + 4 = 5; the mask keeps the index below 8. A font is measured
    // when it is first needed.
    auto& measure = fonts_[(style & fontBits) >> 24];
    if (!measure)
    {
        QFont font = this->font ();
        font.setBold (style & Bold);
        font.setItalic (style & Italic);
        font.setUnderline (style & Underline);
        measure.emplace (font);
    }
    return *measure;
}

// Each row has the height of the plain font, so its place follows from its number alone.
int CmStyleList::RowHeight ()
{
    return FontOf (0).lineHeight () + (mode_ == Mode::Log ? 2 : 0);
}

std::string CmStyleList::GetText () const
{
    std::string text;
    for (const std::string& piece : pieces_)
        text += (text.empty () ? "" : "\n") + piece;
    return text;
}

void CmStyleList::AddString (std::string_view text)
{
    std::size_t cleared = std::string_view::npos;
    // The last mark counts: in a, mark, b, mark, c the search ends with cleared at 16, and only c
    // is left.
    for (std::size_t place = 0; (place = CuStrIStr (text, clearTag, place)) != std::string_view::npos;)
        cleared = place += clearTag.size ();
    if (cleared != std::string_view::npos)
    {
        text.remove_prefix (cleared);
        lines_.clear ();
        pieces_.clear ();
        UpdateBar (); // an empty list shows its end
    }

    const QScrollBar* const bar = verticalScrollBar ();
    // Read before the range grows, since afterwards the old value would no longer be the maximum.
    const bool wasAtEnd = bar->value () == bar->maximum ();
    // A text that ends with the clear mark just empties the list, while an empty text without the
    // mark adds a blank row.
    if (cleared == std::string_view::npos || !text.empty ())
    {
        pieces_.emplace_back (text);
        Append (text);
    }
    constexpr std::ptrdiff_t kept = 50'000; // a log can run for days, and nobody reads back further
    // Waits for 100,000 texts and then leaves 50,000, so that the costly rebuild comes once in
    // 50,000 additions and not with each.
    const bool isLong = mode_ == Mode::Log && std::ssize (pieces_) >= 2 * kept;
    if (isLong)
    {
        // Counted from the end, as rows vanish at the start: with 120,000 rows and the view at
        // 119,000 this is 1,000, and if 60,000 rows remain, the view goes to 59,000. If its row is
        // gone, the bar stops at 0.
        const int below = Count () - bar->value (); // from where somebody reads
        pieces_.erase (pieces_.begin (), pieces_.end () - kept);
        BreakAnew ();
        verticalScrollBar ()->setValue (Count () - below);
    }
    UpdateBar ();
    if (mode_ == Mode::Log && wasAtEnd)
        verticalScrollBar ()->setValue (bar->maximum ());
    // The flag is true when earlier rows were removed, too.
    CuStyleListAccess::TextChanged (*this, isLong || cleared != std::string_view::npos);
    viewport ()->update ();
}

std::string CmStyleList::PlainText (int first) const
{
    std::string text;
    for (int i = first; i < PieceCount (); ++i)
        text += (i == first ? "" : "\n") + Reader (pieces_[static_cast<std::size_t> (i)]).text;
    return text;
}

void CmStyleList::Append (std::string_view piece)
{
    const Reader read (piece);
    std::vector<unsigned> widths;
    // Goes run by run, as widths depend on the font. The next start is widths.size (), which needs
    // exactly one width for each character.
    for (std::size_t from = 0; from < read.text.size (); from = widths.size ())
    {
        const std::size_t length = runLength (read.styles, from);
        std::ranges::copy (FontOf (read.styles[from]).widths (std::string_view (read.text).substr (from, length)),
                           std::back_inserter (widths));
    }

    // The bar has its room even while there is none, so that its coming changes no line.
    brokenFor_ = width () - 2 * frameWidth () - platform::metrics::scrollBar;
    // The width becomes unsigned, hence the lower limit: with brokenFor_ at 5, 5 - 8 = -3 would
    // turn into more than four billion.
    const auto lines =
        CuTxt::BreakLines (read.text, widths, static_cast<unsigned> (std::max (brokenFor_ - 2 * margin, 1)));
    for (const CuTxt::Line& line : lines)
    {
        const auto start = read.styles.begin () + static_cast<std::ptrdiff_t> (line.start);
        lines_.push_back (
            {read.text.substr (line.start, line.length), {start, start + static_cast<std::ptrdiff_t> (line.length)}});
    }
    // A text that yields no line still takes a row.
    if (lines.empty ())
        lines_.emplace_back ();
}

// Reads all texts again, so its cost grows with the list. A caller that wants to keep the view at
// certain rows must set the bar afterwards.
void CmStyleList::BreakAnew ()
{
    lines_.clear ();
    for (const std::string& piece : pieces_)
        Append (piece);
    UpdateBar ();
    viewport ()->update ();
}

void CmStyleList::UpdateBar ()
{
    // A viewport 103 high with rows of 16 shows (103 - 3) / 16 = 6 whole rows, so 40 rows give a
    // range from 0 to 34.
    const int visible = std::max ((viewport ()->height () - topMargin) / RowHeight (), 1);
    verticalScrollBar ()->setRange (0, std::max (Count () - visible, 0));
    verticalScrollBar ()->setPageStep (visible);
}

void CmStyleList::paintEvent (QPaintEvent* event)
{
    isSeen_ = true;
    QPainter painter (viewport ());
    const int height = RowHeight (), first = verticalScrollBar ()->value ();
    // Includes a row cut off below: a bottom of 99 with rows of 16 gives 99 / 16 + 1 = 7 rows.
    const int end = std::min (Count (), first + event->rect ().bottom () / height + 1);
    for (int row = first; row < end; ++row)
    {
        const auto& [text, styles] = lines_[static_cast<std::size_t> (row)];
        QPoint place (margin, topMargin + (row - first) * height);
        for (std::size_t from = 0, length = 0; from < text.size (); from += length)
        {
            const std::uint32_t style = styles[from];
            length = runLength (styles, from);
            if (style & Rule)
            {
                painter.fillRect (place.x (), place.y () + height / 2, viewport ()->width () - margin - place.x (), 1,
                                  colorOf (style));
                continue;
            }
            const std::string_view run = std::string_view (text).substr (from, length);
            painter.setPen (isEnabled () ? colorOf (style) : platform::systemColor (platform::SystemColor::GrayText));
            FontOf (style).draw (painter, place, run);
            place.rx () += static_cast<int> (FontOf (style).width (run));
        }
    }
}

void CmStyleList::resizeEvent (QResizeEvent* event)
{
    QAbstractScrollArea::resizeEvent (event);
    const QScrollBar* const bar = verticalScrollBar ();
    const bool wasAtEnd = bar->value () == bar->maximum ();
    // The same sum as in Append, so a change of height alone breaks no lines anew.
    const bool isOtherWidth = width () - 2 * frameWidth () - platform::metrics::scrollBar != brokenFor_;
    if (isOtherWidth && (mode_ == Mode::Text || !isSeen_)) // a log, too, while nobody has read it
        BreakAnew ();
    // A lower window raises the maximum, so a log that was at its end has to be moved there again.
    UpdateBar ();
    if (mode_ == Mode::Log && wasAtEnd)
        verticalScrollBar ()->setValue (bar->maximum ());
}

void CmStyleList::changeEvent (QEvent* event)
{
    QAbstractScrollArea::changeEvent (event);
    if (event->type () != QEvent::FontChange)
        return;
    // Has to come before BreakAnew, which would otherwise measure with the old font.
    fonts_.fill (std::nullopt);
    BreakAnew ();
}

void CmStyleList::keyPressEvent (QKeyEvent* event)
{
    QScrollBar* const bar = verticalScrollBar ();
    switch (event->key ())
    {
    case Qt::Key_Home: return bar->triggerAction (QScrollBar::SliderToMinimum);
    case Qt::Key_End: return bar->triggerAction (QScrollBar::SliderToMaximum);
    default: QAbstractScrollArea::keyPressEvent (event);
    }
}

void CmStyleList::scrollContentsBy (int, int)
{
    // The bar moves by rows, so its steps are no distances in pixels by which the picture could be
    // shifted.
    viewport ()->update ();
}
