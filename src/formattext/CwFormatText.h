// A document of formatted text: blocks of columns that stand side by side, with paragraphs, pictures, links and
// buttons.
//
//     <text>
//       <block>
//         <column breaklines="n"><p><icon icon="ccIconLibWarning"/></p></column>
//         <column><p style="b">Attention</p><p>Read the <link id="notes">notes</link> first.</p></column>
//       </block>
//     </text>
//
// The text is measured once, when it is read. Laying it out for a width only adds these numbers up, and breaks only
// those paragraphs anew whose column has changed. The result is a list of elements with their places, from which the
// document is drawn, printed and turned into plain text.
#pragma once

#include "formattext/CwFormatElement.h"
#include "formattext/CwFormatModel.h"

#include <QSize>

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CwFormatResources;
class CwScript;
class QPainter;

class CwFormatText
{
public:
    // The engine knows the pictures that scripts have made; without one there are none.
    explicit CwFormatText (CwScript* engine = nullptr);
    ~CwFormatText ();
    CwFormatText (CwFormatText&&) noexcept;
    CwFormatText& operator= (CwFormatText&&) noexcept;

    enum Option : unsigned
    {
        IgnoreFonts = 1, // one font for all
        BlackAndWhite = 2,
        NoLineBreaks = 4 // every column is as wide as its longest paragraph
    };

    struct Source
    {
        std::string markup;
        std::string face; // of the text that names none; empty: that of dialogs
        int points = 0;
        bool isInDialog = false; // stands on the colour of dialogs
        bool hasLinks = true;    // else they are text like all around them
        unsigned options = 0;
        int pointsAdded = 0;    // to every size
        CwFormatScale scale {}; // of the device, a screen or a printer
    };

    // False after a message; then there is nothing to lay out.
    bool Parse (const Source& source);

    // Forgets the document, and its pictures too, which are otherwise kept for the next one.
    void Reset ();

    const Source& ParsedSource () const noexcept { return source_; }

    // The size that the document takes; it can be wider than asked for.
    QSize Layout (int width);

    // Lets the background reach the end of a window that is higher.
    void StretchToHeight (int height);

    QColor Background () const;

    // What lies in the given part of the document.
    void Draw (QPainter& painter, const QRect& part) const;

    // Everything with its place, in the order in which it is drawn.
    const std::vector<CwFormatElement>& Elements () const noexcept { return elements_; }

    // The lines of all columns, each with its elements; and what fills the columns below them.
    struct Line
    {
        int top = 0, bottom = 0;
        std::size_t firstElement = 0, endElement = 0;
        bool startsParagraph = false;
        bool continuesWord = false; // which had no room in the line before
    };
    const std::vector<Line>& Lines () const noexcept { return lines_; }
    std::vector<const CwFormatElement*> Fillers () const;

    // Links and buttons go by their number in the document, which layouts do not change.
    int HotCount () const noexcept { return static_cast<int> (hot_.size ()); }
    std::optional<int> HitTest (QPoint place) const;
    const CwFormatElement* Hot (int number) const noexcept; // null for numbers that the document does not have
    void DrawHot (QPainter& painter, int number) const;     // as it looks under the mouse

    struct Export
    {
        bool hasFixedFont = false;
        bool hasNoLineBreaks = false;
        int pixels = 0, characters = 0; // the width; 0: that of the last layout
    };
    // Plain text, with columns side by side. Nothing after a message where the width does not do.
    std::optional<std::string> ExportText (const Export& how) const;

    // The height of the default font.
    int LineHeight () const noexcept { return lineHeight_; }

private:
    friend class CwFormatLayout;

    // The lines of a column stand from top to bottom, so those that are seen are found quickly.
    struct Strip
    {
        int top = 0, bottom = 0;
        std::size_t firstLine = 0, endLine = 0;
        std::optional<std::size_t> filler; // the element below its last line
    };

    CwScript* engine_;
    Source source_;
    std::unique_ptr<CwFormatResources> resources_;
    CwFormatDocument document_;
    CwFormatStyle background_;
    int lineHeight_ = 0, blankWidth_ = 0;

    int width_ = 0; // that was asked for
    QSize size_;
    std::vector<CwFormatElement> elements_;
    std::vector<std::size_t> hot_;
    std::vector<Line> lines_;
    std::vector<Strip> strips_;
};
