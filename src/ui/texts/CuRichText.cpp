/*
 * Turns RTF into edits of a Qt text document, and a document back into RTF. SetRichText has the
 * RTF split into tokens, which Reader plays back at a cursor: words change the current format and
 * paragraph, and text is inserted with them. GetRichText has Writer walk through blocks and
 * fragments and write a word only where the look changes. Writer builds the body before the head,
 * because the font and colour tables are complete only then. Both sides share the units, Paragraph
 * and the alignments, so a change to one usually needs its counterpart in the other.
 */
#include "ui/texts/CuRichText.h"

#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "platform/text.h"
#include "platform/ui/text.h"
#include "text/CuRtfDocument.h"

#include <QTextBlock>
#include <QTextDocumentFragment>
#include <QTextEdit>
#include <QTextList>

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <vector>

namespace
{
using Kind = CuRtfToken::Kind;

// An inch has 1440 twips, so 15 of them make a pixel at 96 to the inch. A step of 360 twips is 24
// pixels, which is RichTextIndent in the header.
constexpr int twipsPerPixel = 15, twipsPerIndent = 360, ansi = 1252;
constexpr QChar lineBreak (0x2028), hardBlank (0x00A0), object (0xFFFC);
constexpr int hidden = QTextFormat::UserProperty; // is not taken into the text

struct Paragraph
{
    Qt::Alignment alignment = Qt::AlignLeft;
    int left = 0, first = 0; // twips
    QTextListFormat::Style list = QTextListFormat::ListStyleUndefined;

    // Writer starts a new \pard where this says that two paragraphs differ, so a further field
    // takes part in that.
    bool operator== (const Paragraph&) const = default;
    bool IsItem () const { return list != QTextListFormat::ListStyleUndefined; }
};

struct Alignment
{
    const char* word;
    Qt::AlignmentFlag flag;
};
constexpr Alignment alignments[] = {
    {"ql", Qt::AlignLeft}, {"qr", Qt::AlignRight}, {"qc", Qt::AlignHCenter}, {"qj", Qt::AlignJustify}};

// Half points, as RTF counts them.
int sizeOf (const QFont& font)
{
    // A font that is set in points has a pixel size of -1. A pixel is 0.75 points, or 1.5 half
    // points: 16 pixels give 24, and so do 12 points.
    return static_cast<int> (std::lround (font.pixelSize () > 0 ? font.pixelSize () * 1.5 : font.pointSizeF () * 2));
}

// --- in

class Reader
{
public:
    // With isAll, the first and the last paragraph take their look from the RTF. Without it, the
    // first does so only if the cursor stands at its start, and the text begins in the format
    // found at the cursor.
    Reader (QTextCursor cursor, bool isAll)
        : cursor_ (std::move (cursor)),
          usual_ (cursor_.document ()->defaultFont ()),
          isFirstOurs_ (isAll || cursor_.atBlockStart ()),
          isLastOurs_ (isAll)
    {
        if (!isAll)
            format_ = cursor_.charFormat ();
    }

    void Read (CuRtfTokens tokens)
    {
        cursor_.beginEditBlock ();
        for (std::size_t at = 0; at < tokens.size (); ++at)
            switch (tokens[at].kind)
            {
            case Kind::GroupOpen:
                skip_ = 0;
                // The group begins behind the brace. With the brace at 10 and the group's end at 5
                // within it, at becomes 16, the closing brace, and the loop steps over that. So
                // nothing is popped for a group for which nothing was pushed.
                if (const CuRtfTokens group = tokens.subspan (at + 1); ReadAside (group))
                    at += 1 + CuRtfGroupEnd (group);
                else
                    outer_.push_back ({format_, fallback_});
                break;
            case Kind::GroupClose:
                skip_ = 0;
                // A closing brace too many is ignored rather than popping an empty stack.
                if (!outer_.empty ())
                {
                    std::tie (format_, fallback_) = outer_.back ();
                    outer_.pop_back ();
                }
                break;
            case Kind::Word: ReadWord (tokens[at]); break;
            case Kind::Symbol:
                if (tokens[at].character == '~' || tokens[at].character == '_') // the others mark places, not letters
                    Add (tokens[at].character == '~' ? hardBlank : QChar (u'-'));
                break;
            case Kind::Character: AddByte (tokens[at].character); break;
            case Kind::Text: AddText (tokens[at].text); break;
            }
        // A paragraph without a \par behind it is still open here. It is given its look if the
        // whole document is ours, or if this text began it and nothing follows the cursor in it;
        // otherwise its rest was there before.
        if (!isBreakDue_ && (isLastOurs_ || (hasParagraphs_ && cursor_.atBlockEnd ())))
            EndParagraph ();
        cursor_.endEditBlock ();
    }

private:
    // Groups that hold no text of their own; the tables in front of the text, and what tells of a list, are read.
    bool ReadAside (CuRtfTokens group)
    {
        // The mark's own text is not inserted. It waits for EndParagraph, where it overrules the
        // kind of list set by words, and its number helps to choose the list.
        if (const auto mark = CuRtfItemMarkOf (group))
        {
            mark_ = mark;
            return true;
        }
        if (!CuIsRtfAside (group))
            return false;
        const CuRtfTokens content = group.first (CuRtfGroupEnd (group));
        if (group[0].IsWord ("fonttbl"))
            ReadFonts (content);
        else if (group[0].IsWord ("colortbl"))
            ReadColors (content);
        for (const CuRtfToken& token : content)
            if (token.IsWord ("pnlvlblt") || token.IsWord ("pnlvlbody"))
            {
                paragraph_.list =
                    token.IsWord ("pnlvlblt") ? QTextListFormat::ListDisc : QTextListFormat::ListDecimal;
                // With a mark at hand, its number decides whether a list begins. Without one, a
                // new description of a list is taken as the start of a new list.
                beginsList_ = !mark_;
            }
        return true;
    }

    // The parts of a name are joined and lose the semicolon that ends the entry: {\f0 Arial;} puts
    // "Arial" at 0. The jump at a star lands on the closing brace of that group, so the name in it
    // is not appended.
    void ReadFonts (CuRtfTokens table)
    {
        int number = 0;
        for (std::size_t at = 0; at < table.size (); ++at)
            if (const CuRtfToken& token = table[at]; token.IsWord ("f"))
                number = token.parameter.value_or (0);
            else if (token.kind == Kind::Text)
                fonts_[number] += platform::toQt (token.text).remove (u';').trimmed ();
            else if (token.IsSymbol ('*')) // other names of it
                at += CuRtfGroupEnd (table.subspan (at));
    }

    // A text, which is the semicolon, closes an entry. The empty one in front leaves an invalid
    // colour at 0, so the numbers of \cf fit the vector as they are: in ;\red255\green0\blue0; red
    // is number 1.
    void ReadColors (CuRtfTokens table)
    {
        QColor color;
        for (const CuRtfToken& token : table)
        {
            const int part = std::clamp (token.parameter.value_or (0), 0, 255);
            if (token.IsWord ("red"))
                color = QColor (part, color.green (), color.blue ());
            else if (token.IsWord ("green"))
                color.setGreen (part);
            else if (token.IsWord ("blue"))
                color.setBlue (part);
            else if (token.kind == Kind::Text)
                colors_.push_back (std::exchange (color, QColor ()));
        }
    }

    static bool IsOneOf (const CuRtfToken& word, std::initializer_list<const char*> names)
    {
        return std::ranges::any_of (names, [&] (const char* name) { return word.IsWord (name); });
    }

    void ReadWord (const CuRtfToken& word)
    {
        skip_ = 0;
        const int value = word.parameter.value_or (0);
        // A missing parameter differs from 0 too: \b and \b1 switch on, \b0 switches off.
        const bool isOn = word.parameter != 0;
        // \par ends even an empty paragraph. The end of a row, page or section only does so if
        // text has come since the last break, so \par\page leaves no empty paragraph behind.
        if (word.IsWord ("par") || (hasText_ && IsOneOf (word, {"row", "nestrow", "page", "sect"})))
        {
            // The block still owed by the previous \par must exist before EndParagraph formats the
            // one at the cursor. Thus a\par\par b gives three paragraphs, the middle one empty.
            BreakParagraph ();
            if (isFirstOurs_ || hasParagraphs_)
                EndParagraph ();
            isBreakDue_ = true;
            hasText_ = false;
            cells_ = 0;
        }
        else if (IsOneOf (word, {"row", "nestrow"}))
            cells_ = 0;
        else if (IsOneOf (word, {"cell", "nestcell"}))
            ++cells_;
        else if (word.IsWord ("line"))
            Add (lineBreak);
        else if (word.IsWord ("pard"))
            paragraph_ = {};
        else if (word.IsWord ("li"))
            paragraph_.left = value;
        else if (word.IsWord ("fi"))
            paragraph_.first = value;
        else if (word.IsWord ("plain"))
            format_ = {};
        else if (word.IsWord ("b"))
            format_.setFontWeight (isOn ? QFont::Bold : QFont::Normal);
        else if (word.IsWord ("i"))
            format_.setFontItalic (isOn);
        else if (IsOneOf (word, {"ul", "ulnone", "uldb", "ulw", "uld"}))
            format_.setFontUnderline (isOn && word.text != "ulnone");
        else if (word.IsWord ("strike"))
            format_.setFontStrikeOut (isOn);
        else if (IsOneOf (word, {"super", "sub", "nosupersub"}))
            format_.setVerticalAlignment (!isOn || word.text == "nosupersub" ? QTextCharFormat::AlignNormal
                                          : word.text == "super"             ? QTextCharFormat::AlignSuperScript
                                                                             : QTextCharFormat::AlignSubScript);
        else if (IsOneOf (word, {"v", "deleted"}))
            format_.setProperty (hidden, isOn);
        else if (word.IsWord ("f"))
            SetFont (value);
        else if (word.IsWord ("fs"))
            SetSize (value);
        else if (word.IsWord ("cf"))
            SetColor (QTextFormat::ForegroundBrush, value);
        else if (word.IsWord ("highlight"))
            SetColor (QTextFormat::BackgroundBrush, value);
        else if (word.IsWord ("uc"))
            fallback_ = std::max (value, 0);
        else if (word.IsWord ("ansicpg"))
            codePage_ = value;
        else if (word.IsWord ("u"))
        {
            // RTF writes the code unit as a signed number of 16 bits, and the cast turns it back:
            // -3913 becomes 0xF0B7.
            Add (QChar (static_cast<char16_t> (value)));
            skip_ = fallback_;
        }
        else if (const auto character = CuRtfCharacterOf (word.text))
            Add (QChar (static_cast<char16_t> (*character)));
        else
            for (const Alignment& alignment : alignments)
                if (word.IsWord (alignment.word))
                    paragraph_.alignment = alignment.flag;
    }

    // What the editor has anyway is not written into the text, so that it follows the editor's font.
    void SetFont (int number)
    {
        // A number that the font table does not have is treated like the editor's own font.
        const auto face = fonts_.find (number);
        if (face == fonts_.end () || face->second == usual_.family ())
            format_.clearProperty (QTextFormat::FontFamilies);
        else
            format_.setFontFamilies ({face->second});
    }

    void SetSize (int halfPoints)
    {
        // \fs24 sets 12 points. A missing or negative size goes back to the usual one.
        if (halfPoints <= 0 || halfPoints == sizeOf (usual_))
            format_.clearProperty (QTextFormat::FontPointSize);
        else
            format_.setFontPointSize (halfPoints / 2.0);
    }

    void SetColor (QTextFormat::Property place, int number)
    {
        // Number 0, an empty entry and a number beyond the table leave the editor's own colour.
        // std::ssize keeps the comparison signed.
        if (number > 0 && number < std::ssize (colors_) && colors_[number].isValid ())
            format_.setProperty (place, QBrush (colors_[number]));
        else
            format_.clearProperty (place);
    }

    void Add (const QString& text)
    {
        // Hidden text has to leave before the next line: it must not start the paragraph that is
        // due, nor count as text for a later \row.
        if (text.isEmpty () || format_.boolProperty (hidden))
            return;
        BreakParagraph ();
        // Cells that have ended are written only once text follows, so a\cell b\cell\row becomes
        // "a | b" without a bar at its end.
        for (; cells_ > 0; --cells_)
            cursor_.insertText (QStringLiteral (" | "), {});
        cursor_.insertText (text, format_);
        hasText_ = true;
    }

    void AddText (std::string_view text)
    {
        text.remove_prefix (std::min (text.size (), static_cast<std::size_t> (std::exchange (skip_, 0))));
        Add (platform::toQt (text).remove (u'\r')); // which ends a line of the file, not of the text
    }

    void AddByte (char byte)
    {
        if (skip_ > 0)
        {
            --skip_;
            return;
        }
        const std::string text (1, byte);
        // Without a usable code page, or if decoding fails, the byte goes the same way as one of
        // 1252.
        const auto decoded =
            codePage_ == ansi || codePage_ <= 0 ? std::nullopt : platform::decodeText (text, codePage_);
        Add (decoded ? QString::fromStdU16String (*decoded) : platform::toQt (text));
    }

    // Behind the end of the last paragraph there is no further one.
    void BreakParagraph ()
    {
        if (!std::exchange (isBreakDue_, false))
            return;
        // The new block takes over the format of the one before, its list included, until
        // EndParagraph replaces it.
        cursor_.insertBlock ();
        hasParagraphs_ = true;
    }

    // Runs when the text of the paragraph is complete, since RTF may still change its settings up
    // to the \par. It formats the block in which the cursor stands.
    void EndParagraph ()
    {
        if (mark_)
            paragraph_.list = mark_->isNumbered ? QTextListFormat::ListDecimal : QTextListFormat::ListDisc;
        const bool isItem = paragraph_.IsItem ();
        QTextBlockFormat block; // plain where it can be: at Return, the toolkit only takes the format of an empty one
        if (paragraph_.alignment != Qt::AlignLeft)
            block.setAlignment (paragraph_.alignment);
        // For an item, RTF counts the room for the mark into the indent, whereas the toolkit adds
        // that itself. So \li720 leaves 360 twips, a margin of 24 pixels, and \li360 leaves none.
        if (const int left = paragraph_.left - (isItem ? twipsPerIndent : 0); left > 0)
            block.setLeftMargin (left / twipsPerPixel);
        // The first line of an item hangs out to make room for its mark, which the toolkit places
        // by itself.
        if (!isItem && paragraph_.first != 0)
            block.setTextIndent (paragraph_.first / twipsPerPixel);
        // Has to come before AddToList: this format names no list and would take the block out of
        // its list again.
        cursor_.setBlockFormat (block);
        cursor_.setBlockCharFormat (format_); // for what is written into an empty one
        if (isItem)
            AddToList ();
        // These two hold for one paragraph only. paragraph_ stays as it is, with its kind of list,
        // until \pard.
        beginsList_ = false;
        mark_.reset ();
    }

    // Lists go on behind other paragraphs and behind lists within them, until one begins anew. An item that is indented
    // on its own has the next number all the same.
    void AddToList ()
    {
        // An item ends the lists that are indented deeper than itself: with lists at 360, 720 and
        // 1080, one at 720 drops the last, and the next inner list starts afresh.
        lists_.erase (lists_.upper_bound (paragraph_.left), lists_.end ());
        QTextList*& list = lists_[paragraph_.left];
        const std::uint64_t number = mark_ ? mark_->number : 0;
        // Without a mark the number is 0, which is less than the next number of even an empty
        // list, so nothing matches.
        const auto hasNext = [number] (const QTextList* one)
        { return one && number == static_cast<std::uint64_t> (one->count ()) + 1; };
        const bool fits = list && list->format ().style () == paragraph_.list;
        // An item marked 3 joins the last numbered list if that has two items, whatever its
        // indent, unless the list at its own indent fits and waits for 3 as well. Failing that,
        // the list at this indent goes on, if its style fits and neither the number 1 nor
        // beginsList_ asks for a new one.
        if (hasNext (numbered_) && !(fits && hasNext (list)))
            list = numbered_;
        else if (!fits || beginsList_ || number == 1)
        {
            QTextListFormat format;
            format.setStyle (paragraph_.list);
            list = cursor_.createList (format);
        }
        // A list just created holds the block already; this is for one that goes on.
        list->add (cursor_.block ());
        // Bullets leave numbered_ alone, so numbers can continue behind bullets that stand between
        // them.
        if (paragraph_.list == QTextListFormat::ListDecimal)
            numbered_ = list;
    }

    // Must stay in front of usual_ and isFirstOurs_, which are initialised from it and not from
    // the parameter that has been moved away.
    QTextCursor cursor_;
    const QFont usual_;
    const bool isFirstOurs_, isLastOurs_; // else that paragraph keeps its look
    // isBreakDue_ is set between a \par and the insertion of its block; hasParagraphs_ once such a
    // block has been inserted.
    bool hasParagraphs_ = false, isBreakDue_ = false;
    QTextCharFormat format_;
    std::vector<std::pair<QTextCharFormat, int>> outer_; // with their fallback
    Paragraph paragraph_;
    std::optional<CuRtfItemMark> mark_; // of this paragraph
    bool beginsList_ = false, hasText_ = false;
    int cells_ = 0;                   // that have ended since the last text
    // The document owns the lists; the pointers here are only borrowed.
    std::map<int, QTextList*> lists_; // by their indent
    QTextList* numbered_ = nullptr;   // the last one with numbers
    std::map<int, QString> fonts_;
    std::vector<QColor> colors_;
    int fallback_ = 1, skip_ = 0; // characters for readers that know no Unicode
    int codePage_ = ansi;
};

// --- out

class Writer
{
public:
    // usual_ is the look of a format that sets nothing. StyleOf reads document_, which therefore
    // has to be declared before it.
    explicit Writer (const QTextDocument& document) : document_ (document), usual_ (StyleOf ({})) {}

    std::string Write ()
    {
        // The places are the numbers in the RTF: \f0 is the usual font and \f1 is Symbol, which
        // the bullets in StartParagraph name. SetStyle appends further ones.
        fonts_ = {usual_.face, QStringLiteral ("Symbol")};
        style_ = usual_;
        for (QTextBlock block = document_.begin (); block.isValid (); block = block.next ())
        {
            const QTextList* const list = block.textList ();
            StartParagraph (ParagraphOf (block), block == document_.begin (),
                            list ? list->itemNumber (block) + 1 : 0);
            for (auto at = block.begin (); !at.atEnd (); ++at)
            {
                SetStyle (StyleOf (at.fragment ().charFormat ()));
                AddText (at.fragment ().text ());
            }
            // Closes only what is switched on and off. Face, size and colours stay in force for
            // the next paragraph, as style_ remembers.
            Switch ({});
            text_ += "\\par\n";
            // The line feed ends the word \par, so no blank is owed.
            hasWord_ = false;
        }

        std::string head = "{\\rtf1\\ansi\\ansicpg1252\\deff0{\\fonttbl";
        for (std::size_t i = 0; i < fonts_.size (); ++i)
            CuAppendFormat (head, "{\\f[*]\\fnil\\fcharset[*] [*];}", i, i == 1 ? 2 : 0,
                            platform::fromQt (fonts_[i]));
        head += "}\n";
        if (!colors_.empty ())
        {
            // The empty entry in front is number 0, no colour of its own. The first of colors_ is
            // thus 1, which is why SetStyle adds 1.
            head += "{\\colortbl ;";
            for (const QColor& color : colors_)
                CuAppendFormat (head, "\\red[*]\\green[*]\\blue[*];", color.red (), color.green (), color.blue ());
            head += "}\n";
        }
        return head + "\\viewkind4\\uc1" + text_ + "}\n";
    }

private:
    struct Style
    {
        bool isBold = false, isItalic = false, isUnderlined = false, isStruckOut = false;
        QString face;
        int size = 0;
        QColor color, marker;
        QTextCharFormat::VerticalAlignment height = QTextCharFormat::AlignNormal;

        bool operator== (const Style&) const = default;
    };

    Style StyleOf (const QTextCharFormat& format) const
    {
        const QFont font = format.font ().resolve (document_.defaultFont ());
        const QStringList faces = format.fontFamilies ().toStringList ();
        // Whatever is heavier than Medium counts as bold, so a half-bold text comes back as bold.
        // The size is in half points: 12 points give 24.
        return {.isBold = format.fontWeight () > QFont::Medium,
                .isItalic = format.fontItalic (),
                .isUnderlined = format.fontUnderline (),
                .isStruckOut = format.fontStrikeOut (),
                .face = faces.isEmpty () ? document_.defaultFont ().family () : faces[0],
                .size = format.hasProperty (QTextFormat::FontPointSize)
                            ? static_cast<int> (format.fontPointSize () * 2)
                            : sizeOf (font),
                .color = ColorOf (format, QTextFormat::ForegroundBrush),
                .marker = ColorOf (format, QTextFormat::BackgroundBrush),
                .height = format.verticalAlignment ()};
    }

    static QColor ColorOf (const QTextCharFormat& format, QTextFormat::Property place)
    {
        // An invalid colour means that none is set, and SetStyle writes it as 0.
        return format.hasProperty (place) ? format.brushProperty (place).color () : QColor ();
    }

    static Paragraph ParagraphOf (const QTextBlock& block)
    {
        const QTextBlockFormat format = block.blockFormat ();
        Paragraph paragraph {.alignment = format.alignment () & Qt::AlignHorizontal_Mask,
                             .left = static_cast<int> (format.leftMargin ()) * twipsPerPixel,
                             .first = static_cast<int> (format.textIndent ()) * twipsPerPixel};
        if (const QTextList* const list = block.textList ())
        {
            // Circles, squares, letters and the like are written as bullets, as only these two
            // kinds are read back.
            paragraph.list = list->format ().style () == QTextListFormat::ListDecimal ? QTextListFormat::ListDecimal
                                                                                      : QTextListFormat::ListDisc;
            // The counterpart of EndParagraph: an item with a margin of 24 pixels gets 360 + 360 =
            // 720 twips, and its first line hangs out by 360.
            paragraph.left += twipsPerIndent;
            paragraph.first = -twipsPerIndent;
        }
        return paragraph;
    }

    // The mark of an item is written as a text too, for readers that know no lists.
    void StartParagraph (const Paragraph& paragraph, bool isFirst, int number)
    {
        // The number of an item does not take part in the comparison, so like items in a row share
        // one \pard and one description of their list.
        const bool isNew = isFirst || paragraph != paragraph_;
        const bool isBullet = paragraph.list == QTextListFormat::ListDisc;
        paragraph_ = paragraph;
        if (isNew)
            AddWord ("pard");
        if (paragraph.IsItem ())
        {
            // Stands in front of the description of the list, because ReadAside takes a
            // description without a mark before it for a new list.
            text_ += isBullet ? "{\\pntext\\f1\\'B7\\tab}" : CuFormat ("{\\pntext\\f0 [*].\\tab}", number);
            hasWord_ = false;
        }
        if (!isNew)
            return;
        if (paragraph.IsItem ())
            text_ += isBullet
                         ? "{\\*\\pn\\pnlvlblt\\pnf1\\pnindent0{\\pntxtb\\'B7}}"
                         : CuFormat ("{\\*\\pn\\pnlvlbody\\pnf0\\pnindent0\\pnstart[*]\\pndec{\\pntxta.}}", number);
        if (paragraph.first != 0)
            AddWord ("fi" + std::to_string (paragraph.first));
        if (paragraph.left != 0)
            AddWord ("li" + std::to_string (paragraph.left));
        for (const Alignment& alignment : alignments)
            if (alignment.flag != Qt::AlignLeft && paragraph.alignment == alignment.flag)
                AddWord (alignment.word);
        // Puts the RTF into the state with which style_ begins; from then on SetStyle writes only
        // differences.
        if (isFirst)
            AddWord ("f0\\fs" + std::to_string (usual_.size));
    }

    void AddWord (const std::string& word)
    {
        // A word runs on until something ends it. A further word brings its own backslash, but
        // text needs a blank: \b and "old" would otherwise read as \bold.
        text_ += '\\' + word;
        hasWord_ = true;
    }

    template <class Value>
    static int PlaceIn (std::vector<Value>& values, const Value& value)
    {
        const auto found = std::ranges::find (values, value);
        // Taken before push_back, which can make the iterators invalid. For a new value it is the
        // old size, and so its later place. Places stay valid because values are only appended.
        const auto place = found - values.begin ();
        if (found == values.end ())
            values.push_back (value);
        return static_cast<int> (place);
    }

    // The member pointer tells which flag of a Style the two words belong to. on_ holds addresses
    // of entries in marks, so these also serve to recognise them.
    struct Mark
    {
        bool Style::*is;
        const char *on, *off;
    };
    static constexpr Mark marks[] = {{&Style::isBold, "b", "b0"},
                                     {&Style::isItalic, "i", "i0"},
                                     {&Style::isUnderlined, "ul", "ulnone"},
                                     {&Style::isStruckOut, "strike", "strike0"}};

    // What is on ends with its paragraph, and before what began earlier: this can be HTML later.
    void Switch (const Style& style)
    {
        // Closes from the last one back until none is on that the style lacks; what is still
        // wanted is opened again below. With bold and then italic on, a change to italic alone
        // writes \i0\b0\i.
        while (std::ranges::any_of (on_, [&] (const Mark* mark) { return !(style.*mark->is); }))
        {
            AddWord (on_.back ()->off);
            on_.pop_back ();
        }
        for (const Mark& mark : marks)
            if (style.*mark.is && std::ranges::find (on_, &mark) == on_.end ())
            {
                AddWord (mark.on);
                on_.push_back (&mark);
            }
    }

    void SetStyle (const Style& style)
    {
        Switch (style);
        if (style.face != style_.face)
            AddWord ("f" + std::to_string (PlaceIn (fonts_, style.face)));
        if (style.size != style_.size)
            AddWord ("fs" + std::to_string (style.size));
        if (style.height != style_.height)
            AddWord (style.height == QTextCharFormat::AlignSuperScript ? "super"
                     : style.height == QTextCharFormat::AlignSubScript ? "sub"
                                                                       : "nosupersub");
        for (const auto& [word, color] : {std::pair ("cf", &Style::color), {"highlight", &Style::marker}})
            if (style.*color != style_.*color)
                AddWord (word + std::to_string ((style.*color).isValid () ? PlaceIn (colors_, style.*color) + 1 : 0));
        style_ = style;
    }

    void AddText (const QString& text)
    {
        if (std::exchange (hasWord_, false))
            text_ += ' ';
        // \tab and \line bring their own blank, since text may follow at once. Other control
        // characters and the places of objects are left out.
        for (const QChar c : text)
            if (c == u'\\' || c == u'{' || c == u'}')
                text_ += {'\\', c.toLatin1 ()};
            else if (c == u'\t')
                text_ += "\\tab ";
            else if (c == lineBreak)
                text_ += "\\line ";
            else if (c >= u' ' && c < QChar (0x80))
                text_ += c.toLatin1 ();
            else if (c >= QChar (0x80) && c != object)
                AddForeign (c);
    }

    void AddForeign (QChar c)
    {
        constexpr CuSpec twoDigits {2, CuSpec::Hexadecimal | CuSpec::ZeroFill};
        if (const std::string byte = platform::fromQt (QStringView (&c, 1)); byte.size () == 1)
            CuAppendFormat (text_, "\\'[*]", twoDigits, static_cast<std::uint8_t> (byte[0]));
        else
            CuAppendFormat (text_, "\\u[*]?", static_cast<std::int16_t> (c.unicode ()));
    }

    const QTextDocument& document_;
    const Style usual_;
    Style style_;
    // In the order in which they were switched on, the latest last.
    std::vector<const Mark*> on_;
    Paragraph paragraph_;
    std::vector<QString> fonts_;
    std::vector<QColor> colors_;
    std::string text_;
    bool hasWord_ = false; // the blank behind it is still missing
};
}

bool CuStuff::SetRichText (QTextEdit& edit, std::string_view text, unsigned flags)
{
    QTextCursor cursor = edit.textCursor ();
    if (flags & InPlaceOfAll)
        cursor.select (QTextCursor::Document);
    else if (flags & AtEnd)
        cursor.movePosition (QTextCursor::End);

    if (flags & PlainText)
    {
        cursor.beginEditBlock (); // else undoing it would take along what was typed before it
        cursor.insertText (platform::toQt (text).remove (u'\r'));
        cursor.endEditBlock ();
    }
    else
    {
        const auto tokens = CuRtfTokensOf (CuTrim (text));
        // Up to here only a copy of the cursor has changed, so the text stays as it was if the RTF
        // cannot be read.
        if (!tokens)
            return false;
        if (flags & InPlaceOfAll)
        {
            // Listeners would otherwise be told of an empty text before the new one is in.
            const QSignalBlocker unnoticed (edit);
            edit.document ()->clear (); // it would keep the letters and lists of all its former texts
        }
        // Joins the removal, the insertion and the format below into one step for undo.
        cursor.beginEditBlock ();
        cursor.removeSelectedText ();
        const QTextBlockFormat before = cursor.blockFormat ();
        const int paragraph = cursor.blockNumber ();
        // Reader works with a copy, but Qt moves this cursor along with what is inserted at its
        // place, so afterwards it stands behind the new text. The checks below rely on that.
        Reader (cursor, flags & InPlaceOfAll || edit.document ()->isEmpty ()).Read (*tokens);
        const bool isOneLine = cursor.blockNumber () == paragraph;
        // An object index of 0 or more means that the paragraph belongs to a group such as a list.
        const bool isInItem = isOneLine && before.objectIndex () >= 0;
        // New words leave an item in its list, and the text behind them as it was. But behind several lines, the last
        // of which is open, it may be the rest of that one: what was cut out comes back as it was.
        if (isInItem || (!cursor.atBlockEnd () && (isOneLine || cursor.atBlockStart ())))
            cursor.setBlockFormat (before);
        cursor.endEditBlock ();
    }
    // textCursor () gave a copy; the visible cursor moves only now.
    edit.setTextCursor (cursor);
    return true;
}

std::string CuStuff::GetRichText (const QTextDocument& document, bool isPlain)
{
    return isPlain ? platform::plainTextOf (document) : Writer (document).Write ();
}

std::string CuStuff::GetRichText (const QTextCursor& selection, bool isPlain)
{
    QTextDocument copy;
    // Without the same default font, Writer would take other faces and sizes for the usual ones.
    copy.setDefaultFont (selection.document ()->defaultFont ());
    QTextCursor at (&copy);
    at.insertFragment (selection.selection ());
    // The count includes the end of the last paragraph, which was not selected. If 5 characters
    // were selected and the copy counts 7, then 6 > 5 shows the additional paragraph.
    if (copy.characterCount () - 1 > selection.selectionEnd () - selection.selectionStart ())
    {
        at.movePosition (QTextCursor::Start); // Qt has put an empty paragraph in front of what begins within a list
        at.deleteChar ();
    }
    return GetRichText (copy, isPlain);
}
