// Lines of text with styles and colours: a log that grows, or a text that fits itself to the width of the window.
//
// Texts may hold <b>, <i> and <u>, <color=Red> or <color=FF8000> up to </color>, and <line> for a rule across the list.
// &lt; &gt; and &amp; stand for the signs themselves. Each text begins anew, whatever an earlier one has left open;
// <clear> empties the list first.
#pragma once

#include "platform/ui/fonts.h"

#include <QAbstractScrollArea>

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CmStyleList : public QAbstractScrollArea
{
public:
    enum class Mode
    {
        Log, // stays at its end while that is in view
        Text // breaks its lines anew when its size changes
    };

    CmStyleList (QWidget* parent, Mode mode);

    void AddString (std::string_view text);

    // All that was added since the list was empty, with its marks.
    std::string GetText () const;
    std::string PlainText (int first = 0) const; // the same without them, from one of the texts on
    int PieceCount () const noexcept { return static_cast<int> (pieces_.size ()); }

    int Count () const noexcept { return static_cast<int> (lines_.size ()); }
    std::string LineText (int line) const { return lines_[static_cast<std::size_t> (line)].text; }

    // A colour in the lower three bytes, red in the lowest, and the styles above.
    enum Style : std::uint32_t
    {
        Bold = 1u << 24,
        Italic = 1u << 25,
        Underline = 1u << 26,
        Rule = 1u << 27
    };
    using Styles = std::vector<std::uint32_t>; // one for each character
    const Styles& LineStyles (int line) const { return lines_[static_cast<std::size_t> (line)].styles; }

protected:
    void paintEvent (QPaintEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;
    void changeEvent (QEvent* event) override;
    void keyPressEvent (QKeyEvent* event) override;
    void scrollContentsBy (int dx, int dy) override;

private:
    struct Line
    {
        std::string text;
        Styles styles;
    };

    const platform::TextMeasure& FontOf (std::uint32_t style);
    int RowHeight ();
    void Append (std::string_view piece);
    void BreakAnew ();
    void UpdateBar ();

    const Mode mode_;
    bool isSeen_ = false;
    std::vector<std::string> pieces_;
    std::vector<Line> lines_;
    std::array<std::optional<platform::TextMeasure>, 8> fonts_; // by their three style bits
    int brokenFor_ = 0;                                         // the width
};
