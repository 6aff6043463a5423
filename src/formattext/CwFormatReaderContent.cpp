// What stands in a column: paragraphs with texts, pictures, links, buttons and bullets.
#include "formattext/CwFormatReader.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"

#include <algorithm>

using namespace CwFormatMarkup;

namespace
{
// The colours are opaque, with the alpha in the top byte. ReadLink starts from them, and the
// link's own colour attributes may replace them.
constexpr QRgb linkColor = 0xFF0000A0, hotLinkColor = 0xFFFF8000;
constexpr int buttonMargin = 12, buttonIcon = 26;

// Fills the two placeholders of the text with the name and line of the element. Its result must be
// false, because checkEmpty and readText hand it on as their own failure.
bool failContent (int id, const CwXmlNode& element, const CuText& text)
{
    return CuFail (id, text, element.name, element.line);
}

constexpr CuText onlyText {"Das Element <[*]> in Zeile [*] darf nur Text enthalten.",
                           "The element <[*]> in line [*] may only contain plain text."};

// The one text within an element; empty without any.
bool readText (int id, const CwXmlNode& element, std::string_view& text)
{
    // A single text node passes, while two nodes or one nested element fail. Without children
    // `text` stays untouched, so callers have to start with an empty view.
    if (element.children.size () > 1 || (!element.children.empty () && !element.children[0]->IsText ()))
        return failContent (id, element, onlyText);
    // The view points into the markup tree and is valid only as long as the node is.
    if (!element.children.empty ())
        text = element.children[0]->text;
    return true;
}

// Texts name that font for its bullet, which stands elsewhere in ours.
std::string withBullets (const CwXmlNode& element, std::string_view text)
{
    constexpr char symbolBullet = '\xB7', bullet = '\x95';
    // Only the element's own attribute counts. A <style> within a paragraph in the symbol font
    // keeps its characters unless it names the font itself.
    const std::string* const font = element.GetAttribute ("font");
    std::string result (text);
    if (font && CuStrIEqual (*font, "symbol"))
        std::ranges::replace (result, symbolBullet, bullet);
    return result;
}

// The blank in "<link id='a'>this</link> page"; some authors write it as a reference too.
bool separatesWords (const CwFormatParagraph& paragraph, const CwXmlNode& next)
{
    // No blank is added at the start of a paragraph, after a bullet or next to a blank that is
    // already there. In the example above, the link stands as "." in the text, so "." and "page"
    // become ". page".
    return next.followsBlank && !paragraph.items.empty () && !paragraph.text.ends_with (' ') &&
           !std::holds_alternative<CwFormatBullet> (paragraph.items.back ().thing) && !next.text.starts_with (' ');
}

bool checkEmpty (int id, const CwXmlNode& element)
{
    return element.children.empty () ||
           failContent (id, element,
                        {"Das Element <[*]> in Zeile [*] darf weder Text noch Unterelemente enthalten.",
                         "The element <[*]> in line [*] may contain neither text nor sub elements."});
}

// Appends text and its measured widths. `widths` must keep one entry for each char of `text`,
// since both are indexed alike.
void addText (CwFormatParagraph& paragraph, std::string_view text, const CwFormatStyle& style)
{
    // Without this an empty text would leave an item that covers no character.
    if (text.empty ())
        return;
    // Text in the same style lengthens the last item instead of opening a new one. "ab" and "cd"
    // in one style make one item at 0; if "cd" differs, it gets a second item at 2.
    if (paragraph.items.empty () || !paragraph.items.back ().IsText () || paragraph.items.back ().style != style)
        paragraph.items.push_back ({paragraph.text.size (), style, {}});
    // Everything below works from this offset to the end, not by the length of the argument,
    // because the appended text may differ in length from it.
    const std::size_t start = paragraph.text.size ();
    paragraph.text += platform::readable (text);
    for (char& c : std::span (paragraph.text).subspan (start))
        if (c < ' ' && c != '\n') // no font has a letter for them
            c = ' ';
    // Measured only after the characters were replaced, so that the widths belong to what is
    // stored.
    const std::vector<unsigned> widths = style.font->widths (std::string_view (paragraph.text).substr (start));
    paragraph.widths.insert (paragraph.widths.end (), widths.begin (), widths.end ());
    // Line feeds were kept above, but they must not take any room in the line.
    for (std::size_t at = start; at < paragraph.text.size (); ++at)
        if (paragraph.text[at] == '\n')
            paragraph.widths[at] = 0;
}

// Puts anything that isn't text into the paragraph as one '.', whose width is that of the whole
// thing. Text and widths thus stay parallel: a thing 16 pixels wide after "ab" gives the text
// "ab.", an item at 2 and a third width of 16. The width must not be negative, as it is stored
// unsigned.
void addThing (CwFormatParagraph& paragraph, decltype (CwFormatItem::thing) thing, const CwFormatStyle& style,
               int width)
{
    paragraph.items.push_back ({paragraph.text.size (), style, std::move (thing)});
    paragraph.text += '.';
    paragraph.widths.push_back (static_cast<unsigned> (width));
}
}

// Fills a column whose style is already set, because each paragraph starts from it. The place goes
// to ReadParagraph by value, so the alignment of one paragraph doesn't reach the next.
bool CwFormatReader::ReadContent (const CwXmlNode& element, CwFormatColumn& column, const Place& place)
{
    if (const std::string* const dots = element.GetAttribute ("dotline"); dots && !dots->empty ())
    {
        const bool isBoth = CuStrIEqual (*dots, "both");
        column.hasDotsLeft = isBoth || CuStrIEqual (*dots, "left");
        column.hasDotsRight = isBoth || CuStrIEqual (*dots, "right");
        // A value that is none of the three words sets neither side, and that is how it is
        // recognised.
        if (!column.hasDotsLeft && !column.hasDotsRight)
        {
            CuFail (0, "\"[*]\"", *dots);
            return FailValue (17804, element, "dotline");
        }
    }
    column.paragraphs.reserve (element.children.size ());
    // A <line> becomes a paragraph of its own, built like the things of addThing: one '.' that
    // holds the rule. Its width is 0, so it asks for no room in the column.
    for (const CwXmlNode* const child : element.children)
        if (CuStrIEqual (child->name, "line"))
            column.paragraphs.push_back (
                {.style = column.style, .text = ".", .widths = {0}, .items = {{0, {}, CwFormatRule ()}}});
        else if (!CuStrIEqual (child->name, "p"))
            return FailUnknown (17809, *child, {"p", "line"});
        else if (!ReadParagraph (*child, column, place))
            return false;
    return true;
}

// Collects texts and items into a local paragraph, which joins the column only when all of it has
// been read. `place` comes with the values of the column and is overridden here by the paragraph's
// attributes.
bool CwFormatReader::ReadParagraph (const CwXmlNode& element, CwFormatColumn& column, Place place)
{
    CwFormatParagraph paragraph {column.style};
    // ReadButton can't know the index of the paragraph it stands in. The buttons added from here
    // on get it at the end.
    const std::size_t groupedBefore = groupedButtons_.size ();
    if (!ReadStyle (element, Attributes::Paragraph, paragraph.style, &place))
        return false;
    for (const CwXmlNode* const child : element.children)
    {
        // The blank takes the paragraph's style, not that of the link or styled text beside it, so
        // it isn't underlined with a link.
        if (separatesWords (paragraph, *child))
            addText (paragraph, " ", paragraph.style);
        if (child->IsText ())
            addText (paragraph, withBullets (element, child->text), paragraph.style);
        else if (!ReadItem (*child, paragraph))
            return false;
    }
    // Indents count only for left-aligned paragraphs. A first line without its own indent follows
    // the others: an indent of 20 alone gives 20 and 20, but with a first indent of 0 it gives 20
    // and 0.
    if (place.align == CwFormatAlign::Left)
    {
        paragraph.indent = std::max (place.indent, 0);
        paragraph.indentFirst = place.indentFirst < 0 ? paragraph.indent : place.indentFirst;
    }
    paragraph.align = place.align;
    // Must run before the push_back below, while the size of the list is still the index this
    // paragraph will get.
    for (GroupedButton& button : std::span (groupedButtons_).subspan (groupedBefore))
        button.paragraph = column.paragraphs.size ();
    column.paragraphs.push_back (std::move (paragraph));
    return true;
}

// Finds the method for an element by its name, regardless of case. A new element needs an entry in
// the table and its name in the message at the end.
bool CwFormatReader::ReadItem (const CwXmlNode& element, CwFormatParagraph& paragraph)
{
    struct Reader
    {
        const char* name;
        bool (CwFormatReader::*read) (const CwXmlNode&, CwFormatParagraph&);
    };
    constexpr Reader readers[] = {
        {"style", &CwFormatReader::ReadStyledText}, {"icon", &CwFormatReader::ReadIcon},
        {"bitmap", &CwFormatReader::ReadBitmap},    {"link", &CwFormatReader::ReadLink},
        {"button", &CwFormatReader::ReadButton},    {"bullet", &CwFormatReader::ReadBullet}};
    for (const Reader& reader : readers)
        if (CuStrIEqual (reader.name, element.name))
            return (this->*reader.read) (element, paragraph);
    return FailUnknown (17808, element, {"style", "icon", "bitmap", "link", "button", "bullet"});
}

// Works on a copy of the paragraph's style, so what the element leaves unsaid stays as in the
// paragraph and the text after it is unaffected.
bool CwFormatReader::ReadStyledText (const CwXmlNode& element, CwFormatParagraph& paragraph)
{
    CwFormatStyle style = paragraph.style;
    std::string_view text;
    if (!ReadStyle (element, Attributes::Text, style) || !readText (17803, element, text))
        return false;
    addText (paragraph, withBullets (element, text), style);
    return true;
}

bool CwFormatReader::ReadIcon (const CwXmlNode& element, CwFormatParagraph& paragraph)
{
    bool failed = false;
    const std::string* const size = element.GetAttribute ("size");
    const bool isBig = size && CuStrIEqual (*size, "big");
    // A missing or empty size means small; any other word than the two is an error.
    if (size && !size->empty () && !isBig && !CuStrIEqual (*size, "small"))
    {
        CuFail (0, "\"[*]\"", *size);
        return FailValue (17804, element, "size");
    }
    // The pointer may be used only after `failed` has been checked.
    const std::string* const icon = element.GetRequiredAttribute ("icon", failed);
    if (failed || !checkEmpty (17805, element))
        return false;
    // The item keeps the unscaled size, while the width measured for the line is scaled.
    const int pixels = isBig ? platform::metrics::icon : platform::metrics::smallIcon;
    addThing (paragraph, CwFormatIcon {&resources_.GetIcon (*icon), pixels}, paragraph.style,
              source_.scale.X (pixels));
    return true;
}

// A filled "dataglobal" wins over "file", which is required only without it. Both ways check that
// the element is empty before they ask for the image.
bool CwFormatReader::ReadBitmap (const CwXmlNode& element, CwFormatParagraph& paragraph)
{
    const std::string* const dataGlobal = element.GetAttribute ("dataglobal");
    const QImage* image = nullptr;
    if (dataGlobal && !dataGlobal->empty ())
    {
        if (!checkEmpty (17806, element))
            return false;
        image = resources_.GetGraphicBitmap (*dataGlobal, engine_);
    }
    else
    {
        bool failed = false;
        const std::string* const file = element.GetRequiredAttribute ("file", failed);
        if (failed || !checkEmpty (17806, element))
            return false;
        image = &resources_.GetFileBitmap (*file);
    }
    // Only the lookup by "dataglobal" can leave the pointer null; it ends the reading.
    if (!image)
        return false;
    // The width is capped before it is scaled: an image 50000 pixels wide counts as 30000.
    addThing (paragraph, CwFormatPicture {image}, paragraph.style,
              source_.scale.X (std::min (image->width (), mostPixels)));
    return true;
}

// A link takes only the background from its paragraph. Its font starts as the underlined one of
// the document and its colour as the link colour.
bool CwFormatReader::ReadLink (const CwXmlNode& element, CwFormatParagraph& paragraph)
{
    bool failed = false;
    const std::string* const target = element.GetRequiredAttribute ("id", failed);
    if (failed)
        return false;
    CwFormatStyle style {&FontOf ("", 0, "u"), linkColor, paragraph.style.background};
    CwFormatStyle hover {nullptr, hotLinkColor, paragraph.style.background};
    std::string_view text;
    if (!ReadStyle (element, Attributes::Text, style, nullptr, &hover) || !readText (17807, element, text))
        return false;
    // An empty link leaves no item, but its attributes have been checked by now.
    if (text.empty ())
        return true;
    // Where links aren't wanted, their text runs on in the paragraph's style, and the style read
    // above is dropped.
    if (!source_.hasLinks)
    {
        addText (paragraph, std::string (text), paragraph.style);
        return true;
    }
    // Set only now because ReadStyle may have replaced the font. With the same font, the measured
    // width also holds while the link is hot.
    hover.font = style.font;
    const int width = static_cast<int> (style.font->width (text));
    addThing (paragraph, CwFormatControl {.text = std::string (text), .id = *target, .hover = hover}, style, width);
    return true;
}

// Uses the document's font rather than the paragraph's, but the paragraph's colours. The width is
// the frame and text, then the icons, then at least "minwidth".
bool CwFormatReader::ReadButton (const CwXmlNode& element, CwFormatParagraph& paragraph)
{
    bool failed = false;
    const std::string* const target = element.GetRequiredAttribute ("id", failed);
    int minimum = 0;
    if (failed || !ReadNumber (17802, element, "minwidth", 0, minimum))
        return false;
    CwFormatStyle style {default_.font, paragraph.style.color, paragraph.style.background};
    std::string_view text;
    if (!ReadStyle (element, Attributes::Text, style) || !readText (17807, element, text))
        return false;

    CwFormatControl button {.text = std::string (text), .id = *target, .isButton = true};
    int width =
        source_.scale.X (2 * platform::metrics::border + buttonMargin) + static_cast<int> (style.font->width (text));
    const auto addIcon = [&] (const char* name, const QIcon*& icon)
    {
        const std::string* const specification = element.GetAttribute (name);
        if (!specification || specification->empty ())
            return;
        icon = &resources_.GetIcon (*specification);
        width += buttonIcon;
    };
    addIcon ("iconleft", button.leftIcon);
    addIcon ("iconright", button.rightIcon);
    // Leaves before the group is touched, so a button with nothing to show can't widen the others.
    if (text.empty () && !button.leftIcon && !button.rightIcon)
        return true;
    // At a scale of 1 and a "minwidth" of 80, a button of 60 grows to 80 and one of 95 stays.
    width = std::max (width, source_.scale.X (minimum));
    // Group names ignore case: "Main" with 60 and "main" with 90 share one entry, which ends at
    // 90. The widest is known only after the last button, so the place of each is noted. The
    // column must already be the last of the last block, and the start must be taken before
    // addThing appends the '.'. The 0 stands for the paragraph until ReadParagraph fills it in.
    if (const std::string* const group = element.GetAttribute ("group"))
    {
        std::string name = CuStrLowerCopy (*group);
        int& widest = buttonGroups_[name];
        widest = std::max (widest, width);
        groupedButtons_.push_back ({document_.blocks.size () - 1, document_.blocks.back ().columns.size () - 1, 0,
                                    paragraph.text.size (), std::move (name)});
    }
    addThing (paragraph, std::move (button), style, width);
    return true;
}

bool CwFormatReader::ReadBullet (const CwXmlNode& element, CwFormatParagraph& paragraph)
{
    int indent = 0;
    CwFormatStyle style = paragraph.style;
    std::string_view text;
    if (!ReadNumber (17814, element, "indent", 0, indent) || !ReadStyle (element, Attributes::Text, style) ||
        !readText (17803, element, text))
        return false;
    // A width of 0 keeps the bullet from pushing the text that follows; its scaled indent travels
    // in the item instead. A bullet without text is left out.
    if (!text.empty ())
        addThing (paragraph, CwFormatBullet {withBullets (element, text), source_.scale.X (indent)}, style, 0);
    return true;
}
