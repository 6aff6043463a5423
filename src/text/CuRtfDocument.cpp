/*
 * Rewrites the tokens of a word processor's RTF as one flat group of paragraphs, lists and style
 * switches. Document walks the tokens once: groups that hold no text are jumped over, the others
 * only save and restore the character style. Styles, indents and lists are merely noted when they
 * are read. When text or a paragraph end needs them, they are compared with what was last written,
 * and only the difference goes out. The free functions that classify a group by its first token
 * serve this walk too.
 */
#include "text/CuRtfDocument.h"

#include "base/CuInteger.h"
#include "base/CuStr.h"
#include "text/CuTextList.h"

#include <algorithm>
#include <array>

namespace
{
using Kind = CuRtfToken::Kind;
using List = CuTextList;

// Groups whose content is no text of the document; so is what begins with \*.
constexpr std::string_view Asides[] = {"fonttbl", "colortbl", "stylesheet", "info",       "pict",    "object",
                                       "header",  "headerl",  "headerr",    "headerf",    "footer",  "footerl",
                                       "footerr", "footerf",  "footnote",   "fldinst",    "filetbl", "listtable",
                                       "revtbl",  "xe",       "tc",         "nonshppict", "shp",     "annotation"};

// What a group gives back when it closes. Indent and list are kept outside, so they outlast the
// group in which they were set.
struct Style
{
    bool isBold = false, isItalic = false, isUnderlined = false, isHidden = false;
    int fallback = 1; // how many characters follow one in Unicode, for readers that know none

    void Clear () noexcept { *this = {.fallback = fallback}; }
};

class Document
{
public:
    std::vector<CuRtfToken> Simplify (CuRtfTokens tokens)
    {
        Add ({Kind::GroupOpen});
        AddWord ("uc", 0);
        for (std::size_t at = 0; at < tokens.size (); ++at)
            switch (tokens[at].kind)
            {
            case Kind::GroupOpen:
                skip_ = 0;
                // The closing brace stands CuRtfGroupEnd (group) tokens behind at + 1, so at lands
                // on it and the loop's own step moves past. A skipped group therefore saves no
                // style, as its closing brace never comes here.
                if (const CuRtfTokens group = tokens.subspan (at + 1); SkipsGroup (group))
                    at += 1 + CuRtfGroupEnd (group);
                else
                    outer_.push_back (style_);
                break;
            case Kind::GroupClose:
                skip_ = 0;
                // A closing brace too many finds no saved style and changes none.
                if (!outer_.empty ())
                {
                    style_ = outer_.back ();
                    outer_.pop_back ();
                }
                break;
            default: Read (tokens[at]);
            }
        // Text behind the last \par still needs its paragraph end.
        if (hasText_)
            EndParagraph ();
        Add ({Kind::GroupClose});
        return std::move (result_);
    }

private:
    void Add (CuRtfToken token) { result_.push_back (std::move (token)); }
    void AddWord (const char* name, std::optional<int> parameter = std::nullopt)
    {
        Add ({.kind = Kind::Word, .text = name, .parameter = parameter});
    }

    bool SkipsGroup (CuRtfTokens group)
    {
        // The mark itself is dropped, but it decides which list the next paragraph belongs to.
        if (const auto mark = CuRtfItemMarkOf (group))
        {
            list_ = mark->isNumbered ? List::Numbered : List::Bulleted;
            return true;
        }
        return CuIsRtfAside (group);
    }

    void Read (const CuRtfToken& token)
    {
        if (token.kind == Kind::Word)
            return ReadWord (token);
        if (token.kind == Kind::Symbol)
        {
            if (token.character == '~' || token.character == '_') // the others mark places, not letters
                AddText ({.text = token.character == '~' ? " " : "-"});
            return;
        }
        if (token.kind == Kind::Character)
        {
            if (skip_ > 0)
                --skip_;
            else
                AddText (token);
            return;
        }
        std::string text = token.text;
        // A carriage return is no character of the text and must not use up one of the fallback.
        std::erase (text, '\r');
        // With skip_ 1, "?abc" leaves "abc"; with skip_ 3, "ab" is dropped whole and one more
        // character remains to be skipped.
        const std::size_t skipped = std::min (skip_, text.size ());
        skip_ -= skipped;
        if (text.size () > skipped)
            AddText ({.text = text.substr (skipped)});
    }

    void ReadWord (const CuRtfToken& word)
    {
        const std::string_view name = word.text;
        // A switch without a number means on: \b gives 1, \b0 gives 0.
        const int value = word.parameter.value_or (1);
        skip_ = 0;
        if (name == "par" || name == "sect" || name == "page")
            EndParagraph ();
        else if (name == "row" || name == "nestrow")
        {
            // A row becomes one paragraph. If no text is open, as in an empty row, no blank
            // paragraph is added.
            if (hasText_)
                EndParagraph ();
            // Cells that ended without text behind them must not put separators into the next row.
            cells_ = 0;
        }
        else if (name == "cell" || name == "nestcell")
            ++cells_;
        else if (name == "line")
            AddText (word);
        else if (name == "pard") // the mark of an item may stand before it
            indent_ = 0;
        else if (name == "li")
            indent_ = word.parameter.value_or (0);
        else if (name == "plain")
            style_.Clear ();
        else if (name == "b")
            style_.isBold = value != 0;
        else if (name == "i")
            style_.isItalic = value != 0;
        else if (name == "v" || name == "deleted")
            style_.isHidden = value != 0;
        else if (name == "ulnone")
            style_.isUnderlined = false;
        else if (name == "ul" || name == "uldb" || name == "ulw" || name == "uld")
            style_.isUnderlined = value != 0;
        else if (name == "uc")
            style_.fallback = std::max (value, 0);
        else if (name == "ansicpg")
            Add (word);
        else if (name == "u")
        {
            AddText (word);
            skip_ = style_.fallback;
        }
        else if (const auto character = CuRtfCharacterOf (name))
            AddText (word);
    }

    void AddText (const CuRtfToken& token)
    {
        // Hidden text opens no paragraph and leaves the cell count to the next visible text.
        if (style_.isHidden)
            return;
        // This comes first, as it may write \pard and forget the written styles, which the
        // switches below then set again. Separators wait for text: "A\cell B\cell\row" gives "A |
        // B", since nothing follows the second \cell.
        StartParagraph ();
        for (; cells_ > 0; --cells_)
            Add ({.text = " | "});
        Switch ("b", written_.isBold, style_.isBold);
        Switch ("i", written_.isItalic, style_.isItalic);
        Switch ("ul", written_.isUnderlined, style_.isUnderlined);
        Add (token);
    }

    void Switch (const char* word, bool& written, bool wanted)
    {
        if (written != wanted)
            AddWord (word, wanted ? std::nullopt : std::optional<int> (0));
        written = wanted;
    }

    void StartParagraph ()
    {
        if (hasText_)
            return;
        hasText_ = true;
        const int indent = list_ == List::None ? indent_ : 0;
        // With the same list and indent as before no \pard is needed, so the items of a list stay
        // under one description.
        if (list_ == writtenList_ && indent == writtenIndent_)
            return;
        AddWord ("pard");
        // CuSimpleRtf2Html lets no waiting style go on past \pard, so all count as off here and
        // are written again where wanted.
        written_ = {};
        if (list_ != List::None)
        {
            Add ({Kind::GroupOpen});
            Add ({.kind = Kind::Symbol, .character = '*'});
            AddWord ("pn");
            AddWord (list_ == List::Numbered ? "pnlvlbody" : "pnlvlblt");
            Add ({Kind::GroupClose});
        }
        else if (indent > 0)
            AddWord ("li", indent);
        writtenList_ = list_;
        writtenIndent_ = indent;
    }

    // Items bring their mark along, so the next paragraph is none without it.
    void EndParagraph ()
    {
        // An empty paragraph needs its \pard too if the list or the indent has changed.
        StartParagraph ();
        AddWord ("par");
        hasText_ = false;
        cells_ = 0;
        list_ = List::None;
    }

    std::vector<CuRtfToken> result_;
    std::vector<Style> outer_;
    // What the input asks for now, and what the output was last told.
    Style style_, written_;
    std::size_t skip_ = 0; // characters that only repeat one in Unicode
    List list_ = List::None, writtenList_ = List::None;
    int indent_ = 0, writtenIndent_ = 0;
    int cells_ = 0; // that have ended since the last text
    bool hasText_ = false;
};
}

bool CuIsRtfDocument (CuRtfTokens tokens) noexcept
{
    return std::adjacent_find (tokens.begin (), tokens.end (),
                               [] (const CuRtfToken& open, const CuRtfToken& word) {
                                   return open.kind == Kind::GroupOpen && word.IsWord ("stylesheet");
                               }) != tokens.end ();
}

bool CuIsRtfAside (CuRtfTokens group) noexcept
{
    return group.empty () || group[0].IsSymbol ('*') ||
           (group[0].kind == Kind::Word &&
            std::find (std::begin (Asides), std::end (Asides), group[0].text) != std::end (Asides));
}

std::optional<CuRtfItemMark> CuRtfItemMarkOf (CuRtfTokens group)
{
    if (group.empty () || (!group[0].IsWord ("listtext") && !group[0].IsWord ("pntext")))
        return std::nullopt;
    std::string text;
    for (const CuRtfToken& token : group.first (CuRtfGroupEnd (group)))
        if (token.kind == Kind::Text)
            text += token.text;
    // A mark without digits, dot or parenthesis is a bullet. "a)" is numbered, but its number
    // stays 0.
    CuRtfItemMark mark {.isNumbered = text.find_first_of ("0123456789.)") != text.npos};
    // In "2.1" the last digit stands at 2 and the last other character before it at 1, so the
    // number begins at 2 and is 1. If only digits stand before it, npos + 1 wraps to 0, the start
    // of the text.
    if (const std::size_t last = text.find_last_of ("0123456789"); last != text.npos)
        mark.number = CuStrToInt64 (std::string_view (text).substr (text.find_last_not_of ("0123456789", last) + 1));
    return mark;
}

std::vector<CuRtfToken> CuSimplifyRtfDocument (CuRtfTokens tokens)
{
    return Document ().Simplify (tokens);
}
