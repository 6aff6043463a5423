/*
 * Reads the markup of a formatted text into a CwFormatDocument of blocks, columns and paragraphs.
 * Read goes through the children of the root; a block is taken over column by column, while a
 * table is read in two rounds, first its styles and then its lines, each of which becomes a block.
 * Styles start from default_, which the constructor sets up. Group names turn into numbers in
 * groups_, shared by blocks and tables. Only when all is read are the open columns checked and the
 * columns measured, since both need the finished blocks. The first element that fails ends the
 * reading, and then there is no document.
 */
#include "formattext/CwFormatReader.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/ui/metrics.h"
#include "script/value/CwSValueText.h"

#include <algorithm>
#include <numeric>

// Several expected names are reported one by one, ahead of the message that announces them; a
// single name goes into the message itself.
bool CwFormatMarkup::FailUnknown (int id, const CwXmlNode& element, std::initializer_list<const char*> expected)
{
    if (expected.size () == 1)
        return CuFail (id,
                       {"Unbekanntes Element <[*]> in Zeile [*]; erwarte ein Element vom Typ <[*]>.",
                        "Unknown element <[*]> in line [*]; expecting a element of type <[*]>."},
                       element.name, element.line, *expected.begin ());
    for (const char* const name : expected)
        CuFail (0, "<[*]>", name);
    return CuFail (id,
                   {"Unbekanntes Element <[*]> in Zeile [*]; erwarte eines der folgenden Elemente:",
                    "Unknown element <[*]> in line [*]; expecting one of the following elements:"},
                   element.name, element.line);
}

bool CwFormatMarkup::FailValue (int id, const CwXmlNode& element, const char* attribute)
{
    return CuFail (id,
                   {"Im Element <[*]> (Zeile [*]) hat das Attribut \"[*]\" einen ungültigen Wert:",
                    "In the element <[*]> (line [*]) the attribute \"[*]\" has an invalid value:"},
                   element.name, element.line, attribute);
}

bool CwFormatMarkup::FailTwice (int id, const CwXmlNode& element, const char* first, const char* second)
{
    return CuFail (
        id,
        {"Das Element <[*]> in Zeile [*] darf nur eines der beiden Attribute \"[*]\" und \"[*]\" verwenden.",
         "The element <[*]> in line [*] may only use one of the two attributes \"[*]\" and \"[*]\"."},
        element.name, element.line, first, second);
}

// A missing attribute is no failure and leaves the value alone, so the caller's initial value is
// the default. Text that is no number or lies below the minimum fails; a number above mostPixels
// is lowered to it.
bool CwFormatMarkup::ReadNumber (int id, const CwXmlNode& element, const char* attribute, int minimum, int& value,
                                 bool emptyIsMissing)
{
    const std::string* const text = element.GetAttribute (attribute);
    if (!text || (emptyIsMissing && text->empty ()))
        return true;
    const std::optional<std::int64_t> number = ParseIntegerValue (*text);
    if (!number || *number < minimum)
        return FailValue (id, element, attribute);
    // Limited while it still has 64 bits, so the cast cannot cut a large number into a wrong one.
    value = static_cast<int> (std::min<std::int64_t> (*number, mostPixels));
    return true;
}

bool CwFormatMarkup::ReadBool (int id, const CwXmlNode& element, const char* attribute, bool& value)
{
    const std::string* const text = element.GetAttribute (attribute);
    // A missing attribute reads as the present value and so succeeds; only text that cannot be
    // read leaves this empty, and then the value stays and the call fails.
    const std::optional<bool> read = text ? ParseBoolValue (*text) : value;
    value = read.value_or (value);
    return read || FailValue (id, element, attribute);
}

using namespace CwFormatMarkup;

// Sets the style from which others start and with which DifferenceOf compares, so it has to be
// complete before anything is read.
CwFormatReader::CwFormatReader (const CwFormatText::Source& source, CwFormatResources& resources, CwScript* engine)
    : source_ (source), resources_ (resources), engine_ (engine)
{
    using platform::SystemColor, platform::systemColor;
    // Black on white is then independent of the system's colours and of whether the text is in a
    // dialog.
    const bool isBlack = source.options & CwFormatText::BlackAndWhite;
    default_.font = &FontOf (source.face, source.points);
    default_.color = isBlack ? qRgb (0, 0, 0) : systemColor (SystemColor::WindowText).rgb ();
    default_.background = isBlack             ? qRgb (255, 255, 255)
                          : source.isInDialog ? systemColor (SystemColor::ButtonFace).rgb ()
                                              : systemColor (SystemColor::Window).rgb ();
}

std::optional<CwFormatDocument> CwFormatReader::Read ()
{
    CwXmlDoc markup;
    if (!XmlReadDocument (source_.markup, markup) || !CwXmlCheckRoot (markup.CurrentNode (), {"text"}))
        return std::nullopt;
    const CwXmlNode& root = *markup.CurrentNode ();
    // Once isRead is false, the loop below skips the remaining children without reading them.
    bool isRead = ReadBool (17802, root, "debugcolumns", showsColumns_);
    for (const CwXmlNode* const child : root.children)
        isRead = isRead && (CuStrIEqual (child->name, "block")   ? ReadBlock (*child)
                            : CuStrIEqual (child->name, "table") ? ReadTable (*child)
                                                                 : FailUnknown (17801, *child, {"block", "table"}));
    // Comes before the measuring, and CwFormatLayout relies on it: it reckons with one open column
    // in a block.
    if (!isRead || !CheckOpenColumns ())
        return std::nullopt;
    // The layout makes a table of this size and looks up the columns' group numbers in it, so it
    // must be taken after the last group was named.
    document_.groups = static_cast<int> (groups_.size ());
    MeasureColumns ();
    // The document is moved out, so a reader is good for one call of Read.
    return std::move (document_);
}

bool CwFormatReader::ReadBlock (const CwXmlNode& block)
{
    // The block is added before its columns are read, because ReadColumn appends to the last one.
    // A block without columns remains and takes no height.
    document_.blocks.emplace_back ();
    return std::ranges::all_of (block.children,
                                [&] (const CwXmlNode* child) {
                                    return CuStrIEqual (child->name, "column")
                                               ? ReadColumn (*child)
                                               : FailUnknown (17801, *child, {"column"});
                                });
}

bool CwFormatReader::ReadColumn (const CwXmlNode& element)
{
    // The reference holds as long as no further column is added to this block.
    CwFormatColumn& column = document_.blocks.back ().columns.emplace_back ();
    column.markupLine = element.line;
    column.style = default_;
    // ReadStyle fills this in beside the style, and it is handed on to the paragraphs of the
    // content.
    Place place;
    if (!ReadWidths (element, column.widths) || !ReadStyle (element, Attributes::Column, column.style, &place))
        return false;
    if (const std::string* const group = element.GetAttribute ("group"))
        column.group = GroupNamed (*group);
    return ReadContent (element, column, place);
}

// A column has one source for its width: fixed excludes a minimum, a relative width and breaklines
// switched off, and relative excludes the last as well. A minimum may go with a relative width. If
// nothing is given, the column is open and takes what the others leave.
bool CwFormatReader::ReadWidths (const CwXmlNode& element, CwFormatWidths& widths) const
{
    constexpr int id = 17802, usualGap = 5;
    // Zero means not given, which is why fixed and minwidth have to be at least 1. The gap may be
    // 0 and has a default of 5.
    int fixed = 0, minimum = 0, gap = usualGap;
    if (!ReadNumber (id, element, "fixed", 1, fixed))
        return false;
    if (const std::string* const text = element.GetAttribute ("relative"))
    {
        constexpr double widest = 100;
        const std::optional<double> relative = ParseFloatValue (*text);
        // Written as a negation so that a value that is not a number fails too.
        if (!relative || !(*relative > 0))
            return FailValue (id, element, "relative");
        widths.relative = std::min (*relative, widest);
    }
    if (!ReadNumber (id, element, "minwidth", 1, minimum) ||
        !ReadBool (id, element, "breaklines", widths.breaksLines) || !ReadNumber (id, element, "nobreakadd", 0, gap))
        return false;
    if (fixed > 0 && minimum > 0)
        return FailTwice (id, element, "fixed", "minwidth");
    if (fixed > 0 && widths.relative > 0)
        return FailTwice (id, element, "fixed", "relative");
    if (fixed > 0 && !widths.breaksLines)
        return FailTwice (id, element, "breaklines", "fixed");
    if (widths.relative > 0 && !widths.breaksLines)
        return FailTwice (id, element, "breaklines", "relative");
    // Comes after the checks, so that wrong markup fails with this option as well. Minimum and gap
    // stay in force.
    if (source_.options & CwFormatText::NoLineBreaks)
    {
        fixed = 0;
        widths.relative = 0;
        widths.breaksLines = false;
    }
    // The scale is applied last; the checks above deal with the numbers as the markup gives them.
    widths.fixed = source_.scale.X (fixed);
    widths.minimum = source_.scale.X (minimum);
    widths.gap = source_.scale.X (gap);
    return true;
}

// Gives a name its number at first use and the same number later, whatever the case of its
// letters: "A", "b", "a" give 0, 1, 0.
int CwFormatReader::GroupNamed (std::string_view name)
{
    const int next = static_cast<int> (groups_.size ());
    return groups_.try_emplace (CuStrLowerCopy (name), next).first->second;
}

const CwFormatReader::Difference* CwFormatReader::Table::StyleOfLine (std::size_t number) const noexcept
{
    if (header && number == 0)
        return &headerStyle;
    return lines.empty () ? nullptr : &lines[(number - (header != nullptr)) % lines.size ()];
}

bool CwFormatReader::ReadTable (const CwXmlNode& element)
{
    Table table;
    // Goes into the names that ReadColumnStyle makes up, so that two tables never share such a
    // group.
    ++tables_;
    // All styles are read before the first line, so a style may stand behind the lines that it
    // applies to.
    if (!ReadTableStyles (element, table))
        return false;
    // Counts the line elements alone; the styles between them do not disturb the alternation.
    std::size_t number = 0;
    return std::ranges::all_of (
        element.children, [&] (const CwXmlNode* child)
        { return !CuStrIEqual (child->name, "line") || ReadTableLine (*child, table, number++); });
}

bool CwFormatReader::ReadTableStyles (const CwXmlNode& element, Table& table)
{
    for (const CwXmlNode* const child : element.children)
    {
        // Starts anew from the default for each child, so that DifferenceOf finds just what this
        // element changed.
        CwFormatStyle style = default_;
        if (CuStrIEqual (child->name, "columnstyle"))
        {
            if (!ReadColumnStyle (*child, table))
                return false;
        }
        else if (CuStrIEqual (child->name, "headerstyle"))
        {
            if (table.header)
                return CuFail (17813,
                               {"Das Element <[*]> in Zeile [*] darf innerhalb des übergeordneten Elements <[*]> nur "
                                "einmal verwendet werden, wurde aber auch in Zeile [*] gefunden.",
                                "The element <[*]> in line [*] may only be used once within the containing element "
                                "<[*]>, but it was also found in line [*]."},
                               child->name, child->line, element.name, table.header->line);
            // Points into the markup and lives no longer than the document that Read has parsed.
            // It serves for the message above and as the sign that there is a header.
            table.header = child;
            if (!ReadBool (17802, *child, "line", table.hasHeaderLine) ||
                !ReadStyle (*child, Attributes::Column, style))
                return false;
            table.headerStyle = DifferenceOf (style);
        }
        else if (CuStrIEqual (child->name, "linestyle"))
        {
            if (!ReadStyle (*child, Attributes::Column, style))
                return false;
            table.lines.push_back (DifferenceOf (style));
        }
        else if (!CuStrIEqual (child->name, "line"))
            return FailUnknown (17801, *child, {"columnstyle", "headerstyle", "linestyle", "line"});
    }
    // Without a column style the lines would have no widths to go by, so such a table fails even
    // if it has no lines.
    return !table.columns.empty () ||
           CuFail (17813,
                   {"Das Element <[*]> in Zeile [*] muss mindestens ein Unterelement vom Typ <[*]> enthalten.",
                    "The element <[*]> in line [*] shall contain at least one sub element of type <[*]>."},
                   element.name, element.line, "columnstyle");
}

bool CwFormatReader::ReadColumnStyle (const CwXmlNode& element, Table& table)
{
    // Added before it is read, so the size already counts this column where the name of its group
    // is made below.
    ColumnStyle& column = table.columns.emplace_back ();
    CwFormatStyle style = default_;
    if (!ReadStyle (element, Attributes::Column, style, &column.place) || !ReadWidths (element, column.widths))
        return false;
    column.style = DifferenceOf (style);
    // Each table line is a block of its own, and only a group makes a column equally wide in all
    // of them. So a column without a group name gets one made up: the third column of the second
    // table has a line feed and "2_3". An open column gets none, as CheckOpenColumns refuses open
    // columns in groups.
    const std::string* const group = element.GetAttribute ("group");
    if (group && !group->empty ())
        column.group = GroupNamed (*group);
    else if (!column.widths.IsOpen ()) // a name that no markup can have
        column.group = GroupNamed (CuFormat ("\n[*]_[*]", tables_, table.columns.size ()));
    return true;
}

// A value that equals the default counts as not given; Apply then asks the next in its order.
CwFormatReader::Difference CwFormatReader::DifferenceOf (const CwFormatStyle& style) const
{
    Difference result;
    if (style.font != default_.font)
        result.font = style.font;
    if (style.color != default_.color)
        result.color = style.color;
    if (style.background != default_.background)
        result.background = style.background;
    return result;
}

// The line decides before the column.
CwFormatStyle CwFormatReader::Apply (const Difference& column, const Difference* line) const
{
    // Stands in for a missing line style, so that the choice below needs no second form.
    static const Difference none;
    const Difference& first = line ? *line : none;
    // Font and colours are chosen separately. If the line gives a background and the column a
    // colour, the cell has both, and the default font.
    return {first.font    ? first.font
            : column.font ? column.font
                          : default_.font,
            first.color.value_or (column.color.value_or (default_.color)),
            first.background.value_or (column.background.value_or (default_.background))};
}

// Cells take the column styles in their order. A line may have fewer cells than the table has
// columns, but not more.
bool CwFormatReader::ReadTableLine (const CwXmlNode& line, const Table& table, std::size_t number)
{
    document_.blocks.emplace_back ();
    const Difference* const lineStyle = table.StyleOfLine (number);
    std::size_t cell = 0;
    for (const CwXmlNode* const child : line.children)
    {
        if (!CuStrIEqual (child->name, "column"))
            return FailUnknown (17801, *child, {"column"});
        // Must be asked before the index is used below.
        if (cell == table.columns.size ())
            return CuFail (
                17813,
                {"Die Tabelle enthält [*] Spalten, während das Element in Zeile [*] die [*]. Spalte dieser "
                 "Tabellenzeile definiert.",
                 "The table contains [*] columns, while the element in line [*] defines the [*]. column "
                 "within this table line."},
                table.columns.size (), child->line, cell + 1);
        const ColumnStyle& style = table.columns[cell++];
        CwFormatColumn& column = document_.blocks.back ().columns.emplace_back ();
        column.markupLine = child->line;
        column.widths = style.widths;
        column.group = style.group;
        column.style = Apply (style.style, lineStyle);
        if (!ReadContent (*child, column, style.place))
            return false;
    }
    // The line under the header is a block of its own behind the first table line. Its column has
    // no widths and is therefore open, so it spans the whole document.
    if (number == 0 && table.hasHeaderLine)
    {
        CwFormatColumn& rule = document_.blocks.emplace_back ().columns.emplace_back ();
        rule.markupLine = line.line;
        rule.style = default_;
        // A thing needs one character in the paragraph's text, and the dot is that of the rule.
        // Its width is 0, since PlaceItem draws the rule across the column's target anyway.
        rule.paragraphs.push_back (
            {.style = default_, .text = ".", .widths = {0}, .items = {{0, {}, CwFormatRule ()}}});
    }
    return true;
}

// What the others leave can go to one column only.
bool CwFormatReader::CheckOpenColumns () const
{
    for (const CwFormatBlock& block : document_.blocks)
    {
        const CwFormatColumn* first = nullptr;
        // Stays false once set, so that the faults of the whole block are reported before the
        // reading ends.
        bool isSound = true;
        for (const CwFormatColumn& column : block.columns)
        {
            if (!column.widths.IsOpen ())
                continue;
            // An open column cannot share a width with others, as its own is what remains in its
            // block.
            if (column.group >= 0)
                isSound = CuFail (17810,
                                  {"Die Spalte in Zeile [*] gibt keine Breite an und kann daher nicht Mitglied einer "
                                   "Gruppe sein.",
                                   "The column in line [*] des not define a width and thus cannot be member of a "
                                   "group."},
                                  column.markupLine);
            if (first)
                isSound = CuFail (17810,
                                  {"Es kann nur eine Spalte ohne explizite Breite angegeben werden; die Spalten in "
                                   "Zeile [*] und [*] geben beide keine Breite an.",
                                   "There may only be one column without a specified width; both the columns in line "
                                   "[*] and [*] do not define a width."},
                                  first->markupLine, column.markupLine);
            else
                first = &column;
        }
        if (!isSound)
            return false;
    }
    return true;
}

// The buttons of a group become as wide as the widest; then the columns know what they need.
void CwFormatReader::MeasureColumns ()
{
    // Buttons are found by indexes, which stay right while the vectors grow. The group's width
    // replaces that of the button's one character, and must do so before the paragraphs are
    // measured.
    for (const GroupedButton& button : groupedButtons_)
        document_.blocks[button.block].columns[button.column].paragraphs[button.paragraph].widths[button.start] =
            static_cast<unsigned> (buttonGroups_[button.group]);

    for (CwFormatBlock& block : document_.blocks)
        for (CwFormatColumn& column : block.columns)
            for (CwFormatParagraph& paragraph : column.paragraphs)
            {
                // So wide that in practice line feeds alone end a line. Lines of 120 and 200 with
                // a first indent of 10 give a natural width of 210.
                constexpr unsigned endless = 1u << 24;
                unsigned longest = 0;
                for (const CuTxt::Line& line : CuTxt::BreakLines (paragraph.text, paragraph.widths, endless))
                    longest = std::max (longest, line.width);
                paragraph.natural = static_cast<int> (std::min (longest, endless)) + paragraph.indentFirst;
                // Where lines break, the widest character is the least that the column needs; an
                // empty paragraph must not reach max, which needs an element.
                int widest = paragraph.widths.empty () ? 0 : static_cast<int> (std::ranges::max (paragraph.widths));
                // A link or a picture stays whole, and its line begins behind the indent: that of the first line only
                // where nothing stands before it.
                std::size_t first = 0;
                // Things without a width, such as characters of width 0 at the start, do not count
                // as standing before an item.
                while (first < paragraph.widths.size () && paragraph.widths[first] == 0)
                    ++first;
                // With an indent of 20 and a first indent of 0, an icon of 32 needs 32 at the
                // beginning and 52 further on. Items of width 0 are left out.
                for (const CwFormatItem& item : paragraph.items)
                    if (const int width = item.IsText () ? 0 : static_cast<int> (paragraph.widths[item.start]))
                        widest = std::max (widest,
                                           (item.start == first ? paragraph.indentFirst : paragraph.indent) + width);
                // The layout uses this as the lower limit of open and relative columns, and as the
                // width itself for those that do not break lines.
                column.natural = std::max (column.natural, column.widths.breaksLines ? widest : paragraph.natural);
            }
}
