// Documentation blocks. Their text is set anew, in lines of a readable length, and must still read back as it was: so
// lines break at single blanks only, and none begins with "#", which would be a tag.
#include "base/CuStr.h"
#include "script/parser/CwSPrinter.h"

#include <algorithm>
#include <vector>

namespace
{
// In these bodies the text is flowing and may be broken anew. In the others each row is a line
// that must stay one.
bool isParagraphs (CwSDocBody body)
{
    return body == CwSDocBody::Rich || body == CwSDocBody::Plain;
}

// A bar separates the cells of a table, so one inside a cell is written twice: "a|b" becomes
// "a||b".
std::string withDoubledBars (std::string_view cell)
{
    std::string text;
    for (const char c : cell)
        text.append (c == '|' ? 2 : 1, c);
    return text;
}

// The last place up to `room` where a line can end, else the first one behind it.
std::size_t lineEnd (std::string_view text, std::size_t room)
{
    // Looks at both neighbours, so the place must be neither the first nor the last character. The
    // blank at a break is dropped, which is why one of several blanks in a row does not count: the
    // rest of them would then stand at a line's edge.
    const auto isBreak = [&] (std::size_t i)
    { return text[i] == ' ' && !CuIsWhite (text[i - 1]) && !CuIsWhite (text[i + 1]) && text[i + 1] != '#'; };
    if (text.size () <= room)
        return text.size ();
    // A break at `room` itself still fits, as the blank is not printed. For "ab cd ef" and room 5
    // the line is "ab cd"; for room 4 the search goes back to 2, and the line is "ab".
    for (std::size_t i = room; i > 0; --i)
        if (i + 1 < text.size () && isBreak (i))
            return i;
    // A word longer than the room is not cut; the line becomes too long instead.
    for (std::size_t i = room + 1; i + 1 < text.size (); ++i)
        if (isBreak (i))
            return i;
    return text.size ();
}
}

void CwSPrinter::Documentation (CwSDoc documentation)
{
    if (documentation.empty () || Has (PrintNoTexts))
        return;

    // Only rich bodies hold tables, lists and notes. In others these stood behind a tag without a body of its own.
    std::span<CwSDocRow> moved;
    for (const CwSDocEntry& entry : documentation)
    {
        // The first entry opens the block and stands at the margin. The others are indented by 2,
        // and Default by 4.
        const int indent = &entry == documentation.data () ? 0 : entry.tag == CwSDocTag::Default ? 4 : 2;
        Indent (indent);
        Add (DocTagName (entry.tag));
        // The level is written as a single digit with a bar, so level 2 gives " 2|". This works
        // for 1 to 9; 0 means there is none.
        if (entry.level)
            ((out_ += ' ') += static_cast<char> ('0' + entry.level)) += '|';
        if (!entry.text.empty ())
            (out_ += ' ') += entry.text;
        Add ("\n");

        const bool hasBody = CwSDocRuleOf (entry.tag).body != CwSDocBody::None;
        const CwSDocBody body = hasBody ? CwSDocRuleOf (entry.tag).body : CwSDocBody::Rich;
        // Taking the moved rows also empties `moved`, so they are printed only once.
        std::span<CwSDocRow> rows = hasBody ? entry.rows : std::exchange (moved, {});
        if (body != CwSDocBody::Rich)
        {
            const auto rich =
                std::ranges::find_if (rows, [] (auto& row) { return row.kind != CwSDocRowKind::Text; }) -
                rows.begin ();
            // Splits at the first row that is not text. Of the rows text, text, table, text the
            // first two stay here, and the last two wait for the next tag without a body.
            moved = rows.subspan (rich);
            rows = rows.first (rich);
        }
        for (const CwSDocRow& row : rows)
            DocRow (row, body, indent);
        Add (rows.empty () ? "\n" : "");
        Add (isParagraphs (body) ? "" : "\n");
    }
    // The last row has left a blank line; without it the end tag stands directly below the text.
    if (out_.ends_with ("\n\n"))
        out_.pop_back ();
    Add (DocEndTagName (documentation[0].tag));
    Add ("\n\n");
}

void CwSPrinter::DocRow (const CwSDocRow& row, CwSDocBody body, int indent)
{
    switch (row.kind)
    {
    case CwSDocRowKind::Text:
        if (isParagraphs (body))
        {
            // The width includes the indent that `Paragraph` gets: for an entry indented by 2 it
            // is 74, of which 4 are indent and 70 are left for text.
            Paragraph (row.text, 76 - indent, indent + 2);
            Add ("\n");
        }
        else
            Line (row.text.empty () ? 0 : indent + 2, CuTrimRight (row.text));
        break;
    case CwSDocRowKind::Table: DocTable (row.cells, indent + 2); break;
    case CwSDocRowKind::List:
        for (const CwSDocCells& item : row.cells)
        {
            Indent (indent + 2);
            // Both tags are padded to nine characters, so that the items line up.
            Add (item.isKey ? "#ListKey " : "#List    ");
            Line (0, item.cells[0]);
        }
        Add ("\n");
        break;
    default:
        Indent (indent + 2);
        // The result of the search is used without a check, so each row kind without a case above
        // must have an entry in CwSDocNotes.
        Add (std::ranges::find (CwSDocNotes, row.kind, &CwSDocNote::kind)->name);
        Add (row.title.empty () ? "" : " ");
        Line (0, row.title);
        Paragraph (row.text, 74 - indent, indent + 4);
        Add ("\n");
        break;
    }
}

// Needs at least one row. The first one sets the number of columns, and no row may have fewer
// cells.
void CwSPrinter::DocTable (std::span<const CwSDocCells> rows, int indent)
{
    std::vector<std::size_t> widths (rows[0].cells.size ());
    // Cells are measured with their bars doubled, as they are printed, or the columns would not
    // line up.
    for (const CwSDocCells& row : rows)
        for (std::size_t i = 0; i < widths.size (); ++i)
            widths[i] = std::max (widths[i], withDoubledBars (row.cells[i]).size ());
    for (const CwSDocCells& row : rows)
    {
        Indent (indent);
        Add (row.isKey ? "#TableKey " : "#Table    ");
        for (std::size_t i = 0; i < widths.size (); ++i)
        {
            std::string cell = withDoubledBars (row.cells[i]);
            cell.resize (widths[i], ' ');
            Add (i ? " | " : "");
            Add (cell);
        }
        Add ("\n");
    }
    Add ("\n");
}

void CwSPrinter::Paragraph (std::string_view text, std::size_t width, int indent)
{
    while (!text.empty ())
    {
        const std::size_t end = lineEnd (text, width - indent);
        Line (indent, text.substr (0, end));
        // Skips the blank at the break too. On the last line `end` is the size of the text, and
        // the minimum keeps the step from going past it.
        text.remove_prefix (std::min (end + 1, text.size ()));
    }
}
