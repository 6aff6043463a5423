#include "text/CuWordWrap.h"

#include "base/CuStr.h"
#include "platform/names.h"

#include <algorithm>
#include <cstdint>
#include <optional>

namespace
{
struct Break
{
    std::size_t end;  // of the line
    std::size_t next; // where the text goes on
};

// The last place to break within the first `length` bytes, but not before the second one.
std::optional<Break> lastBreak (std::string_view text, std::size_t length)
{
    for (std::size_t at = length; at-- > 1;)
    {
        const char c = text[at];
        if (CuIsBlank (c))
            return Break {at, at + 1};
        const bool joinsWords = (c == '/' || c == '\\' || c == '|') && CuIsWordChar (text[at - 1]);
        if (c == '-' || joinsWords)
            return Break {at + 1, at + 1};
    }
    return std::nullopt;
}

std::size_t skipBlanks (std::string_view text, std::size_t at)
{
    return text.size () - CuSkipBlanks (text.substr (at)).size ();
}
}

std::vector<CuTxt::Line> CuTxt::BreakLines (std::string_view text, std::span<const unsigned> widths,
                                            unsigned maxWidth, unsigned nextOffset, unsigned firstOffset)
{
    std::vector<Line> lines;
    for (std::size_t start = 0; start < text.size ();)
    {
        const unsigned offset = lines.empty () ? firstOffset : nextOffset;
        const unsigned room = offset < maxWidth ? maxWidth - offset : maxWidth;
        Line line {start};
        const auto fits = [&] (std::size_t at) // what has no width belongs to the character before
        { return line.length == 0 || widths[at] == 0 || std::uint64_t {line.width} + widths[at] <= room; };
        std::size_t at = start;
        for (; at < text.size () && text[at] != '\n' && fits (at); ++at)
        {
            line.width += widths[at];
            ++line.length;
        }

        if (at == text.size () || text[at] == '\n')
            start = at + 1;
        else if (const auto found = lastBreak (text.substr (start), line.length))
        {
            line.length = found->end;
            line.width = 0;
            for (unsigned width : widths.subspan (line.start, line.length))
                line.width += width;
            start = skipBlanks (text, start + found->next);
        }
        else
            start = at;
        lines.push_back (line);
    }
    return lines;
}

CuTxt::MeasuredLines CuTxt::MeasureChars (std::string_view text, unsigned maxWidth, const Measure& measure)
{
    std::vector<unsigned> widths (text.size ());
    for (std::size_t i = 0, length = 0; i < text.size (); i += length)
    {
        length = platform::nameCharLength (text.substr (i)); // no line ends within
        widths[i] = measure (text.substr (i, length));
    }
    MeasuredLines result {BreakLines (text, widths, maxWidth)};
    for (const Line& line : result.lines)
        result.widest = std::max (result.widest, measure (text.substr (line.start, line.length)));
    return result;
}

CuTxt::WrappedText CuTxt::WrapText (std::string_view text, unsigned maxWidth, const Measure& measure,
                                    bool nulSeparated)
{
    const MeasuredLines measured = MeasureChars (text, maxWidth, measure);
    WrappedText result {{}, static_cast<int> (measured.lines.size ()), measured.widest};
    for (const Line& line : measured.lines)
    {
        result.text += text.substr (line.start, line.length);
        result.text += nulSeparated ? '\0' : '\n';
    }
    return result;
}

void CuTxt::WrapLine (std::string& out, std::string_view paragraph, int width, int firstIndent, int nextIndent)
{
    if (width <= 1)
        return;
    firstIndent = std::clamp (firstIndent, 0, 100);
    nextIndent = std::clamp (nextIndent, 0, 100);
    if (firstIndent >= width || nextIndent >= width)
        firstIndent = nextIndent = 0;

    for (int indent = firstIndent; !paragraph.empty (); indent = nextIndent)
    {
        const std::size_t room = width - indent;
        out.append (indent, ' ');
        if (platform::nameCharsLength (paragraph, room - 1) == paragraph.size ())
        {
            out += paragraph;
            return;
        }
        const std::size_t full = platform::nameCharsLength (paragraph, room);
        const Break place = lastBreak (paragraph, full).value_or (Break {full, full});
        out += paragraph.substr (0, place.end);
        paragraph = CuSkipBlanks (paragraph.substr (place.next));
        if (!paragraph.empty ())
            out += '\n';
    }
}

std::string CuTxt::WrapParagraphs (std::string_view text, int width, int firstIndent, int nextIndent,
                                   bool indentEachParagraph)
{
    if (text.empty () || width <= 1)
        return {};
    const std::size_t end = text.find_last_not_of ('\n') + 1;
    if (end == 0)
        return std::string (text.size () - 1, '\n');

    std::string result;
    for (std::size_t start = 0; start <= end;)
    {
        const std::size_t length = std::min (text.find ('\n', start), end) - start;
        if (start > 0)
            result += '\n';
        const bool usesFirst = start == 0 || indentEachParagraph;
        WrapLine (result, text.substr (start, length), width, usesFirst ? firstIndent : nextIndent, nextIndent);
        start += length + 1;
    }
    return result.append (text.size () - end, '\n');
}
