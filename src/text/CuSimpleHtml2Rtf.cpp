/*
 * Turns the tokens of simple HTML into one RTF group in a single pass. Inline tags become
 * switches, the ends of paragraphs and items become \par, and an outermost list writes a
 * description with its indent. Block quotes are only counted when they are met and written before
 * the next other token. last_ remembers how the text so far ends, so that a line end in the HTML
 * becomes a blank only where words would run together.
 */
#include "text/CuSimpleHtml2Rtf.h"

#include "base/CuFormat.h"
#include "platform/names.h"

#include <utility>

namespace
{
constexpr int twipsPerQuote = 360;

// Whether no word follows the text before this token in its line. Behind all others a paragraph goes on.
bool endsLine (const CuHtmlToken& token) noexcept
{
    return token.IsTag ("br") || token.IsClosingTag ("p") || token.IsClosingTag ("li");
}
}

void CuSimpleHtml2Rtf::Tokenize (std::string_view html)
{
    const std::vector<CuHtmlToken> tokens = CuHtmlTokensOf (html);
    text_ = "{\\rtf1\\ansi\\uc1\\f0 ";
    list_ = List::None;
    opened_ = closed_ = 0;
    last_ = '\0';
    for (std::size_t at = 0; at < tokens.size (); ++at)
    {
        const CuHtmlToken& token = tokens[at];
        // The text before ended with a line end, which is settled only now, as this token tells
        // whether a word may follow.
        if (last_ == '\n')
        {
            text_ += endsLine (token) ? "" : " ";
            last_ = ' ';
        }
        if (token.IsTag ("blockquote"))
        {
            opened_ += !token.isClosing && !token.isEmpty;
            closed_ += token.isClosing;
            continue;
        }
        // FlushIndent clears the count, but a list needs it for its own indent.
        const int quotes = opened_;
        FlushIndent ();
        switch (token.kind)
        {
        case CuHtmlToken::Kind::Tag:
            OnTag (token, quotes);
            // In a paragraph that holds only <br> the break is jumped over: its \par makes the
            // empty line, and a \line would add a second one.
            for (const char* const paragraph : {"p", "li"})
                if (token.IsOpeningTag (paragraph) &&
                    CuHoldsBreakOnly (std::span (tokens).subspan (at + 1), paragraph))
                    ++at;
            break;
        case CuHtmlToken::Kind::Character: AppendCharacter (token.character); break;
        case CuHtmlToken::Kind::Text: AppendText (token.text); break;
        }
    }
    text_ += '}';
}

void CuSimpleHtml2Rtf::FlushIndent ()
{
    // \pard resets the indent, so it must come before \li: "</blockquote><blockquote>" gives
    // "\pard \li360 ".
    if (std::exchange (closed_, 0) > 0)
        text_ += "\\pard ";
    if (const int opened = std::exchange (opened_, 0); opened > 0)
        CuAppendFormat (text_, "\\li[*] ", opened * twipsPerQuote);
}

void CuSimpleHtml2Rtf::OnTag (const CuHtmlToken& tag, int quotes)
{
    struct Style
    {
        std::string_view tag, on, off;
    };
    constexpr Style styles[] = {{"b", "\\b ", "\\b0 "}, {"i", "\\i ", "\\i0 "}, {"u", "\\ul ", "\\ulnone "}};
    for (const Style& style : styles)
        if (tag.IsTag (style.tag) && !tag.isEmpty)
            text_ += tag.isClosing ? style.off : style.on;

    if ((tag.IsTag ("p") && (tag.isClosing || tag.isEmpty)) || tag.IsClosingTag ("li"))
        text_ += "\\par\n";
    else if (tag.IsTag ("br"))
        text_ += "\\line ";
    else if (tag.IsOpeningTag ("ul"))
        OpenList (List::Bulleted, quotes);
    else if (tag.IsOpeningTag ("ol"))
        OpenList (List::Numbered, quotes);
    else if ((tag.IsClosingTag ("ul") && list_ == List::Bulleted) ||
             (tag.IsClosingTag ("ol") && list_ == List::Numbered))
    {
        text_ += "\\pard ";
        list_ = List::None;
    }
}

void CuSimpleHtml2Rtf::OpenList (List list, int quotes)
{
    // A list within a list writes no description; its items join the outer one.
    if (list_ != List::None)
        return;
    list_ = list;
    text_ += list == List::Bulleted ? "\\pard{\\*\\pn\\pnlvlblt\\pnindent0}"
                                    : "\\pard{\\*\\pn\\pnlvlbody\\pnindent0\\pnstart1\\pndec}";
    // With one quote around the list this gives \li720, with the mark hanging 360 before it.
    CuAppendFormat (text_, "\\fi-[*]\\li[*] ", twipsPerQuote, (quotes + 1) * twipsPerQuote);
}

// RTF counts in units of UTF-16, so some characters take two.
void CuSimpleHtml2Rtf::AppendCharacter (char32_t character)
{
    const auto append = [&] (std::uint32_t unit) { CuAppendFormat (text_, "\\u[*]?", unit); };
    last_ = '\0';
    if (character < 0x10000)
        return append (character);
    append (0xD800 + ((character - 0x10000) >> 10));
    append (0xDC00 + (character & 0x3FF));
}

// Line ends part words, where no blank does. Readers of RTF leave them out.
void CuSimpleHtml2Rtf::AppendText (std::string_view text)
{
    while (!text.empty ())
    {
        const char c = text[0];
        std::size_t length = 1;
        const bool isBlank = c == ' ' || c == '\t';
        // "a\nb" becomes "a b"; in "a\n b" the blank that follows parts the words already.
        if (last_ == '\n' && c != '\n' && !isBlank)
            text_ += ' ';
        if (const auto unit = platform::readEncodedUnit (text))
        {
            AppendCharacter (*unit);
            length = platform::encodedLength;
        }
        else if (c == '\t')
            text_ += "\\tab ";
        else if (c >= 0x80)
            CuAppendFormat (text_, "\\'[*]", CuSpec {2, CuSpec::Hexadecimal | CuSpec::ZeroFill},
                            static_cast<std::uint8_t> (c));
        else if (c != '\n')
        {
            if (c == '\\' || c == '{' || c == '}')
                text_ += '\\';
            text_ += c;
        }
        text.remove_prefix (length);
        // A line end behind a blank leaves last_ at the blank, so "a \nb" gets no second one.
        if (c != '\n' || last_ != ' ')
            last_ = isBlank ? ' ' : c;
    }
}
