// Breaks texts into lines: at blanks, behind hyphens, and behind the slashes and bars that join words; a word that is
// too long is broken where the line is full.
//
// Lines are as wide as a number of characters, or as a width that the caller measures. The latter come as places in the
// text, so that a caller finds what else it knows about each character.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace CuTxt
{
struct Line
{
    std::size_t start = 0, length = 0; // in the text that was broken
    unsigned width = 0;                // the sum of its characters' widths
};

// `widths` holds the width of each character. The offsets narrow the first line and the others; one that leaves no
// room does not count. An empty text has no lines.
std::vector<Line> BreakLines (std::string_view text, std::span<const unsigned> widths, unsigned maxWidth,
                              unsigned nextOffset = 0, unsigned firstOffset = 0);

// The width of a text as it is drawn.
using Measure = std::function<unsigned (std::string_view text)>;

struct MeasuredLines
{
    std::vector<Line> lines;
    unsigned widest = 0; // each line measured as a whole
};
MeasuredLines MeasureChars (std::string_view text, unsigned maxWidth, const Measure& measure);

struct WrappedText
{
    std::string text; // each line followed by a line feed or, where asked for, a NUL
    int count = 0;
    unsigned widest = 0;
};
WrappedText WrapText (std::string_view text, unsigned maxWidth, const Measure& measure, bool nulSeparated = false);

// Lines of at most `width` characters, their indents included. The first indent is that of the first paragraph, or of
// each one. Line feeds at the end of the text stay.
std::string WrapParagraphs (std::string_view text, int width, int firstIndent = 0, int nextIndent = 0,
                            bool indentEachParagraph = false);

// The same for a text without line feeds.
void WrapLine (std::string& out, std::string_view paragraph, int width, int firstIndent, int nextIndent);
}
